import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { AggregationRow, AggregationSource } from '#core/values/expressions/aggregation.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

/** Rows of a type that the package knows under several names, so that no expression can mean them. */
export type AmbiguousTypeRows = {
  readonly typeId: DomainTypeId
  readonly typeNames: readonly DomainTypeName[]
  readonly rowIds: readonly MountedRowId[]
}

export type AggregationInputs = {
  readonly typesById: ReadonlyMap<DomainTypeId, AggregationSource>
  readonly ambiguousRows: readonly AmbiguousTypeRows[]
}

const inputsOfResolver = new WeakMap<DeployInstanceResolver, AggregationInputs>()

/** The rows of types that expressions of a package calculate with. The resolver must be that of the package. */
export const collectResolverAggregationInputs = (
  bound: ProjectPackage,
  resolver: DeployInstanceResolver,
): AggregationInputs => cachedCompute(inputsOfResolver, resolver, () => inputsOf(bound, resolver))

function inputsOf({ pkg, project }: ProjectPackage, resolver: DeployInstanceResolver): AggregationInputs {
  const authored = [...resolver].filter((row) => row.kind === 'authored')
  const named = new Map<DomainTypeName, { readonly typeId: DomainTypeId; readonly rows: readonly MountedRow[] }>()
  const ambiguousRows: AmbiguousTypeRows[] = []
  for (const rows of Map.groupBy(authored, ({ type }) => PackageTypeKey.toKeyString(type)).values()) {
    const [{ type } = invariantViolation('Invariant violation: a group of rows has one')] = rows
    const { domainTypeId: typeId } = type
    const typeNames = resolver.resolverSourceTypeNameCandidatesFor(type)
    const name = resolver.resolverSourceTypeNameFor(type)
    if (name !== undefined) named.set(name, { typeId, rows })
    else if (typeNames.length > 1) ambiguousRows.push({ typeId, typeNames, rowIds: rows.map(({ id }) => id) })
  }

  // Expressions name types by the ids of the package's own declarations.
  const typeIds = new Map(Array.from(named, ([name, { typeId }]) => [name, typeId]))
  for (const [typeId, { resolved }] of project.typeIndex.resolvedTypesInPackage(pkg)) typeIds.set(resolved.name, typeId)
  return {
    typesById: new Map(
      Array.from(typeIds).flatMap(([name, typeId]) => {
        const snapshot = resolver.compiledSnapshotFor(name)
        if (snapshot === undefined) return []
        const properties = snapshot.resolved.effectiveProperties.ordered
        return [[typeId, { name, properties, rows: aggregationRows(named.get(name)?.rows ?? []) }] as const]
      }),
    ),
    ambiguousRows,
  }
}

export const aggregationRows = (rows: Iterable<MountedRow>): readonly AggregationRow[] =>
  Array.from(rows, (row) => ({ storedValue: (propertyId) => row.getValue(propertyId) }))
