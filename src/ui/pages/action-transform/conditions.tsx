/*
 * Words the conditions of a direct output as one sentence and, for those who may edit, unfolds it
 * into rows. Whether the rows are open is local state; the conditions themselves live in the
 * transform and are changed through edit, by their position in the list. ConditionRow keeps
 * nothing of its own and hands back a whole condition for each change. Adding one opens the rows,
 * appends and then moves the focus, in that order, because the focus needs the new row on the
 * page.
 */
import { ChevronRight, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  changeConditionOperator,
  conditionOn,
  isConditionable,
  operatorsFor,
} from '#core/editing/action-transforms/condition-changes.ts'
import { CONDITIONS_PATH } from '#core/messages/findings/finding-fields.ts'
import type { TransformCondition } from '#core/model/action-transforms/transform-condition.ts'
import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { Choice } from '#ui/pages/domain-type/actions/choice.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFieldFindings } from '#ui/pages/resource/field-findings.ts'
import { fieldKey, useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { ParameterValue } from '#ui/pages/transform-call/parameter-value.tsx'
import { withChangedOutput } from './output-changes.ts'
import { ParameterSelect } from './parameter-select.tsx'
import { outputScope, useEditing } from './transform-editing.ts'

type ConditionsProps = { output: ActionTransformDirectOutput; index: number }

/** When the action is sent: one line until it is opened. */
export function Conditions({ output: { conditions }, index }: ConditionsProps) {
  const t = useTranslate()
  const { transform, isEditable, edit } = useEditing()
  const [isOpen, setIsOpen] = useState(false)
  // Null while the rows are closed or there are no conditions, since their container is not drawn
  // then.
  const rows = useRef<HTMLDivElement>(null)
  const field = { scope: outputScope(index), path: CONDITIONS_PATH }
  const { findings } = useFieldFindings(field, true)
  // Lets a search for this field open the rows. It applies only while there is something to
  // unfold: readers without edit rights have no rows, and open ones need no help. Fields are
  // compared by their keys because the sought one is a different object.
  useHiddenFields(isEditable && !isOpen && conditions.length > 0, {
    holds: (sought) => fieldKey(sought) === fieldKey(field),
    open: () => setIsOpen(true),
  })
  // What a new condition can be on. The first of them is the one a new condition starts with; if
  // there are none, the add button is left out.
  const parameters = transform.parameters.toArray().filter(isConditionable)
  // Hands the stored conditions to the function when the edit runs, so that a change is not built
  // on the list of an older render.
  const change = (conditionsOf: (present: readonly TransformCondition[]) => readonly TransformCondition[]) =>
    edit((present) =>
      withChangedOutput(present, { index, kind: 'direct' }, (stored) => ({
        ...stored,
        conditions: conditionsOf(stored.conditions),
      })),
    )
  // Appends a condition on the first possible parameter and puts the focus into its row.
  function add() {
    const [parameter] = parameters
    if (parameter === undefined) return
    // Whoever has added a condition goes on with what it compares.
    flushSync(() => {
      // Both updates have to reach the page before the query below runs. For the first condition
      // even the container of the rows does not exist until then, and the query would find
      // nothing.
      setIsOpen(true)
      change((present) => [...present, conditionOn(parameter)])
    })
    // The add button is the last child, so the second to last is the new row: with three
    // conditions there are four children, and the third is meant. Within it the first button is
    // taken. Moving the add button or putting something after it breaks this.
    const control = rows.current?.querySelector<HTMLElement>(':scope > :nth-last-child(2) button')
    if (control) moveFocus(control)
  }
  // Only null is worded as an ellipsis. A value of 0, false or an empty text is a real value to
  // compare with and is written out as such.
  const comparisons = conditions.map(({ sourceParameter, operator, value }) =>
    t(`pages:actionTransformEditor.comparison.${operator}`, {
      parameter: sourceParameter,
      value: value === null ? '…' : String(value),
    }),
  )
  // The joining word stands between comparisons, so a single condition is worded without it.
  const sentence = t('pages:actionTransformEditor.conditions.onlyWhen', {
    conditions: comparisons.join(t('pages:actionTransformEditor.conditions.and')),
  })
  // Used in two places: alone while there are no conditions, and as the last child of the open
  // rows, where add counts on it.
  const addButton = isEditable && parameters.length > 0 && (
    <Button variant="quiet" size="small" onClick={add} testId={`add-condition-${index}`} className="-ml-2 self-start">
      <Plus aria-hidden="true" />
      {t('pages:actionTransformEditor.conditions.add')}
    </Button>
  )
  // Stands below the hooks, which have to run in the same order whether or not there are
  // conditions. Readers without edit rights get nothing here.
  if (conditions.length === 0) return addButton || null
  // The rows change the list through with and toSpliced, which return new arrays and leave the
  // stored one as it is: removing position 1 from a, b, c gives a, c.
  return (
    <div data-testid={`conditions-${index}`} className="flex flex-col pt-1">
      {isEditable ? (
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="relative -ml-5 min-h-7 select-none self-start rounded-sm pl-5 text-left hover:[&>svg]:text-foreground"
        >
          <ChevronRight
            aria-hidden="true"
            className={classNames(
              'absolute top-1.5 left-0 size-4 text-muted transition-transform',
              isOpen && 'rotate-90',
            )}
          />
          {sentence}
        </button>
      ) : (
        <span className="select-text py-1">{sentence}</span>
      )}
      {findings.map(({ key, severity, message }) => (
        <DiagnosticText key={key} severity={severity}>
          {message}
        </DiagnosticText>
      ))}
      {isEditable && isOpen && (
        <div ref={rows} data-field={fieldKey(field)} className="flex flex-col gap-1 py-1">
          {conditions.map((condition, position) => (
            <ConditionRow
              // biome-ignore lint/suspicious/noArrayIndexKey: two conditions may say the same
              key={position}
              condition={condition}
              onChange={(next) => change((present) => present.with(position, next))}
              onRemove={() => change((present) => present.toSpliced(position, 1))}
            />
          ))}
          {addButton}
        </div>
      )}
    </div>
  )
}

type ConditionRowProps = {
  condition: TransformCondition
  /**
   * Gets the complete condition, not just the part that was changed.
   */
  onChange: (condition: TransformCondition) => void
  onRemove: () => void
}

/**
 * Choosing another parameter starts the condition afresh through conditionOn, so the operator and
 * value of the old parameter are not carried over. Changing the value keeps the other parts.
 */
function ConditionRow({ condition, onChange, onRemove }: ConditionRowProps) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const { transform } = useEditing()
  const { sourceParameter, operator, value } = condition
  // Undefined when the transform has no parameter of that name. The row is still drawn then, with
  // the operator locked and the value edited as a string, so that the condition can be removed or
  // put on another parameter.
  const type = transform.parameters.getByName(sourceParameter)?.type
  const operators = type === undefined ? [] : operatorsFor(type)
  // A stored operator that the type does not allow is added at the end, so that the select can
  // still show it. With a and b allowed and c stored, the list is a, b, c, and c is disabled.
  const offered = operators.includes(operator) ? operators : [...operators, operator]
  return (
    <div data-dense className="grid grid-cols-[minmax(0,5fr)_minmax(96px,2fr)_minmax(0,4fr)_28px] items-start gap-1">
      <ParameterSelect
        label={t('pages:actionTransformEditor.conditions.parameter')}
        value={sourceParameter}
        parametersOf={() => transform.parameters.toArray().filter(isConditionable)}
        onChoose={(parameter) => onChange(conditionOn(parameter))}
      />
      <Choice
        label={t('pages:actionTransformEditor.conditions.operator')}
        value={operator}
        options={offered.map((each) => ({
          value: each,
          label: t(`pages:actionTransformEditor.operator.${each}`),
          isDisabled: !operators.includes(each),
        }))}
        disabled={type === undefined}
        onChoose={(chosen) => {
          // Undefined means that there is no such change to make, and the condition stays as it
          // was.
          const changed = changeConditionOperator(condition, type, chosen)
          if (changed !== undefined) onChange(changed)
        }}
        testId="condition-operator"
      />
      <ParameterValue
        label={t('pages:actionTransformEditor.conditions.value')}
        type={type ?? { kind: 'primitive', primitiveType: 'string' }}
        declaringPackageId={pkg.id}
        value={value}
        onChange={(next) => onChange({ ...condition, value: next })}
        commitOn="confirm"
        testId="condition-value"
      />
      <RemoveButton name={sourceParameter} onRemove={onRemove} />
    </div>
  )
}
