import { scriptFindingsTranslator, translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { rowIdLine } from '#core/messages/rows/row-ids.ts'
import type { Project } from '#core/model/project/project.ts'
import { RowIdWarning } from '#core/rows/identity/findings/identity-diagnostics.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** The diagnostics of a save; what is wrong with the ids of rows is said as the window and a deployment say it. */
export function withWordedRowIds(
  diagnostics: readonly Diagnostic[],
  project: Project,
  scriptPackageId?: PackageId,
): readonly Diagnostic[] {
  const inFiles = findingNamesOf({ project, t: translateFindings, reader: 'commands' })
  const inScript =
    scriptPackageId === undefined
      ? inFiles
      : findingNamesOf({ project, t: scriptFindingsTranslator(), reader: 'commands' })
  return diagnostics.map((diagnostic) => {
    if (!RowIdWarning.is(diagnostic)) return diagnostic
    const names = diagnostic.anchor.packageId === scriptPackageId ? inScript : inFiles
    return { ...diagnostic, message: rowIdLine(diagnostic, names, 'project') }
  })
}
