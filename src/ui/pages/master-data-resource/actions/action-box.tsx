import { useMemo } from 'react'
import { programAtScope, withoutProgram } from '#core/editing/resources/action-keys.ts'
import { ACTION_PROGRAM_PATH, type ActionProgram } from '#core/model/bindings/action-program.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { replaceProgramAtScope } from '#core/model/resources/resource-drafts.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'
import { ModeStrip } from '#ui/kit/fields/mode-strip.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import {
  delegationCandidatesOf,
  filterCandidatesByCategory,
  retarget,
} from '#ui/pages/domain-type/actions/transform-calls.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { ActionFrame } from '#ui/pages/resource/action-frame.tsx'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-list.tsx'
import { ActionSelector, ActionText } from '#ui/pages/value-editors/action-selector.tsx'
import { BackendAction, useActionRank, useChooseAction } from './backend-action.tsx'
import { type ProgramEditorProps, scopeKeyOf } from './program-editor.ts'
import { TransformCall, TransformSelect } from './transform-call.tsx'

type Mode = ActionProgram['kind']

const EMPTY_PROGRAMS: Readonly<Record<Mode, ActionProgram>> = {
  concrete: {
    kind: 'concrete',
    actionName: UnverifiedKvxActionName(''),
    requestBindings: ValueBindingCollection.empty(),
  },
  transform: { kind: 'transform', invocation: { target: TransformTarget.unselected(), arguments: [] } },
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
  const { project, pkg, isEditable } = usePackagePage()
  const { resource, edit } = draft
  const program = programAtScope(resource, scope)
  const mode = program?.kind ?? 'concrete'
  const actionName = program?.kind === 'concrete' ? program.actionName : ''
  const rankOf = useActionRank(resource.location)
  const chooseAction = useChooseAction(editor)
  const scopeKey = scopeKeyOf(scope)
  const field = { scope: scopeKey, path: ACTION_PROGRAM_PATH }
  const kind: ActionPropertyKind = `${category}Action`
  const properties = () => [
    ...rows.choicesFor({ path: WHOLE_PROGRAM, type: { kind }, fillsModelRow: false }),
    ...(isList
      ? rows.choicesFor({ path: WHOLE_PROGRAM, type: { kind: 'array', elementType: { kind } }, fillsModelRow: false })
      : []),
  ]
  const put = (next: ActionProgram) => edit((shown) => replaceProgramAtScope(shown, scope, next))
  // biome-ignore lint/correctness/useExhaustiveDependencies: transforms follow from the structure alone
  const hasTransform = useMemo(
    () => filterCandidatesByCategory(delegationCandidatesOf(project, pkg.id), category).length > 0,
    [project.structure, pkg.id, category],
  )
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
    ...(mode === 'transformEntries'
      ? [{ value: mode, label: t('pages:masterDataResourceEditor.mode.transformEntries') }]
      : []),
  ]
  const label = t('pages:masterDataResourceEditor.action')
  return (
    <ActionFrame
      testId={`action-box-${scopeKey}`}
      head={
        isEditable && (
          <ModeStrip<Mode>
            label={t('pages:masterDataResourceEditor.mode.label')}
            value={mode}
            modes={modes}
            onChange={(next) => put(EMPTY_PROGRAMS[next])}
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
      <FieldRow field={field} label={label} isRequired hasRowsInside>
        {mode === 'concrete' && !isEditable && <ActionText actionName={actionName} />}
        {mode === 'concrete' && isEditable && (
          <ActionSelector
            category={category}
            value={actionName}
            onChange={chooseAction}
            label={label}
            rankOf={rankOf}
            defaultOpen={program === undefined && scope.kind !== 'rootProgram'}
            portaled
          />
        )}
        {program?.kind === 'transform' && (
          <TransformSelect
            label={label}
            call={program.invocation}
            category={category}
            onChoose={(candidate) => put({ kind: 'transform', invocation: retarget(program.invocation, candidate) })}
            isEditable={isEditable}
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
      {program?.kind === 'concrete' && actionName !== '' && <BackendAction {...editor} program={program} />}
      {program?.kind === 'transform' && (
        <TransformCall
          call={program.invocation}
          category={category}
          rows={rows}
          scope={scopeKey}
          isEditable={isEditable}
          onChange={(invocation) => put({ kind: 'transform', invocation })}
        />
      )}
      {program?.kind === 'transformEntries' &&
        program.entries.map((invocation, index) => {
          const change = (next: typeof invocation) => put({ ...program, entries: program.entries.with(index, next) })
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: calls have nothing else by which they are known
            <div key={index} className="border-border border-t pt-1">
              <FieldRow field={field} label={`${label} ${index + 1}`} hasRowsInside>
                <TransformSelect
                  label={`${label} ${index + 1}`}
                  call={invocation}
                  category={category}
                  onChoose={(candidate) => change(retarget(invocation, candidate))}
                  isEditable={isEditable}
                />
              </FieldRow>
              <TransformCall
                call={invocation}
                category={category}
                rows={rows}
                scope={scopeKey}
                isEditable={isEditable}
                onChange={change}
              />
            </div>
          )
        })}
    </ActionFrame>
  )
}
