/*
 * Walks the trees of master data and user data definitions and settles the id, location, parent
 * and mount name of each resource before its record is built. Both kinds share one walk,
 * planTrees, and differ in the rules handed to it. Master data must be planned first, because the
 * seed of a user data id takes in the default id of the linked master. Settled ids are also
 * written to the maps of the context, keyed by definition object. Problems are pushed to the
 * errors of the context, and the walk goes on with the remaining resources.
 */
import {
  type ArrayPlacement,
  createSiblingNumbers,
  resourceSegment,
  resourceTokenStem,
} from '#cli/dsl/ledger/ledger-tokens.ts'
import {
  isDirective,
  type MasterDataDefinition,
  type PackageSpec,
  type Target,
  type UserDataDefinition,
} from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { about } from '#cli/dsl/records/definition-places.ts'
import { entryOfType, isListTarget } from '#cli/dsl/references/type-entries.ts'
import { ParentRef, type ResourceId } from '#core/model/references/parent-ref.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'

/** A resource whose id is settled, before its record is built. */
type PlannedResource<Definition, Id extends ResourceId> = {
  /**
   * The very object from the package spec. Lookups go by its identity, so an equal copy would
   * count as another resource.
   */
  readonly definition: Definition
  readonly id: Id
  readonly location: { readonly service: string; readonly modelName: string }
  /**
   * Holds the settled id of the parent, not its default id.
   */
  readonly parent: ParentRef<Id>
  /** Nearest first. */
  readonly ancestors: readonly PlannedResource<Definition, Id>[]
  /** Absent without a mount of its own. */
  readonly semanticMountName: string | undefined
}

export type PlannedMasterData = PlannedResource<MasterDataDefinition, MasterDataResourceId>
export type PlannedUserData = PlannedResource<UserDataDefinition, UserDataResourceId>

/** Each resource before its children. */
type ResourcePlan = {
  readonly masterData: readonly PlannedMasterData[]
  readonly userData: readonly PlannedUserData[]
}

/**
 * Default ids follow from the names of a resource and of those around it, never from its place: what is inserted before
 * it must not take over its id.
 */
export function planResources(
  context: BuildContext,
  { masterDataResources = [], userDataResources = [] }: PackageSpec,
): ResourcePlan {
  const { packageId, ids, masterIdByDef, masterDefaultIdByDef, userIdByDef } = context
  const masterData = planTrees<MasterDataDefinition, MasterDataResourceId>(context, masterDataResources, {
    part: 'master',
    childrenOf: masterDataChildren,
    mountName: semanticMountName,
    // Asked before an id is settled, which is how a definition object met a second time is
    // noticed.
    isPlanned: (definition) => masterIdByDef.has(definition),
    settleId(definition, token, names, numbered) {
      // The seed is JSON and not joined text, so that the names "a", "bc" and "ab", "c" cannot run
      // together into the same seed.
      const defaultId = MasterDataResourceId.fromSeed(numbered(JSON.stringify(['masterData', packageId, ...names])))
      // What the ids of the context give for the token wins; without them the default id stands.
      const id = ids?.masterResourceId(token, defaultId) ?? defaultId
      masterIdByDef.set(definition, id)
      // Kept apart from the settled id because the seeds of linked user data build on it. They
      // stay the same even where the settled id differs from the default.
      masterDefaultIdByDef.set(definition, defaultId)
      return { id, defaultId }
    },
  })
  const userData = planTrees<UserDataDefinition, UserDataResourceId>(context, userDataResources, {
    part: 'user',
    // User data has no array children, so its resources are planned without a placement.
    childrenOf: (_, { spec }) => (spec.children ?? []).map((definition) => ({ definition })),
    // A list mount is named by its host alone here, whereas master data adds the property path to
    // the name.
    mountName: (_, mount) => semanticMountName(context, isListTarget(mount) ? mount.host : mount),
    isPlanned: (definition) => userIdByDef.has(definition),
    settleId(definition, token, names, numbered) {
      const { linkedMaster } = definition.spec
      // A linked master given as an object counts by its default id, anything else as written. An
      // object that was not planned gives undefined, which enters the seed as null, just like no
      // link at all.
      const linkedId = typeof linkedMaster === 'object' ? masterDefaultIdByDef.get(linkedMaster) : linkedMaster
      const seed = JSON.stringify(['userData', packageId, ...names, linkedId ?? null])
      const defaultId = UserDataResourceId.fromSeed(numbered(seed))
      const id = ids?.userResourceId(token, defaultId) ?? defaultId
      userIdByDef.set(definition, id)
      return { id, defaultId }
    },
  })
  return { masterData, userData }
}

