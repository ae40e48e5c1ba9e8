import { Plus } from 'lucide-react'
import { useState } from 'react'
import { withoutProgram } from '#core/editing/resources/action-keys.ts'
import { callScopeOf } from '#core/messages/findings/finding-fields.ts'
import { ACTION_PROGRAM_PATH, ActionProgram } from '#core/model/bindings/action-program.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { replaceProgramAtScope } from '#core/model/resources/resource-drafts.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'
import { Button } from '#ui/kit/button.tsx'
import { ModeStrip } from '#ui/kit/fields/mode-strip.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { ActionFrame } from '#ui/pages/resource/action-frame.tsx'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { useKeptModes } from '#ui/pages/resource/use-kept-modes.ts'
import { useNextField } from '#ui/pages/resource/use-next-field.ts'
import { TransformCallEditor } from '#ui/pages/transform-call/transform-call.tsx'
import { filterCandidatesByCategory, retarget, UNSELECTED_CALL } from '#ui/pages/transform-call/transform-calls.ts'
import { TransformSelect, useDelegationCandidates } from '#ui/pages/transform-call/transform-select.tsx'
import { ActionSelector, ActionText, useActionNote } from '#ui/pages/value-editors/action-selector.tsx'
import { BackendAction, useActionRank, useChooseAction } from './backend-action.tsx'
import { useCallProperties } from './call-properties.ts'
import { type ProgramEditorProps, programOfCalls, scopeKeyOf } from './program-editor.ts'

type Mode = ActionProgram['kind']

const EMPTY_PROGRAMS: Readonly<Record<Mode, ActionProgram>> = {
  concrete: {
    kind: 'concrete',
    actionName: UnverifiedKvxActionName(''),
    requestBindings: ValueBindingCollection.empty(),
  },
  transform: { kind: 'transform', invocation: UNSELECTED_CALL },
  domainProperty: { kind: 'domainProperty' },
  transformEntries: { kind: 'transformEntries', entries: [] },
}

const WHOLE_PROGRAM = BindingParameterPath.trusted(ACTION_PROGRAM_PATH)

type ActionBoxProps = ProgramEditorProps & {
  /** The field takes a list of actions, so that a property with a list fits, too. */
  isList?: boolean
}

