import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { BROKEN_THINGS, type BrokenBy } from './broken-things.ts'
import { newErrors } from './new-errors.ts'
import {
  changedTypesOf,
  hasToDoWith,
  isLost,
  type RevisedPackage,
  revisedPackage,
  type TriedDeletion,
} from './revisions.ts'

/** What of one package a deletion concerns, each thing once and where it can be mended. */
export type ConcernedThings<By extends string> = PackageRef & {
  /** By how it concerns them, without empty lists. */
  readonly things: ReadonlyMap<By, readonly ProblemSubject[]>
  readonly rowCount: number
  /** Errors that the deletion brings to things which are not among these. */
  readonly errors: readonly Finding[]
}

/** What of one package held before a deletion and does not hold after it. Its rows are those whose type is gone. */
export type PackageDeletionImpact = ConcernedThings<BrokenBy>

export const isConcerned = ({ things, rowCount, errors }: ConcernedThings<string>): boolean =>
  things.size > 0 || rowCount > 0 || errors.length > 0

/** Names each thing by the first list that has it, unless it is told anyway. */
export function namedOnce<By extends string>(
  lists: Iterable<readonly [By, readonly ProblemSubject[]]>,
  told: readonly ProblemSubject[] = [],
): ReadonlyMap<By, readonly ProblemSubject[]> {
  const named = new Set(told.map(ProblemSubject.toKeyString))
  return new Map(
    Array.from(lists).flatMap(([by, subjects]): [By, readonly ProblemSubject[]][] => {
      const others = subjects.filter((subject) => named.size < named.add(ProblemSubject.toKeyString(subject)).size)
      return others.length === 0 ? [] : [[by, others]]
    }),
  )
}

/** In the order of the packages, without those where nothing breaks. What is told anyway is left out. */
export function packageDeletionImpacts(
  deletion: TriedDeletion,
  packageIds: readonly PackageId[],
  told: readonly ProblemSubject[] = [],
): readonly PackageDeletionImpact[] {
  const errorsIn = errorsBeside(deletion, told)
  return packageIds.flatMap((id) => {
    const revised = revisedPackage(deletion, id)
    if (revised === undefined) return []
    const isCounted = ({ source }: Finding) =>
      'kind' in source && source.kind === 'unhostedRow' && isTypeLost(source.row.type, revised)
    const lists = BROKEN_THINGS.map(([by, thingsOf]) => [by, thingsOf(revised)] as const)
    const broken = {
      ...revised.after.pkg.toRef(),
      things: namedOnce(lists, told),
      rowCount: lostRowCount(revised),
      errors: [],
    }
    const impact = { ...broken, errors: errorsIn(broken, isCounted) }
    return isConcerned(impact) ? [impact] : []
  })
}

/**
 * The checks find what no list foresees, such as a reference to a row that goes along. `isCounted` knows those that tell
 * of the rows which are counted.
 */
export function errorsBeside(
  deletion: TriedDeletion,
  told: readonly ProblemSubject[] = [],
): (concerned: ConcernedThings<string>, isCounted: (finding: Finding) => boolean) => readonly Finding[] {
  const changedTypes = changedTypesOf(deletion)
  return (concerned, isCounted) => {
    const { packageId, things } = concerned
    const isEdited = deletion.before.getPackage(packageId) !== deletion.after.getPackage(packageId)
    const mayFail =
      isEdited ||
      isConcerned(concerned) ||
      reachesLess(packageId, deletion) ||
      hasToDoWith(requirePackage(deletion.before, packageId), changedTypes)
    if (!mayFail) return []
    const toldKeys = new Set([...told, ...[...things.values()].flat()].map(ProblemSubject.toKeyString))
    return newErrors(deletion, packageId).filter(
      (finding) => !toldKeys.has(ProblemSubject.toKeyString(finding.subject)) && !isCounted(finding),
    )
  }
}

/** What a package no longer depends on is lost to those that build on it, too. */
function reachesLess(packageId: PackageId, { before, after }: TriedDeletion): boolean {
  const reachIn = (project: Project): number => {
    const pkg = project.getPackage(packageId)
    return pkg === undefined ? 0 : project.dependencyGraph.getDependencyClosurePackages(pkg).length
  }
  return reachIn(after) < reachIn(before)
}

/** Rows that the package still stores, and what it changes in rows of others. */
function lostRowCount(revised: RevisedPackage): number {
  const { pkg } = revised.after
  return [pkg.authoredInstances, pkg.overlayInstances].reduce(
    (count, rows) =>
      rows.types
        .filter((type) => isTypeLost(type, revised))
        .reduce((sum, type) => sum + rows.getByType(type).size, count),
    0,
  )
}

const isTypeLost = (type: PackageTypeKey, revised: RevisedPackage): boolean =>
  isLost(revised, (bound) => bound.project.typeIndex.selectInstanceTypeDefinition(bound.pkg, type).kind === 'selected')
