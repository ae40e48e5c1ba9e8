/*
 * Opens ImpactDeleteDialog with one of three ready-made impacts: one with consequences, one with a
 * refusal and an empty one. The name in shown mounts the dialog, picks its impact and serves as
 * its targetKey. Nothing is really deleted: the dialog reports back through onDeleted, and the
 * number of sections is written beside the buttons.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '#ui/kit/button.tsx'
import { type ImpactSection, itemsBlock } from '#ui/kit/dialogs/impact-blocks.tsx'
import { ImpactDeleteDialog } from '#ui/kit/dialogs/impact-delete-dialog.tsx'

/**
 * From "Quest.id 1" to "Quest.id 14". The names are also the keys of the items, so they must
 * differ.
 */
const RESOURCES = Array.from({ length: 14 }, (_, index) => `Quest.id ${index + 1}`)

/** The question before something is deleted, with what it can say. */
export function Deletions() {
  const { t } = useTranslation('look')
  // Null means that no dialog is mounted; any change of its open state sets it back to null.
  const [shown, setShown] = useState<string | null>(null)
  const [deleted, setDeleted] = useState('')
  const broken: ImpactSection = {
    key: 'resources',
    kind: 'consequence',
    title: t('resources'),
    hint: t('info'),
    blocks: [
      itemsBlock(RESOURCES, (name) => ({
        key: name,
        label: name,
        to: `/packages/guilds?${name}`,
        suffix: ' (reward)',
      })),
    ],
  }
  const dependents: ImpactSection = {
    key: 'dependents',
    kind: 'informational',
    title: t('types'),
    blocks: [
      {
        kind: 'group',
        title: t('name'),
        testId: 'dependent-season',
        blocks: [{ kind: 'bullets', texts: [t('stillUsed'), t('warning')] }],
      },
    ],
  }
  // The one blocking section. In refused it stands after an informational one, so that case also
  // covers a refusal that does not come first.
  const refusal: ImpactSection = {
    key: 'inPackage',
    kind: 'blocking',
    title: t('stillUsed'),
    blocks: [itemsBlock(['Grant reward'], (name) => ({ key: name, label: name, to: '/packages/guilds' }))],
  }
  // A key is the label of a button, the end of its test id and the value of shown. Deleting
  // affected writes 2, deleting free writes 0.
  const impacts: Readonly<Record<string, readonly ImpactSection[]>> = {
    affected: [broken, dependents],
    refused: [dependents, refusal],
    free: [],
  }
  return (
    <div className="flex gap-2 p-4">
      {Object.keys(impacts).map((name) => (
        <Button key={name} testId={`delete-${name}`} onClick={() => setShown(name)}>
          {name}
        </Button>
      ))}
      <output data-testid="deleted">{deleted}</output>
      {shown !== null && (
        <ImpactDeleteDialog
          onOpenChange={() => setShown(null)}
          title={t('deleteTitle')}
          description={t('modelDescription')}
          testId="impact-dialog"
          confirmTestId="impact-confirm"
          targetKey={shown}
          impactCheck={{ kind: 'ready', impact: impacts[shown] ?? [] }}
          sectionsOf={(impact) => impact}
          onConfirm={() => {}}
          onDeleted={(impact) => setDeleted(`${impact.length}`)}
        />
      )}
    </div>
  )
}
