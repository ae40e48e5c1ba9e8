import { gridCellText } from '#core/editing/grid/clipboard/cell-text.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import type { Language } from '#core/messages/language.ts'
import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import type { Translate } from '#core/messages/translator.ts'
import { type InlineShapeView, resolveInlineAssetShapeView } from '#core/model/canonical-types/inline-shape-view.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import { isInlineMemberUnset, isInlineValueUnset } from '#core/model/instances/inline-values.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'

type Reader = { readonly t: Translate; readonly language: Language }

/** What a cell says of a value of another type that it holds. */
export type RecordText = (column: GridColumn, value: StaticValue) => string

/** Reads the types of the shown project, which stay the same objects while rows change. */
export function recordTextsOf(view: ResolvedGridContext['view'], reader: Reader): RecordText {
  const declarations = new Map(view.heldProperties.map(({ property, declaration }) => [property.id, declaration]))
  return ({ key, propertyType: type }, value) => {
    const [project, declaration] = [activeTab()?._project, declarations.get(key)]
    if (!project || declaration === undefined || type.kind !== 'inline') return JSON.stringify(value)
    const { catalog } = useCatalogStore.getState()
    const found = resolveInlineAssetShapeView({ project, catalog, type, declaringPackageId: declaration.packageId })
    return recordText(found.kind === 'representable' ? found.shape : undefined, value, reader)
  }
}

/** The members that are set, as "price.amount: 5, name: Sword"; those that the type lacks come last. */
export function recordText(shape: InlineShapeView | undefined, value: StaticValue, reader: Reader): string {
  if (isInlineValueUnset(value)) return ''
  const parts = partsOf(shape, value, [], reader)
  if (parts.length === 0) return reader.t('pages:masterDataEditor.inlineValue.noMembersSet')
  return parts.join(reader.t('common:label.listSeparator'))
}

function partsOf(
  shape: InlineShapeView | undefined,
  value: StaticValue,
  labels: readonly string[],
  reader: Reader,
): readonly string[] {
  const { t, language } = reader
  const part = (label: readonly string[], text: string) =>
    t('pages:masterDataEditor.inlineValue.summaryPart', { label: label.join('.'), value: text })
  if (!isStaticObject(value)) return [labels.length === 0 ? JSON.stringify(value) : part(labels, JSON.stringify(value))]
  const members = shape?.members ?? []
  const declared = members.flatMap(({ property, nested }) => {
    const member = inlineMemberOf(value, property.id)
    if (member === undefined || isInlineMemberUnset(property.type, member)) return []
    const path = [...labels, propertyLabel(property, language)]
    if (nested !== undefined) return partsOf(nested, member, path, reader)
    return [part(path, gridCellText({ propertyType: property.type, present: member, language }))]
  })
  const ids = new Set<string>(members.map(({ property }) => property.id))
  const others = Object.entries(value).filter(([name]) => !ids.has(name))
  return [...declared, ...others.map(([name, member]) => part([...labels, name], JSON.stringify(member)))]
}

/** What people call a property, in their language when it has a text there. */
export const propertyLabel = ({ name, localizedDisplay }: DomainTypeProperty, language: string): string =>
  computeLocalizedDisplayEntry(localizedDisplay.toSnapshotDto(), language)?.label ?? name
