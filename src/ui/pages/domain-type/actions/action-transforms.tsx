/*
 * Lets an extending type decide, for each inherited action, whether it stays as in the source or
 * is replaced or appended to by a transform call. The section picks the inherited action
 * properties and renders one editor for each with the warnings that concern it. An editor keeps no
 * draft of its own: it reads the stored transform from the overlay and sends each change back
 * through `store`. Warnings become field findings, which reach the rows through a context.
 */
import { useMemo } from 'react'
import type { HeldPropertyView, PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { argumentField, namesOfArgument } from '#core/messages/findings/finding-fields.ts'
import { NameList } from '#core/messages/name-list.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { OwnPropertySource, TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { ActionPropertyTransformMode } from '#core/model/domain-types/actions/action-property-transform.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import type { ActionPropertyTransformDiagnostic } from '#core/transforms/transform-checks/overlays/overlay-transform-diagnostics.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useOpenSection } from '#ui/pages/domain-type/use-open-section.ts'
import { type FieldFinding, FieldFindingsContext } from '#ui/pages/resource/field-findings.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { type ReadableProperties, TransformCallEditor } from '#ui/pages/transform-call/transform-call.tsx'
import { retarget, UNSELECTED_CALL } from '#ui/pages/transform-call/transform-calls.ts'
import { TransformSelect } from '#ui/pages/transform-call/transform-select.tsx'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { Choice } from './choice.tsx'

type ActionTransformsProps = { model: DomainTypeEditorModel; isEditable: boolean }

/** What an extension lays over the actions that it inherits. Nothing for a type that extends none. */
export function ActionPropertyTransformsSection({ model, isEditable }: ActionTransformsProps) {
  const t = useTranslate()
  const { view, extension, inheritedProperties } = model
  // Calculated before the early return because `useOpenSection` needs it, and hooks have to run in
  // the same order on every render.
  const hasFindings = extension !== undefined && extension.actionTransformWarnings.length > 0
  const [isOpen, toggle] = useOpenSection('domain-type.action-transforms', hasFindings)
  if (view.overlay === undefined || extension === undefined) return null
  const { actionPropertyTransforms: transforms } = view.overlay
  // A stored transform can name a property that is not among the effective ones; the summary then
  // shows its id.
  const nameOf = (id: PropertyView['id']) => view.effectiveProperties.byId.get(id)?.name ?? id
  // A property counts as an action if `categoryOf` finds a category, so other inherited properties
  // get no editor.
  const actionProperties = inheritedProperties.filter((held) => categoryOf(held) !== undefined)
  return (
    <Section
      title={t('pages:domainTypeEditor.actionTransform.title')}
      summary={
        transforms.length === 0
          ? t('pages:domainTypeEditor.actionTransform.none')
          : NameList.format(
              t,
              transforms.map(({ targetPropertyId }) => nameOf(targetPropertyId)),
            )
      }
      expanded={isOpen}
      onToggle={toggle}
      testId="action-transforms-section"
    >
      <div className="flex max-w-4xl flex-col gap-3">
        <p className="text-muted">
          {actionProperties.length === 0
            ? t('pages:domainTypeEditor.actionTransform.noActions')
            : t('pages:domainTypeEditor.actionTransform.hint')}
        </p>
        {actionProperties.map((held) => (
          <ActionPropertyTransformEditor
            key={held.property.id}
            model={model}
            held={held}
            warnings={extension.actionTransformWarnings.filter(
              ({ targetPropertyId }) => targetPropertyId === held.property.id,
            )}
            isEditable={isEditable}
          />
        ))}
      </div>
    </Section>
  )
}

/**
 * A list is judged by its elements, so a list of actions has the same category as a single one.
 */
function categoryOf({ property: { type } }: HeldPropertyView) {
  return PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type)
}

type EditorProps = ActionTransformsProps & {
  held: HeldPropertyView
  warnings: readonly ActionPropertyTransformDiagnostic[]
}

