/*
 * Judges the stored rows of one type from the standpoint of one package and yields graded cell
 * errors, or a type issue when that package cannot resolve the type. `judgementOf` gathers what
 * the result depends on and wraps the longer work in a generator; the two exported functions run
 * it in one go or with pauses, and share one cache. Within it, the package's own records are
 * judged first, then errors in rows of other packages are added, and the joined list is thinned in
 * several passes.
 */
import { sentRevision } from '#core/deploy/reads/sent-values.ts'
import type { OverlayBucket } from '#core/model/instances/instance-collections.ts'
import { OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError, InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import {
  dropConsequences,
  dropIdsOfFaultyKeys,
  dropRedundantKeyCauses,
  dropValuesOfUnfitMembers,
} from '#core/rows/checks/redundant-causes.ts'
import type { RowRecordOutcome } from '#core/rows/composition/overlay-evaluation.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { type UnresolvedRowTypeKind, unresolvedRowTypeOf } from '#core/rows/identity/instance-type-resolution.ts'
import type { WrittenRows } from '#core/transforms/resource-facts/cell-readers.ts'
import {
  cachedCompute,
  cachedComputeWeakChain,
  peekWeakChain,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import { type PackageId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { atOnce, ROWS_A_STEP, type Steps } from '#core/values/steps.ts'
import { type AssetRecords, assetRecordErrors, assetRecordsOf, targetsInRecords } from './asset-records.ts'
import { catalogErrorsInRowsOfOthers, catalogErrorsOf } from './catalog-errors.ts'
import { cellGrader } from './cell-grades.ts'
import { deployedIdErrors } from './deployed-ids.ts'
import { type JudgedRows, missingInOwnRow, missingInRowsOfOthers } from './missing-values.ts'
import { replacedRowErrors } from './replaced-rows.ts'
import { rowFindings, type StoredRecord } from './row-findings.ts'
import { type ErrorsByRow, rowIdErrors } from './row-ids.ts'
import { rowPlanOf } from './row-plan.ts'
import { type ReferenceScope, referenceErrors, referenceScopeOf } from './row-references.ts'
import { unsentValues } from './unsent-values.ts'

/** What is wrong with the rows of one type, as far as one package can end it. */
export type RowsValidation = {
  /** Row by row: those of the package, what it changes in others, then what others lack because of it. */
  readonly errors: readonly GradedCellError[]
  /** The package cannot read the type, and nothing else is told of its rows. */
  readonly typeIssue?: UnresolvedRowTypeKind
}

/**
 * Filled by both exported functions, so a result that was worked out in steps is found by the call
 * that runs at once, and the other way round.
 */
const validations = new WeakChainCache<RowsValidation>()

/**
 * One shared object for results without errors, so that a new judgement that again finds nothing
 * gives the same object to whoever compares by identity.
 */
const SOUND: RowsValidation = { errors: [] }

/** Judged again as far as it follows from what changed. What stays the same is the same object. */
export function cachedInstanceValidation(written: WrittenRows): RowsValidation {
  const found = judgementOf(written)
  // Only a finished `RowsValidation` has `errors`; a judgement that still has to run has `inputs`
  // and `judge` instead.
  if ('errors' in found) return found
  return cachedComputeWeakChain(validations, found.inputs, found.variant, () => atOnce(found.judge()))
}

/** The same with pauses, in which a window can draw. */
export function* judgeInstancesInSteps(written: WrittenRows): Steps<RowsValidation> {
  const found = judgementOf(written)
  if ('errors' in found) return found
  // Looked up before running, because the judgement pauses and so cannot run inside the plain
  // callback that fills the cache.
  const known = peekWeakChain(validations, found.inputs, found.variant)
  if (known !== undefined) return known
  const validation = yield* found.judge()
  // Stored under the same inputs and variant as in `cachedInstanceValidation`. The callback only
  // hands over the finished value.
  return cachedComputeWeakChain(validations, found.inputs, found.variant, () => validation)
}

type Judgement = {
  /** All that it follows from. */
  readonly inputs: readonly object[]
  /**
   * Package and type, for the input objects alone do not name them.
   */
  readonly variant: string
  readonly judge: () => Steps<RowsValidation>
}

function judgementOf(written: WrittenRows): Judgement | RowsValidation {
  // From here on project and package are those of the sent revision, while type and catalog still
  // come from `written`.
  const bound = sentRevision(written.project, written.pkg)
  const { project, pkg } = bound
  const { type, catalog } = written
  const view = writerViewsOf(project, type).resolutionOf(pkg.id)
  if (view.kind !== 'resolved') return { errors: [], typeIssue: unresolvedRowTypeOf(view.kind, pkg, type, project) }
  const { resolved } = view.resolution
  const authored = pkg.authoredInstances.getByType(type)
  const changes = pkg.overlayInstances.getByType(type)
  const composed = composeProjectRows(project, type)
  const composition = composed.kind === 'composed' ? composed.composition : undefined
  const plan = rowPlanOf(resolved, catalog, pkg.isEditable)
  const assets = assetRecordsOf(plan, resolved, project)
  const references = referenceScopeOf(bound, resolved, targetsInRecords(assets))
  const ids = idErrors(bound, type, resolved, composition)
  // These are the keys of the cache: whatever `judge` reads and can change has to be reflected
  // here, or an outdated result would be returned. The keys must be objects, so `SOUND` fills the
  // place of an absent composition. The ids are worked out before the lookup because they are a
  // key themselves.
  const inputs = [project.structure, catalog, authored, changes, composition ?? SOUND, ids, ...references.inputs]
  return {
    inputs,
    variant: `${pkg.id}/${PackageTypeKey.toKeyString(type)}`,
    *judge() {
      const judged = { project, catalog, pkg, type, resolved, plan, composition }
      const records = [...authored, ...changesInEffect(judged, changes)]
      const ofRecords = yield* errorsOfRecords(judged, records, { references, ids, assets })
      // Errors in rows of others join before the first pass, so that the passes see the whole
      // list. Each pass takes what the one before it left.
      const found = dropConsequences(dropRedundantKeyCauses([...ofRecords, ...errorsInRowsOfOthers(judged)]))
      const ofRows = dropValuesOfUnfitMembers(found, resolved.effectiveProperties)
      // A type without a composite key passes an empty list of key properties.
      const errors = dropIdsOfFaultyKeys(ofRows, resolved.identity.compositeKey ?? [])
      return errors.length === 0 ? SOUND : { errors }
    },
  }
}

/** With the ids that the package gives its rows, and with those that a deployment gives them. */
function idErrors(
  bound: ProjectPackage,
  type: PackageTypeKey,
  resolved: ResolvedType,
  composition: RowComposition | undefined,
): ErrorsByRow {
  const ownErrors = rowIdErrors(bound, type)
  const deployed = composition && deployedIdErrors({ bound, type, resolved, composition, ownErrors })
  if (deployed === undefined || deployed.length === 0) return ownErrors
  // Grouped by row key, or by instance id where there is no row key, as `errorsOfRecords` looks
  // them up. Later entries win in a `Map`: with own errors for a and b and deployed ones for b and
  // c, a keeps its own list, while b and c get the deployed ones.
  return new Map([...ownErrors, ...Map.groupBy(deployed, ({ rowKey, instanceId }) => rowKey ?? instanceId)])
}

const IDLE_CHANGES: ReadonlySet<RowRecordOutcome['kind']> = new Set([
  'unmatchedOverlay',
  'overlayOnSuppressedRow',
  'overlayOutsideDependencies',
])

/** Changes that reach no row have a finding of their type. */
function changesInEffect({ composition, pkg }: JudgedRows, changes: OverlayBucket): readonly OverlayDomainInstance[] {
  const written = changes.toArray().filter(OverlayDomainInstance.writesValues)
  // Without a composition no outcome is known, so all changes that write values are judged.
  if (written.length === 0 || composition === undefined) return written
  const withoutEffect = new Set(
    composition.overlayRecords.flatMap(({ packageId, overlay, outcome: { kind } }) =>
      packageId === pkg.id && IDLE_CHANGES.has(kind) ? [overlay] : [],
    ),
  )
  // Compared by object, so the composition has to hold the same overlay objects as the bucket.
  return written.filter((overlay) => !withoutEffect.has(overlay))
}

const NOTHING: readonly InstanceCellError[] = []

function* errorsOfRecords(
  judged: JudgedRows,
  records: readonly StoredRecord[],
  {
    references,
    ids,
    assets,
  }: { readonly references: ReferenceScope; readonly ids: ErrorsByRow; readonly assets: AssetRecords },
): Steps<readonly GradedCellError[]> {
  // The checks from here to the loop are prepared once for the whole type, and then asked record
  // by record.
  const referenceErrorsOf = referenceErrors(references)
  const assetContext = { references: references.context, rowPackageEditable: judged.plan.rowPackageEditable }
  const unsent = unsentValues(judged)
  const catalogErrors = catalogErrorsOf(judged)
  const replaced = replacedRowErrors(judged)
  const errors: InstanceCellError[] = []
  for (const [index, record] of records.entries()) {
    // Also pauses at index 0, before the first record, and then after each further `ROWS_A_STEP`
    // records.
    if (index % ROWS_A_STEP === 0) yield
    const { values, lists, undeclared } = rowFindings(judged.plan, record)
    const isRow = 'rowKey' in record
    const missing = isRow ? missingInOwnRow(judged, record) : NOTHING
    // A row is found by its own key, a change by the id of the instance it changes.
    const ofIds = ids.get(isRow ? record.rowKey : record.sourceInstanceId) ?? NOTHING
    // Has to come before the other findings are added, because they are filtered against it below.
    const ofUnsent = unsent.errorsOf(record, undeclared)
    errors.push(...ofUnsent)
    const ofAssets = assetRecordErrors(record, assets, assetContext)
    const ofReferences = referenceErrorsOf(record)
    for (const found of [
      values,
      missing,
      lists,
      ofAssets,
      ofReferences,
      ofIds,
      replaced(record),
      catalogErrors(record),
    ]) {
      // What is not sent at all is told once.
      for (const error of found) if (!isInSameCell(error, ofUnsent)) errors.push(error)
    }
  }
  // Added after the loop and past the filter for the same cell, but still graded with the rest.
  errors.push(...unsent.moved)
  if (errors.length === 0) return []
  const grade = cellGrader(judged)
  return errors.map((error) => grade(error))
}

/**
 * With an unsent value at property p, a missing value at p is left out. Errors at `RESERVED_ID`
 * are kept even when an unsent value is reported there too.
 */
const isInSameCell = ({ propertyId }: InstanceCellError, others: readonly InstanceCellError[]): boolean =>
  propertyId !== RESERVED_ID && others.some((other) => other.propertyId === propertyId)

function errorsInRowsOfOthers(judged: JudgedRows): readonly GradedCellError[] {
  // One grader for each package that has to end something, made when its first error turns up.
  const graders = new Map<PackageId, ReturnType<typeof cellGrader>>()
  const graderOf = (packageId: PackageId) =>
    cachedCompute(graders, packageId, () =>
      cellGrader({ ...judged, pkg: requirePackage(judged.project, packageId).pkg }),
    )
  const found = [...missingInRowsOfOthers(judged), ...catalogErrorsInRowsOfOthers(judged)]
  return found.flatMap(({ row: { authorPackageId, instance, overriddenBy }, errors }) =>
    errors.map((error) => {
      // If package A wrote the row and B overrides the property, the error is graded as B sees it.
      // Without an override it is graded for A, and gets its row key back, since the row is A's
      // own.
      const taker = overriddenBy.get(error.propertyId)
      // A value that nobody writes is missing where the author should have it.
      return taker === undefined
        ? graderOf(authorPackageId)(error, { ...error, rowKey: instance.rowKey })
        : graderOf(taker)(error)
    }),
  )
}