/**
 * With a placement the child is an element of an array field; without one it hangs directly below
 * its parent.
 */
type Child<Definition> = { readonly definition: Definition; readonly placement?: ArrayPlacement }

type ResourceDefinition = MasterDataDefinition | UserDataDefinition

/**
 * What sets the two kinds apart during the walk. settleId has to record the definition where
 * isPlanned looks for it, otherwise a repeated definition would go unnoticed.
 */
type TreeRules<Definition, Id> = {
  readonly part: 'master' | 'user'
  readonly childrenOf: (context: BuildContext, definition: Definition) => readonly Child<Definition>[]
  readonly mountName: (context: BuildContext, mount: Target) => string
  readonly isPlanned: (definition: Definition) => boolean
  /** The names are those of the parent, of the resource and of the array field that holds it. */
  readonly settleId: (
    definition: Definition,
    token: string,
    names: readonly (string | null)[],
    numbered: (seed: string) => string,
  ) => { readonly id: Id; readonly defaultId: Id }
}

function planTrees<Definition extends ResourceDefinition, Id extends ResourceId>(
  context: BuildContext,
  roots: readonly Definition[],
  { part, childrenOf, mountName, isPlanned, settleId }: TreeRules<Definition, Id>,
): readonly PlannedResource<Definition, Id>[] {
  type Node = PlannedResource<Definition, Id>
  // What a resource needs from above: the token starts its own token, the default id enters its
  // seed, and the ancestors give its parent.
  type Above = { readonly token: string; readonly defaultId: string | null; readonly ancestors: readonly Node[] }
  const planned: Node[] = []
  // Made once per walk and used for all depths of it. Tokens and seeds are numbered separately.
  const numberedToken = createSiblingNumbers()
  const numberedSeed = createSiblingNumbers()

  // Children come back through here instead of calling planOne directly, so that each runs under
  // its own definition, inside the call for its parent.
  const plan = (child: Child<Definition>, above: Above): void =>
    about(context.errors, child.definition, () => planOne(child, above))

  function planOne({ definition, placement }: Child<Definition>, above: Above): void {
    const { model, mount } = definition.spec
    // An unresolved model yields an empty location and an error, but planning continues, so
    // problems in the children are reported as well.
    const location = modelLocation(context, model)
    // A second place would overwrite the id stored for the first. The repeat is left out along
    // with its children, which also ends the recursion for a definition that contains itself.
    if (isPlanned(definition)) {
      const problem = `${location.service}/${location.modelName} is used in more than one place: define one for each`
      context.errors.push({ kind: 'invalidBindingValue', context: problem })
      return
    }
    const mounted = mount && mountName(context, mount)
    const segment = resourceSegment({ ...location, semanticMountName: mounted, staticName: staticNameOf(definition) })
    const token = numberedToken(resourceTokenStem(above.token, segment, placement))
    // A root has [null, segment, null]; an element of the array "items" has the default id of its
    // parent, its segment and "items". The index stays out, so moving an element does not by
    // itself change these names.
    const names = [above.defaultId, segment, placement?.arrayProperty ?? null]
    const { id, defaultId } = settleId(definition, token, names, numberedSeed)
    const parent = parentRef(above.ancestors[0]?.id, placement)
    const node = { definition, id, location, parent, ancestors: above.ancestors, semanticMountName: mounted }
    // Added before the children are visited, which is what puts parents ahead of them in the plan.
    planned.push(node)
    const below = { token, defaultId, ancestors: [node, ...above.ancestors] }
    for (const child of childrenOf(context, definition)) plan(child, below)
  }

  // The part stands in for the token of a parent, and the null default id marks that there is
  // none.
  for (const definition of roots) plan({ definition }, { token: part, defaultId: null, ancestors: [] })
  return planned
}

