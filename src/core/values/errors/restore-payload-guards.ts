import { isPlainObject } from '#core/values/json/json-kind.ts'
import { StaticValue } from '#core/values/json/static-value.ts'

/** Deepest nesting of refusals inside a received restore failure. */
export const MAX_REFUSAL_DEPTH = 8

/** Kinds of application errors that are made only of texts, with those fields. */
const STRING_FIELD_REFUSALS: Readonly<Record<string, readonly string[]>> = {
  notFound: ['resourceType', 'id'],
  serializationError: ['message'],
  storageError: ['message'],
  packageNotEditable: ['packageId'],
  hostRefusal: ['host'],
}

type Fields = Readonly<Record<string, unknown>>

/** Whether a payload of the other process has exactly the form of a restore failure. */
export function isRestoreFailure(value: unknown): boolean {
  if (!isPlainObject(value) || !hasOnlyFields(value, ['frame', 'file', 'package', 'cause'])) return false
  const { frame, file, cause } = value
  if (!isRestoreFrame(frame) || !isOptionalText(file) || !isOptionalPackage(value.package)) return false
  return frame.problem.kind === 'invalidComposition' ? isRestoreCause(cause) : cause === undefined
}

/** Whether a value is an application error that may stand as the refusal inside a restore cause. */
export function isMappedRestoreRefusal(value: unknown, depth: number): boolean {
  if (depth > MAX_REFUSAL_DEPTH || !isPlainObject(value)) return false
  const { kind, field } = value
  if (typeof kind !== 'string' || !isOptionalText(field)) return false
  if (Object.hasOwn(STRING_FIELD_REFUSALS, kind)) {
    const texts = STRING_FIELD_REFUSALS[kind] ?? []
    return hasOnlyFields(value, ['kind', 'field', ...texts]) && texts.every((name) => typeof value[name] === 'string')
  }
  switch (kind) {
    case 'validationError':
      return typeof value.code === 'string' && value.code !== '' && isPlainObject(value.cause)
    case 'bindingValidationFailed':
      return hasOnlyFields(value, ['kind', 'field', 'errors']) && isNonEmptyListOf(value.errors, isBindingError)
    case 'structuralProblems':
      return isNonEmptyListOf(value.errors, (error) => isMappedRestoreRefusal(error, depth + 1))
    default:
      return false
  }
}

export function isRestoreProblem(value: unknown): boolean {
  if (!isPlainObject(value)) return false
  if (value.value !== undefined && !StaticValue.isNormalized(value.value)) return false
  switch (value.kind) {
    case 'invalidField':
      return hasOnlyFields(value, ['kind', 'expected', 'value']) && typeof value.expected === 'string'
    case 'duplicateKey':
      return (
        hasOnlyFields(value, ['kind', 'key', 'firstIndex', 'duplicateIndex']) &&
        typeof value.key === 'string' &&
        isPosition(value.firstIndex) &&
        isPosition(value.duplicateIndex) &&
        value.duplicateIndex > value.firstIndex
      )
    case 'invalidValue':
      return hasOnlyFields(value, ['kind', 'reason', 'value']) && typeof value.reason === 'string'
    case 'invalidComposition':
      return hasOnlyFields(value, ['kind', 'value'])
    default:
      return false
  }
}

function isRestoreFrame(value: unknown): value is { readonly problem: Fields } {
  return (
    isPlainObject(value) &&
    hasOnlyFields(value, ['path', 'problem']) &&
    isPath(value.path) &&
    isRestoreProblem(value.problem)
  )
}

const isPath = (value: unknown): boolean =>
  Array.isArray(value) && value.every((segment) => typeof segment === 'string' || isPosition(segment))

function isRestoreCause(value: unknown): boolean {
  if (!isPlainObject(value)) return false
  if (value.kind === 'refusal') return hasOnlyFields(value, ['kind', 'error']) && isMappedRestoreRefusal(value.error, 0)
  return (
    value.kind === 'unrecognized' && hasOnlyFields(value, ['kind', 'causeKind']) && typeof value.causeKind === 'string'
  )
}

function isOptionalPackage(value: unknown): boolean {
  if (value === undefined) return true
  return (
    isPlainObject(value) &&
    hasOnlyFields(value, ['packageId', 'packageName']) &&
    typeof value.packageId === 'string' &&
    typeof value.packageName === 'string'
  )
}

function isBindingError(value: unknown): boolean {
  if (!isPlainObject(value) || typeof value.code !== 'string') return false
  return value.kind === 'global' || (value.kind === 'perParameter' && typeof value.parameterName === 'string')
}

const isNonEmptyListOf = (value: unknown, isMember: (member: unknown) => boolean): boolean =>
  Array.isArray(value) && value.length > 0 && value.every(isMember)

const isOptionalText = (value: unknown): boolean => value === undefined || typeof value === 'string'

const isPosition = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

const hasOnlyFields = (value: Fields, names: readonly string[]): boolean =>
  Object.keys(value).every((name) => names.includes(name))
