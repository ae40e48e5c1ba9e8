/*
 * Gathers what follows from replacing one state of a project by another, so that a caller can
 * commit it in one piece. `dependencyChangeOf` derives the pins, the brought C# and the missing
 * dependencies from the same pair of projects, which keeps them in step with each other. The other
 * two functions turn failures to load a package into diagnostics and into one error to display.
 */
import type { PackageLoadFailure } from '#core/contract/package-channels.ts'
import type { BroughtCode } from '#core/messages/packages/foreign-code.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import {
  type DependenciesNotInProject,
  detectNewDependenciesNotInProject,
} from '#core/model/project/edits/dependency-changes.ts'
import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { broughtCodeBetween } from './brought-code.ts'

/** What an installation or an update hands over to be committed. */
export type DependencyChange = {
  readonly editedProject: Project
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly warnings: readonly Diagnostic[]
  /** What will run on the computers of the team from now on. */
  readonly broughtCode: readonly BroughtCode[]
  /**
   * Found by comparing both states; a caller gets them as information here, not as a failure.
   */
  readonly newDependenciesNotInProject: readonly DependenciesNotInProject[]
}

type PlannedChange = {
  readonly before: Project
  readonly after: Project
  /** Those of `before`. */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Pins of what was fetched. */
  readonly recordedLockEntries?: readonly ProjectLockEntry[]
  readonly diagnostics?: readonly Diagnostic[]
}

/**
 * `before` and `lockEntries` have to belong together, since the new pins are worked out from the
 * old ones and the edit. Without `recordedLockEntries` no fetched pins are handed on.
 */
export const dependencyChangeOf = ({
  before,
  after,
  lockEntries,
  recordedLockEntries,
  diagnostics = [],
}: PlannedChange): DependencyChange => ({
  editedProject: after,
  lockEntries: ProjectLock.entriesAfterEdit({ before, after, lockEntries, newLockEntries: recordedLockEntries }),
  warnings: diagnostics,
  broughtCode: broughtCodeBetween(before, after),
  newDependenciesNotInProject: detectNewDependenciesNotInProject(before, after),
})

/** Why a package could not be read from its folder, as pages show it. */
export const packageLoadFailure = (failures: readonly PackageLoadFailure[]): DisplayError =>
  DisplayError.withDiagnostics(
    DisplayError.adapter(ADAPTER_ERROR_CODES.packageNotLoaded, joinMessages(failures.map(({ message }) => message))),
    failures.map((failure) => packageLoadDiagnostic(failure, 'error')),
  )

/**
 * The kind of the failure becomes the code. Without a localization the keys `messageKey` and
 * `metadata` are absent, not undefined.
 */
export const packageLoadDiagnostic = (
  { kind, message, localization }: PackageLoadFailure,
  severity: Diagnostic['severity'],
): Diagnostic => ({
  code: kind,
  severity,
  message,
  ...(localization && { messageKey: localization.messageKey, metadata: localization.params }),
})
