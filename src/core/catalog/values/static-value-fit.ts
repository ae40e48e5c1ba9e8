import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { jsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import type { StaticPropertyValueIssue } from '#core/values/types/property-value.ts'
import { type CatalogTypedField, CatalogValue } from './catalog-value.ts'
import { type CatalogValueIssue, issueAt } from './catalog-value-issues.ts'

/** The first issue of a value that is written for a catalog field. */
export const validateStaticValue = (value: StaticValue, field: CatalogTypedField): CatalogValueIssue | undefined =>
  issueAt({ value, type: field.parsedType, elementType: CatalogValue.elementTypeOf(field) })

/** Why generated code cannot write a value as a literal. The path leads into the value. */
type StaticLiteralIssue = StaticPropertyValueIssue & { readonly path: ValuePath }

/** Values that generated code writes as literals of a catalog type. */
export const StaticLiteral = {
  findIssue(value: StaticValue, type: ParsedCatalogType, path: ValuePath = []): StaticLiteralIssue | undefined {
    const { terminal } = type
    if (value === null) {
      const isValueType = type.depth === 0 && terminal.kind === 'primitive' && terminal.primitiveType !== 'string'
      return isValueType ? { kind: 'nullForValueType', path } : undefined
    }
    if (terminal.kind === 'model') return { kind: 'noStaticLiteralForm', path }
    if (type.depth > 0) {
      if (!Array.isArray(value)) return { kind: 'notArray', path, actualType: jsonValueTypeName(value) }
      const itemType = CatalogTypeParser.atDepth(type, type.depth - 1)
      for (const [index, item] of value.entries()) {
        const issue = StaticLiteral.findIssue(item, itemType, [...path, index])
        if (issue !== undefined) return issue
      }
      return undefined
    }
    if (terminal.kind !== 'primitive') {
      return typeof value === 'string'
        ? undefined
        : { kind: 'refNotString', path, actualType: jsonValueTypeName(value) }
    }
    const { primitiveType } = terminal
    const issue = PrimitiveType.validateValue(value, primitiveType)
    return issue && { kind: 'primitive', path, primitiveType, issue }
  },
}

/** How a parameter whose values have no literal can be fixed all the same. */
export function literalFreeOverrideKind(type: ParsedCatalogType): 'actionLiteral' | 'listEntries' | undefined {
  if (expectedActionParameterType(type) !== undefined) return 'actionLiteral'
  return type.terminal.kind === 'model' && type.depth === 1 ? 'listEntries' : undefined
}

/** The type of an action, or a list of actions, that a parameter takes; nothing for a parameter of another type. */
export function expectedActionParameterType({ depth, terminal }: ParsedCatalogType): ParameterType | undefined {
  if (terminal.kind !== 'model' || depth > 1) return undefined
  const kind = actionTypeKindOfTransactionModel(terminal.service, terminal.model)
  if (kind === undefined) return undefined
  const elementType = PropertyType.action(kind)
  return depth === 0 ? elementType : { kind: 'list', elementType }
}

/** A value that is written, or one that the row gives. */
type EntrySource = { readonly kind: 'static'; readonly value: StaticValue } | { readonly kind: 'domainProperty' }

/** An element of a list that a person composes: one value, or the fields of a model. */
export type ListEntry =
  | { readonly kind: 'value'; readonly source: EntrySource }
  | { readonly kind: 'fields'; readonly fields: readonly { readonly name: string; readonly source: EntrySource }[] }

/** `catalogType` is the type of one element but for a type that is no list. */
type ListEntriesIssue = { readonly catalogType: string } & (
  | { readonly kind: 'listEntriesNotList' }
  | { readonly kind: 'listEntryNotScalar'; readonly value: StaticValue }
  | { readonly kind: 'entryValueInvalid'; readonly issue: StaticLiteralIssue }
)

export const ListEntriesLiteral = {
  findIssue(entries: readonly ListEntry[], type: ParsedCatalogType): ListEntriesIssue | undefined {
    if (type.depth === 0) return { kind: 'listEntriesNotList', catalogType: type.typeString }
    const elementType = CatalogTypeParser.atDepth(type, type.depth - 1)
    for (const entry of entries) {
      const issue = findEntryIssue(entry, elementType)
      if (issue !== undefined) return issue
    }
    return undefined
  },
}

function findEntryIssue(entry: ListEntry, elementType: ParsedCatalogType): ListEntriesIssue | undefined {
  const catalogType = elementType.typeString
  if (entry.kind === 'fields' && elementType.depth === 0 && elementType.terminal.kind === 'model') {
    const value = entry.fields.map(({ source }) => fixedValueOf(source)).find(isContainer)
    return value === undefined ? undefined : { kind: 'listEntryNotScalar', catalogType, value }
  }
  // Fields compose an object, which the check refuses for elements of any other type.
  const value = entry.kind === 'fields' ? {} : fixedValueOf(entry.source)
  const issue = value === undefined ? undefined : StaticLiteral.findIssue(value, elementType)
  return issue && { kind: 'entryValueInvalid', catalogType, issue }
}

const fixedValueOf = (source: EntrySource): StaticValue | undefined =>
  source.kind === 'static' ? source.value : undefined

const isContainer = (value: StaticValue | undefined): boolean => typeof value === 'object' && value !== null
