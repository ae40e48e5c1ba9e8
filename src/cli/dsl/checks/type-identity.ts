/*
 * Checks what gives the rows of a type their identity: composite keys, overlay rows and the fixed
 * id of a single entry. The checks work on the restored types, and those that look at rows pass
 * over rows whose type belongs to another package. Errors about rows hand the row to
 * tellDefinition, while errors about types name the type.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { isOverlayRow } from '#cli/dsl/records/built-package.ts'
import { tellDefinition } from '#cli/dsl/records/definition-places.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { KeyMemberError } from '#core/model/domain-types/domain-type-error.ts'
import { validateCompositeKey } from '#core/model/domain-types/domain-type-validation.ts'
import { singleEntryInstanceId } from '#core/model/domain-types/identity/single-entry-id.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainTypeId, PROPERTY_ID_PREFIX, type PropertyId } from '#core/values/names/identifiers.ts'
import type { BuiltPackageView } from './package-view.ts'

/** Keys from which no ids can be made. Only the first fault of a key is told. */
export const compositeKeyErrors = ({ types }: BuiltPackageView): readonly BuildError[] =>
  [...types.values()].flatMap((type): readonly BuildError[] => {
    // No key and an empty key differ: undefined is passed over, while an empty list is a fault.
    const members = keyOf(type)
    if (members === undefined) return []
    const error = { kind: 'invalidCompositeKey', typeName: type.name } as const
    // The order of the tests decides which reason is told: an empty key on a single entry is
    // "empty", not "conflictsWithSingleEntry".
    if (members.length === 0) return [{ ...error, reason: 'empty' }]
    if (type.singleEntry) return [{ ...error, reason: 'conflictsWithSingleEntry' }]
    // Only a local type hands over its properties. An overlay passes undefined, as what it
    // declares need not include all the properties that its key may name.
    const [first] = validateCompositeKey(members, type.kind === 'local' ? type.declared : undefined)
    return first === undefined || isUnresolved(first) ? [] : [{ ...error, ...keyFault(first) }]
  })

/** A name that meant no property was told where it is written. */
const isUnresolved = (error: KeyMemberError): boolean =>
  error.code === 'identityKeyUnknownMember' && !error.propertyId.startsWith(PROPERTY_ID_PREFIX)

function keyOf(type: DomainType): readonly PropertyId[] | undefined {
  if (type.kind === 'local') return type.compositeKey
  // An overlay has a key to check only in the mode "override".
  return type.compositeKeyMode.kind === 'override' ? type.compositeKeyMode.members : undefined
}

/**
 * The result is spread into the error of compositeKeyErrors. Depending on the code, the member is
 * an id or a name, and a reserved id comes without one.
 */
function keyFault(error: KeyMemberError): { readonly reason: string; readonly member?: string } {
  switch (error.code) {
    case 'identityKeyDuplicateMember':
      return { reason: 'duplicate', member: error.propertyId }
    case 'identityKeyUnknownMember':
      return { reason: 'unknownProperty', member: error.propertyId }
    case 'identityKeyReservedIdMember':
      return { reason: 'reservedId' }
    case 'identityKeyMemberTypeUnsupported':
      return { reason: 'unsupportedMemberType', member: error.propertyName }
    case 'compositeKeyMemberHintUnsupported':
    case 'elementKeyMemberHintNotMasterData':
      return { reason: 'unsupportedMemberBindingHint', member: error.propertyName }
    default:
      // Keeps the switch complete: a new error code without a case no longer compiles.
      return assertNever(error)
  }
}

/** Changes of rows of a type that belongs to this package: such rows are written whole. */
export const overlayRowErrors = ({ built, packageId, types }: BuiltPackageView): readonly BuildError[] =>
  built.instances.filter(isOverlayRow).flatMap((row): readonly BuildError[] => {
    // A row on a type of another package is passed over even if the same type id also exists here.
    const type = row.type.packageId === packageId ? types.get(DomainTypeId.trusted(row.type.domainTypeId)) : undefined
    // This also ends the check for a type that is not in the view, as undefined is not local
    // either.
    if (type?.kind !== 'local') return []
    const error = {
      kind: 'invalidInstanceDomainTypeKind',
      instanceId: row.sourceInstanceId,
      typeName: type.name,
    } as const
    return [tellDefinition({ ...error, instanceKind: 'overlay', domainTypeKind: 'local' }, row)]
  })

/** The one row of a single entry has the id that follows from the name of its type. */
export function singleEntryErrors({ built, packageId, types }: BuiltPackageView): readonly BuildError[] {
  const single = [...types.values()].filter((type) => type.kind === 'local' && type.singleEntry)
  // Keyed by plain strings, so that the type id in a row can be looked up. The expected id is kept
  // as a result, since a name may yield none.
  const ids = new Map(
    single.map(({ id, name }) => [String(id), { typeName: name, expected: singleEntryInstanceId(name) }]),
  )
  // A name that yields no id is told once for the type, not again for each of its rows.
  const nameErrors = [...ids.values()].flatMap(({ typeName, expected }): readonly BuildError[] =>
    expected.kind === 'failure' ? [{ kind: 'invalidSingleEntryName', typeName, coreError: expected.error }] : [],
  )
  const rowErrors = built.instances.flatMap((row): readonly BuildError[] => {
    if (isOverlayRow(row) || row.type.packageId !== packageId) return []
    const entry = ids.get(row.type.domainTypeId)
    // Passes over rows of types that are no single entry, rows whose type has no expected id, and
    // rows that have the right one. If "a1" is expected and the row has "b2", the error carries
    // both.
    if (entry?.expected.kind !== 'success' || entry.expected.value === row.id) return []
    const { typeName, expected } = entry
    const error = { kind: 'singleEntryInstanceIdMismatch', instanceId: row.id, typeName } as const
    return [tellDefinition({ ...error, expectedId: expected.value }, row)]
  })
  return [...nameErrors, ...rowErrors]
}
