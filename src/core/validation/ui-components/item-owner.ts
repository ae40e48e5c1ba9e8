import type { Catalog } from '#core/catalog/catalog.ts'
import { getProjectCanonicalContext } from '#core/model/canonical-types/canonical-context.ts'
import { readOwnedInlineDelegatedActions } from '#core/model/canonical-types/methods/owned-inline-actions.ts'
import type { ResolvedDelegatedAction } from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { type EffectiveProperties, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

/** What the items of a component read: the rows of a type, or the elements of a list inside them. */
export type UiItemOwner = {
  readonly name: string
  /** What the class of the type is called, and the lists from there, each of which adds its name. */
  readonly hostClassName: string
  readonly steps: readonly { readonly propertyName: PropertyName }[]
  /** Elements without a key are values of their row: no component can show one of them. */
  readonly isKeyed: boolean
  readonly rows: RowSourceCoordinate
  /** As the package of the component reads them. */
  readonly properties: EffectiveProperties
  /** As the generated class has them, with what other packages say about their parameters. */
  readonly actions: readonly ResolvedDelegatedAction[]
}

export type UiOwnerFailure = {
  readonly kind:
    | 'typeGone'
    /** A list on the way is gone, or holds something else now. */
    | 'listGone'
    /** The type builds on one that is gone, which its own page tells. */
    | 'sourceNotOperable'
}

/** The package whose components are looked at, in its project. */
export type UiComponentScope = { readonly bound: ProjectPackage; readonly catalog: Catalog }

const contextOf = ({ bound, catalog }: UiComponentScope) => getProjectCanonicalContext(bound.project, catalog)

export function uiItemOwnerOf(
  { hostTypeId, propertyPath: [first, ...rest] }: UiComponentTarget,
  scope: UiComponentScope,
): Result<UiItemOwner, UiOwnerFailure> {
  if (first === undefined) return ownerOfType(hostTypeId, scope)
  const { bound, catalog } = scope
  if (!bound.pkg.domainTypes.has(hostTypeId)) return Result.failure({ kind: 'typeGone' })
  const site = bound.resolveInlineElementSite(MountPath.inlineElement(MountPath.local(hostTypeId), [first, ...rest]))
  const host = bound.requireTypeResolution(bound.pkg, hostTypeId)
  if (host.canonicalType === undefined) return Result.failure({ kind: 'sourceNotOperable' })
  const rows = site.kind === 'success' ? mountedSiteRowSourceCoordinate(site.value) : undefined
  if (site.kind === 'failure' || rows?.kind !== 'inlineElement') return Result.failure({ kind: 'listGone' })
  const { schema, steps } = site.value
  const { structure } = bound.project
  return Result.success({
    name: schema.name,
    hostClassName: contextOf(scope).registry.resolveCanonicalEmitName(host.resolved),
    steps,
    isKeyed: steps.every(({ schema: { elementKey = [] } }) => elementKey.length > 0),
    rows,
    properties: InlineElementSchema.effectiveProperties(schema),
    actions: readOwnedInlineDelegatedActions({ schema, coordinate: rows, structure, catalog }).actions,
  })
}

function ownerOfType(typeId: DomainTypeId, scope: UiComponentScope): Result<UiItemOwner, UiOwnerFailure> {
  const { snapshotReader, registry } = contextOf(scope)
  const snapshot = snapshotReader.getCompiledSnapshotById(scope.bound.pkg, typeId)
  if (snapshot === undefined) return Result.failure({ kind: 'typeGone' })
  const { canonicalType, resolved, resolvedDelegatedActions } = snapshot
  if (canonicalType === undefined) return Result.failure({ kind: 'sourceNotOperable' })
  const known = new Set(resolvedDelegatedActions.map(({ authored }) => authored.stableKey))
  const ofClass = registry.composedEmitSnapshot(snapshot)?.resolvedDelegatedActions
  return Result.success({
    name: resolved.name,
    hostClassName: registry.resolveCanonicalEmitName(resolved),
    steps: [],
    isKeyed: true,
    rows: { kind: 'ordinary', type: canonicalType },
    properties: resolved.effectiveProperties,
    actions: ofClass?.filter(({ authored }) => known.has(authored.stableKey)) ?? resolvedDelegatedActions,
  })
}
