/*
 * Words version ranges that are declared but not met as warnings for the command line. Each fault
 * becomes a finding about its package and then one warning, in the order given, so no faults give
 * an empty list.
 */
import type { CliDiagnostic } from '#cli/frame/cli-result.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import type { UnmetRange } from '#core/model/project/installation/declared-ranges.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

type Fault = { readonly id: PackageId; readonly range: UnmetRange }

/** As the window says it of these packages. */
export function rangeWarnings(faults: readonly Fault[], project: Project): readonly CliDiagnostic[] {
  // Built once for the whole list, since all faults belong to the same project.
  const names = findingNamesOf({ project, t: translateFindings, reader: 'commands' })
  return faults.map(({ id, range }) => {
    // Puts the fields of the range beside the kind, as the wording reads both from one source.
    const source = { kind: 'declaredRangeNotMet', counted: false, ...range } as const
    const subject = { kind: 'package', packageId: id } as const
    return { severity: 'warning', message: placedLine({ family: 'package', subject, source }, names, 'project') }
  })
}
