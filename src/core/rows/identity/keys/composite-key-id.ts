import {
  COMPOSITE_KEY_DELIMITER,
  sortedCompositeKeyOrder,
} from '#core/model/domain-types/identity/composite-id-order.ts'
import { classifyCompositeKeyScalarValue } from '#core/model/domain-types/identity/composite-key-members.ts'
import type { AuthoredDomainInstance, InstanceValues } from '#core/model/instances/instance-records.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import {
  type DomainTypeId,
  DomainTypeInstanceId,
  type PackageId,
  type PropertyId,
} from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { CompositeKeyFailure, MemberValueFailure } from './composite-key-failure.ts'
import { type ReferenceFailure, refErrorDetail } from './reference-failures.ts'

/** "tolerant" takes rows that people are still filling in. */
export type CompositionMode = 'tolerant' | 'strict'

/** A member that takes the id of another row. */
export type KeyReference = {
  readonly targetTypeId: DomainTypeId
  /** As it is stored. */
  readonly rawValue: string
  /** The package whose declaration names the target type. */
  readonly declaringPackageId: PackageId
}

/** The id that the referenced row composes to. */
export type KeyReferenceResult = Result<string, ReferenceFailure>

export type KeyReferenceResolver = (reference: KeyReference) => KeyReferenceResult

type MemberOutcome =
  | { readonly kind: 'value'; readonly value: string }
  | { readonly kind: 'incomplete' }
  | { readonly kind: 'error'; readonly failure: MemberValueFailure; readonly detail: string }
  | { readonly kind: 'ref'; readonly request: KeyReference }

type ComposedKey = { readonly kind: 'composed'; readonly id: DomainTypeInstanceId } | { readonly kind: 'incomplete' }

type KeyedType = Pick<ResolvedType, 'name' | 'effectiveProperties' | 'properties'>
type RowValues = Pick<InstanceValues, 'get'>

/**
 * Hands out one reference after the other and takes back what it gives, so that a long chain of references needs no
 * deep recursion. The members come in the order of the id.
 */
export function* composeCompositeKeyId(
  type: KeyedType,
  members: readonly PropertyId[],
  values: RowValues,
  mode: CompositionMode,
): Generator<KeyReference, Result<ComposedKey, CompositeKeyFailure>, KeyReferenceResult> {
  const texts: string[] = []
  let failure: CompositeKeyFailure | undefined
  // The walk goes on after a failure: the other references are wanted too.
  for (const propertyId of members) {
    const member = normalizeMember(type, values, propertyId, mode)
    switch (member.kind) {
      case 'value':
        texts.push(member.value)
        break
      case 'incomplete':
        break
      case 'error':
        failure ??= memberFailure(type, propertyId, member)
        break
      case 'ref': {
        const target = yield member.request
        if (target.kind === 'success') texts.push(target.value)
        else if (mode === 'strict' || target.error.reason !== 'refTargetMissing') {
          failure ??= referenceFailure(type, propertyId, target.error)
        }
        break
      }
      default:
        assertNever(member)
    }
  }
  if (failure !== undefined) return Result.failure(failure)
  return texts.length < members.length ? Result.success({ kind: 'incomplete' }) : composedOf(type, texts)
}

function composedOf({ name: typeName }: KeyedType, texts: readonly string[]): Result<ComposedKey, CompositeKeyFailure> {
  const value = texts.join(COMPOSITE_KEY_DELIMITER)
  const id = DomainTypeInstanceId.create(value)
  if (id.kind === 'success') return Result.success({ kind: 'composed', id: id.value })
  const message = `Composed composite-key id for "${typeName}" is invalid: "${value}"`
  return Result.failure({ reason: 'invalidIdGrammar', typeName, value, message })
}

/** What one member contributes, as far as the row itself tells. */
function normalizeMember(
  type: KeyedType,
  values: RowValues,
  propertyId: PropertyId,
  mode: CompositionMode,
): MemberOutcome {
  const property = type.effectiveProperties.byId.get(propertyId)
  if (property === undefined && mode === 'strict') {
    return { kind: 'error', failure: { reason: 'unknownMember' }, detail: 'does not exist any more' }
  }
  const member = classifyMember(values.get(propertyId), mode)
  if (member.kind !== 'value') return member
  const propertyType = property?.type
  if (propertyType?.kind === 'ref' && propertyType.targetTypeId !== undefined) {
    const { packageId: declaringPackageId } = type.properties.requireDeclaringType(propertyId)
    const { targetTypeId } = propertyType
    return { kind: 'ref', request: { targetTypeId, rawValue: member.value, declaringPackageId } }
  }
  if (!member.value.includes(COMPOSITE_KEY_DELIMITER)) return member
  return {
    kind: 'error',
    failure: { reason: 'delimiterNotAllowed', value: member.value },
    detail: `contains the "${COMPOSITE_KEY_DELIMITER}" separator`,
  }
}

