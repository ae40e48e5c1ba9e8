/*
 * Draws the fields of a button item: the action that it runs, and a source for each value handed
 * to that action. The stored target becomes a key, the key finds the action among those of the
 * component's owner, and the action decides which parameter rows appear and what they are called.
 * Arguments without such a row follow in rows of their own, with a button to remove them. Changes
 * go through editItem from the editing context, and the reads context must be there, as
 * useComponentReads insists on it.
 */
import { Link } from 'react-router'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import type { ActionParameter } from '#core/catalog/models/service-catalog.ts'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { withArgument } from '#core/editing/ui-components/item-members.ts'
import { propertiesOfferedTo } from '#core/editing/ui-components/property-choices.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { UiButtonActionItem, type UiComponentItem } from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { uiButtonParameters } from '#core/validation/ui-components/button-parameters.ts'
import { UiSourcePolicy } from '#core/validation/ui-components/source-policy.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { TO_ACTIONS } from '#ui/pages/domain-type/actions/delegated-actions.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useComponentEditing, useComponentReads } from './component-editing.ts'
import { ReadText } from './read-text.tsx'
import { SourceEditor } from './source-editor.tsx'

/**
 * The literal type for parameters without a primitive type, and for arguments that match no shown
 * parameter.
 */
const TEXT = PropertyType.primitive('string')

/**
 * Turns a change of a button into a change of any item, which is what editItem takes. If the
 * stored item is of another kind by then, it is given back as it is.
 */
const inButton = (change: (present: UiButtonActionItem) => UiButtonActionItem) => (present: UiComponentItem) =>
  present.kind === 'buttonAction' ? change(present) : present

/** What the parameters of an action are called. What only the store needs has no name but that of the code. */
function useParameterTexts(actionKey: ActionKey | undefined) {
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  const entry = actionKey && catalog.getOperationActionEntry(ActionKey.toKvxActionName(ActionKey.parts(actionKey)))
  // Without a catalog entry this is an empty map, since Map takes undefined as no entries. Each
  // parameter then falls back to its code name as label.
  const described = new Map<string, ActionParameter>(entry?.action.parameters)
  return (name: string): { readonly label: string; readonly name?: string; readonly tip?: string | undefined } => {
    const parameter = described.get(name)
    return parameter === undefined ? { label: name } : fieldText({ name, ...parameter }, language)
  }
}

