/*
 * Finds the rows in which a source ends, once its scopes have led to a resource. A direct source
 * names its mount, which must agree with the rows of the last scope; a chain starts at the rows of
 * the resource and moves on with each reference. All mounts are resolved in the package of the
 * reached resource, also behind references.
 */
import type { BindingSource, DirectTerminal, IdRefTerminal, ReferenceHop } from '#core/model/bindings/binding-source.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { type MountShape, mountShapeAt } from './mount-shape.ts'
import type { BindingSourceIssue, ReferenceChainIssue } from './source-issues.ts'
import { effectiveMountOf, type ReachedResource } from './source-scopes.ts'

/** The rows in which a source ends. */
export type TerminalSelection = {
  readonly selected: MountShape
  /** The rows from which the walk leaves; without references those of the property. */
  readonly sourceRootMountPath: MountPath
  readonly refDisplayPath: readonly PropertyName[]
  /** Only for a chain of references. */
  readonly departureCoordinate?: RowSourceCoordinate
}

const UNRESOLVABLE: Result<never, BindingSourceIssue> = Result.failure({ kind: 'mountPathUnresolvable' })

/** `reached` is the resource to which the scopes of the source lead. */
export const resolveTerminalSelection = (
  source: BindingSource,
  reached: ReachedResource,
  scopeStart = 0,
): Result<TerminalSelection, BindingSourceIssue> =>
  source.terminal.kind === 'direct'
    ? resolveDirectSource(source, source.terminal, reached, scopeStart)
    : resolveRefChain(source.terminal, reached)

function resolveDirectSource(
  { scopes }: BindingSource,
  { mountPath }: DirectTerminal,
  reached: ReachedResource,
  scopeStart: number,
): Result<TerminalSelection, BindingSourceIssue> {
  const { bound, resource } = reached
  const selected = mountShapeAt(bound, mountPath)
  if (selected === undefined) return UNRESOLVABLE
  const selection = { selected, sourceRootMountPath: mountPath, refDisplayPath: [] }
  const lastScope = scopes.slice(scopeStart).at(-1)
  // Without scopes the mount is accepted as it stands, even when the resource has other rows;
  // classifyUserDataBindingSources makes that comparison for user data.
  if (lastScope === undefined) return Result.success(selection)
  // A parent must have a mount of its own, while a resource of a dependency may take its rows
  // over.
  const actualMount = lastScope.kind === 'parent' ? resource.ownMountPath : effectiveMountOf(reached)
  const provider = mountShapeAt(bound, actualMount)
  if (actualMount === undefined || provider === undefined) return UNRESOLVABLE
  // Compares the rows and not the paths, so two mounts that lead to the same rows agree.
  if (RowSourceCoordinate.equals(provider.coordinate, selected.coordinate)) return Result.success(selection)
  // Only a parent gets the detailed mismatch. It still occurs here for cases that
  // checkBindingSourceProvider lets pass, such as a parent mounted at Item/tags with a source that
  // reads Item.price, or a parent behind a dependency scope.
  if (lastScope.kind === 'dependencyResource') return UNRESOLVABLE
  const { parentResourceId } = lastScope
  return Result.failure({
    kind: 'parentProviderInvalid',
    packageId: bound.pkg.id,
    issue: { code: 'bindingParentMountTypeMismatch', parentResourceId, actualMount, expectedMount: mountPath },
  })
}

function resolveRefChain(
  { refChain }: IdRefTerminal,
  reached: ReachedResource,
): Result<TerminalSelection, BindingSourceIssue> {
  const { bound } = reached
  const sourceRootMountPath = effectiveMountOf(reached)
  const departure = mountShapeAt(bound, sourceRootMountPath)
  if (sourceRootMountPath === undefined || departure === undefined) return UNRESOLVABLE
  // Carries the position from hop to hop, so the references must be followed in order. From the
  // rows of Quest, "item" moves it to Item and "shop" to Shop, which gives the display path item,
  // shop.
  let selected = departure
  const names = Result.traverse(refChain, (hop, hopIndex): Result<PropertyName, BindingSourceIssue> => {
    const followed = followReference(bound, selected, hop)
    if (typeof followed === 'string') {
      return Result.failure({
        kind: 'refChainInvalid',
        hopIndex,
        refPropertyId: hop.refPropertyId,
        reason: followed,
      })
    }
    selected = followed.target
    return Result.success(followed.name)
  })
  // Reads the position only after all hops have succeeded; the departure stays at the first rows.
  return Result.map(names, (refDisplayPath) => ({
    selected,
    sourceRootMountPath,
    refDisplayPath,
    departureCoordinate: departure.coordinate,
  }))
}

/**
 * Gives a reason in place of a target when the hop fails, which the caller tells apart by its
 * being a string.
 */
function followReference(
  bound: ProjectPackage,
  { site }: MountShape,
  { refPropertyId, targetMountPath }: ReferenceHop,
): { readonly name: PropertyName; readonly target: MountShape } | ReferenceChainIssue['reason'] {
  const property = mountedSiteEffectiveProperties(site).byId.get(refPropertyId)
  if (property === undefined) return 'propertyMissing'
  if (property.type.kind !== 'ref') return 'notRef'
  // The stored target mount is not relied on alone: the reference may have been pointed at another
  // type since, so both are resolved and compared.
  const type = bound.refTargetTypeForProperty(site, refPropertyId)
  const target = mountShapeAt(bound, targetMountPath)
  if (type === undefined || target === undefined) return 'targetUnresolvable'
  const { coordinate } = target
  // The elements of a list are never the target of a reference, whatever type holds them.
  const isTarget = coordinate.kind === 'ordinary' && PackageTypeKey.equals(coordinate.type, type)
  return isTarget ? { name: property.name, target } : 'targetMismatch'
}
