/*
 * Draws one action output of a transform: the choice of the action, the resource that supplies its
 * keys, the rows of its request and its conditions. The stored mappings are grouped by top-level
 * field and matched with the fields of the action's schema, and the rows reach them through
 * OutputContext. Changes go back through edit, which hands each change function the present
 * transform, so an output is addressed by its index and not by the object that was drawn.
 */
import { useMemo } from 'react'
import { type FormField, getTransactionActionFormSchema } from '#core/catalog/schema/form-schema.ts'
import { groupOutputMappingsByTopLevel } from '#core/editing/action-transforms/mapping-groups.ts'
import { withOutputResource } from '#core/editing/action-transforms/start-output.ts'
import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { mappingConditions } from '#core/transforms/transform-checks/outputs/mapping-validation.ts'
import { type KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { RequestResourceSelect, useRequestResources } from '#ui/pages/master-data-grid/panes/action-request.tsx'
import { isNamedBy } from '#ui/pages/master-data-grid/panes/request-resources.ts'
import { useActionRank } from '#ui/pages/master-data-resource/actions/backend-action.tsx'
import { isFilledByBackend, keysOf } from '#ui/pages/master-data-resource/actions/request-keys.ts'
import { fieldsInForce } from '#ui/pages/master-data-resource/fields/visible-fields.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { useNextField } from '#ui/pages/resource/use-next-field.ts'
import { ActionSelector, ActionText } from '#ui/pages/value-editors/action-selector.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { Conditions } from './conditions.tsx'
import { MappedField, StoredMapping } from './mapping-row.tsx'
import { withChangedOutput, withChosenAction } from './output-changes.ts'
import { OutputContext, type OutputEditing } from './output-context.ts'
import { outputScope, useEditing } from './transform-editing.ts'

/**
 * The index is the position of the output in the transform; changes and the field scope are
 * addressed by it. isNew matters only while no action is set: the selector then starts open.
 */
type SentActionProps = { output: ActionTransformDirectOutput; index: number; isNew: boolean }

/**
 * An action whose schema cannot be read gets no field rows. Stored mappings that have no
 * schemaParam are still listed below them.
 */
const NO_FIELDS: readonly FormField[] = []

/** An action of the backend with its request, and when it is sent. */
export function SentAction({ output, index, isNew }: SentActionProps) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { transform, isEditable, edit } = useEditing()
  const { parameterMappings: mappings, resourceRef } = output
  // An output may have no action yet. The lookups below still get a name to work with, while the
  // places that ask whether an action was chosen test output.actionName itself.
  const actionName = UnverifiedKvxActionName(output.actionName ?? '')
  const scope = outputScope(index)
  const rankOf = useActionRank()
  const resources = useRequestResources(pkg.id, actionName)
  // Stays undefined when the reference matches none of the resources found for this action. The
  // select then gets no value and the rows get empty key values.
  const resource = resourceRef && resources.find((each) => isNamedBy(resourceRef, each, pkg.id))
  const schema = getTransactionActionFormSchema(catalog, actionName)
  const fields = schema.kind === 'success' ? schema.value : NO_FIELDS
  const groups = groupOutputMappingsByTopLevel(mappings, fields)
  // The conditions are read from the stored mappings, so filling one field can bring others in or
  // out of force. The map keeps each field as fieldsInForce returns it, and that version is handed
  // to the row.
  const inForce = new Map(fieldsInForce(fields, mappingConditions(mappings)).map((field) => [field.name, field]))
  const label = t('pages:masterDataResourceEditor.action')
  const keyValues = resource?.fields
  // Memoized so that readers of the context are not redrawn by a render that changes none of these
  // values. The fallback for keyValues sits inside for the same reason: a fresh object in the
  // dependency list would defeat the memo.
  const editing = useMemo<OutputEditing>(
    () => ({
      scope,
      actionName,
      mappings,
      keyValues: keyValues ?? {},
      // mappingsOf gets the mappings stored when the change runs, not those drawn, so two changes
      // made before the next render build on each other.
      change: (mappingsOf) =>
        edit((present) =>
          withChangedOutput(present, { index, kind: 'direct' }, (stored) => ({
            ...stored,
            parameterMappings: mappingsOf(stored.parameterMappings),
          })),
        ),
    }),
    [scope, actionName, mappings, keyValues, edit, index],
  )
  const goOn = useNextField(scope, actionName)
  function choose(next: KvxActionName) {
    goOn(next)
    edit((present) => withChosenAction(present, index, { actionName: next, project, pkg, catalog }))
  }
  return (
    <OutputContext value={editing}>
      <FieldRow field={{ scope, path: ACTION_PROGRAM_PATH }} label={label} isRequired hasRowsInside>
        {isEditable ? (
          <ActionSelector
            category={transform.category}
            value={actionName}
            onChange={choose}
            label={label}
            rankOf={rankOf}
            defaultOpen={isNew && output.actionName === undefined}
            portaled
          />
        ) : (
          <ActionText actionName={actionName} />
        )}
      </FieldRow>
      {isEditable && resources.length > 0 && (
        <FieldRow
          field={{ scope, path: 'resourceRef' }}
          label={t('pages:resource.field.resourceRef')}
          tip={t('pages:masterDataResourceEditor.keyResourceTip')}
        >
          <RequestResourceSelect
            resources={resources}
            value={resource}
            disabled={false}
            onChoose={(chosen) => edit((present) => withOutputResource(present, index, keysOf(chosen, pkg.id)))}
            portaled
          />
        </FieldRow>
      )}
      {fields.map((field) => {
        // A field without a group has no stored mapping and gets an empty list, which the row
        // still needs.
        const entries = groups.find(({ topLevel }) => topLevel === field.name)?.entries ?? []
        // A field in force is shown whether it is mapped or not. One that is out of force is still
        // shown while it has mappings, so that these do not vanish from the page: with one stored
        // mapping it falls back to its schema entry, with none it is skipped.
        const shown = inForce.get(field.name) ?? (entries.length > 0 ? field : undefined)
        // The backend check is made only for fields with stored mappings, since it judges the
        // field together with them. A field in force without a mapping gets its row unasked.
        if (
          shown === undefined ||
          (entries.length > 0 &&
            isFilledByBackend(
              field,
              entries.map(({ mapping }) => mapping),
            ))
        )
          return null
        return (
          <MappedField
            key={field.name}
            field={shown}
            path={BindingParameterPath.trusted(field.name)}
            entries={entries}
          />
        )
      })}
      {groups
        .filter(({ schemaParam }) => schemaParam === undefined)
        .flatMap(({ entries }) => entries.map((entry) => <StoredMapping key={entry.index} entry={entry} />))}
      {output.actionName !== undefined && <Conditions output={output} index={index} />}
    </OutputContext>
  )
}