function classifyMember(
  stored: StaticValue | undefined,
  mode: CompositionMode,
): Exclude<MemberOutcome, { readonly kind: 'ref' }> {
  const value = classifyCompositeKeyScalarValue(stored)
  if (value.kind === 'scalar') return { kind: 'value', value: value.text }
  if (value.kind === 'unsupported') {
    const detail = 'is not text, an integer or a boolean'
    return { kind: 'error', failure: { reason: 'missingOrUnsupportedType' }, detail }
  }
  // A cell that was never filled looks like one that was emptied.
  return mode === 'tolerant'
    ? { kind: 'incomplete' }
    : { kind: 'error', failure: { reason: 'empty' }, detail: 'is empty' }
}

const memberFailure = (
  type: KeyedType,
  propertyId: PropertyId,
  { failure, detail }: { readonly failure: MemberValueFailure; readonly detail: string },
): CompositeKeyFailure => ({
  ...failure,
  typeName: type.name,
  member: { propertyId },
  message: memberMessage(type, propertyId, detail),
})

function referenceFailure(type: KeyedType, propertyId: PropertyId, failure: ReferenceFailure): CompositeKeyFailure {
  const detail = refErrorDetail(failure)
  const message = detail === undefined ? failure.message : memberMessage(type, propertyId, detail)
  return { ...failure, typeName: type.name, member: { propertyId }, message }
}

const memberMessage = (type: KeyedType, propertyId: PropertyId, detail: string): string =>
  `Composite key part "${type.effectiveProperties.byId.get(propertyId)?.name ?? propertyId}" of "${type.name}" ${detail}`

type KeyToCompose = {
  readonly type: KeyedType
  /** In the order of the id. */
  readonly members: readonly PropertyId[]
  readonly values: RowValues
  readonly mode: CompositionMode
  readonly resolve: KeyReferenceResolver
}

/** Runs a composition to its end and answers each reference that it hands out. */
export function composeKey({
  type,
  members,
  values,
  mode,
  resolve,
}: KeyToCompose): Result<ComposedKey, CompositeKeyFailure> {
  const texts = plainTextsOf(type, members, values)
  if (texts !== undefined) return composedOf(type, texts)
  const composition = composeCompositeKeyId(type, members, values, mode)
  let step = composition.next()
  while (!step.done) step = composition.next(resolve(step.value))
  return step.value
}

/** The texts of a key that refers to no row and lacks nothing, as most do. */
function plainTextsOf(
  { effectiveProperties }: KeyedType,
  members: readonly PropertyId[],
  values: RowValues,
): readonly string[] | undefined {
  const texts: string[] = []
  for (const propertyId of members) {
    const value = values.get(propertyId)
    if (typeof value !== 'string' || value === '' || value.includes(COMPOSITE_KEY_DELIMITER)) return undefined
    if (effectiveProperties.byId.get(propertyId)?.type.kind === 'ref') return undefined
    texts.push(value)
  }
  return texts
}

/** The id of a row that is complete. */
export function composeInstanceIdNamingMember(
  type: KeyedType,
  compositeKey: readonly PropertyId[],
  values: RowValues,
  resolve: KeyReferenceResolver,
): Result<DomainTypeInstanceId, CompositeKeyFailure> {
  const members = sortedCompositeKeyOrder(compositeKey)
  return Result.map(composeKey({ type, members, values, mode: 'strict', resolve }), (key) =>
    key.kind === 'composed'
      ? key.id
      : invariantViolation('Invariant violation: a strict composition takes no half-filled key'),
  )
}

export type RecomposedInstance = { readonly instance: AuthoredDomainInstance; readonly newId: DomainTypeInstanceId }

type RecomposeFailure = {
  /** In the order of the rows. */
  readonly first:
    | { readonly kind: 'composition'; readonly failure: CompositeKeyFailure }
    | { readonly kind: 'idCollision'; readonly id: DomainTypeInstanceId }
  /** Present ids of the rows whose key does not compose. */
  readonly uncomposed: readonly DomainTypeInstanceId[]
  /** By the new id that several rows would get, their present ids. */
  readonly collisions: ReadonlyMap<DomainTypeInstanceId, readonly DomainTypeInstanceId[]>
}

/** New ids for all rows, or for none. */
export function recomposeInstanceIds(
  type: KeyedType,
  compositeKey: readonly PropertyId[],
  instances: Iterable<AuthoredDomainInstance>,
  resolve: KeyReferenceResolver,
): Result<readonly RecomposedInstance[], RecomposeFailure> {
  let first: RecomposeFailure['first'] | undefined
  const recomposed: RecomposedInstance[] = []
  const uncomposed: DomainTypeInstanceId[] = []
  const oldIdsByNewId = new Map<DomainTypeInstanceId, DomainTypeInstanceId[]>()
  for (const instance of instances) {
    const id = composeInstanceIdNamingMember(type, compositeKey, instance.values, resolve)
    if (id.kind === 'failure') {
      first ??= { kind: 'composition', failure: id.error }
      uncomposed.push(instance.id)
      continue
    }
    const oldIds = oldIdsByNewId.get(id.value)
    if (oldIds === undefined) oldIdsByNewId.set(id.value, [instance.id])
    else {
      first ??= { kind: 'idCollision', id: id.value }
      oldIds.push(instance.id)
    }
    recomposed.push({ instance, newId: id.value })
  }
  if (first === undefined) return Result.success(recomposed)
  const collisions = new Map([...oldIdsByNewId].filter(([, oldIds]) => oldIds.length > 1))
  return Result.failure({ first, uncomposed, collisions })
}
