import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import { formatRestoreFailure } from '#core/messages/errors/restore-failure.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'

export type DamagedFile = {
  /** Its path in the project folder, or whose file it is where that is all that is known. */
  readonly file: string
  readonly problems: readonly string[]
}

const DAMAGE = 'pages:welcome.openFailure.damage'

/** The same below the name of the file, which these texts begin with. */
const DAMAGES: { readonly [Key in TextKey]?: TextBelow<typeof DAMAGE> } = {
  'validation:adapters.project.load.fileDamaged': 'noJson',
  'validation:adapters.project.load.openConflict': 'openConflict',
  'validation:adapters.project.load.duplicateName': 'duplicateName',
  'validation:adapters.project.load.otherFileName': 'otherFileName',
  'validation:adapters.project.load.fileNameTaken': 'fileNameTaken',
  'validation:adapters.project.load.packageNeededAs': 'packageNeededAs',
  'validation:adapters.project.load.fileInvalid': 'otherForm',
  'validation:adapters.project.load.field.missing': 'field.missing',
  'validation:adapters.project.load.field.otherForm': 'field.otherForm',
  'validation:adapters.project.load.field.otherType': 'field.otherType',
  'validation:adapters.project.load.field.unknown': 'field.unknown',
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
  const problemOf = (diagnostic: Diagnostic): string => {
    const damage = diagnostic.messageKey && DAMAGES[diagnostic.messageKey]
    return damage === undefined ? wording.diagnostic(diagnostic) : t(`${DAMAGE}.${damage}`, diagnostic.metadata)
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
