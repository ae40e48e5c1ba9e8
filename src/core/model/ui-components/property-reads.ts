import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import type { UiComponentDefinition } from './component-definition.ts'
import { isUiConditionDrivenItem, type UiComponentItem, uiComponentItemSources } from './component-item.ts'
import type { UiComponentTarget } from './component-target.ts'
import { type UiCondition, type UiRowElementCondition, uiConditionFacts } from './condition.ts'
import type { UiValueSource } from './value-source.ts'

/** A property that an item reads, told by what declares it. */
export type UiPropertyRead =
  /** A property of what the component shows. */
  | { readonly kind: 'component'; readonly propertyId: PropertyId }
  | { readonly kind: 'namedType'; readonly typeId: DomainTypeId; readonly propertyId: PropertyId }
  /** A property of the elements of a list. */
  | { readonly kind: 'ownedSchema'; readonly target: UiComponentTarget; readonly propertyId: PropertyId }
  /** The elements of a list, of which no property is chosen yet. */
  | { readonly kind: 'ownedSchemaTarget'; readonly target: UiComponentTarget }

function sourcePropertyReads(source: UiValueSource): readonly UiPropertyRead[] {
  switch (source.kind) {
    case 'property':
      return [{ kind: 'component', propertyId: source.propertyId }]
    case 'foreignRow':
      return [{ kind: 'namedType', typeId: source.sourceDomainTypeId, propertyId: source.propertyId }]
    case 'tableBand': {
      const { sourceDomainTypeId: typeId, table, position } = source
      const tableReads: readonly UiPropertyRead[] =
        typeId !== undefined && table.kind === 'property'
          ? [{ kind: 'namedType', typeId, propertyId: table.propertyId }]
          : []
      return position.kind === 'property' ? [...tableReads, ...sourcePropertyReads(position)] : tableReads
    }
    case 'unset':
    case 'literal':
      return []
    default:
      return assertNever(source)
  }
}

export function conditionPropertyReads(condition: UiCondition): readonly UiPropertyRead[] {
  const { sources, rowElements } = uiConditionFacts(condition)
  return [...sources.flatMap(sourcePropertyReads), ...rowElements.flatMap(rowElementReads)]
}

function rowElementReads({ source: target, list }: UiRowElementCondition): readonly UiPropertyRead[] {
  if (target === undefined) return []
  const isType = target.propertyPath.length === 0
  if (list.kind !== 'property') return isType ? [] : [{ kind: 'ownedSchemaTarget', target }]
  const { propertyId } = list
  return [
    isType ? { kind: 'namedType', typeId: target.hostTypeId, propertyId } : { kind: 'ownedSchema', target, propertyId },
  ]
}

export const uiComponentItemPropertyReads = (item: UiComponentItem): readonly UiPropertyRead[] => [
  ...uiComponentItemSources(item).flatMap(({ source }) => sourcePropertyReads(source)),
  ...(isUiConditionDrivenItem(item) ? conditionPropertyReads(item.condition) : []),
]

type TypePropertyRead = { readonly typeId: DomainTypeId; readonly propertyId: PropertyId }

/** The properties of the package's types on which a definition rests; they may repeat. */
export function uiComponentPropertyReads({ target, items }: UiComponentDefinition): readonly TypePropertyRead[] {
  const readsOf = (read: UiPropertyRead): readonly TypePropertyRead[] => {
    switch (read.kind) {
      case 'component':
        return target.propertyPath.length === 0 ? [{ typeId: target.hostTypeId, propertyId: read.propertyId }] : []
      case 'namedType':
        return [{ typeId: read.typeId, propertyId: read.propertyId }]
      case 'ownedSchema':
      case 'ownedSchemaTarget':
        return firstListOf(read.target)
      default:
        return assertNever(read)
    }
  }
  return [...firstListOf(target), ...[...items.values()].flatMap(uiComponentItemPropertyReads).flatMap(readsOf)]
}

const firstListOf = ({ hostTypeId: typeId, propertyPath: [propertyId] }: UiComponentTarget) =>
  propertyId === undefined ? [] : [{ typeId, propertyId }]

/** The types without which a definition is broken; its own comes first. */
export function uiComponentReferencedTypeIds({ target, items }: UiComponentDefinition): readonly DomainTypeId[] {
  const typeIds = [...items.values()].flatMap((item) => [
    ...uiComponentItemSources(item).flatMap(({ source }) =>
      source.kind === 'tableBand' ? [source.sourceDomainTypeId] : [],
    ),
    ...(isUiConditionDrivenItem(item) ? conditionTypeIds(item.condition) : []),
  ])
  return [...new Set([target.hostTypeId, ...typeIds])].filter((typeId) => typeId !== undefined)
}

function conditionTypeIds(condition: UiCondition): readonly (DomainTypeId | undefined)[] {
  const { sources, rowElements } = uiConditionFacts(condition)
  return [
    ...sources.flatMap((source) => (source.kind === 'foreignRow' ? [source.sourceDomainTypeId] : [])),
    ...rowElements.map(({ source }) => source?.hostTypeId),
  ]
}
