import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { AuthoredDomainInstance, AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { requiresCell } from '#core/rows/checks/cell-rules.ts'
import type { ComposedRow, RowComposition } from '#core/rows/composition/row-composition.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import type { WrittenRows } from '#core/transforms/resource-facts/cell-readers.ts'
import { projectTargets } from '#core/transforms/transform-checks/overlays/transform-row-targets.ts'
import { cachedCompute, cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { RowPlan } from './row-plan.ts'
import { missingValues, namedProperty } from './row-values.ts'

type MissingValue = { readonly property: DomainTypeProperty; readonly error: InstanceCellError }

const missingInRows = new WeakMap<RowPlan, WeakMap<AuthoredDomainInstance, readonly MissingValue[]>>()

const NONE: readonly never[] = []

/** What the row lacks as it is sent. */
const missingIn = (plan: RowPlan, sent: AuthoredDomainInstance): readonly MissingValue[] =>
  plan.required.length === 0
    ? NONE
    : cachedComputeWeakPair(missingInRows, plan, sent, () => {
        const { id: instanceId, rowKey } = sent
        const cause = { kind: 'required', rowPackageEditable: plan.rowPackageEditable } as const
        const missing = missingValues(plan, MountedRow.of(sent)).map((property) => ({
          property,
          error: { kind: 'cell' as const, instanceId, rowKey, ...namedProperty(property), cause },
        }))
        return missing.length === 0 ? NONE : missing
      })

/** The rows of a type as one package is to judge them. */
export type JudgedRows = WrittenRows & {
  /** The type as the package declares it. */
  readonly resolved: ResolvedType
  readonly plan: RowPlan
  /** Absent when the rows of the project cannot be put together. */
  readonly composition: RowComposition | undefined
}

/** What a row of the package lacks, unless another package takes it away or makes it necessary. */
export function missingInOwnRow(judged: JudgedRows, record: AuthoredDomainInstance): readonly InstanceCellError[] {
  const changed = judged.composition && rowsChangedByOthers(judged.composition).get(record.rowKey)
  const row = changed?.authorPackageId === judged.pkg.id ? changed : undefined
  const missing = missingIn(judged.plan, row?.instance ?? record)
  return missing.length === 0 ? NONE : missing.filter((value) => isCausedHere(value, row, judged)).map(errorOf)
}

const errorOf = ({ error }: MissingValue): InstanceCellError => error

/** What one package has to end in a row of another one. */
export type ErrorsInRow = { readonly row: ComposedRow; readonly errors: readonly InstanceCellError[] }

/** What rows of other packages lack because this one takes it away, makes it necessary or declares it. */
export function missingInRowsOfOthers(judged: JudgedRows): readonly ErrorsInRow[] {
  const { composition, plan, resolved, pkg } = judged
  if (composition === undefined || plan.required.length === 0) return NONE
  const declaresRequired = plan.required.some(({ id }) => declaringPackageOf(id, resolved) === pkg.id)
  const rows = declaresRequired ? composition.rows : [...rowsChangedByOthers(composition).values()]
  return rows.flatMap((row) => {
    if (row.authorPackageId === pkg.id) return []
    const missing = missingIn(plan, row.instance).filter((value) => isCausedHere(value, row, judged))
    return missing.length === 0 ? [] : [{ row, errors: missing.map(withoutRowKey) }]
  })
}

const errorsWithoutRowKey = new WeakMap<InstanceCellError, InstanceCellError>()

/** Only rows of the package itself are found by their key. */
export const withoutRowKey = ({ error }: { readonly error: InstanceCellError }): InstanceCellError =>
  cachedCompute(errorsWithoutRowKey, error, ({ rowKey, ...cell }) => cell)

const changedRows = new WeakMap<RowComposition, ReadonlyMap<AuthoredValueRowKey, ComposedRow>>()

/** By their key. */
export const rowsChangedByOthers = (composition: RowComposition): ReadonlyMap<AuthoredValueRowKey, ComposedRow> =>
  composition.participants.length < 2
    ? NO_ROWS
    : cachedCompute(
        changedRows,
        composition,
        ({ rows }) =>
          new Map(rows.filter(({ overlays }) => overlays.length > 0).map((row) => [row.instance.rowKey, row])),
      )

const NO_ROWS: ReadonlyMap<AuthoredValueRowKey, ComposedRow> = new Map()

const declaringPackageOf = (propertyId: PropertyId, { properties }: ResolvedType): PackageId =>
  properties.requireDeclaringType(propertyId).packageId

/** Whether the judged package is the one that can end the lack. `row` is absent when no other package changes it. */
function isCausedHere({ property }: MissingValue, row: ComposedRow | undefined, judged: JudgedRows): boolean {
  const { project, pkg, type, resolved } = judged
  // Transforms of overlays give the actions that the row lacks.
  if (projectTargets(project).get(PackageTypeKey.toKeyString(type))?.filled.has(property.id)) return false
  if (row === undefined) return true
  const { authorPackageId, overriddenBy, overlays, instance } = row
  const taker = overriddenBy.get(property.id)
  if (taker !== undefined) return taker === pkg.id
  const author = writerViewsOf(project, type).resolutionOf(authorPackageId)
  const known = author.kind === 'resolved' ? author.resolution.resolved.effectiveProperties : undefined
  const asAuthorKnows = known?.byId.get(property.id)
  if (known === undefined || asAuthorKnows === undefined) return declaringPackageOf(property.id, resolved) === pkg.id
  const stored = project.getPackage(authorPackageId)?.authoredInstances.get(instance.rowKey)
  if (stored === undefined || requiresCell(asAuthorKnows, MountedRow.of(stored), known))
    return authorPackageId === pkg.id
  const { requirement } = asAuthorKnows
  const names = requirement.kind === 'conditional' ? propertyNamesOf(requirement.condition) : []
  const deciders = known.ordered.filter(({ name }) => names.includes(name)).map(({ id }) => overriddenBy.get(id))
  return overlays.findLast(({ packageId }) => deciders.includes(packageId))?.packageId === pkg.id
}
