/*
 * Lists the outputs of the transform as boxes and lets an editor add or remove them. Changes go
 * through edit from the editing context, which hands over the present transform and takes the
 * changed one. An empty output is removed at once; for one with content the index is kept in state
 * until the dialog is confirmed, and both ways end in the same remove function.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { Button } from '#ui/kit/button.tsx'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { fieldKey } from '#ui/pages/resource/field-guide.ts'
import { EMPTY_OUTPUTS, isOutputEmpty, OutputBox } from './output-box.tsx'
import { withOutput } from './output-changes.ts'
import { outputScope, useEditing } from './transform-editing.ts'

/** What the transform sends, one box for each. */
export function OutputsSection() {
  const t = useTranslate()
  const { transform, isEditable, edit } = useEditing()
  const { outputs } = transform
  const [added, setAdded] = useState<number>()
  const [asked, setAsked] = useState<number>()
  // Part of each box's key. Removing output 1 of three turns the keys 0/0, 0/1, 0/2 into 1/0, 1/1,
  // so the boxes mount afresh and the output that moves up doesn't get the local state of the one
  // that went.
  const [removals, setRemovals] = useState(0)
  function remove(index: number) {
    setRemovals(removals + 1)
    edit((present) => withOutput(present, index, undefined))
  }
  function add() {
    // The length before the edit is the index the appended output will get: with two outputs, the
    // new one is at 2.
    setAdded(outputs.length)
    edit((present) => ({ ...present, outputs: [...present.outputs, EMPTY_OUTPUTS.direct] }))
  }
  return (
    <Section title={t('pages:actionTransformEditor.outputs')} count={outputs.length} testId="outputs-section">
      {outputs.length === 0 && <p className="pb-1 text-muted">{t('pages:actionTransformEditor.outputsHint')}</p>}
      {outputs.map((output, index) => (
        <OutputBox
          // biome-ignore lint/suspicious/noArrayIndexKey: outputs have no names; no box keeps what a removed one had
          key={`${removals}/${index}`}
          output={output}
          index={index}
          isNew={added === index}
          onRemove={() => (isOutputEmpty(output) ? remove(index) : setAsked(index))}
        />
      ))}
      {isEditable && (
        <div data-field={fieldKey({ scope: outputScope(outputs.length), path: ACTION_PROGRAM_PATH })}>
          <Button variant="quiet" size="small" onClick={add} testId="add-output" className="-ml-2">
            <Plus aria-hidden="true" />
            {t('pages:actionTransformEditor.addOutput')}
          </Button>
        </div>
      )}
      <ConfirmationDialog
        open={asked !== undefined}
        onOpenChange={() => setAsked(undefined)}
        title={t('pages:actionTransformEditor.removeOutputTitle', { number: (asked ?? 0) + 1 })}
        description={t('pages:actionTransformEditor.removeOutputHint')}
        confirmLabel={t('common:button.remove')}
        onConfirm={() => {
          // Index 0 is a valid answer, hence the comparison with undefined and not a truth test.
          if (asked !== undefined) remove(asked)
        }}
        targetKey={String(asked)}
        testId="remove-output-dialog"
        confirmTestId="confirm-remove-output"
      />
    </Section>
  )
}
