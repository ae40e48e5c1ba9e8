import type { OverlayBucket } from '#core/model/instances/instance-collections.ts'
import { OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import { requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError, InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { dropRedundantKeyCauses } from '#core/rows/checks/redundant-causes.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { type UnresolvedRowTypeKind, unresolvedRowTypeOf } from '#core/rows/identity/instance-type-resolution.ts'
import { cellReaderOf, type WrittenRows } from '#core/transforms/resource-facts/cell-readers.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { gradedCellError } from './cell-grades.ts'
import { type JudgedRows, missingInOwnRow, missingInRowsOfOthers } from './missing-values.ts'
import { rowFindings, type StoredRecord } from './row-findings.ts'
import { type ErrorsByRowKey, rowIdErrors } from './row-ids.ts'
import { rowPlanOf } from './row-plan.ts'
import { type ReferenceScope, referenceErrors, referenceScopeOf } from './row-references.ts'

/** What is wrong with the rows of one type, as far as one package can end it. */
export type InstanceValidation = {
  /** Row by row: those of the package, what it changes in others, then what others lack because of it. */
  readonly errors: readonly GradedCellError[]
  /** The package cannot read the type, and nothing else is told of its rows. */
  readonly typeIssue?: UnresolvedRowTypeKind
}

const validations = new WeakChainCache<InstanceValidation>()

const SOUND: InstanceValidation = { errors: [] }

/** Judged again as far as it follows from what changed. What stays the same is the same object. */
export function cachedInstanceValidation(written: WrittenRows): InstanceValidation {
  const bound = requirePackageRevision(written.project, written.pkg)
  const { project, pkg } = bound
  const { type, catalog } = written
  const view = writerViewsOf(project, type).resolutionOf(pkg.id)
  if (view.kind !== 'resolved') return { errors: [], typeIssue: unresolvedRowTypeOf(view.kind, pkg, type, project) }
  const { resolved } = view.resolution
  const authored = pkg.authoredInstances.getByType(type)
  const changes = pkg.overlayInstances.getByType(type)
  const composed = composeProjectRows(project, type)
  const composition = composed.kind === 'composed' ? composed.composition : undefined
  const references = referenceScopeOf(bound, resolved)
  const ids = rowIdErrors(bound, type)
  const inputs = [project.structure, catalog, authored, changes, composition ?? SOUND, ids, ...references.inputs]
  return cachedComputeWeakChain(validations, inputs, `${pkg.id}/${PackageTypeKey.toKeyString(type)}`, () => {
    const plan = rowPlanOf(resolved, catalog, pkg.isEditable)
    const judged = { project, catalog, pkg, type, resolved, plan, composition }
    const records = [...authored, ...changesInEffect(judged, changes)]
    const errors = dropRedundantKeyCauses([
      ...errorsOfRecords(judged, records, { references, ids }),
      ...errorsInRowsOfOthers(judged),
    ])
    return errors.length === 0 ? SOUND : { errors }
  })
}

/** Changes that reach no row have a finding of their type. */
function changesInEffect({ composition, pkg }: JudgedRows, changes: OverlayBucket): readonly OverlayDomainInstance[] {
  const written = changes.toArray().filter(OverlayDomainInstance.writesValues)
  if (written.length === 0 || composition === undefined) return written
  const withoutEffect = new Set(
    composition.overlayRecords.flatMap(({ packageId, overlay, outcome: { kind } }) =>
      packageId === pkg.id && (kind === 'unmatchedOverlay' || kind === 'overlayOnSuppressedRow') ? [overlay] : [],
    ),
  )
  return written.filter((overlay) => !withoutEffect.has(overlay))
}

const NOTHING: readonly InstanceCellError[] = []

function errorsOfRecords(
  judged: JudgedRows,
  records: readonly StoredRecord[],
  { references, ids }: { readonly references: ReferenceScope; readonly ids: ErrorsByRowKey },
): readonly GradedCellError[] {
  const ofReferences = referenceErrors(references, records)
  const errors: InstanceCellError[] = []
  for (const record of records) {
    const { values, lists } = rowFindings(judged.plan, record)
    const isRow = 'rowKey' in record
    errors.push(
      ...values,
      ...(isRow ? missingInOwnRow(judged, record) : NOTHING),
      ...lists,
      ...(ofReferences.get(record) ?? NOTHING),
      ...((isRow && ids.get(record.rowKey)) || NOTHING),
    )
  }
  if (errors.length === 0) return []
  const readerOf = cellReaderOf(judged)
  return errors.map((error) => gradedCellError(error, judged.type, readerOf))
}

function errorsInRowsOfOthers(judged: JudgedRows): readonly GradedCellError[] {
  const readers = new Map<PackageId, ReturnType<typeof cellReaderOf>>()
  return missingInRowsOfOthers(judged).flatMap(({ row: { authorPackageId, instance, overriddenBy }, errors }) => {
    // A value that nobody writes is missing where the author should have it.
    const writerOf = ({ propertyId }: InstanceCellError) => overriddenBy.get(propertyId) ?? authorPackageId
    const readerOf = (error: InstanceCellError) => {
      const writerId = writerOf(error)
      const ofWriter = cachedCompute(readers, writerId, () =>
        cellReaderOf({ ...judged, pkg: requirePackage(judged.project, writerId).pkg }),
      )
      return ofWriter(writerId === authorPackageId ? { ...error, rowKey: instance.rowKey } : error)
    }
    return errors.map((error) => gradedCellError(error, judged.type, readerOf))
  })
}