/** One action: how it is given, which it is, and what it needs. */
export function ActionBox({ isList = false, ...editor }: ActionBoxProps) {
  const { draft, rows, category, scope } = editor
  const t = useTranslate()
  const { isEditable } = usePackagePage()
  const { resource, edit } = draft
  const program = MasterDataResource.programAt(resource, scope)
  const calls = program === undefined ? [] : ActionProgram.transformInvocations(program)
  const mode = program?.kind === 'transformEntries' ? 'transform' : (program?.kind ?? 'concrete')
  const actionName = program?.kind === 'concrete' ? program.actionName : ''
  const rankOf = useActionRank(resource.location.service)
  const chooseAction = useChooseAction(editor)
  const scopeKey = scopeKeyOf(scope)
  const goOn = useNextField(scopeKey, actionName)
  const field = { scope: scopeKey, path: ACTION_PROGRAM_PATH }
  const kind: ActionPropertyKind = `${category}Action`
  const properties = () => [
    ...rows.choicesFor({ path: WHOLE_PROGRAM, type: { kind }, fillsModelRow: false }),
    ...(isList
      ? rows.choicesFor({ path: WHOLE_PROGRAM, type: { kind: 'array', elementType: { kind } }, fillsModelRow: false })
      : []),
  ]
  const put = (next: ActionProgram) => edit((shown) => replaceProgramAtScope(shown, scope, next))
  const programIn = useKeptModes(program, EMPTY_PROGRAMS)
  const hasTransform = filterCandidatesByCategory(useDelegationCandidates(), category).length > 0
  const modes = [
    { value: 'concrete' as const, label: t('pages:masterDataResourceEditor.mode.concrete') },
    {
      value: 'transform' as const,
      label: t('pages:masterDataResourceEditor.mode.transform'),
      disabledReason: hasTransform ? undefined : t('pages:masterDataResourceEditor.mode.noTransform'),
    },
    {
      value: 'domainProperty' as const,
      label: t('pages:masterDataResourceEditor.mode.domainProperty'),
      disabledReason:
        rows.hasRows && properties().length > 0 ? undefined : t('pages:masterDataResourceEditor.mode.noProperty'),
    },
  ]
  const label = t('pages:masterDataResourceEditor.action')
  const note = useActionNote(mode === 'concrete' ? actionName : '')
  return (
    <ActionFrame
      testId={`action-box-${scopeKey}`}
      head={
        isEditable && (
          <ModeStrip
            label={t('pages:masterDataResourceEditor.mode.label')}
            value={mode}
            modes={modes}
            onChange={(next) => put(programIn(next))}
            testId="action-mode"
          />
        )
      }
      removal={
        isEditable && (program !== undefined || scope.kind === 'actionProperty')
          ? {
              label: t('pages:masterDataResourceEditor.removeAction'),
              onRemove: () => edit((shown) => withoutProgram(shown, scope)),
            }
          : undefined
      }
    >
      {mode !== 'transform' && (
        <FieldRow field={field} label={label} note={note} isRequired hasRowsInside>
          {mode === 'concrete' && !isEditable && <ActionText actionName={actionName} />}
          {mode === 'concrete' && isEditable && (
            <ActionSelector
              category={category}
              value={actionName}
              onChange={(next) => {
                goOn(next)
                chooseAction(next)
              }}
              label={label}
              rankOf={rankOf}
              defaultOpen={program === undefined && scope.kind !== 'rootProgram'}
              portaled
            />
          )}
          {program?.kind === 'domainProperty' && !isEditable && (
            <span className="py-1">{program.source && rows.labelOf(program.source)}</span>
          )}
          {program?.kind === 'domainProperty' && isEditable && (
            <PropertyField
              value={program.source && BindingSource.identityKey(program.source)}
              valueLabel={program.source && rows.labelOf(program.source)}
              optionsOf={() => rows.optionsOf(properties())}
              onChoose={(key) => {
                const chosen = properties().find(({ identityKey }) => identityKey === key)
                if (chosen !== undefined) put({ kind: 'domainProperty', source: chosen.source })
              }}
            />
          )}
        </FieldRow>
      )}
      {program?.kind === 'concrete' && actionName !== '' && <BackendAction {...editor} program={program} />}
      {mode === 'transform' && (
        <TransformCalls
          calls={calls}
          takesSeveral={isList || scope.kind === 'rootProgram'}
          category={category}
          rows={rows}
          scope={scopeKey}
          onChange={(entries) => put(programOfCalls(entries))}
        />
      )}
    </ActionFrame>
  )
}

type TransformCallsProps = Pick<ProgramEditorProps, 'rows' | 'category'> & {
  calls: readonly TransformInvocation[]
  /** The actions of all of them are sent. */
  takesSeveral: boolean
  scope: string
  onChange: (calls: readonly TransformInvocation[]) => void
}

function TransformCalls({ calls, takesSeveral, category, rows, scope, onChange }: TransformCallsProps) {
  const t = useTranslate()
  const { isEditable } = usePackagePage()
  const properties = useCallProperties(rows)
  const label = t('pages:masterDataResourceEditor.mode.transform')
  const [added, setAdded] = useState<number>()
  return (
    <>
      {calls.map((call, index) => {
        const name = calls.length > 1 ? `${label} ${index + 1}` : label
        const callScope = callScopeOf(scope, index)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: calls have nothing else by which they are known
          <div key={index} className={index === 0 ? undefined : 'mt-1 border-border border-t pt-1'}>
            <FieldRow
              field={{ scope: callScope, path: ACTION_PROGRAM_PATH }}
              label={name}
              isRequired
              hasRowsInside
              end={
                isEditable &&
                calls.length > 1 && <RemoveButton name={name} onRemove={() => onChange(calls.toSpliced(index, 1))} />
              }
            >
              <TransformSelect
                label={name}
                call={call}
                category={category}
                onChoose={(candidate) => onChange(calls.with(index, retarget(call, candidate)))}
                isEditable={isEditable}
                defaultOpen={index === added}
              />
            </FieldRow>
            <TransformCallEditor
              call={call}
              properties={properties}
              scope={callScope}
              isEditable={isEditable}
              onChange={(next) => onChange(calls.with(index, next))}
            />
          </div>
        )
      })}
      {isEditable && takesSeveral && (
        <Button
          variant="quiet"
          size="small"
          onClick={() => {
            setAdded(calls.length)
            onChange([...calls, UNSELECTED_CALL])
          }}
          testId="add-transform-call"
          className="-ml-2"
        >
          <Plus aria-hidden="true" />
          {t('pages:masterDataResourceEditor.addTransform')}
        </Button>
      )}
    </>
  )
}
