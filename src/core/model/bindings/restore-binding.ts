/*
 * Turns untyped stored JSON into bindings, or into an error that carries the path of the fault.
 * restoreBinding looks for a kind of player data first and hands everything else to
 * restoreRuntimeBinding, which accepts the runtime kinds alone. Both parse the parameter name
 * before the other fields, the first as a whole field name, the second as a path. salvageBindings
 * works on a list and keeps what can be restored instead of failing as a whole.
 */
import { type DomainRefusal, RestoreError, type RestorePath } from '#core/values/errors/restore-error.ts'
import type { RestoreRejection } from '#core/values/errors/restore-rejection.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { BindingSource } from './binding-source.ts'
import { DomainPropertyKeyBinding } from './user-data/domain-property-key-binding.ts'
import { ElementProjectionBinding } from './user-data/element-projection-binding.ts'
import { ModelArrayDecodeBinding } from './user-data/model-array-decode-binding.ts'
import { TransformDecodeBinding } from './user-data/transform-decode-binding.ts'
import type { UserDataOnlyBinding } from './user-data/user-data-binding.ts'
import { ZuqRefBinding } from './user-data/zuq-ref-binding.ts'
import {
  DomainPropertyBinding,
  type RuntimeValueBinding,
  StaticValueBinding,
  type ValueBinding,
} from './value-binding.ts'

/**
 * The name arrives parsed, while the remaining fields are still unchecked in the JSON and are left
 * to the function.
 */
type UserDataRestore = (parameterName: KvxPropertyName, json: unknown) => Result<UserDataOnlyBinding, RestoreError>

const USER_DATA_RESTORES: Readonly<Record<UserDataOnlyBinding['kind'], UserDataRestore>> = {
  domainPropertyKey: DomainPropertyKeyBinding.restore,
  zuqRef: ZuqRefBinding.restore,
  modelArrayDecode: ModelArrayDecodeBinding.restore,
  elementProjection: ElementProjectionBinding.restore,
  transformDecode: TransformDecodeBinding.restore,
}

/**
 * The fields a kind may have besides kind itself. A field missing here is refused even if the code
 * below reads it: a domainProperty with a value fails at value. The expression fields are listed
 * too, although BindingExpression restores them.
 */
const RUNTIME_FIELDS: Readonly<Record<RuntimeValueBinding['kind'], readonly string[]>> = {
  static: ['parameterName', 'value'],
  domainProperty: ['parameterName', 'source'],
  domainProperties: ['parameterName', 'sources'],
  skip: ['parameterName'],
  resourceKey: ['parameterName'],
  placeholder: ['parameterName', 'value'],
  expression: ['parameterName', 'expression', 'inlineElements'],
}

/** A binding of player data. */
export function restoreBinding(json: unknown): Result<ValueBinding, RestoreError> {
  const { kind, parameterName } = RestoreError.fieldsOf(json)
  // The kind is unchecked input. Searching the table's own entries keeps a text such as
  // "constructor" from finding an inherited property, as indexing would.
  const restore = Object.entries(USER_DATA_RESTORES).find(([userDataKind]) => userDataKind === kind)?.[1]
  // Unknown kinds also take this way and are reported there.
  if (restore === undefined) return restoreRuntimeBinding(json)
  return Result.flatMap(RestoreError.parseAt(['parameterName'], parameterName, KvxPropertyName), (name) =>
    restore(name, json),
  )
}

/** A binding of master data or of an action request. */
export const restoreRuntimeBinding = (json: unknown): Result<RuntimeValueBinding, RestoreError> =>
  RestoreError.unlessObject(json, 'value binding') ??
  Result.flatMap(
    RestoreError.parseAt(['parameterName'], RestoreError.fieldsOf(json).parameterName, BindingParameterPath),
    (path) => restorePathBinding(path, json),
  )

function restorePathBinding(
  parameterName: BindingParameterPath,
  json: unknown,
): Result<RuntimeValueBinding, RestoreError> {
  // Has to come before the switch, which relies on the kind being one of the table's keys.
  const refusal = RestoreError.unlessTaggedObject(json, 'value binding', RUNTIME_FIELDS, 'value binding kind')
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  switch (fields.kind) {
    case 'static':
      return RestoreError.invalidValueAt(
        ['value'],
        fields.value,
        StaticValueBinding.create(parameterName, fields.value),
      )
    case 'domainProperty':
      // The source reports faults relative to itself; at puts source in front, so that the path
      // starts at the binding.
      return Result.map(RestoreError.at(['source'], BindingSource.restore(fields.source)), (source) =>
        DomainPropertyBinding.of(parameterName, source),
      )
    case 'domainProperties':
      return Result.map(RestoreError.traverseArray(['sources'], fields.sources, BindingSource.restore), (sources) => ({
        kind: 'domainProperties',
        parameterName,
        sources,
      }))
    case 'placeholder':
      return Result.map(RestoreError.textAt(['value'], fields.value), (value) => ({
        kind: 'placeholder',
        parameterName,
        value,
      }))
    case 'expression':
      return BindingExpression.restore(parameterName, json)
    default:
      // The kinds without fields of their own, skip and resourceKey, end here. A kind added to
      // RUNTIME_FIELDS needs its own case above, since anything but skip becomes resourceKey.
      return Result.success({ kind: fields.kind === 'skip' ? 'skip' : 'resourceKey', parameterName })
  }
}

/** Restores the elements that can be restored; the others are added to `rejections`, which the caller hands upward. */
export function salvageBindings<T>(
  path: RestorePath,
  value: unknown,
  restoreElement: (element: unknown) => Result<T, DomainRefusal>,
  rejections: RestoreRejection[],
): Result<readonly T[], RestoreError> {
  // A value that is no list has no elements to save, so this is the one failure; rejections stays
  // as it was.
  if (!Array.isArray(value)) return Result.failure(RestoreError.invalidField(path, 'list', value))
  const restored = value.flatMap((element: unknown, index) => {
    // The index is the one in the stored list. If the second of three elements is refused, its
    // path ends in 1, while the result has two elements and the third has moved up to position 1.
    const elementPath = [...path, index]
    const result = RestoreError.at(elementPath, restoreElement(element))
    if (result.kind === 'success') return [result.value]
    // Keeps the element as it was stored next to its error, so that its content is not lost with
    // the refusal.
    rejections.push({ path: elementPath, element, error: result.error })
    return []
  })
  // Also a success when no element could be restored: the list is then empty, and rejections alone
  // tells it from a list that was stored empty.
  return Result.success(restored)
}
