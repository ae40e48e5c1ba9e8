/*
 * Sets which rows a user data resource writes to: by the master data it is linked to, by a row
 * type of its own, and with a flag property inside those rows. Master and row type both decide
 * where the rows are, so they go through `move`, which has the rest of the resource follow by
 * `followPlayerRows`. The labels come from `question.resource` and the resolved `rows`, which may
 * exist without an own mount path. Changes to the resource leave through `edit`.
 */
import {
  decideMountOption,
  isReadable,
  keyOfMountPath,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { mastersOf } from '#core/editing/resources/create/user-data-plan.ts'
import { followPlayerRows } from '#core/editing/resources/user-data/follow-rows.ts'
import { collectExistenceCandidates } from '#core/editing/resources/user-data/player-rows.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { RowTypeSelect } from '#ui/pages/resource/row-type-select.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { useMountedRows } from '#ui/pages/resource/use-mounted-rows.ts'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { TargetField } from '#ui/pages/user-data-resource/target-row.tsx'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

type RowsSectionProps = { editing: PlayerEditing }

/** Which rows get the player's values, and to which master data these belong. */
export function RowsSection({ editing }: RowsSectionProps) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const { isEditable, question, rows, edit } = editing
  const { linkedMasterResourceId, ownMountPath } = question.resource
  const mountRows = useMountedRows()
  const typeLabel = t('pages:userDataResourceEditor.rowType')
  // Rows that are there without an own path are inherited, and the label then names their type. In
  // the other cases it says that there are no rows; the read-only view needs that also for an own
  // path that did not resolve.
  const noneLabel =
    ownMountPath === undefined && rows !== undefined
      ? t('pages:userDataResourceEditor.inheritedRows', { type: rows.typeName })
      : t('pages:userDataResourceEditor.noRows')
  // Names an own path whose rows did not resolve by its type id, so a broken reference is told
  // apart from an empty choice.
  const missingLabel = () => ownMountPath && formatUnresolvedId(t, MountPath.typeRoute(ownMountPath).typeId)

  // A member passed as `undefined` overwrites the stored one, which is how the master is unlinked;
  // a member that is not passed stays as it was.
  function move(members: Partial<Pick<UserDataResource, 'linkedMasterResourceId' | 'ownMountPath'>>) {
    // An extension that was just made is in the project, though not drawn yet.
    const present = activeTab()?._project ?? project
    // The package is looked up again by its id, because `pkg` is the one of this render and may
    // lack the new extension. It serves only when the lookup finds nothing.
    const bound = requirePackageRevision(present, present.getPackage(pkg.id) ?? pkg)
    // The new members are merged first, so `followPlayerRows` receives the resource both before
    // and after the move, together with the project state in which to resolve them.
    edit((shown) => followPlayerRows(shown, { ...shown, ...members }, bound))
  }
  return (
    <Section title={t('pages:masterDataResourceEditor.rows')} summary={rows?.typeName} testId="rows-section">
      <MasterField editing={editing} onChoose={(id) => move({ linkedMasterResourceId: id })} />
      <FieldRow field={{ path: 'ownMountPath' }} label={typeLabel}>
        {isEditable ? (
          <SourceField source="domainProperty">
            <RowTypeSelect
              value={keyOfMountPath(ownMountPath)}
              valueLabel={ownMountPath === undefined ? noneLabel : (rows?.typeName ?? missingLabel())}
              noneLabel={t(`pages:userDataResourceEditor.${linkedMasterResourceId ? 'rowsOfMaster' : 'noRows'}`)}
              aria-label={typeLabel}
              portaled
              onChoose={(key) => {
                // The select hands over only a key, so the options are resolved at the moment of
                // choice and the key is decided against them. A decision that is not readable ends
                // here without a change.
                const decision = decideMountOption(key, resolveMountPathOptions(project, pkg))
                if (!isReadable(decision)) return
                // Mounting has to come before `move`, which reads the project again and so finds
                // an extension that mounting made. If it fails, the error is shown and the
                // resource stays as it is.
                const chosen = mountRows(decision)
                if (chosen.kind === 'failure') showError(chosen.error)
                else move({ ownMountPath: chosen.value })
              }}
            />
          </SourceField>
        ) : (
          <span className="py-1">{rows?.typeName ?? noneLabel}</span>
        )}
      </FieldRow>
      <ExistenceField editing={editing} />
    </Section>
  )
}

