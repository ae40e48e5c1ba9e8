/*
 * Turns each item of a UI component into a stored record with an id and the fields of its kind.
 * `uiItemRecord` checks the class name, has `itemFields` build the kind's own members and then
 * joins both under an id derived from the component's token. A missing field set means that a
 * condition or a button's action couldn't be resolved, and the item is dropped. Other mistakes are
 * recorded in `context.errors` while building goes on.
 */
import { uiItemToken } from '#cli/dsl/ledger/ledger-tokens.ts'
import type { UiItemSpec } from '#cli/dsl/module/definition-types.ts'
import type { BuiltUiItem } from '#cli/dsl/records/built-package.ts'
import { sortedNames } from '#cli/dsl/references/property-slots.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { UiComponentItemId } from '#core/values/names/identifiers.ts'
import { ComponentClassName } from '#core/values/names/names.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { templateLabelFields } from './template-labels.ts'
import { materializeUiCondition } from './ui-conditions.ts'
import { type UiItemContext, uiValueSource } from './ui-sources.ts'
import type { UiActionTarget } from './ui-targets.ts'

/** Nothing for an item that cannot be built, which was told. */
export function uiItemRecord(site: UiItemContext, item: UiItemSpec): BuiltUiItem | undefined {
  const { kind, componentClassName, name = componentClassName, description } = item
  // This only records errors; an item with a bad or repeated class name is still built, so
  // mistakes in its fields show up in the same run.
  checkComponentClassName(site, componentClassName)
  const fields = itemFields(site, item)
  // Returning before the id is worked out means that `ids` is never asked about an item that won't
  // exist.
  if (fields === undefined) return undefined
  const { ids, packageId } = site.context
  // The token rests on the class name, not on `name`. An item can be shown under another name and
  // keep its default id, while a new class name gives a new one.
  const token = uiItemToken(site.componentToken, componentClassName)
  const defaultId = UiComponentItemId.fromSeed(`uiItem:${packageId}:${token}`)
  const id = ids?.uiItemId(token, defaultId) ?? defaultId
  // An empty description is left out like a missing one. The fields come last in the spread.
  return { kind, id, name, componentClassName, ...(description && { description }), ...fields }
}

/** Each item becomes a class of its own. */
function checkComponentClassName(
  { context, typeName, seenClassNames }: UiItemContext,
  componentClassName: string,
): void {
  const checked = ComponentClassName.create(componentClassName)
  if (checked.kind === 'failure') {
    const { reason } = checked.error
    context.errors.push({ kind: 'invalidUiComponentClassName', typeName, componentClassName, reason })
  } else if (seenClassNames.has(componentClassName)) {
    context.errors.push({ kind: 'duplicateUiComponentClassName', typeName, componentClassName })
  }
  // Added even after a failure. A badly formed name used twice is reported as badly formed both
  // times, never as a duplicate, because the format is tested first.
  seenClassNames.add(componentClassName)
}

/**
 * Optional members are tested against undefined rather than for truth, so an empty fallback text
 * or a `clamp` of false is stored, and a member that wasn't written stays absent.
 */
function itemFields(site: UiItemContext, item: UiItemSpec): StoredRecord | undefined {
  const sourceOf = (source: Parameters<typeof uiValueSource>[1]) => uiValueSource(site, source, item.componentClassName)
  switch (item.kind) {
    case 'label':
    case 'countdown': {
      const { source, fallbackText } = item
      return { source: sourceOf(source), ...(fallbackText !== undefined && { fallbackText }) }
    }
    case 'value':
      return { source: sourceOf(item.source) }
    case 'image': {
      // An image without a written mode is stored with the default one spelled out, so a stored
      // image record always names its mode.
      const { source, imageMode = 'spriteResourcePath', fallback } = item
      return { source: sourceOf(source), imageMode, ...(fallback !== undefined && { fallback }) }
    }
    case 'gauge': {
      const { current, max, min, clamp } = item
      return {
        current: sourceOf(current),
        max: sourceOf(max),
        ...(min !== undefined && { min: sourceOf(min) }),
        ...(clamp !== undefined && { clamp }),
      }
    }
    case 'buttonAction':
      return buttonActionFields(site, item)
    case 'activeToggle':
    case 'interactable': {
      // A condition that can't be built takes the item with it, as undefined is passed on.
      const condition = materializeUiCondition(site, item.condition, item.componentClassName)
      return condition && { condition }
    }
    case 'templateLabel':
      return templateLabelFields(site, item)
    default:
      return assertNever(item)
  }
}

function buttonActionFields(site: UiItemContext, item: UiItemSpec<'buttonAction'>): StoredRecord | undefined {
  const { componentClassName, methodName, arguments: written = {} } = item
  // Arguments are built before the action is looked up, so a button with an unknown method still
  // has its argument mistakes reported. An argument with a badly formed name is left out and the
  // others stay.
  const args = Object.entries(written).flatMap(([parameterName, source]) => {
    const checked = KvxActionParameterName.create(parameterName)
    if (checked.kind === 'success') {
      return [{ parameterName, source: uiValueSource(site, source, componentClassName) }]
    }
    site.context.errors.push({
      kind: 'uiComponentButtonActionParameterInvalidFormat',
      typeName: site.typeName,
      componentClassName,
      parameterName,
      coreError: checked.error,
    })
    return []
  })
  const action = uiDelegatedAction(site, methodName, componentClassName)
  return action && { ...action, arguments: args }
}

function uiDelegatedAction(
  { context, typeName, actions }: UiItemContext,
  methodName: string,
  componentClassName: string,
): UiActionTarget | undefined {
  // A method the package declares itself takes precedence over a published one of the same name.
  const action = actions.declared.get(methodName) ?? actions.published.get(methodName)
  if (action !== undefined) {
    const { targetResource, targetActionKey } = action
    // Just these two members are picked, because entries in `declared` may be whole action
    // records, and the caller spreads the result into the stored item.
    return { targetResource, targetActionKey }
  }
  // Both lists of known methods go into the error, so that a message can show what could have been
  // written.
  context.errors.push({
    kind: 'uiComponentUnknownDelegatedAction',
    typeName,
    componentClassName,
    methodName,
    registeredMethods: sortedNames(actions.declared),
    publishedMethods: sortedNames(actions.published),
  })
  return undefined
}
