/*
 * Draws one output of a transform in a frame, with a switch between its two kinds and a button to
 * remove it. The kind of the output decides whether SentAction or CalledTransform shows the
 * contents. Switching the kind is written here through edit, while removal is left to the parent.
 * EMPTY_OUTPUTS supplies the starting point for a kind that has nothing to return to.
 */
import {
  ActionTransformDirectOutput,
  type ActionTransformOutput,
} from '#core/model/action-transforms/transform-output.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { ModeStrip } from '#ui/kit/fields/mode-strip.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ActionFrame } from '#ui/pages/resource/action-frame.tsx'
import { useKeptModes } from '#ui/pages/resource/use-kept-modes.ts'
import { CalledTransform } from './called-transform.tsx'
import { withOutput } from './output-changes.ts'
import { SentAction } from './sent-action.tsx'
import { useEditing } from './transform-editing.ts'

/** Whether nobody has chosen what it sends. */
export const isOutputEmpty = (output: ActionTransformOutput): boolean =>
  output.kind === 'direct' ? output.actionName === undefined : output.invocation.target.kind === 'unselected'

/** As they are added, or when the other kind is chosen for the first time. */
export const EMPTY_OUTPUTS: Readonly<Record<ActionTransformOutput['kind'], ActionTransformOutput>> = {
  direct: ActionTransformDirectOutput.of({ parameterMappings: [], conditions: [] }),
  delegation: { kind: 'delegation', invocation: { target: TransformTarget.unselected(), arguments: [] } },
}

type OutputBoxProps = {
  output: ActionTransformOutput
  /**
   * Counts from zero and names the output that edits replace, so it has to match the position in
   * the transform.
   */
  index: number
  /** It was just added. */
  isNew: boolean
  onRemove: () => void
}

/** One output: an action of the backend, or the call of another transform. */
export function OutputBox({ output, index, isNew, onRemove }: OutputBoxProps) {
  const t = useTranslate()
  const { isEditable, edit } = useEditing()
  // Gives the output for a chosen kind, so that switching to the other kind and back need not lose
  // what was entered.
  const outputIn = useKeptModes(output, EMPTY_OUTPUTS)
  // For people, counting from one: index 0 is shown as output 1, while edits and test ids keep the
  // index.
  const number = index + 1
  return (
    <ActionFrame
      testId={`output-${index}`}
      head={
        <span className="flex min-w-0 flex-wrap items-center gap-3">
          <span className="font-medium">{t('pages:actionTransformEditor.output', { number })}</span>
          {isEditable && (
            <ModeStrip
              label={t('pages:masterDataResourceEditor.mode.label')}
              value={output.kind}
              modes={[
                { value: 'direct', label: t('pages:masterDataResourceEditor.mode.concrete') },
                { value: 'delegation', label: t('pages:masterDataResourceEditor.mode.transform') },
              ]}
              onChange={(kind) => edit((present) => withOutput(present, index, outputIn(kind)))}
              testId="output-mode"
            />
          )}
        </span>
      }
      removal={isEditable ? { label: t('pages:actionTransformEditor.removeOutput', { number }), onRemove } : undefined}
    >
      {output.kind === 'direct' ? (
        <SentAction output={output} index={index} isNew={isNew} />
      ) : (
        <CalledTransform output={output} index={index} />
      )}
    </ActionFrame>
  )
}
