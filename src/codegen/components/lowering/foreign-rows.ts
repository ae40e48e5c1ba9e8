import {
  companionOf,
  requiredBinder,
  requiredMember,
  type ShownMember,
  type ShownModels,
} from '#codegen/components/planning/shown-models.ts'
import { toCamelCase } from '#codegen/csharp-text/identifiers.ts'
import type { CompanionType, ForeignRowRead } from '#codegen/templates/records/component.ts'
import type { UiForeignRowSource, UiValueSource } from '#core/model/ui-components/value-source.ts'

/** A value of a row that the condition names. */
type ForeignValue = {
  readonly type: CompanionType
  readonly rowId: string
  readonly member: ShownMember
  /** Holds the value while the condition is evaluated. */
  readonly localName: string
}

export type ForeignValues = ReadonlyMap<string, ForeignValue>

export const foreignValueKey = ({ sourceDomainTypeId, rowId, propertyId }: UiForeignRowSource): string =>
  JSON.stringify([sourceDomainTypeId, rowId, propertyId])

/** Each value once, by `foreignValueKey`. */
export function foreignValuesOf(sources: readonly UiValueSource[], models: ShownModels): ForeignValues {
  const foreign = sources.filter((source) => source.kind === 'foreignRow')
  const distinct = new Map(foreign.map((source) => [foreignValueKey(source), source]))
  return new Map(
    Array.from(distinct, ([key, { sourceDomainTypeId, rowId, propertyId }], index) => {
      const binder = requiredBinder(models, sourceDomainTypeId)
      const member = requiredMember(binder, propertyId)
      return [key, { type: companionOf(binder), rowId, member, localName: `${toCamelCase(member.name)}_${index + 1}` }]
    }),
  )
}

/** Each row once, with all that is taken from it. */
export function lowerForeignRows(values: ForeignValues): readonly ForeignRowRead[] {
  const keyOf = ({ type, rowId }: ForeignValue) => JSON.stringify([type.typeName, rowId])
  const rows = new Map(Array.from(values.values(), (value) => [keyOf(value), value]))
  return Array.from(rows, ([key, { type, rowId }]) => ({
    type,
    rowId,
    values: [...values.values()].filter((value) => keyOf(value) === key).map(valueRead),
  }))
}

const valueRead = ({ member, localName }: ForeignValue): ForeignRowRead['values'][number] => ({
  modelProperty: member.name,
  type: member.csharpType,
  nullable: member.isNullable,
  branded: member.isBranded,
  localName,
})
