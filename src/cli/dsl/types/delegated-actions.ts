import { type DelegatedActionSpec, type Directive, isDirective } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltDelegatedAction } from '#cli/dsl/records/built-package.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import type { PropertySlots } from '#cli/dsl/references/property-slots.ts'
import { resourceRefOf } from '#cli/dsl/references/resource-references.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { storedValue } from './stored-values.ts'
import { type ArgumentReader, ownValueReader, refuseDirective } from './transform-arguments.ts'

/** By method name, as a type or the records of a list declare them. */
export function delegatedActionRecords(
  context: BuildContext,
  actions: Iterable<readonly [string, DelegatedActionSpec | undefined]>,
  slots: PropertySlots,
): readonly BuiltDelegatedAction[] {
  const readValue = ownValueReader(context, slots)
  return [...actions].flatMap(([methodName, action]) => {
    if (action === undefined) return []
    const place = `delegatedActions.${methodName} of ${JSON.stringify(slots.typeName)}`
    const targetResource = resourceRefOf(context, action.targetResource, place)
    if (targetResource.kind === 'external') requireDependency(context, targetResource.sourcePackageId, place)
    const overrides = Object.entries(action.parameterOverrides ?? {}).flatMap(([parameterName, source]) => {
      const parameterPlace = `${place}, parameter ${JSON.stringify(parameterName)}`
      const record = overrideSource(context, source, parameterPlace, readValue)
      if (record === undefined) refuseDirective(context, source, parameterPlace)
      return record === undefined ? [] : [{ parameterName, source: record }]
    })
    return [{ methodName, targetActionKey: action.targetActionKey, targetResource, parameterOverrides: overrides }]
  })
}

function overrideSource(
  context: BuildContext,
  source: Directive,
  place: string,
  readValue: ArgumentReader,
): StoredRecord | undefined {
  if (source.kind === 'actionLiteral') {
    return { kind: source.kind, value: storedValue(context, source.value, place) }
  }
  if (source.kind !== 'listEntries') return readValue(source, place)
  const readEntry = (entry: Directive, entryPlace: string): readonly StoredRecord[] => {
    const record = readValue(entry, entryPlace)
    if (record === undefined) refuseDirective(context, entry, entryPlace)
    return record === undefined ? [] : [record]
  }
  const entries = source.entries.flatMap((entry, index): readonly StoredRecord[] => {
    const entryPlace = `${place}[${index}]`
    if (isDirective(entry)) return readEntry(entry, entryPlace).map((value) => ({ kind: 'value', source: value }))
    const fields = Object.entries(entry).flatMap(([name, field]) =>
      readEntry(field, `${entryPlace}.${name}`).map((value) => ({ name, source: value })),
    )
    return [{ kind: 'fields', fields }]
  })
  return { kind: source.kind, entries }
}
