import { SAVE_WARNING_CODES } from '#core/contract/failure-kinds.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { warningMessages } from './error-wording.ts'
import { NameList } from './name-list.ts'
import type { Translate } from './translator.ts'

export type SaveWarningNotice = {
  /** One line for each warning. */
  readonly text: string
  /** The text says that the project was saved; nothing else needs to. */
  readonly confirmsSave: boolean
}

/** What the user reads after a save that went through with warnings. */
export function formatSaveWarningNotice(
  t: Translate,
  project: Project,
  warnings: readonly Diagnostic[],
): SaveWarningNotice {
  const unpinned = warnings.filter(({ code }) => code === SAVE_WARNING_CODES.unpinnedPackage)
  const others = warnings.filter((warning) => !unpinned.includes(warning))
  const lines = [...warningMessages(t, others), ...(unpinned.length > 0 ? [unpinnedLine(t, project, unpinned)] : [])]
  return {
    text: lines.join('\n'),
    confirmsSave: others.some(({ code }) => code === SAVE_WARNING_CODES.lockNotReleased),
  }
}

function unpinnedLine(t: Translate, project: Project, unpinned: readonly Diagnostic[]): string {
  const packages = unpinned.map(({ metadata }) => {
    const packageId = PackageId.trusted(metadata?.packages ?? '')
    return { packageId, packageName: project.getPackage(packageId)?.name ?? packageId }
  })
  return t('validation:projectSave.lockEntryMissing', { packages: NameList.formatPackages(t, packages) })
}