/** The action that a press runs, and what it asks for. */
export function ButtonFields({ item }: { item: UiButtonActionItem }) {
  const t = useTranslate()
  const resourceLabel = useResourceLabels()
  const { owner, scope } = useComponentReads()
  const { isEditable, editItem } = useComponentEditing()
  // Undefined if the item has no valid target; key and action are then undefined as well.
  const target = Result.valueOrUndefined(UiButtonActionItem.target(item))
  // Built from the resource and the action key together, in the form that the stableKey of an
  // owner's action has, so that the two can be compared.
  const key = target && ExternalResourceRef.actionKey(target.targetResource, target.targetActionKey)
  const action = owner.actions.find(({ authored }) => authored.stableKey === key)
  // Nobody can give a list or record, so that only those are shown without which the action does not run.
  const parameters = (action ? uiButtonParameters(action, owner, scope) : []).filter(
    ({ primitiveType, required }) => primitiveType !== undefined || required,
  )
  const textOf = useParameterTexts(action?.authored.targetActionKey)
  // Made from the filtered parameters. An argument for an optional parameter without a primitive
  // type therefore counts among the others, as does one left from an earlier action. With the rows
  // id and name, and stored arguments id and note, note gets a row of its own. If the action is
  // not found, this set is empty and each stored argument is listed that way.
  const known = new Set(parameters.map(({ name }) => name))
  const others = item.arguments.filter(({ parameterName }) => !known.has(parameterName))
  const label = t('pages:uiComponent.field.action')
  // A found action shows its method name, and a key without an action shows the text for one that
  // is gone. Without a key the name stays undefined.
  const chosenName = action?.authored.methodName ?? (key && t('findings:uiComponent.actionGone'))
  // Replaces the target and leaves the arguments alone. Those whose names the new action shares
  // keep their source; the rest appear in the rows for unmatched arguments until a person removes
  // them.
  function choose(stableKey: string): void {
    const chosen = owner.actions.find(({ authored }) => authored.stableKey === stableKey)
    if (chosen === undefined) return
    // The change is applied to the item as it is stored when editItem runs, not to the item from
    // the props, so an edit that is not drawn yet is not overwritten.
    const { targetResource, targetActionKey } = chosen.authored
    editItem(
      item.id,
      inButton((present) => ({ ...present, targetResource, targetActionKey })),
    )
  }
  // The remove button of an unmatched argument comes through here too, with UiValueSource.unset as
  // the source.
  const change = (name: string, source: UiValueSource) =>
    editItem(
      item.id,
      inButton((present) => withArgument(present, name, source)),
    )
  // A stored key keeps the fields on screen even if the owner has no actions, so that the missing
  // action and its arguments stay visible.
  if (owner.actions.length === 0 && key === undefined) return <NoActions />
  // Actions that fail isSelectableDelegatedAction are listed too, under a label that marks them as
  // faulty, and can still be picked. Parameter rows offer the properties from propertiesOfferedTo,
  // while rows for unmatched arguments offer those of the owner unfiltered.
  return (
    <>
      <FieldRow field={{ scope: item.id, path: UiSlot.action }} label={label} isRequired>
        {isEditable ? (
          <span data-field-value className="flex">
            <SearchableSelect
              value={key}
              valueLabel={chosenName}
              options={() =>
                owner.actions.map((each) => ({
                  value: each.authored.stableKey,
                  label: UiSourcePolicy.isSelectableDelegatedAction(each)
                    ? each.authored.methodName
                    : t('pages:uiComponent.actionAtFault', { name: each.authored.methodName }),
                  description: resourceLabel(each.authored.targetResource) ?? '',
                }))
              }
              onValueChange={choose}
              placeholder={t('pages:uiComponent.chooseAction')}
              searchPlaceholder={t('pages:uiComponent.searchActions')}
              emptyText={t('pages:uiComponent.noActionFound')}
              aria-label={label}
              portaled
              testId="button-action"
            />
          </span>
        ) : (
          <ReadText>{chosenName ?? ''}</ReadText>
        )}
      </FieldRow>
      {parameters.map(({ name, primitiveType, required }) => (
        <FieldRow
          key={name}
          field={{ scope: item.id, path: UiSlot.ofArgument(name) }}
          {...textOf(name)}
          level={1}
          isRequired={required}
        >
          <SourceEditor
            label={textOf(name).label}
            source={item.arguments.find(({ parameterName }) => parameterName === name)?.source ?? UiValueSource.unset}
            kinds={UiSourcePolicy.sourceKindsFor(item.kind, 'buttonArgument')}
            properties={propertiesOfferedTo(item.kind, owner.properties.ordered)}
            literalType={primitiveType ? PropertyType.primitive(primitiveType) : TEXT}
            onChange={(source) => change(name, source)}
          />
        </FieldRow>
      ))}
      {others.map(({ parameterName, source }) => (
        <FieldRow
          key={parameterName}
          field={{ scope: item.id, path: UiSlot.ofArgument(parameterName) }}
          label={parameterName}
          level={1}
          end={
            isEditable && (
              <RemoveButton name={parameterName} onRemove={() => change(parameterName, UiValueSource.unset)} />
            )
          }
        >
          <SourceEditor
            label={parameterName}
            source={source}
            kinds={UiSourcePolicy.sourceKindsFor(item.kind, 'buttonArgument')}
            properties={owner.properties.ordered}
            literalType={TEXT}
            onChange={(next) => change(parameterName, next)}
          />
        </FieldRow>
      ))}
    </>
  )
}

/** Actions are offered on the page of the type. */
function NoActions() {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const { owner, target } = useComponentReads()
  // Just the first step of the property path goes into the link; an empty path hands over
  // undefined there.
  const to = linkTo(AppRoutes.domainTypeUrl(pkg.id, target.hostTypeId, target.propertyPath[0]))
  const text = t('pages:uiComponent.noActions', { type: owner.name })
  // Without an address the same text stands as plain words.
  return (
    <p data-testid="no-actions" className="py-1">
      {to === undefined ? (
        text
      ) : (
        <Link to={to} state={TO_ACTIONS} className="rounded-sm text-accent-hover hover:underline">
          {text}
        </Link>
      )}
    </p>
  )
}

/** What the action runs on, where its name alone does not tell it. */
function useResourceLabels(): (ref: ExternalResourceRef) => string | undefined {
  const t = useTranslate()
  const { project } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // The hooks above run once per render, and this function does the lookup. It can therefore be
  // called for each option when the list is built, where hooks must not run.
  return (ref) => {
    const pkg = project.getPackage(ref.sourcePackageId)
    if (pkg === undefined) return undefined
    // The reference is resolved from the package that it names as its source, which need not be
    // the shown one. If that package is missing or nothing is resolved, the result is undefined,
    // and the action list shows an empty description.
    const bound = bindPackage(project, pkg)
    const target = bound.resolveResourceRef(ref)
    return target && CatalogResourceDisplayLabeler.of(bound, catalog, t)(target.resource).label
  }
}
