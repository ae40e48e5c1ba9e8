import type { Catalog } from '#core/catalog/catalog.ts'
import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import {
  type DelegatedActionDiagnostic,
  flattenDelegatedActionDiagnostics,
} from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import {
  buildResolvedDelegatedActions,
  delegatedActionCatalogContextOf,
  type ResolvedDelegatedAction,
} from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import { NO_CATALOG } from '#core/model/compiled-types/enrichment-cache.ts'
import { createHostNames } from '#core/model/compiled-types/host-references.ts'
import { buildPackageResourceIndex } from '#core/model/compiled-types/resource-index.ts'
import { createTargetLookup, type TargetLookup } from '#core/model/compiled-types/target-lookups.ts'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { InlineElementPath } from '#core/model/instances/inline-element-slot.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type InlineElementRowSource, RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** The delegated actions of the elements of an inline list. */
type InlineDelegatedActions = {
  readonly coordinate: InlineElementRowSource
  readonly actions: readonly ResolvedDelegatedAction[]
  readonly diagnostics: readonly DelegatedActionDiagnostic[]
}

type OwnedInlineDelegatedActions = Omit<InlineDelegatedActions, 'actions'> & {
  /** From the type down to the list. */
  readonly propertyNames: readonly PropertyName[]
}

/** For every inline list that the package declares in the type, on every level. */
export const ownedInlineElementDelegatedActions = (
  bound: ProjectPackage,
  snapshot: CompiledSnapshot,
  catalog?: Catalog,
): readonly OwnedInlineDelegatedActions[] =>
  inlineSchemaPaths(snapshot.resolved.effectiveProperties.ordered).flatMap((propertyPath) => {
    const site = bound.resolveInlineElementSite(MountPath.inlineElement(MountPath.local(snapshot.id), propertyPath))
    if (site.kind === 'failure') return []
    const coordinate = mountedSiteRowSourceCoordinate(site.value)
    if (coordinate?.kind !== 'inlineElement' || coordinate.declaringHost.packageId !== bound.pkg.id) return []
    const { schema, steps } = site.value
    const { structure } = bound.project
    const { diagnostics } = readOwnedInlineDelegatedActions({ schema, coordinate, structure, catalog })
    return [{ propertyNames: steps.map(({ propertyName }) => propertyName), coordinate, diagnostics }]
  })

/** Each list stands before those inside its elements. */
const inlineSchemaPaths = (properties: readonly DomainTypeProperty[]): readonly InlineElementPath[] =>
  properties.flatMap(({ id, type }): readonly InlineElementPath[] => {
    const schema = elementSchemaOf(type)
    if (schema === undefined) return []
    const nested = inlineSchemaPaths(InlineElementSchema.effectiveProperties(schema).ordered)
    return [[id], ...nested.map((path): InlineElementPath => [id, ...path])]
  })

type InlineActionRequest = {
  readonly schema: InlineElementSchema
  readonly coordinate: InlineElementRowSource
  /** Of the project in which the package stands that declares the list. */
  readonly structure: ProjectStructure
  readonly catalog: Catalog | undefined
}

const actionsOfSchema = new WeakChainCache<InlineDelegatedActions>()

export function readOwnedInlineDelegatedActions(request: InlineActionRequest): InlineDelegatedActions {
  const { schema, coordinate, structure, catalog } = request
  if (schema.delegatedActions.size === 0) return { coordinate, actions: [], diagnostics: [] }
  return cachedComputeWeakChain(
    actionsOfSchema,
    [structure, schema, catalog ?? NO_CATALOG],
    RowSourceCoordinate.key(coordinate),
    () => compileOwnedInlineDelegatedActions(request),
  )
}

function compileOwnedInlineDelegatedActions(request: InlineActionRequest): InlineDelegatedActions {
  const { schema, coordinate, catalog } = request
  const lookup = createElementTargetLookup(request)
  const actions = buildResolvedDelegatedActions({
    delegatedActions: schema.delegatedActions.toArray().map((authored) => ({ origin: 'authored', authored })),
    hostProperties: InlineElementSchema.effectiveProperties(schema),
    targetLookups: { authored: lookup, inherited: lookup },
    catalogContext: delegatedActionCatalogContextOf(catalog),
  })
  return { coordinate, actions, diagnostics: flattenDelegatedActionDiagnostics(actions) }
}

/** Finds resources of all packages that the declaring one reads. */
function createElementTargetLookup({ schema, coordinate, structure, catalog }: InlineActionRequest): TargetLookup {
  const declaringPackageId = coordinate.declaringHost.packageId
  const names = createHostNames({
    properties: InlineElementSchema.effectiveProperties(schema),
    declaringPackageOf: () => declaringPackageId,
    typeIndex: structureTypeIndexOf(structure),
  })
  const lookups = new Map<PackageStructure, TargetLookup>()
  return (ref) => {
    const target = structure.get(ref.sourcePackageId)
    if (target === undefined || !structure.dependencies.closureIncludes(declaringPackageId, target.id)) {
      return { kind: 'notFound' }
    }
    const lookup = cachedCompute(lookups, target, () =>
      createTargetLookup({
        catalog,
        index: buildPackageResourceIndex(target),
        host: { kind: 'inlineElement', mountsHost: createElementMountMatcher(structure, target, coordinate) },
        names,
      }),
    )
    return lookup(ref)
  }
}

/** Tells whether a mount of the package reads the elements of the list. */
function createElementMountMatcher(
  structure: ProjectStructure,
  pkg: PackageStructure,
  { hostType, declaringHost, propertyPath }: InlineElementRowSource,
): (mountPath: MountPath) => boolean {
  const typeIndex = structureTypeIndexOf(structure)
  const resolutionAt = (mountPath: MountPath) => {
    const route = MountPath.typeRoute(mountPath)
    if (route.kind === 'local') return typeIndex.resolvedTypeInPackage(pkg, route.typeId)
    const found = typeIndex.resolveDependencyMount(pkg, route)
    return found.kind === 'resolved'
      ? typeIndex.resolvedTypeInPackage(found.match.pkg, found.match.domainType.id)
      : undefined
  }
  return (mountPath) => {
    if (mountPath.kind !== 'inlineElement' || mountPath.propertyPath.join() !== propertyPath.join()) return false
    const host = resolutionAt(mountPath)
    const declaring = host?.resolved.properties.getDeclaringType(propertyPath[0])
    return (
      host?.canonicalType !== undefined &&
      declaring !== undefined &&
      PackageTypeKey.equals(host.canonicalType, hostType) &&
      PackageTypeKey.equals(declaring, declaringHost)
    )
  }
}
