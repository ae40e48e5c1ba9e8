import { absentPropertyValuesOf } from '#core/deploy/rows/views/absent-property-values.ts'
import { deployViewReading } from '#core/deploy/rows/views/deploy-view.ts'
import { deployViewJudge, valueOutsideDeployViewDiagnostic } from '#core/deploy/rows/views/deploy-view-judge.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { lastingErrors } from './lasting-errors.ts'
import type { JudgedRows } from './missing-values.ts'
import { type StoredRecord, storedValuesOf } from './row-findings.ts'
import { ID_CELL } from './row-ids.ts'
import { isPlain } from './row-plan.ts'
import { cellValueErrors, type StoredValues } from './row-values.ts'

/** What becomes of values that another declaration than the package's own decides about. */
type UnsentValues = {
  /** In the values of properties that the package does not declare, and in those that are not sent. */
  readonly errorsOf: (record: StoredRecord, undeclared: readonly PropertyId[]) => readonly InstanceCellError[]
  /** Values of others that are no longer sent, because the package writes rows of the type. */
  readonly moved: readonly InstanceCellError[]
}

const NO_ERRORS: readonly InstanceCellError[] = []

const lastErrors = new WeakMap<StoredRecord, readonly InstanceCellError[]>()

export function unsentValues(judged: JudgedRows): UnsentValues {
  const { project, pkg, type, resolved, plan } = judged
  const { byId } = resolved.effectiveProperties
  const outside = idsOutsideView(judged)
  const judge = deployViewJudge({
    project,
    canonicalType: type,
    packageId: pkg.id,
    ownProperties: resolved.effectiveProperties,
  })
  let removable: ReadonlySet<PropertyId> | undefined
  const errorsAt = (propertyId: PropertyId, stored: StoredValues): readonly InstanceCellError[] => {
    const { instanceId, rowKey } = stored
    const judgement = judge.value(instanceId, propertyId, rowKey)
    const cell = { kind: 'cell', instanceId, ...(rowKey && { rowKey }) } as const
    const { rowPackageEditable } = plan
    switch (judgement.kind) {
      case 'notRefused': {
        const isJudgedAnyway = byId.has(propertyId) || !isPlain(judgement.property)
        return isJudgedAnyway ? [] : cellValueErrors(judgement.property, stored, plan)
      }
      case 'notSent': {
        removable ??= removableIds(judged)
        const old = { propertyId, removableInTypeEditor: removable.has(propertyId) }
        const cause =
          rowKey === undefined
            ? ({ kind: 'unknownOverriddenProperty', ...old } as const)
            : ({ kind: 'unknownAuthoredProperty', ...old, rowPackageEditable } as const)
        return [{ ...cell, ...ID_CELL, cause }]
      }
      default: {
        const { propertyName } = judgement
        const written = rowKey === undefined ? 'overlay' : 'authored'
        const { cause } = valueOutsideDeployViewDiagnostic(
          { rowId: instanceId, propertyId, propertyName },
          { refusal: judgement, written, rowPackageEditable },
        )
        return [{ ...cell, propertyId, propertyName, cause }]
      }
    }
  }
  return {
    errorsOf(record, unread) {
      // The type tells of properties whose name another one has.
      const undeclared = unread.filter((id) => resolved.properties.getResolvedById(id)?.state !== 'nameTaken')
      if (outside.size + undeclared.length === 0) return NO_ERRORS
      const stored = storedValuesOf(record)
      const unsent = Array.from(stored.values.keys()).filter((id) => byId.has(id) && outside.has(id))
      const errors = [...unsent, ...undeclared].flatMap((id) => errorsAt(id, stored))
      return errors.length === 0 ? NO_ERRORS : lastingErrors(lastErrors, record, errors)
    },
    moved:
      outside.size === 0
        ? []
        : judge.movedValues().map((cause) => {
            const { rowId: instanceId, propertyId, propertyName } = cause
            return { kind: 'cell', instanceId, propertyId, propertyName, cause }
          }),
  }
}

/** Properties that some writer of the type declares, but not the declaration with which the rows are sent. */
function idsOutsideView({ project, type, composition }: JudgedRows): ReadonlySet<PropertyId> {
  const reading = composition && composition.participants.length > 1 && deployViewReading(project, composition)
  if (!composition || !reading) return new Set()
  const declared = composition.participants.flatMap((packageId) => {
    const view = writerViewsOf(project, type).resolutionOf(packageId)
    return view.kind === 'resolved' ? view.resolution.resolved.effectiveProperties.ordered.map(({ id }) => id) : []
  })
  return new Set(declared.filter((id) => !reading.properties.byId.has(id)))
}

/** Whose values the editor of the type offers to drop. */
function removableIds({ project, pkg, type }: JudgedRows): ReadonlySet<PropertyId> {
  const isDeclared = project.typeIndex.declarationsOfRoot(pkg, type).length > 0
  const absent = isDeclared ? absentPropertyValuesOf({ project, pkg }, type) : undefined
  return new Set(absent?.kind === 'valuesOfAbsentProperties' ? absent.removableProperties : [])
}
