/*
 * Translates a condition tree into its stored form, recursing through `and`, `or` and `not` down
 * to value sources. Undefined travels upwards: it arises where a row element's target can't be
 * resolved and removes each condition around it. Names of unknown properties don't lead to
 * undefined, because `uiValueSource` reports them and still returns a record.
 */
import type { UiConditionSpec } from '#cli/dsl/module/definition-types.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { type UiItemContext, uiValueSource } from './ui-sources.ts'
import { slotsOfUiTarget, type UiTarget, uiComponentTarget } from './ui-targets.ts'

/** Nothing when a part of the condition leads nowhere, which was told. */
export function materializeUiCondition(
  site: UiItemContext,
  condition: UiConditionSpec,
  componentClassName: string,
): StoredRecord | undefined {
  switch (condition.kind) {
    case 'truthy':
      return { kind: condition.kind, source: uiValueSource(site, condition.source, componentClassName) }
    case 'comparison': {
      const { kind, operator, lhs, rhs } = condition
      const [left, right] = [lhs, rhs].map((operand) => uiValueSource(site, operand, componentClassName))
      return { kind, operator, lhs: left, rhs: right }
    }
    case 'and':
    case 'or': {
      // Every child is built before the test below, so errors in later children are reported as
      // well.
      const children = condition.children.map((child) => materializeUiCondition(site, child, componentClassName))
      // One lost child discards the whole group. Leaving out just that child would change the
      // meaning: `a and b` would shrink to `a` and hold more often.
      return children.includes(undefined) ? undefined : { kind: condition.kind, children }
    }
    case 'not': {
      const child = materializeUiCondition(site, condition.child, componentClassName)
      return child && { kind: condition.kind, child }
    }
    case 'rowElement': {
      const { kind, source, list } = condition
      // Without a source, the list is read with the component's own property names.
      if (source === undefined) return { kind, list: uiValueSource(site, list, componentClassName) }
      const target = uiComponentTarget(site.context, source)
      // With a source, the list belongs to that target, so its property names are looked up in the
      // target's slots and not in the component's.
      return (
        target && {
          kind,
          source: targetRecord(target),
          list: uiValueSource(site, list, componentClassName, slotsOfUiTarget(target)),
        }
      )
    }
    default:
      return assertNever(condition)
  }
}

/**
 * An empty path stands for the type itself, the same way `UiTarget` leaves `path` out.
 */
export const targetRecord = ({ entry, path }: UiTarget) => ({
  hostTypeId: entry.id,
  propertyPath: path?.propertyPath ?? [],
})
