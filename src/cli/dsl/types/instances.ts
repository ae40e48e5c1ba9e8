import { typeToken } from '#cli/dsl/ledger/ledger-tokens.ts'
import type {
  OverlayRowDefinition,
  PackageSpec,
  RowDefinition,
  TypeDefinition,
} from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import type { BuiltInstance } from '#cli/dsl/records/built-package.ts'
import { about, tellDefinition } from '#cli/dsl/records/definition-places.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import { canonicalKeyOf, canonicalTypeOf, entryOfType, publishedFactsOfType } from '#cli/dsl/references/type-entries.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { type RowConversion, rowValues, typeShapeOf } from './row-values.ts'

export function instanceRecords(
  context: BuildContext,
  { instances: rows = [] }: PackageSpec,
): readonly BuiltInstance[] {
  const conversion: RowConversion = { context, shapes: new Map() }
  const isKnown = typeCheck(context)
  const isFirst = duplicateCheck(context)
  return rows.flatMap((row) =>
    about(context.errors, row, () => {
      if (!isKnown(row.type) || !isFirst(row) || !hasUsableId(context, row)) return []
      const record = row.kind === 'row' ? authoredRowRecord(conversion, row) : overlayRowRecord(conversion, row)
      return [tellDefinition(record, row)]
    }),
  )
}

/** Tells each type once that the package does not have. */
function typeCheck(context: BuildContext): (type: TypeDefinition) => boolean {
  const known = new Map<TypeDefinition, boolean>()
  return (type) => {
    const found = known.get(type)
    if (found !== undefined) return found
    const isKnown = type.kind === 'dependencyDomainType' || entryOfType(context, type) !== undefined
    known.set(type, isKnown)
    if (type.kind === 'dependencyDomainType') requireDependency(context, type.packageId, `rows of ${type.name}`)
    if (!isKnown) {
      const { name: typeName } = type
      context.errors.push({ kind: 'domainTypeDefinitionNotRegistered', typeName, context: 'instances' })
    }
    return isKnown
  }
}

/** Rows are told apart by type and id alone, so that a second one would get the row key of the first. */
function duplicateCheck(context: BuildContext): (row: RowDefinition | OverlayRowDefinition) => boolean {
  const seen = { row: new Set<string>(), overlayRow: new Set<string>() }
  return (row) => {
    const id = row.kind === 'row' ? row.id : row.sourceInstanceId
    const key = `${canonicalKeyOf(canonicalTypeOf(context, row.type))}/${id}`
    if (!seen[row.kind].has(key)) {
      seen[row.kind].add(key)
      return true
    }
    const message =
      row.kind === 'row'
        ? `two rows of ${row.type.name} have the id ${id}`
        : `two overlay rows change the row ${id} of ${row.type.name}`
    context.errors.push({ kind: 'schemaValidation', path: 'package.instances', message })
    return false
  }
}

/** IDs often come from tables that were made for people. */
function hasUsableId({ errors }: BuildContext, row: RowDefinition | OverlayRowDefinition): boolean {
  if (row.kind !== 'row' || DomainTypeInstanceId.create(row.id).kind === 'success') return true
  const message = translateEnglish('validation:typedName.row.form', { typed: String(row.id) })
  errors.push({ kind: 'schemaValidation', path: 'package.instances', message })
  return false
}

function authoredRowRecord(conversion: RowConversion, { type, id, values }: RowDefinition): BuiltInstance {
  const { context } = conversion
  const canonicalType = canonicalTypeOf(context, type)
  const { packageId, domainTypeId } = canonicalType
  const typePart = type.kind === 'localDomainType' ? typeToken(type.name) : domainTypeId
  const fresh = AuthoredValueRowKey.generate
  return {
    type: canonicalType,
    id,
    rowKey: context.ids?.rowKey(packageId, typePart, id, fresh) ?? fresh(),
    values: rowValues(conversion, typeShapeOf(conversion, type), values, `instance ${JSON.stringify(id)} value`),
  }
}

function overlayRowRecord(
  conversion: RowConversion,
  { type, sourceInstanceId, change }: OverlayRowDefinition,
): BuiltInstance {
  const { context } = conversion
  const { overrides = {}, suppressed = false } = change
  const expectedId = type.kind === 'localDomainType' ? undefined : publishedFactsOfType(type).singleEntryRowId
  if (expectedId !== undefined && expectedId !== sourceInstanceId) {
    const { name: typeName } = type
    context.errors.push({ kind: 'singleEntryInstanceIdMismatch', instanceId: sourceInstanceId, typeName, expectedId })
  }
  const slot = `overlay instance ${JSON.stringify(sourceInstanceId)} override`
  return {
    type: canonicalTypeOf(context, type),
    sourceInstanceId,
    overrides: rowValues(conversion, typeShapeOf(conversion, type), overrides, slot),
    suppressed,
  }
}
