/*
 * Turns a set of bindings into the errors that refuse a save. Path conflicts are read from the
 * whole collection, and the other errors come from a `judge` that the caller supplies. Where a
 * field is bound several times, the judge runs on variants of the collection that hold one binding
 * for each field, and each finding stays paired with the variant it came from. A switch over the
 * error code then drops the finding or makes a save error of it, if need be with the fixed value
 * from that variant.
 */
import { everyPathConflict } from '#core/model/bindings/checks/request-path-conflicts.ts'
import { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import { isPlainObject, toAsciiLowerCase } from '#core/values/json/json-kind.ts'
import type { ResourceKind } from '#core/values/names/resource-key.ts'
import { bindingPathConflictError } from '#core/values/paths/binding-path-conflict.ts'
import { isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'
import { type ResourceSaveError, saveError } from './save-error.ts'

/**
 * The judge has to answer from its argument, since it can be asked about collections that are put
 * together here. Where no field is bound twice it gets the very object in `bindings`, and callers
 * recognise it by identity.
 */
type JudgedBindings<Binding extends ValueBinding> = {
  readonly bindings: ValueBindingCollection<Binding>
  readonly kind: ResourceKind
  /** What the checks find in bindings that stand for these. */
  readonly judge: (bindings: ValueBindingCollection<Binding>) => readonly BindingValidationError[]
}

/** The mistakes in one set of bindings. */
export const bindingSaveErrors = <Binding extends ValueBinding>({
  bindings,
  kind,
  judge,
}: JudgedBindings<Binding>): readonly ResourceSaveError<BindingValidationError>[] => [
  ...everyPathConflict(bindings, kind).map((conflict) => {
    const { code, parameterName } = conflict
    // A conflict without a second parameter name is told by the path of its array.
    const names = 'otherParameterName' in conflict ? [parameterName, conflict.otherParameterName] : [conflict.arrayPath]
    return saveError(bindingPathConflictError(conflict), { code, names })
  }),
  ...judgedCopies(bindings, judge).flatMap(({ error, judged }) => faultOf(error, judged)),
]

/**
 * The collection goes along because `faultOf` looks up the fixed value in it. In the full
 * collection the lookup could stop at another copy of the field.
 */
type JudgedError<Binding extends ValueBinding> = {
  readonly error: BindingValidationError
  readonly judged: ValueBindingCollection<Binding>
}

/** Of several bindings of one field the checks look at one. Here each is judged as if it stood alone. */
function judgedCopies<Binding extends ValueBinding>(
  bindings: ValueBindingCollection<Binding>,
  judge: JudgedBindings<Binding>['judge'],
): readonly JudgedError<Binding>[] {
  const errorsOf = (judged: ValueBindingCollection<Binding>) => judge(judged).map((error) => ({ error, judged }))
  const names = new Set(Array.from(bindings, ({ parameterName }) => parameterName.toLowerCase()))
  // As many lowered names as bindings means that no field is bound twice, and one run is enough.
  if (names.size === bindings.size) return errorsOf(bindings)
  const copies = Array.from(
    Map.groupBy(bindings, ({ parameterName }) => toAsciiLowerCase(parameterName)).values(),
  ).filter((group) => group.length > 1)
  // Full lower-casing can join names that ASCII lower-casing keeps apart, such as the Kelvin sign
  // and k. No group then has two members.
  if (copies.length === 0) return errorsOf(bindings)
  const shadowed = copies.map((group) => {
    // The last copy that is not a skip is shown, or the last one if all are skips. Of static,
    // static, skip, the second static is shown and the other two are judged in its place.
    const shown = group.findLast(({ kind }) => kind !== 'skip') ?? group.at(-1)
    return { shown, others: group.filter((binding) => binding !== shown) }
  })
  const hidden = new Set(shadowed.flatMap(({ others }) => others))
  const alone = bindings.toArray().filter((binding) => !hidden.has(binding))
  // The first run covers the shown copies. Then each hidden copy takes the place of its shown one,
  // and only errors about its own value are kept, or those of the other fields would be told
  // again. One field bound three times makes three runs.
  return [
    ...errorsOf(ValueBindingCollection.of(alone)),
    ...shadowed.flatMap(({ shown, others }) =>
      others.flatMap((binding) =>
        errorsOf(ValueBindingCollection.of(alone.map((other) => (other === shown ? binding : other)))).filter(
          ({ error }) => isAboutValue(error, binding),
        ),
      ),
    ),
  ]
}

/**
 * A missing key is not about the value: a skip put in place of the binding of a key could raise it
 * although the shown copy fills the key.
 */
const isAboutValue = (error: BindingValidationError, { parameterName }: ValueBinding): boolean =>
  error.kind === 'perParameter' &&
  error.code !== 'keyBindingMissing' &&
  isSameOrDescendantPropertyPath(error.parameterName, parameterName)

function faultOf<Binding extends ValueBinding>(
  error: BindingValidationError,
  bindings: ValueBindingCollection<Binding>,
): readonly ResourceSaveError<BindingValidationError>[] {
  switch (error.code) {
    // They are told one by one.
    case 'duplicateBinding':
    case 'pathConflict':
    case 'sparseArrayIndices':
      return []
    case 'invalidBindingStructure':
      return BindingStructuralError.blocksSave(error.structuralError) ? [saveError(error, error)] : []
    case 'keyBindingMissing':
      // A key that is left out is missed as much as one without any binding.
      return [saveError(error, { ...error, reason: undefined })]
    // The value is read from the judged collection, so that each copy is told with its own.
    case 'valueTypeMismatch':
    case 'loaderConstructorLiteralInvalid':
      return [saveError(error, error, fixedValueAt(bindings, error.parameterName))]
    default:
      return [saveError(error, error)]
  }
}

/** The value at a place, which may lie inside that of a binding. */
function fixedValueAt(bindings: ValueBindingCollection, place: string): unknown {
  const binding = bindings
    .toArray()
    .find(({ kind, parameterName }) => kind === 'static' && isSameOrDescendantPropertyPath(place, parameterName))
  if (binding?.kind !== 'static') return undefined
  const rest = place.slice(binding.parameterName.length).replace(/^\./, '')
  if (rest === '') return binding.value
  // For a binding `a` with the value {b: [{c: 5}]} and the place `a.b[0].c`, the rest is `b[0].c`,
  // the steps are b, 0 and c, and the result is 5.
  const steps = rest.split(/[.[\]]+/).filter((step) => step !== '')
  return steps.reduce<unknown>((value, step) => {
    // A step that leads nowhere gives undefined, and so do the steps after it.
    if (Array.isArray(value)) return value[Number(step)]
    return isPlainObject(value) ? value[step] : undefined
  }, binding.value)
}
