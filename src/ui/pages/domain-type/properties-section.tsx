import { useContext, useMemo } from 'react'
import type { PropertyOwner } from '#core/editing/domain-type/commands/properties.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { likelyTargetsFirst, refTargetNames } from '#core/editing/domain-type/views/ref-target-choices.ts'
import { BindingHintPolicy } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import type { DomainTypeEditorModel } from './editor-model.ts'
import { DeclarationNotices } from './properties/declaration-notices.tsx'
import { type InheritedGroup, PropertyTable } from './properties/property-table.tsx'
import { SimplePropertiesContext } from './properties/table-context.ts'
import { useNameOfTarget } from './properties/use-name-of-target.ts'

type PropertiesSectionProps = {
  model: DomainTypeEditorModel
  selectedId: PropertyId | undefined
  onSelect: (id: PropertyId) => void
  onOpenRecords: (id: PropertyId) => void
  onAskTexts: (id: PropertyId) => void
  onAskDeletion: (id: PropertyId) => void
}

export function PropertiesSection(props: PropertiesSectionProps) {
  const t = useTranslate()
  const { ownProperties, inheritedProperties } = props.model
  return (
    <Section
      title={t('pages:propertyList.title')}
      count={ownProperties.length + inheritedProperties.length}
      testId="properties-section"
    >
      <TypeProperties {...props} />
    </Section>
  )
}

/** The same without a heading, for a page that shows nothing else. */
export function TypeProperties({ model, ...tableProps }: PropertiesSectionProps) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const { pkg } = requirePackage(project, model.packageId)
  const { isEditable } = pkg
  const nameOf = usePackageDisplayNameLookup()
  const isSimple = useContext(SimplePropertiesContext) !== undefined
  const nameOfTarget = useNameOfTarget()
  const { packageId, typeId, view, ownProperties, inheritedProperties, refTargets, issues } = model
  const owner = useMemo((): PropertyOwner => ({ typeId }), [typeId])
  const inherited = useMemo(() => {
    const [ids, others] = [true, false].map((isId) =>
      inheritedProperties.filter(({ property }) => (property.id === RESERVED_ID) === isId),
    )
    const byPackage = Map.groupBy(others ?? [], ({ declaration }) => declaration.packageId)
    const groups = Array.from(byPackage, ([declaring, properties]): InheritedGroup => {
      const heading = t('pages:domainTypeEditor.sourceProperties', {
        package: nameOf(declaring) ?? declaring,
        ...(isSimple && { context: 'simple' }),
      })
      const targetNames = refTargetNames(project.getPackage(declaring) ?? pkg, project, pkg, nameOfTarget)
      return { heading, properties, targetNames }
    })
    return ids === undefined ? groups : [{ properties: ids }, ...groups]
  }, [inheritedProperties, nameOf, nameOfTarget, isSimple, t, project, pkg])
  const { compositeKey } = view
  const allowedHints = ({ id, type }: PropertyView) =>
    BindingHintPolicy.allowedHints(type, BindingHintPolicy.roleInDomainType(id, compositeKey ?? undefined))
  return (
    <>
      <PropertyTable
        {...tableProps}
        packageId={packageId}
        owner={owner}
        properties={ownProperties}
        inherited={inherited}
        allowedHints={allowedHints}
        targets={refTargets}
        likelyTargets={({ id: propertyId }) =>
          likelyTargetsFirst(refTargets, { packageId, domainTypeId: typeId, propertyId }, project)
        }
        findings={issues.byProperty}
        isEditable={isEditable}
      />
      <DeclarationNotices model={model} isEditable={isEditable} onAskDeletion={tableProps.onAskDeletion} />
    </>
  )
}
