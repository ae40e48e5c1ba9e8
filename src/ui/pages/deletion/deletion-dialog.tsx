/*
 * Frames the deletion of one thing as a confirmation that lists its consequences. The caller
 * supplies the target, an impact check, a function that turns a finished impact into sections, and
 * the command; the dialog adds wording, names and test ids, partly chosen by `kind`. On
 * confirmation the command goes to `useDeletion` together with the things whose pages disappear.
 */
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ImpactCheck } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import type { ImpactSection } from '#ui/kit/dialogs/impact-blocks.tsx'
import { ImpactDeleteDialog } from '#ui/kit/dialogs/impact-delete-dialog.tsx'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import type { ShownRefusal } from '#ui/shell/workspace/store-mutation-error.ts'
import type { SectionNames } from './impact-sections.ts'
import { useDeletion } from './use-deletion.ts'
import { useSectionNames } from './use-section-names.ts'

/** What can be deleted, as the names of tests have it. */
const TEST_NAMES = {
  domainType: 'domain-type',
  property: 'property',
  masterDataResource: 'master-data-resource',
  userDataResource: 'user-data-resource',
  actionTransform: 'action-transform',
} as const

type DeletionDialogProps<Impact> = {
  readonly kind: keyof typeof TEST_NAMES
  /** The deleted thing, or the one to which it belongs. */
  readonly target: ProblemSubject
  /** Of a thing that is no subject itself. */
  readonly name?: string
  readonly impactCheck: ImpactCheck<Impact>
  readonly sectionsOf: (impact: Impact, names: SectionNames) => readonly ImpactSection[]
  readonly command: PackageCommand<unknown, ShownRefusal>
  /** All things whose pages go. */
  readonly deletedBy?: (impact: Impact) => readonly ProblemSubject[]
  readonly onClose: () => void
}

/** Open as long as it is mounted. */
export function DeletionDialog<Impact>({
  kind,
  target,
  name,
  impactCheck,
  sectionsOf,
  command,
  deletedBy = () => [],
  onClose,
}: DeletionDialogProps<Impact>) {
  const t = useModeTranslate()
  const names = useSectionNames()
  const deleteThings = useDeletion(target.packageId)
  const testName = TEST_NAMES[kind]
  // While the check is not `ready` there is no impact to ask, so confirming passes an empty list
  // and no page counts as deleted. The target key holds the name beside the subject, because
  // things that are no subject themselves can share one `target` and would otherwise get the same
  // key.
  return (
    <ImpactDeleteDialog
      onOpenChange={onClose}
      title={t('dialogs:deletion.title', { name: name ?? names.itemOf(target).label })}
      description={t(`dialogs:deletion.descriptions.${kind}`)}
      testId={`delete-${testName}-dialog`}
      confirmTestId={`delete-${testName}-confirm`}
      targetKey={`${ProblemSubject.toKeyString(target)}/${name}`}
      impactCheck={impactCheck}
      sectionsOf={(impact) => sectionsOf(impact, names)}
      onConfirm={() => deleteThings(command, impactCheck.kind === 'ready' ? deletedBy(impactCheck.impact) : [])}
    />
  )
}
