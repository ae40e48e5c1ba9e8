/*
 * Collects, for one resolver, the rows and properties of the types that a package declares, and
 * the rows that it reaches under more than one name. Authored rows are grouped by their own type
 * first; each declared type then looks up its group by canonical type. Results are kept per
 * resolver.
 */
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { AggregationRow, AggregationSource } from '#core/values/expressions/aggregation.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** Rows of a type that the package reads under several names. */
type AmbiguousTypeRows = {
  /**
   * The type that the rows themselves carry, which can belong to another package than the one that
   * reads them.
   */
  readonly typeId: DomainTypeId
  readonly typeNames: readonly DomainTypeName[]
  readonly rowIds: readonly MountedRowId[]
}

export type AggregationInputs = {
  readonly typesById: ReadonlyMap<DomainTypeId, AggregationSource>
  readonly ambiguousRows: readonly AmbiguousTypeRows[]
}

/**
 * The package is not part of the key: a second call with the same resolver gets the first result,
 * whatever package it passes. The weak map lets an entry go together with its resolver.
 */
const inputsOfResolver = new WeakMap<DeployInstanceResolver, AggregationInputs>()

/** The rows of types that expressions of a package calculate with. The resolver must be that of the package. */
export const collectResolverAggregationInputs = (
  bound: ProjectPackage,
  resolver: DeployInstanceResolver,
): AggregationInputs => cachedCompute(inputsOfResolver, resolver, () => inputsOf(bound, resolver))

function inputsOf({ pkg, project }: ProjectPackage, resolver: DeployInstanceResolver): AggregationInputs {
  // Elements of inline lists are mounted rows too, but have no type of their own to group by.
  const authored = [...resolver].filter((row) => row.kind === 'authored')
  const rowsOfTypes = Map.groupBy(authored, ({ type }) => PackageTypeKey.toKeyString(type))
  const rowsOf = (type: PackageTypeKey): readonly MountedRow[] =>
    rowsOfTypes.get(PackageTypeKey.toKeyString(type)) ?? []
  // Types are made distinct first, so each is told once however many rows it has.
  const ambiguousRows = PackageTypeKey.distinct(authored.map((row) => row.type)).flatMap((type) => {
    const typeNames = resolver.resolverSourceTypeNameCandidatesFor(type)
    return typeNames.length > 1
      ? [{ typeId: type.domainTypeId, typeNames, rowIds: rowsOf(type).map(({ id }) => id) }]
      : []
  })
  // Expressions name types by the package's own declarations, whatever name its resources read the rows under.
  const typesById = new Map<DomainTypeId, AggregationSource>()
  for (const [typeId, { resolved, canonicalType }] of project.typeIndex.resolvedTypesInPackage(pkg)) {
    // A type without a compiled snapshot has no known properties and is left out of the map
    // altogether.
    const snapshot = resolver.compiledSnapshotFor(resolved.name)
    if (snapshot === undefined) continue
    // An overlay finds the rows of the type it stands for: `Ware` over `base.Item` gets the rows
    // `a` and `b`. Without a canonical type the source stays, with no rows.
    const rows = aggregationRows(canonicalType === undefined ? [] : rowsOf(canonicalType))
    typesById.set(typeId, { name: resolved.name, properties: snapshot.resolved.effectiveProperties.ordered, rows })
  }
  return { typesById, ambiguousRows }
}

/**
 * Values are read from the row on demand, by property id, not copied here.
 */
export const aggregationRows = (rows: Iterable<MountedRow>): readonly AggregationRow[] =>
  Array.from(rows, (row) => ({ storedValue: (propertyId) => row.getValue(propertyId) }))
