/*
 * Draws an output that calls another transform: a select for the transform, then rows for its
 * parameters and for arguments that are set against them. The invocation in the props is what is
 * shown, and no copy of it is kept here. A change runs from a row through put and change to edit,
 * which rewrites the invocation of the output at this index; the rows then show what comes back in
 * the props. ArgumentRow decides between plain text and an editor, and looks for parameters of the
 * calling transform that can be handed on.
 */
import { languageOf } from '#core/messages/language.ts'
import type {
  ActionTransformDelegationOutput,
  DelegationParameterBinding,
} from '#core/model/action-transforms/transform-output.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { handedOnFrom } from '#ui/pages/transform-call/argument-sources.ts'
import { ParameterValue } from '#ui/pages/transform-call/parameter-value.tsx'
import { StrayArguments } from '#ui/pages/transform-call/transform-call.tsx'
import {
  candidateOfCall,
  type DelegationCandidate,
  retarget,
  upsertArgument,
} from '#ui/pages/transform-call/transform-calls.ts'
import { TransformSelect, useDelegationCandidates } from '#ui/pages/transform-call/transform-select.tsx'
import { parameterSchemaType } from '#ui/pages/value-editors/parameter-schema-type.ts'
import { valueText } from '#ui/pages/value-editors/value-text.ts'
import { withChangedOutput } from './output-changes.ts'
import { ParameterSelect } from './parameter-select.tsx'
import { outputScope, useEditing } from './transform-editing.ts'

/**
 * The index serves both the scope of the fields and the edit, so it has to be the place of this
 * very output.
 */
type CalledTransformProps = { output: ActionTransformDelegationOutput; index: number }

/** Another transform, with a row for each of its parameters. */
export function CalledTransform({ output: { invocation }, index }: CalledTransformProps) {
  const t = useTranslate()
  const { transform, isEditable, edit } = useEditing()
  // Undefined when no candidate answers to the invocation. Then the select is drawn alone, as
  // there are no parameters to make rows from.
  const selected = candidateOfCall(useDelegationCandidates(), invocation)
  const scope = outputScope(index)
  const label = t('pages:masterDataResourceEditor.mode.transform')
  type Invocation = ActionTransformDelegationOutput['invocation']
  // Takes a function, not a finished invocation, so that a change builds on what is stored when
  // the edit runs and not on what this render saw. The other fields of the output are carried
  // over.
  const change = (invocationOf: (present: Invocation) => Invocation) =>
    edit((present) =>
      withChangedOutput(present, { index, kind: 'delegation' }, (stored) => ({
        ...stored,
        invocation: invocationOf(stored.invocation),
      })),
    )
  // An undefined source stands for taking the argument away; both an emptied row and the removal
  // of a stray argument come through here that way.
  const put = (parameterName: DelegationParameterBinding['parameterName'], source: ArgumentSource | undefined) =>
    change((present) => upsertArgument(present, parameterName, source))
  // The key of a row holds the called transform as well as the parameter. Two transforms may both
  // have an "amount"; with the name alone React would keep the row, and whatever its editor holds
  // unconfirmed, when the other transform is chosen.
  return (
    <>
      <FieldRow field={{ scope, path: ACTION_PROGRAM_PATH }} label={label} isRequired hasRowsInside>
        <TransformSelect
          label={label}
          call={invocation}
          category={transform.category}
          isEditable={isEditable}
          caller={transform}
          onChoose={(candidate) => change((present) => retarget(present, candidate))}
        />
      </FieldRow>
      {selected?.transform.parameters.toArray().map((parameter) => (
        <ArgumentRow
          key={`${selected.key}/${parameter.name}`}
          scope={scope}
          parameter={parameter}
          called={selected}
          source={invocation.arguments.find(({ parameterName }) => parameterName === parameter.name)?.source}
          onChange={(source) => put(parameter.name, source)}
        />
      ))}
      {selected !== undefined && (
        <StrayArguments
          call={invocation}
          parameters={selected.transform.parameters}
          scope={scope}
          onRemove={isEditable ? (name) => put(name, undefined) : undefined}
        />
      )}
    </>
  )
}

/**
 * Either a value written down or the name of a parameter of the calling transform.
 */
type ArgumentSource = DelegationParameterBinding['source']

type ArgumentRowProps = {
  scope: string
  parameter: ActionTransformParameter
  /**
   * The side that declares the parameter. Its package is needed to judge references and to edit
   * values of its types.
   */
  called: DelegationCandidate
  /**
   * Undefined while the call has no argument for this parameter.
   */
  source: ArgumentSource | undefined
  /**
   * Called with undefined to drop the argument.
   */
  onChange: (source: ArgumentSource | undefined) => void
}

function ArgumentRow({ scope, parameter, called, source, onChange }: ArgumentRowProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const { transform, isEditable } = useEditing()
  const { name, type, required, description } = parameter
  // A function, so that no matcher is built while the row itself renders; the fields below run it
  // when they need the list.
  function fitting() {
    // A reference type is judged between two packages: the called one is given here, the calling
    // one in the next step.
    const matcher = new ActionTransformArgumentMatcher(new ProjectRefTargetCompatibility(project), called.packageId)
    const fits = matcher.delegation(pkg.id)
    // The order counts: the caller's own type is what is handed over, the parameter's type is what
    // has to take it.
    return transform.parameters.toArray().filter((own) => fits(own.type, type))
  }
  // A missing argument counts as a static one, so the row starts with the value editor, showing
  // null.
  const kind = source?.kind ?? 'static'
  // Without edit rights, a source of parameter "level" reads "level" followed by the word for its
  // kind, and a missing argument reads as not set. In the editor, a value cleared to null is
  // passed on as undefined, so the argument goes away and no null is stored.
  return (
    <FieldRow field={{ scope, path: name }} label={name} tip={description} isRequired={required}>
      {!isEditable ? (
        <span className="select-text break-words py-1">
          {source?.kind === 'static' && valueText(source.value, { type: parameterSchemaType(type) }, language)}
          {source?.kind === 'parameter' && source.sourceParameter}
          {source?.kind !== 'static' && (
            <span className={source === undefined ? 'text-muted' : 'ml-2 text-muted'}>
              {t(source === undefined ? 'pages:resource.notSet' : 'pages:resource.source.kind.parameter')}
            </span>
          )}
        </span>
      ) : (
        <SourceField
          source={kind}
          sources={() => [{ source: 'parameter', isUnavailable: fitting().length === 0 }, { source: 'static' }]}
          onChooseSource={(next) => onChange(handedOnFrom(next, name, fitting))}
        >
          {source?.kind === 'parameter' ? (
            <ParameterSelect
              value={source.sourceParameter}
              parametersOf={fitting}
              onChoose={(own) => onChange({ kind: 'parameter', sourceParameter: own.name })}
            />
          ) : (
            <ParameterValue
              label={name}
              type={type}
              declaringPackageId={called.packageId}
              value={source?.value ?? null}
              onChange={(value) => onChange(value === null ? undefined : { kind: 'static', value })}
              commitOn="confirm"
            />
          )}
        </SourceField>
      )}
    </FieldRow>
  )
}