/**
 * The select's value while no master is linked; the resource itself has `undefined` in that case.
 */
const NO_MASTER = ''

type MasterFieldProps = RowsSectionProps & { onChoose: (id: MasterDataResourceId | undefined) => void }

function MasterField({ editing: { isEditable, model, question }, onChoose }: MasterFieldProps) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const labelOf = useCatalogDisplayLabel(pkg.id)
  const { linkedMasterResourceId: id } = question.resource
  // The row is hidden only if there is neither a stored id nor a model with a link. A stored id
  // keeps it visible even when the model is undefined or takes no master, so that the link can be
  // seen and removed.
  if (id === undefined && (model === undefined || model.masterLink.kind === 'none')) return null
  const master = id && pkg.masterDataResources.get(id)
  const label = t('pages:resource.field.linkedMasterResourceId')
  // An id that the package does not know is shown as it is; the text for "no master" appears only
  // without an id.
  const text = master ? labelOf(master).label : (id ?? t('pages:userDataResourceEditor.noMaster'))
  // A required link has no remove button and can only be exchanged for another master. With the
  // model undefined, the button is there but the list of masters is empty.
  return (
    <FieldRow
      field={{ path: 'linkedMasterResourceId' }}
      label={label}
      isRequired={model?.masterLink.kind === 'required'}
      end={
        isEditable &&
        id !== undefined &&
        model?.masterLink.kind !== 'required' && <RemoveButton name={label} onRemove={() => onChoose(undefined)} />
      }
    >
      {isEditable ? (
        <SourceField source="resourceKey">
          <SearchableSelect
            value={id ?? NO_MASTER}
            valueLabel={text}
            options={() =>
              (model === undefined ? [] : mastersOf(model, pkg)).map((offered) => ({
                value: offered.id,
                label: labelOf(offered).label,
                description: offered.location.modelName,
              }))
            }
            onValueChange={(chosen) => onChoose(MasterDataResourceId.trusted(chosen))}
            placeholder={t('dialogs:createUserData.chooseMaster')}
            searchPlaceholder={t('dialogs:createUserData.searchMaster')}
            emptyText={t('dialogs:createUserData.noMasterFound')}
            aria-label={`${label}: ${text}`}
            portaled
            testId="linked-master"
          />
        </SourceField>
      ) : (
        <span className="py-1">{text}</span>
      )}
    </FieldRow>
  )
}

/** The flag that tells whether a player has the data at all. */
function ExistenceField({ editing }: RowsSectionProps) {
  const t = useTranslate()
  const { isEditable, question, rows, edit, propertyText, optionsOf } = editing
  const { existencePropertyId: key } = question.resource
  const label = t('pages:resource.field.existencePropertyId')
  // Sets this one member and does not go through `move`, since the flag lies inside the rows and
  // does not change which ones are meant. `undefined` clears it.
  const choose = (id: PropertyId | undefined) => edit((shown) => withMembers(shown, { existencePropertyId: id }))
  // Candidates are looked for within the resolved rows, so without rows the list is empty. A flag
  // that is already stored is still shown then and can be removed.
  return (
    <FieldRow
      field={{ path: 'existencePropertyId' }}
      label={label}
      end={isEditable && key !== undefined && <RemoveButton name={label} onRemove={() => choose(undefined)} />}
    >
      <TargetField
        isEditable={isEditable}
        target={key && { key, text: t('pages:userDataResourceEditor.isOn', { property: propertyText(key) }) }}
        options={
          rows === undefined ? [] : optionsOf(collectExistenceCandidates(question.resource, rows, question.bound))
        }
        neededType="bool"
        onChoose={(id) => choose(PropertyId.trusted(id))}
      />
    </FieldRow>
  )
}