/** What fills one action. Each change counts at once, also that of a call that is not complete. */
function ActionPropertyTransformEditor({ model, held, warnings, isEditable }: EditorProps) {
  const t = useTranslate()
  const { laidTransformLine } = useFindingWording()
  const { packageId, typeId, view } = model
  const { updateActionPropertyTransforms } = useDomainTypeCommands(packageId)
  const properties = useOwnProperties(view.heldProperties)
  const { id: targetPropertyId, name } = held.property
  // Having no entry is a state of its own: it stands for `asInSource` and hides the call editor.
  const transform = view.overlay?.actionPropertyTransforms.find((known) => known.targetPropertyId === targetPropertyId)
  const category = categoryOf(held)
  // Sends a change for this property alone. `null` stands for no transform, which is what choosing
  // `asInSource` stores; the call made before is not remembered by this component.
  const store = (
    next: {
      readonly invocation: TransformInvocation<OwnPropertySource>
      readonly mode: ActionPropertyTransformMode
    } | null,
  ) => updateActionPropertyTransforms(typeId, [{ targetPropertyId, transform: next }])
  const label = t('pages:masterDataResourceEditor.mode.transform')
  // The index is enough as a key, since it only has to be unique within this editor's own list.
  // The field path starts at the action's name, the same scope that the rows below use, and this
  // is how a message finds its row.
  const findings = useMemo(
    () =>
      warnings.map(
        (warning, index): FieldFinding => ({
          key: String(index),
          severity: 'error',
          message: laidTransformLine(warning),
          field: argumentField({ scope: name, path: ACTION_PROGRAM_PATH }, argumentsOf(warning)),
        }),
      ),
    [warnings, laidTransformLine, name],
  )
  // The section passes only properties with a category, so this chiefly narrows the type for
  // `TransformSelect`. It stands behind the hooks to keep their order stable.
  if (category === undefined) return null
  // The defaults matter when there is no transform yet. Choosing `append` then stores the
  // unselected call with mode `append`, after which the editor appears and a target can be picked.
  // Later changes of the call keep the stored mode, and a change of mode keeps the stored call.
  const { invocation = UNSELECTED_CALL, mode = 'replace' } = transform ?? {}
  return (
    <div data-testid={`action-transform-${name}`} className="flex flex-col gap-2">
      <div className="grid grid-cols-[minmax(0,4fr)_minmax(0,8fr)] items-center gap-2">
        <span className="truncate font-medium">{name}</span>
        <Choice
          label={t('pages:domainTypeEditor.actionTransform.mode')}
          value={transform === undefined ? 'asInSource' : mode}
          options={(['asInSource', 'replace', 'append'] as const).map((value) => ({
            value,
            label: t(`pages:domainTypeEditor.actionTransform.${value}`),
          }))}
          disabled={!isEditable}
          onChoose={(chosen) => store(chosen === 'asInSource' ? null : { invocation, mode: chosen })}
          testId={`action-transform-mode-${name}`}
        />
      </div>
      {transform !== undefined && (
        <div className="border-border border-l pl-3">
          <FieldFindingsContext value={findings}>
            <FieldRow field={{ scope: name, path: ACTION_PROGRAM_PATH }} label={label} isRequired hasRowsInside>
              <TransformSelect
                label={t('pages:domainTypeEditor.actionTransform.target', { name })}
                call={invocation}
                category={category}
                isEditable={isEditable}
                onChoose={(candidate) => store({ invocation: retarget(invocation, candidate), mode })}
              />
            </FieldRow>
            <TransformCallEditor
              call={invocation}
              properties={properties}
              scope={name}
              isEditable={isEditable}
              onChange={(changed) => store({ invocation: changed, mode })}
              commitOn="confirm"
            />
          </FieldFindingsContext>
        </div>
      )}
    </div>
  )
}

/** The argument that is wrong, behind those whose calls it stands in; none when it is the call. */
function argumentsOf(warning: ActionPropertyTransformDiagnostic): readonly TransformParameterName[] {
  // Without a path the unselected call is the outer one, so the empty result puts the finding on
  // the row of the action itself.
  if (warning.kind === 'transformUnselected') return warning.argumentPath ?? []
  if (warning.kind === 'argumentInvalid') return namesOfArgument(warning.error.where)
  // Variants without an anchor name no argument, so they too are shown at the call.
  if (!('anchor' in warning)) return []
  // The outermost argument comes first: parameter `a` with the nested path `b`, `c` gives `a`,
  // `b`, `c`. Without a nested path the result is the parameter alone.
  return [warning.anchor.parameterName, ...(warning.anchor.nestedArgumentPath ?? [])]
}

/** What the rows of the type itself can hand to a transform. */
function useOwnProperties(held: readonly HeldPropertyView[]): ReadableProperties<OwnPropertySource> {
  const { project } = useProjectPage()
  return useMemo(
    () => ({
      choicesFor(type, calledPackageId) {
        // Whether a property fits depends on the package of the called transform, so the matcher
        // is made anew for each request for choices.
        const matcher = new ActionTransformArgumentMatcher(new ProjectRefTargetCompatibility(project), calledPackageId)
        // A property is offered if it is effective and its type suits the parameter. Its type is
        // judged from the package that declares it, which can differ from that of the type being
        // edited.
        return held
          .filter(
            ({ state, property, declaration }) =>
              state === 'effective' && matcher.property(property.type, type, declaration.packageId),
          )
          .map(({ property: { id, name } }) => ({
            value: id,
            label: name,
            name,
            source: { kind: 'domainProperty', propertyId: id },
          }))
      },
      keyOf: ({ propertyId }) => propertyId,
      // Searches all held properties, not just effective ones, so a source chosen earlier keeps
      // its name even when it is no longer offered. The id is shown if the property is not held at
      // all.
      labelOf: ({ propertyId }) => held.find(({ property }) => property.id === propertyId)?.property.name ?? propertyId,
    }),
    [project, held],
  )
}
