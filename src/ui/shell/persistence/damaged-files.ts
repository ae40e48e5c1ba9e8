import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import { formatRestoreFailure } from '#core/messages/errors/restore-failure.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'

export type DamagedFile = {
  /** Its path in the project folder, or whose file it is where that is all that is known. */
  readonly file: string
  readonly problems: readonly string[]
}

/** Without what would not have kept the project from opening. */
export const loadErrorsIn = (error: DisplayError): readonly Diagnostic[] =>
  error.kind === 'diagnosedError' ? error.diagnostics.filter(({ severity }) => severity === 'error') : []

/** The files that keep a project from opening, each with what is wrong in it; none for other errors. */
export function damagedFiles(error: DisplayError, t: Translate, wording: ErrorWording): readonly DamagedFile[] {
  const cause = DisplayError.applicationError(error)
  if (cause?.kind !== 'restoreFailed') return []
  const { restores = [], unchained } = cause
  const diagnostics = loadErrorsIn(error)
  /** The file stands above its problems. */
  const problemOf = (diagnostic: Diagnostic): string => {
    const line = wording.diagnostic(diagnostic)
    const beginning = `${diagnostic.metadata?.path}: `
    return line.startsWith(beginning) ? line.slice(beginning.length) : line
  }
  const found = [
    ...restores.map((restore) => {
      const { headline, causes } = formatRestoreFailure(t, restore, (refusal) => {
        const { headline: refused, details } = wording.errorParts(refusal)
        return [refused, ...details]
      })
      return { file: restore.file ?? headline, problems: causes }
    }),
    ...diagnostics.map((diagnostic) => {
      const { file } = { ...diagnostic.metadata }
      return file === undefined
        ? { file: wording.diagnostic(diagnostic), problems: [] }
        : { file, problems: [problemOf(diagnostic)] }
    }),
    ...(unchained?.files ?? []).map((file) => ({ file, problems: [] })),
  ]
  return Array.from(
    Map.groupBy(found, ({ file }) => file),
    ([file, parts]) => ({
      file,
      problems: [...new Set(parts.flatMap(({ problems }) => problems))],
    }),
  )
}
