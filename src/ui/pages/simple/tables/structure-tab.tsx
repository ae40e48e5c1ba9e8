import { useCallback, useMemo, useRef, useState } from 'react'
import type { NewProperty } from '#core/editing/domain-type/commands/properties.ts'
import { addHostedMasterDataProperty } from '#core/editing/hosting/hosted-property.ts'
import { simpleHostOf } from '#core/editing/simple-mode/simple-tables.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { useDomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { type PropertyDialog, PropertyDialogs } from '#ui/pages/domain-type/opened-property-dialog.tsx'
import { type SimpleProperties, SimplePropertiesContext } from '#ui/pages/domain-type/properties/table-context.ts'
import { TypeProperties } from '#ui/pages/domain-type/properties-section.tsx'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useFirstFocus } from '#ui/pages/domain-type/use-first-focus.ts'
import { useNewColumn } from '#ui/pages/master-data-grid/selection/use-new-column.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { type ShownTable, TableHeader } from './table-header.tsx'

/** The columns of a table: those of its feature, and what the team has added. */
export function StructureTab({ rowType, ...header }: ShownTable) {
  const { project } = useProjectPage()
  const { packageId, domainTypeId } = shownDeclaration(project, rowType)
  const model = useDomainTypeEditorModel(packageId, domainTypeId)
  const simple = useSimpleProperties(rowType)
  const columns = useRef<HTMLElement>(null)
  const [selectedId, select] = useState<PropertyId>()
  useFirstFocus(columns, false, select)
  const [dialog, setDialog] = useState<PropertyDialog | null>(null)
  const openRecords = useCallback((propertyId: PropertyId) => setDialog({ kind: 'records', propertyId }), [])
  if (model.kind === 'failure') return <TableHeader {...header} />
  return (
    <>
      <TableHeader {...header} />
      <main ref={columns} data-testid="simple-structure" className="min-h-0 flex-1 overflow-y-auto py-2 pr-4 pl-9">
        <SimplePropertiesContext value={simple}>
          <TypeProperties
            model={model.value}
            selectedId={selectedId}
            onSelect={select}
            onOpenRecords={openRecords}
            onAskTexts={(propertyId) => setDialog({ kind: 'texts', propertyId })}
            onAskDeletion={(propertyId) => setDialog({ kind: 'deletion', propertyId })}
          />
          <PropertyDialogs
            model={model.value}
            isEditable={project.getPackage(packageId)?.isEditable === true}
            dialog={dialog}
            onClose={() => setDialog(null)}
          />
        </SimplePropertiesContext>
      </main>
    </>
  )
}

/** The extension that the team has of the type, once there is one. */
function shownDeclaration(project: Project, rowType: PackageTypeKey): PackageTypeKey {
  const hostId = simpleHostOf(project)
  const host = hostId && project.getPackage(hostId)
  const [own] = host === undefined ? [] : project.typeIndex.declarationsOfRoot(host, rowType)
  const isOwnType = project.getPackage(rowType.packageId)?.isEditable === true
  return own === undefined || hostId === undefined || isOwnType ? rowType : { packageId: hostId, domainTypeId: own.id }
}

function useSimpleProperties(rowType: PackageTypeKey): SimpleProperties {
  const { project } = useProjectPage()
  const { packageId, domainTypeId } = rowType
  const isOwnType = project.getPackage(packageId)?.isEditable === true
  const commands = useDomainTypeCommands(packageId)
  const hostPackageId = simpleHostOf(project)
  const [, setNewColumn] = useNewColumn(rowType)
  return useMemo((): SimpleProperties => {
    const addOwn = (property: NewProperty) => {
      const added = commands.addProperty({ typeId: domainTypeId }, property)
      if (added.kind === 'success') setNewColumn(added.value)
      return added
    }
    if (isOwnType) return { addProperty: addOwn }
    if (hostPackageId === undefined) return { addProperty: undefined }
    const type = { packageId, domainTypeId }
    const hosting = { hostPackageId, sourceRoute: { direct: type, canonical: type } }
    return {
      addProperty(property) {
        const command = addHostedMasterDataProperty({ hosting, property })
        const added = runPackageCommand(hostPackageId, command, { silent: true })
        if (added.kind === 'success') setNewColumn(added.value.propertyId)
        return added
      },
    }
  }, [commands, isOwnType, hostPackageId, packageId, domainTypeId, setNewColumn])
}
