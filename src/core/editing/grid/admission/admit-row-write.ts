import { deployRefusalOfCandidateRows } from '#core/deploy/rows/views/candidate-row-refusal.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { Attempt, RefusedEntry } from './largest-admissible.ts'
import { type MadeMoves, moveRowsWithKeys, NO_MOVES, type RequestedMoves } from './row-moves.ts'
import { deployWriteRefusalError, type RowWriteEntry } from './row-write-entry.ts'

type RowWriteRequest = {
  readonly packageId: PackageId
  /** Before the write. */
  readonly before: Project
  /** With the edited package, whose rows have not moved yet. */
  readonly edited: Project
  readonly entries: readonly RowWriteEntry[]
  /** For an undo, which gives back a row as packages disagreed on it. */
  readonly allowsConflicts?: boolean
} & Partial<Omit<RequestedMoves, 'before' | 'packageId'>>

export type AdmittedWrite = { readonly project: Project; readonly moves: MadeMoves }

/**
 * Whether what the package holds after an edit may enter the project: rows can get their new ids, no conflict between
 * packages comes about, and everything that was sent before is still sent.
 */
export function admitRowWrite(request: RowWriteRequest): Result<Attempt<AdmittedWrite>, ApplicationError> {
  const { edited, entries, renames = [], afterMoves } = request
  if (renames.length === 0) {
    return Result.success(judged(request, { project: afterMoves?.(edited) ?? edited, moves: NO_MOVES }))
  }
  return Result.map(moveRowsWithKeys(edited, { ...request, renames }), (outcome): Attempt<AdmittedWrite> => {
    if (outcome.kind === 'moved') return judged(request, outcome)
    const refused = entries.flatMap(({ rowKey }, index): RefusedEntry[] => {
      const error = rowKey && outcome.errors.get(rowKey)
      return error === undefined ? [] : [{ index, error }]
    })
    return { kind: 'refused', refused }
  })
}

function judged(request: RowWriteRequest, { project, moves }: AdmittedWrite): Attempt<AdmittedWrite> {
  const refused = findRefusedWriteEntries(request, { project, moves })
  return refused.length === 0 ? { kind: 'admitted', write: { project, moves } } : { kind: 'refused', refused }
}

/** Those of the first type that the deployment would refuse. */
function findRefusedWriteEntries(
  { before, packageId, entries, allowsConflicts = false }: RowWriteRequest,
  { project, moves }: AdmittedWrite,
): readonly RefusedEntry[] {
  for (const type of PackageTypeKey.distinct(entries.map((entry) => entry.type))) {
    const isOfType = (entry: RowWriteEntry): boolean => PackageTypeKey.equals(entry.type, type)
    const selected = entries.every(isOfType) ? entries : entries.filter(isOfType)
    // The project that is committed: the table and the findings get the same rows.
    const rows = composeProjectRows(project, type)
    if (rows.kind === 'unresolved') continue
    const { composition: candidate } = rows
    const affectedRows = moves.effects.filter((effect) => PackageTypeKey.equals(effect.type, type))
    const found = deployRefusalOfCandidateRows({ project: before, packageId, type, candidate, selected, affectedRows })
    if (found === undefined || (allowsConflicts && found.refusal.kind === 'rowConflicts')) continue
    const error = deployWriteRefusalError(project, candidate, found.refusal)
    const refused = new Set(found.indices.map((place) => selected[place]))
    return entries.flatMap((entry, index) => (refused.has(entry) ? [{ index, error }] : []))
  }
  return []
}

/** The same for a write that is made whole or not at all. */
export const admitWholeRowWrite = (request: RowWriteRequest): Result<AdmittedWrite, ApplicationError> =>
  Result.flatMap(admitRowWrite(request), (outcome): Result<AdmittedWrite, ApplicationError> => {
    if (outcome.kind === 'admitted') return Result.success(outcome.write)
    const [first] = outcome.refused
    return first === undefined ? invariantViolation('a refused write refuses an item') : Result.failure(first.error)
  })