function parentRef<Id extends ResourceId>(parentId: Id | undefined, placement?: ArrayPlacement): ParentRef<Id> {
  if (parentId === undefined) return ParentRef.root()
  // Placements come only from masterDataChildren, which has already refused invalid array names,
  // so the name is not tested for failure again.
  return placement === undefined
    ? ParentRef.direct(parentId)
    : ParentRef.arrayElement(parentId, KvxPropertyName.trusted(placement.arrayProperty), placement.index)
}

function masterDataChildren(
  context: BuildContext,
  { spec }: MasterDataDefinition,
): readonly Child<MasterDataDefinition>[] {
  const { children = [], arrayChildren = {} } = spec
  const elements = Object.entries(arrayChildren).flatMap(([arrayProperty, definitions = []]) => {
    // Passed over before the name is checked: a bad name with no elements raises no error.
    if (definitions.length === 0) return []
    const name = KvxPropertyName.create(arrayProperty)
    // Only this array field is lost, with all its definitions; the other children are still
    // planned.
    if (name.kind === 'failure') {
      context.errors.push({ kind: 'invalidArrayPropertyName', arrayProperty, coreError: name.error })
      return []
    }
    // The index is the position within this one array field and starts at 0 for each.
    return definitions.map((definition, index) => ({ definition, placement: { arrayProperty, index } }))
  })
  return [...children.map((definition) => ({ definition })), ...elements]
}

/** What the script calls the mounted type, as the record of the resource will have it too. */
function semanticMountName(context: BuildContext, mount: Target): string {
  // A list at the path ["lines"] of the type "Order" is called Order:["lines"].
  if (isListTarget(mount)) return `${semanticMountName(context, mount.host)}:${JSON.stringify(mount.propertyPath)}`
  return entryOfType(context, mount)?.name ?? mount.name
}

/** The fixed value of the field "name", which tells a resource from its siblings on the backend too. */
function staticNameOf({ spec }: ResourceDefinition): unknown {
  // The first static value wins, with bindings searched before domainPropertyBindings. A name
  // bound in another way does not count, and without a static one the result is undefined.
  const records = [spec.bindings, 'domainPropertyBindings' in spec ? spec.domainPropertyBindings : undefined]
  return records.flatMap((record) => {
    const directive = record?.name
    return isDirective(directive) && directive.kind === 'static' ? [directive.value] : []
  })[0]
}

function modelLocation({ catalog, errors }: BuildContext, model: unknown): PlannedMasterData['location'] {
  // A model that is no plain object is treated as one with both fields missing and ends in the
  // first error.
  const { service, modelName } = isPlainObject(model) ? model : {}
  if (typeof service !== 'string' || typeof modelName !== 'string') {
    errors.push({ kind: 'invalidModelRef', context: 'model requires { service, modelName }' })
    // The empty location lets the caller go on, the error having been pushed already.
    return { service: '', modelName: '' }
  }
  if (catalog.getModel(KvxServiceName.trusted(service), KvxModelName.trusted(modelName)) !== undefined) {
    return { service, modelName }
  }
  // A known service means that the model is at fault, so its models are offered; otherwise the
  // services of the catalog are.
  const known = catalog.getService(KvxServiceName.trusted(service))
  const remedy = known
    ? existingNames('models', modelName, [...known.models.keys()])
    : existingNames(
        'services',
        service,
        Array.from(catalog, ({ serviceName }) => serviceName),
      )
  errors.push({ kind: 'invalidModelRef', context: `Unknown model: ${service}/${modelName}${remedy}` })
  return { service: '', modelName: '' }
}

/** A script's author has no list of them. */
function existingNames(kind: 'models' | 'services', written: string, names: readonly string[]): string {
  // The full list appears only when no near name is found, and sorting makes a copy that leaves
  // the given names in their order.
  const nearest = nearestName(written, names)
  return nearest === undefined ? ` (${kind}: ${names.toSorted().join(', ')})` : `. Did you mean ${nearest}?`
}
