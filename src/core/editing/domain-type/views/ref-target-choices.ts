/*
 * Works out which types a reference declared in a package may point at, what that package calls
 * them, and which of them a reference most likely means. The list of choices is computed once for
 * a project structure and package, and the other two functions build on it. Ranking takes such a
 * list and moves the targets whose rows match stored values to the front. Naming merges the lists
 * of two packages into one map by type id.
 */
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { LocalizedDisplayDto } from '#core/values/types/localized-display.ts'

/** A type that references of a package may point at. */
export type RefTargetChoice = {
  readonly id: DomainTypeId
  /** At the root. */
  readonly type: PackageTypeKey
  /**
   * Taken from the root type, so it differs from `displayName` where the package extends the type
   * under another name: `Item` shown as `Thing`.
   */
  readonly name: DomainTypeName
  /** As the package itself calls it. */
  readonly displayName: DomainTypeName
  readonly localizedDisplay: LocalizedDisplayDto
}

const choicesOfStructure = new WeakChainCache<readonly RefTargetChoice[]>()

/** By name. A name that several types of other packages share is none of them, and neither is one of an own type. */
export const listRefTargetChoicesInPackage = (pkg: Package, project: Project): readonly RefTargetChoice[] =>
  cachedComputeWeakChain(choicesOfStructure, [project.structure], pkg.id, () => choicesOf(pkg, project))

function choicesOf(pkg: Package, { typeIndex, dependencyGraph }: Project): readonly RefTargetChoice[] {
  // Extensions are left out here because they lead to a type that some package declares as local.
  // The set keeps an id that two packages share from being handled twice.
  const ids = new Set(
    dependencyGraph
      .getDependencyClosurePackages(pkg)
      .flatMap(({ domainTypes }) => domainTypes.toArray().flatMap(({ kind, id }) => (kind === 'local' ? [id] : []))),
  )
  const hosted: RefTargetChoice[] = []
  const others = new Map<DomainTypeName, RefTargetChoice[]>()
  for (const id of ids) {
    const type = typeIndex.canonicalType(pkg, id)
    const root = type && typeIndex.resolveCanonicalType(pkg, type)?.domainType
    const naming = typeIndex.resolveClosureTypeNaming(pkg, id)
    // An id that does not lead to one type with a name in this package is no choice.
    if (type === undefined || root === undefined || naming === undefined) continue
    const { name } = root
    const localizedDisplay = root.localizedDisplay.texts
    if (naming.kind === 'hosted') {
      const { declaration } = naming
      const texts = declaration.localizedDisplay.textsOver(localizedDisplay)
      // Hosted types skip the name check below, so an own type stays although another package has
      // one of the same name.
      hosted.push({ id, type, name, displayName: declaration.name, localizedDisplay: texts })
    } else others.set(name, [...(others.get(name) ?? []), { id, type, name, displayName: name, localizedDisplay }])
  }
  const ownNames = new Set(pkg.domainTypes.toArray().map(({ name }) => name))
  // With `Twin` in two other packages the list under that name has two entries, and both are
  // dropped.
  const named = Array.from(others, ([name, choices]) => (ownNames.has(name) || choices.length > 1 ? [] : choices))
  return [...hosted, ...named.flat()].toSorted(
    (a, b) => compareIdentifierOrdinal(a.name, b.name) || compareIdentifierOrdinal(a.displayName, b.displayName),
  )
}

/** So many values tell well enough where a reference leads. */
const SAMPLED_VALUES = 20

const likely = new WeakChainCache<readonly RefTargetChoice[]>()

/** The type to whose rows the values of the property lead stands first. */
export function likelyTargetsFirst(
  targets: readonly RefTargetChoice[],
  property: PackageTypeKey & { readonly propertyId: PropertyId },
  project: Project,
): readonly RefTargetChoice[] {
  const { propertyId, ...declaration } = property
  const key = `${PackageTypeKey.toKeyString(declaration)}/${propertyId}`
  // Rows decide the order, so the cache hangs on the project and not on its structure. It also
  // hangs on the identity of `targets`: a list built anew for a call would miss it.
  return cachedComputeWeakChain(likely, [project, targets], key, () => {
    const rowsOf = (type: PackageTypeKey) =>
      Array.from(project).flatMap(({ authoredInstances }) => authoredInstances.getByType(type).toArray())
    // Strings are picked before the cut, so other values do not use up the sample. Repeated values
    // count towards the 20 but are sought once.
    const sought = new Set(
      rowsOf(project.typeIndex.rowTypeOf(declaration))
        .flatMap(({ values }) => values.get(propertyId) ?? [])
        .filter((value) => typeof value === 'string')
        .slice(0, SAMPLED_VALUES),
    )
    if (sought.size === 0) return targets
    const found = new Map(
      targets.map((target) => [target, rowsOf(target.type).filter(({ id }) => sought.has(id)).length]),
    )
    // The sort is stable, so targets with equally many hits keep the order they came in.
    return targets.toSorted((a, b) => (found.get(b) ?? 0) - (found.get(a) ?? 0))
  })
}

/** What references of a package call their types. Those that `viewer` extends itself have the name that they have there. */
export function refTargetNames(
  pkg: Package,
  project: Project,
  viewer: Package = pkg,
  nameOf: (choice: RefTargetChoice) => string = ({ displayName }) => displayName,
): ReadonlyMap<DomainTypeId, string> {
  // Without this filter a viewer that merely sees `Item` would put that name over the `Thing` of
  // the package.
  const extended = listRefTargetChoicesInPackage(viewer, project).filter(
    ({ name, displayName }) => name !== displayName,
  )
  // Later entries win in a map, so the viewer's own names must come last.
  return new Map(
    [...listRefTargetChoicesInPackage(pkg, project), ...extended].map((choice) => [choice.id, nameOf(choice)]),
  )
}
