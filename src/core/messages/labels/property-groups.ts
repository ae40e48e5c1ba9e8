import type { Translate } from '#core/messages/translator.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { mountedBindableProperties, mountShapeAt } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { parentRead, type SourceHolder, sourceText } from './property-labels.ts'
import type { CatalogResourceDisplayLabeler } from './resource-labels.ts'

/** A property to choose: the way to it from the rows that head it in the list. */
type DomainPropertyOption = { readonly value: string; readonly label: string; readonly group?: string }

type Holder = SourceHolder & { readonly resource: MasterDataResource }

export const DomainPropertyDropdownModel = {
  /** In the order of the properties. Nothing heads those of a single kind of rows. */
  build(
    properties: readonly BindableProperty[],
    holder: Holder,
    { labeler, t }: { readonly labeler: CatalogResourceDisplayLabeler; readonly t: Translate },
  ): readonly DomainPropertyOption[] {
    const parents = properties.map(({ source }) => parentRead(source, holder.bound.pkg))
    const hasGroups = new Set(parents).size > 1
    const own = properties.find((_, index) => parents[index] === undefined)
    const ownRows = own && rowsTypeName(own, holder)
    const ways = properties.map(({ refDisplayPath, propertyName }) => [...refDisplayPath, propertyName].join('.'))
    const counts = Map.groupBy(ways, (way) => way)
    return properties.map((property, index) => {
      const { source, identityKey: value } = property
      const way = ways[index] ?? property.propertyName
      // People who hear the list do not hear what heads its lines.
      const label = counts.get(way)?.length === 1 ? way : sourceText(source, holder, t)
      if (!hasGroups) return { value, label }
      const parent = parents[index]
      const group = parent ? t('common:label.parentResource', { resource: labeler(parent).label }) : ownRows
      return { value, label, ...(group !== undefined && { group }) }
    })
  },
}

/** The type whose rows the resource itself reads. */
function rowsTypeName({ sourceRootMountPath, sourceTypeName }: BindableProperty, { bound }: Holder): string {
  const shape = mountShapeAt(requirePackage(bound.project, bound.pkg.id), sourceRootMountPath)
  return shape === undefined ? sourceTypeName : mountedBindableProperties(shape.site).sourceTypeName
}
