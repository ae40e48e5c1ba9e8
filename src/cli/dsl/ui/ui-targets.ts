/*
 * Resolves what a UI component shows, and which property names and actions its items may use
 * there. `uiComponentTarget` comes first and yields a `UiTarget`; `slotsOfUiTarget` and
 * `actionsOfUiTarget` then work from it. A target without a path is a type, one with a path is a
 * list inside that type, and this difference selects where slots and actions are read. Actions are
 * kept in two maps, those declared in this package and those published by another, both by method
 * name.
 */
import type { Target } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import type { BuiltResourceRef } from '#cli/dsl/records/built-package.ts'
import type { PublishedDelegatedAction } from '#cli/dsl/references/dependency-type.ts'
import type { InlinePath } from '#cli/dsl/references/inline-paths.ts'
import { resolveInlineTarget, slotsOfPath } from '#cli/dsl/references/mounts.ts'
import { type PropertySlots, slotsOfEntry } from '#cli/dsl/references/property-slots.ts'
import type { SurfaceInlineSchema } from '#cli/dsl/references/surface-document.ts'
import { entryOfType, isListTarget } from '#cli/dsl/references/type-entries.ts'
import { DomainTypeName } from '#core/values/names/names.ts'

/** What a component shows: a type of this package, or the records of a list inside it. */
export type UiTarget = {
  readonly typeName: string
  /**
   * For a list this is the entry of the type that hosts it, so the path is needed to tell the two
   * apart.
   */
  readonly entry: TypeEntry
  /** Absent for the type itself. */
  readonly path?: InlinePath
}

export type UiActionTarget = { readonly targetResource: BuiltResourceRef; readonly targetActionKey: string }

/** By method name. */
export type UiActions = {
  readonly declared: ReadonlyMap<string, UiActionTarget>
  readonly published: ReadonlyMap<string, UiActionTarget>
}

/** Nothing for a target that was told to lead nowhere. */
export function uiComponentTarget(context: BuildContext, target: Target): UiTarget | undefined {
  // For a list, the checks of name and registration apply to its host, as the path can only be
  // followed from there.
  const type = isListTarget(target) ? target.host : target
  const { name: typeName } = type
  // The format is tested before the lookup, so a badly formed name is reported as such and not as
  // an unknown type.
  const name = DomainTypeName.create(typeName)
  if (name.kind === 'failure') {
    context.errors.push({ kind: 'uiComponentTargetTypeInvalidFormat', typeName, coreError: name.error })
    return undefined
  }
  const entry = entryOfType(context, type)
  if (entry === undefined) {
    context.errors.push({ kind: 'uiComponentTargetTypeUnknown', typeName })
    return undefined
  }
  if (!isListTarget(target)) return { typeName: entry.name, entry }
  const { path } = resolveInlineTarget(context, target)
  if (path !== undefined) return { typeName: entry.name, entry, path }
  // The path is shown as it was written, joined with dots: host `Hero` with the path `skills`,
  // `effects` becomes `Hero.skills.effects`.
  const written = [typeName, ...target.propertyPath].join('.')
  context.errors.push({ kind: 'invalidBindingValue', context: `Unknown inline schema path ${written}` })
  return undefined
}

/** What the names of properties mean to the items of a component. */
export const slotsOfUiTarget = ({ typeName, entry, path }: UiTarget): PropertySlots =>
  path === undefined ? slotsOfEntry(entry) : slotsOfPath(typeName, path)

/** The delegated actions that the buttons of a component can call. */
export function actionsOfUiTarget(context: BuildContext, { typeName, entry, path }: UiTarget): UiActions {
  // Declared actions come from the built record of the type or from the schema of a list defined
  // in this package. The type's record exists only once `typeRecord` has run. A list that is
  // merely published has no declared actions, and `new Map(undefined)` gives an empty map for it.
  const schema = path === undefined ? entry.dto : path.facts.kind === 'local' ? path.facts.schema : undefined
  const declared = new Map(schema?.delegatedActions.map((action) => [action.methodName, action]))
  // A type can have both kinds at once, for example an overlay with actions of its own over a type
  // with published ones.
  if (path === undefined) return { declared, published: publishedActions(context, entry.publishedDelegatedActions) }
  // A list has one kind at most: for a local one the published map stays empty, for a published
  // one the declared map does.
  const published = path.facts.kind === 'published' ? schemaActions(context, path.facts.schema, typeName) : new Map()
  return { declared, published: publishedActions(context, published) }
}

/**
 * Reads the actions of a published list and drops those whose resource is neither master data nor
 * user data, with an error for each. A missing schema, or one without actions, gives an empty map
 * and no error.
 */
function schemaActions(
  context: BuildContext,
  schema: SurfaceInlineSchema | undefined,
  typeName: string,
): ReadonlyMap<string, PublishedDelegatedAction> {
  const actions = Object.entries(schema?.delegatedActions ?? {})
  // The filter also records errors, so it must run exactly once over the actions.
  const isKnown = ([methodName, { targetResource }]: (typeof actions)[number]): boolean => {
    const kind: string = targetResource.resourceKind
    if (kind === 'masterData' || kind === 'userData') return true
    const problem = `Invalid published action resource kind for ${typeName}.${methodName}`
    context.errors.push({ kind: 'invalidBindingValue', context: problem })
    return false
  }
  return new Map(actions.filter(isKnown))
}

/** A file names the resources of its own package without the package. */
const publishedActions = (
  { packageId }: BuildContext,
  actions: ReadonlyMap<string, PublishedDelegatedAction>,
): ReadonlyMap<string, UiActionTarget> =>
  new Map(
    [...actions].map(([methodName, { targetResource, targetActionKey }]) => {
      const { sourcePackageId, resourceKind, resourceId } = targetResource
      // References to this package's own resources are stored without a package id, so the ids
      // have to be compared here. With package p building, a resource from p becomes `local` and
      // one from q becomes `external` with q kept.
      const ref: BuiltResourceRef =
        sourcePackageId === packageId
          ? { kind: 'local', resourceKind, resourceId }
          : { kind: 'external', sourcePackageId, resourceKind, resourceId }
      return [methodName, { targetResource: ref, targetActionKey }]
    }),
  )
