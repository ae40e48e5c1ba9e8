/**
 * How rows are edited. A table makes each input plain data, one `GridCommandPayload`, by the planners in
 * `grid/planning`: whatever is chosen, like new ids and row keys, is chosen there, because the journal runs the
 * command again. `executeGridCommandInPackage` writes as much of it as can be written. `grid/admission` decides what
 * can: every row has an id of its own, references and keys follow a new one in all packages, and whatever was sent
 * before is still sent. What is refused says so cell by cell.
 *
 * `grid/undo` keeps of an edit only the cells and rows that it changed, and takes them back as long as they hold what
 * it left there. An edit that was taken back is not made again after a reload, or its undo would write over what
 * others have put there meanwhile.
 */

import type { Catalog } from '#core/catalog/catalog.ts'
import { composeHostRows } from '#core/deploy/rows/host-rows.ts'
import { noticesOfRowsEdit } from '#core/editing/grid/admission/removal-notices.ts'
import type {
  GridCommandFailure,
  GridCommandOutcome,
  GridCommandPayload,
  GridCommandResult,
  GridCommandScope,
} from '#core/editing/grid/grid-payload.ts'
import { recordInstanceRowsChange, renamedRowsOf } from '#core/editing/grid/undo/rows-change.ts'
import { applyValueBatch } from '#core/editing/grid/values/value-batch.ts'
import { editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { createDefinitionScope } from './grid-scope.ts'
import { executePasteCellsCommand } from './paste-cells.ts'
import {
  addRows,
  allRefused,
  appliedGridStep,
  deleteChanges,
  deleteRows,
  type GridStepResult,
  renameInstance,
  setRowSuppressed,
} from './row-commands.ts'

/** A command of the grid as plain data, so that it can be kept and run again. */
export type GridCommandRequest = {
  readonly payload: GridCommandPayload
  /** The type as the grid was opened with it. */
  readonly definitionDomainTypeId: DomainTypeId
  /** There when another package declares the type. */
  readonly definitionPackageId?: PackageId | undefined
}

type GridCommandInput = GridCommandRequest & {
  readonly pkg: Package
  readonly project: Project
  readonly catalog: Catalog
}

/** Every edit that the grid makes to the rows of a type. */
export function executeGridCommandInPackage(input: GridCommandInput): GridCommandOutcome {
  const { pkg, project: before, payload } = input
  const scope = createScope(input)
  const step = Result.flatMap(scope, (created) => dispatchGridCommand(created, payload))
  if (step.kind === 'failure') return { kind: 'refused', failure: step.error }
  const { project, moves, diagnostics, created, deleted } = step.value
  const result: GridCommandResult = { noop: true, renamedRows: [], diagnostics, notices: [], created, deleted }
  if (project === before) return { kind: 'applied', project, result }
  const change = recordInstanceRowsChange({ before: pkg, after: requirePackage(project, pkg.id).pkg, moves })
  const notices = noticesOfRowsEdit({ before, after: project, change, moves, takeBack: 'undo' })
  return {
    kind: 'applied',
    project,
    change,
    result: { ...result, noop: false, renamedRows: renamedRowsOf(change), notices },
  }
}

export type GridCommandValue = Pick<Extract<GridCommandOutcome, { readonly kind: 'applied' }>, 'change' | 'result'>

/** What the user can read. */
export type ShownGridFailure = Exclude<GridCommandFailure, { readonly kind: 'missingTypeId' }>

/** The same as a command of the package: the journal runs it again. */
export const gridCommand =
  (request: GridCommandRequest): PackageCommand<GridCommandValue, ShownGridFailure> =>
  (context) => {
    const outcome = executeGridCommandInPackage({ ...context, ...request })
    if (outcome.kind === 'refused') {
      const { failure } = outcome
      const isEmpty = failure.kind === 'missingTypeId'
      return Result.failure(isEmpty ? ApplicationError.notFound('Instance', request.payload.type) : failure)
    }
    const { project, change, result } = outcome
    return Result.success({ project, result: { result, ...(change && { change }) } })
  }

function createScope({
  pkg,
  project,
  catalog,
  payload,
  definitionPackageId,
  definitionDomainTypeId: domainTypeId,
}: GridCommandInput): Result<GridCommandScope, GridCommandFailure> {
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') return editable
  if (definitionPackageId !== undefined && project.getPackage(definitionPackageId) === undefined) {
    return Result.failure(ApplicationError.notFound('Package', definitionPackageId))
  }
  const [type] = payloadTypes(payload)
  if (type === undefined) return Result.failure({ kind: 'missingTypeId', commandType: payload.type })
  const definition = createDefinitionScope({
    project,
    packageId: pkg.id,
    domainTypeId,
    ...(definitionPackageId && { definitionPackageId }),
  })
  const scope = { pkg, catalog, type, definition }
  if (definitionPackageId === undefined) return Result.success(scope)
  const rows = composeHostRows({ project, viewer: pkg, type })
  return rows.kind === 'composed'
    ? Result.success({ ...scope, hostRows: rows.composition })
    : Result.failure(ApplicationError.notFound('DomainType', type.domainTypeId))
}

/** The types of the rows that a command names, in its order. */
function payloadTypes(payload: GridCommandPayload): readonly PackageTypeKey[] {
  switch (payload.type) {
    case 'BATCH_UPDATE':
      return payload.changes.map((change) =>
        change.type === 'RESET_OVERRIDE' ? change.overlayTarget.type : change.target.sourceTarget.type,
      )
    case 'PASTE_CELLS':
      return [
        ...payload.renames.map(({ target }) => target.type),
        ...payload.changes.map(({ target }) => target.sourceTarget.type),
        ...(payload.newRows === undefined ? [] : [payload.newRows.destination.type]),
      ]
    case 'ADD_ROWS':
      return [payload.destination.type]
    case 'DELETE_ROWS':
      return [...payload.rows.map(({ target }) => target.type), ...(payload.suppress ?? []).map(({ type }) => type)]
    case 'RENAME_INSTANCE':
      return [payload.target.type]
    case 'RESET_ALL_OVERRIDES':
    case 'SUPPRESS_ROW':
    case 'UNSUPPRESS_ROW':
      return [payload.overlayTarget.type]
    case 'DELETE_CHANGES':
      return payload.overlayTargets.map(({ type }) => type)
    default:
      return assertNever(payload)
  }
}

function dispatchGridCommand(scope: GridCommandScope, payload: GridCommandPayload): GridStepResult {
  switch (payload.type) {
    case 'BATCH_UPDATE':
      return updateCells(scope, payload.changes)
    case 'PASTE_CELLS':
      return executePasteCellsCommand(scope, payload)
    case 'RESET_ALL_OVERRIDES': {
      const { overlayTarget } = payload
      const overlay = scope.pkg.overlayInstances.get(overlayTarget.type, overlayTarget.sourceInstanceId)
      const changes = Array.from(overlay?.overrides.keys() ?? [], (propertyId) => ({
        type: 'RESET_OVERRIDE' as const,
        overlayTarget,
        propertyId,
      }))
      return updateCells(scope, changes)
    }
    case 'RENAME_INSTANCE':
      return renameInstance(scope, payload)
    case 'ADD_ROWS':
      return addRows(scope, payload)
    case 'DELETE_ROWS':
      return deleteRows(scope, payload)
    case 'SUPPRESS_ROW':
    case 'UNSUPPRESS_ROW':
      return setRowSuppressed(scope, payload.overlayTarget, payload.type === 'SUPPRESS_ROW')
    case 'DELETE_CHANGES':
      return deleteChanges(scope, payload.overlayTargets)
    default:
      return assertNever(payload)
  }
}

function updateCells(scope: GridCommandScope, changes: Parameters<typeof applyValueBatch>[1]): GridStepResult {
  const { project, moves, accepted, diagnostics } = applyValueBatch(scope, changes)
  return accepted || changes.length === 0
    ? Result.success(appliedGridStep({ project, moves, diagnostics }))
    : Result.failure(allRefused(diagnostics, changes.length === 1))
}
