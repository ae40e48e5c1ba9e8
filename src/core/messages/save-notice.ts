import { SAVE_WARNING_CODES } from '#core/contract/failure-kinds.ts'
import { warningMessages } from '#core/messages/errors/error-wording.ts'
import type { Project } from '#core/model/project/project.ts'
import { RowIdWarning } from '#core/rows/identity/findings/identity-diagnostics.ts'
import type { InstanceIdentityCode } from '#core/rows/identity/findings/identity-findings.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { NameList } from './name-list.ts'
import type { TextKey } from './text-key.ts'
import type { Translate } from './translator.ts'

type SaveWarningNotice = {
  /** One line for each warning. */
  readonly text: (t: Translate) => string
  /** The text says that the project was saved; nothing else needs to. */
  readonly confirmsSave: boolean
}

/** What the user reads after a save that went through with warnings. */
export function formatSaveWarningNotice(project: Project, warnings: readonly Diagnostic[]): SaveWarningNotice {
  const unpinned = warnings.filter(({ code }) => code === SAVE_WARNING_CODES.unpinnedPackage)
  const rowIdWarnings = warnings.filter(RowIdWarning.is)
  const others = warnings.filter((warning) => !unpinned.includes(warning) && !RowIdWarning.is(warning))
  return {
    text: (t) =>
      [
        ...warningMessages(t, others),
        ...(unpinned.length > 0 ? [unpinnedLine(t, project, unpinned)] : []),
        ...rowIdLines(t, rowIdWarnings),
      ].join('\n'),
    confirmsSave: others.some(({ code }) => CONFIRMING_CODES.includes(code)),
  }
}

const CONFIRMING_CODES: readonly string[] = [SAVE_WARNING_CODES.lockNotReleased, SAVE_WARNING_CODES.lateChangesKept]

function unpinnedLine(t: Translate, project: Project, unpinned: readonly Diagnostic[]): string {
  const packages = unpinned.map(({ metadata }) => {
    const packageId = PackageId.trusted(metadata?.packages ?? '')
    return { packageId, packageName: project.getPackage(packageId)?.name ?? packageId }
  })
  return t('validation:projectSave.lockEntryMissing', { packages: NameList.formatPackages(t, packages) })
}

const ROW_ID_TEXTS = {
  'instanceIdentity.duplicateId': 'validation:rowIds.duplicateId',
  'instanceIdentity.compositeKeyValueInvalid': 'validation:rowIds.compositeKeyValueInvalid',
  'instanceIdentity.compositeKeyIdDrift': 'validation:rowIds.compositeKeyIdDrift',
  'instanceIdentity.singleEntryIdDrift': 'validation:rowIds.singleEntryIdDrift',
} as const satisfies Record<InstanceIdentityCode, TextKey>

const MAX_LISTED_ROWS = 5

/** One line for each package and kind of problem. */
const rowIdLines = (t: Translate, warnings: readonly RowIdWarning[]): readonly string[] =>
  [...Map.groupBy(warnings, ({ code, anchor }) => `${anchor.packageId}/${code}`).values()].flatMap((group) => {
    const [first] = group
    if (first === undefined) return []
    const rows = NameList.formatCapped(
      t,
      [...new Set(group.map(({ instance }) => instance.displayId))],
      MAX_LISTED_ROWS,
    )
    return [t(ROW_ID_TEXTS[first.code], { packageName: first.repair.rowPackage.packageName, rows })]
  })
