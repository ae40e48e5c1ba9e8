/*
 * Builds the UI components a package defines, one after another in the order written. Each
 * definition has its target resolved, is checked against the tokens already seen, receives an id
 * and then has its items built within a shared `site`. Definitions that fail the first two steps
 * push an error and add nothing to the result. Components showing a list inside a type also yield
 * a semantic target, which ties the component id to the property names in the script.
 */
import { uiComponentToken, uiDefinitionToken } from '#cli/dsl/ledger/ledger-tokens.ts'
import type { PackageSpec, UiComponentDefinitionSpec } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltUiComponent, SemanticUiTarget } from '#cli/dsl/records/built-package.ts'
import { about } from '#cli/dsl/records/definition-places.ts'
import { UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import { targetRecord } from './ui-conditions.ts'
import { uiItemRecord } from './ui-items.ts'
import { actionsOfUiTarget, slotsOfUiTarget, uiComponentTarget } from './ui-targets.ts'

type UiComponentRecords = {
  readonly uiComponents: readonly BuiltUiComponent[]
  /** What the script calls the lists that components show. */
  readonly semanticTargets: readonly SemanticUiTarget[]
}

export function materializeUiComponents(
  context: BuildContext,
  { uiComponents: definitions = [] }: PackageSpec,
): UiComponentRecords {
  const uiComponents: BuiltUiComponent[] = []
  const semanticTargets: SemanticUiTarget[] = []
  const seenTokens = new Set<string>()
  for (const definition of definitions) about(context.errors, definition, () => materialize(definition))
  return { uiComponents, semanticTargets }

  function materialize({ target: written, spec }: UiComponentDefinitionSpec): void {
    const target = uiComponentTarget(context, written)
    // `uiComponentTarget` has already pushed the error by now.
    if (target === undefined) return
    const { typeName, path } = target
    const componentToken = uiComponentToken(typeName, path?.propertyNames ?? [])
    // A type and a path of property names may have one component. A second definition is dropped
    // before its items are read, so mistakes inside them aren't reported until the duplicate is
    // gone.
    if (seenTokens.has(componentToken)) {
      context.errors.push({ kind: 'duplicateUiComponentDefinition', typeName, componentName: typeName })
      return
    }
    seenTokens.add(componentToken)
    // The class-name set is fresh for each component, so class names must be unique within a
    // component and may recur in another.
    const site = {
      context,
      typeName,
      componentToken,
      slots: slotsOfUiTarget(target),
      actions: actionsOfUiTarget(context, target),
      seenClassNames: new Set<string>(),
    }
    const id = definitionId(context, componentToken)
    if (path !== undefined) semanticTargets.push({ componentId: id, propertyNames: path.propertyNames })
    // Items that can't be built come back undefined; `?? []` makes `flatMap` leave them out and
    // keep the order of the rest.
    const items = spec.items.flatMap((item) => uiItemRecord(site, item) ?? [])
    uiComponents.push({ id, target: targetRecord(target), items })
  }
}

/**
 * The default id is derived from the package id and the token without its `ui:` prefix, so
 * changing either changes it. A token `ui:Hero` in package p gives the seed `uiComponent:p:Hero`.
 * When `ids` is present, it is offered the default and its answer wins.
 */
function definitionId({ ids, packageId }: BuildContext, componentToken: string): UiComponentDefinitionId {
  const shown = componentToken.slice('ui:'.length)
  const defaultId = UiComponentDefinitionId.fromSeed(`uiComponent:${packageId}:${shown}`)
  return ids?.uiDefinitionId(uiDefinitionToken(componentToken), defaultId) ?? defaultId
}
