import { useCallback, useLayoutEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import { putBinding } from '#core/editing/bindings/put-binding.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { replaceProgramAtScope } from '#core/model/resources/resource-drafts.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { RowProperties } from './fields/binding-editing.ts'
import { placeBelow } from './place-below.ts'
import { useReadRows } from './use-read-rows.ts'

type RepairedResource = {
  readonly draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'>
  readonly rows: RowProperties
}

/**
 * For a finding about rows that lack a value, the way to the first of them; for one about names that nothing has, the
 * property that holds the names, or else the dialog that adds what they name; for one about rows of another package, the
 * extension through which they are sent.
 */
export function useFindingRepair({ draft: { resource: shown, edit }, rows }: RepairedResource) {
  const t = useTranslate()
  const navigate = useNavigate()
  const ask = useAskFor()
  const { pkg, isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const readRows = useReadRows({ edit })
  const latest = useRef(readRows)
  useLayoutEffect(() => {
    latest.current = readRows
  })
  const { ownMountPath } = shown
  return useCallback(
    ({ source }: Finding) => {
      if (!('code' in source)) return undefined
      if (source.code === 'deployWarning' && ownMountPath?.kind === 'dependency' && readsForeignRows(source.warning)) {
        const rows = { kind: 'mountThroughNewOverlay', mountPath: ownMountPath } as const
        return isEditable ? { label: t('dialogs:extendType.submit'), onSelect: () => latest.current(rows) } : undefined
      }
      if (source.code === 'emptyCells') {
        const [to] = source.rows.map((row) => placeUrl(row))
        return to === undefined
          ? undefined
          : { label: t('pages:masterDataResourceEditor.openRow'), onSelect: () => navigate(to) }
      }
      if (source.code !== 'missingTargets' || !isEditable) return undefined
      const naming = otherNamingProperty(source, { shown, rows, catalog })
      if (naming !== undefined) {
        return {
          label: t('pages:masterDataResourceEditor.useProperty', { property: rows.labelOf(naming.property.source) }),
          onSelect: () => edit(naming.change),
        }
      }
      const place = placeToAdd(source)
      const [wantedName, ...others] = source.names
      const wanted = others.length === 0 ? { wantedName } : {}
      return (
        place && {
          label: t('common:button.add'),
          onSelect: () => ask({ kind: 'masterDataResource', location: place, ...source.location, ...wanted }),
        }
      )

      function placeToAdd({ location, holder }: MissingTargets) {
        const resource = holder.packageId === pkg.id ? pkg.masterDataResources.get(holder.resourceId) : undefined
        return resource && placeBelow(resource, location, catalog)
      }
    },
    [t, navigate, ask, pkg, isEditable, catalog, shown, edit, rows, ownMountPath],
  )
}

const readsForeignRows = (warning: DeployTemplateWarning): boolean =>
  warning.kind === 'settingsBuildFailed' &&
  warning.detail.kind === 'structured' &&
  warning.detail.error.kind === 'nonLocalMountPath'

type Named = { readonly shown: MasterDataResource; readonly rows: RowProperties; readonly catalog: Catalog }

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** Things are called by one property of their rows, and the field reads another one, such as the name that players see. */
function otherNamingProperty({ field, location }: MissingTargets, { shown, rows, catalog }: Named) {
  const { program: scope } = field
  const path = BindingParameterPath.trusted(field.parameterName)
  const program = scope && MasterDataResource.programAt(shown, scope)
  const binding = program?.kind === 'concrete' ? program.requestBindings.getPreferredByParameterName(path) : undefined
  if (scope === undefined || program?.kind !== 'concrete' || binding?.kind !== 'domainProperty') return undefined
  const isTaken = catalog.getActionCategory(program.actionName) === 'consume'
  const choices = rows.choicesFor({ path, type: TEXT, fillsModelRow: false })
  const property = rows.namingOf({ location, isTaken }, choices)
  if (property === undefined || BindingSource.equals(property.source, binding.source)) return undefined
  return {
    property,
    change(present: MasterDataResource): MasterDataResource {
      const stored = MasterDataResource.programAt(present, scope)
      if (stored?.kind !== 'concrete') return present
      const put = putBinding(stored.requestBindings.toArray(), DomainPropertyBinding.of(path, property.source))
      if (put.kind === 'failure') return present
      return replaceProgramAtScope(present, scope, { ...stored, requestBindings: ValueBindingCollection.of(put.value) })
    },
  }
}
