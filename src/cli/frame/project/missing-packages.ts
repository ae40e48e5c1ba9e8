import type { Catalog } from '#core/catalog/catalog.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { withWordedMissingPackages } from '#core/messages/packages/missing-packages.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'

/** What a load has reported, with the lines that a check of the project has for packages that are not there. */
export function withCheckedDependencies(
  load: readonly Diagnostic[],
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
): readonly Diagnostic[] {
  const names = findingNamesOf({ project, catalog, t: translateFindings, reader: 'commands' })
  return withWordedMissingPackages(
    load,
    project,
    (fault) => `${fault.subject.packageId}: ${placedLine(fault, names, 'package')}`,
  )
}
