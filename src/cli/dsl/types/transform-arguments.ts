/*
 * Builds the stored record of a transform call: the target it names and the source of each
 * argument. What an argument may be is decided by an `ArgumentReader` passed in, so the same walk
 * serves callers that accept different sources. A reader answers undefined for a kind it doesn't
 * accept, and `invocationRecord` turns that into an error and leaves the argument out. Readers
 * wrap one another: `argumentReader` handles the common kinds and calls back into
 * `invocationRecord` for nested transforms.
 */
import type { CallSpec, Directive } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import { type PropertySlots, resolvePropertySlot } from '#cli/dsl/references/property-slots.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { storedValue } from './stored-values.ts'

/** Gives the stored source of an argument; nothing for what cannot stand there. `place` is for people. */
export type ArgumentReader = (source: Directive, place: string) => StoredRecord | undefined

export type InvocationRecord = {
  readonly target: { readonly kind: 'selected'; readonly transformPackageId: string; readonly transformId: string }
  readonly arguments: readonly { readonly parameterName: string; readonly source: StoredRecord }[]
}

/** A call of a transform, of this package or another one. */
export function invocationRecord(
  context: BuildContext,
  call: CallSpec,
  place: string,
  readSource: ArgumentReader,
): InvocationRecord {
  return {
    target: { kind: 'selected', ...transformTarget(context, call, place) },
    arguments: call.arguments.flatMap(({ parameterName, source }) => {
      // Places grow with depth: an argument "b" of a transform nested in argument "a" reads `…
      // argument "a", nested argument "b"`.
      const argumentPlace = `${place} argument ${JSON.stringify(parameterName)}`
      const record = readSource(source, argumentPlace)
      // Undefined means only that the kind isn't accepted. A static value that can't be stored
      // comes back as a record holding null, so it isn't reported a second time here.
      if (record === undefined) refuseDirective(context, source, argumentPlace)
      return record === undefined ? [] : [{ parameterName, source: record }]
    }),
  }
}

export function refuseDirective(context: BuildContext, { kind }: Directive, place: string): void {
  context.errors.push({ kind: 'invalidBindingValue', context: `${place}: "${kind}" binding is not valid here` })
}

function transformTarget(context: BuildContext, call: CallSpec, place: string) {
  if (call.transform !== undefined) {
    // Looked up by the definition object itself, so a transform of equal name and content that was
    // never registered isn't found.
    const transformId = context.transformIdByDef.get(call.transform)
    const quoted = JSON.stringify(call.transformName)
    const told = (problem: string) =>
      context.errors.push({ kind: 'invalidBindingValue', context: `${place}: ${problem}` })
    if (transformId === undefined) told(`ActionTransform ${quoted} is not among the actionTransforms of the package`)
    const { parameters } = call.transform.spec
    // Names are checked in one direction: an argument without a parameter is an error here, while
    // a parameter left without an argument passes unmentioned.
    for (const { parameterName } of call.arguments) {
      // `hasOwn` keeps names that every object inherits, such as "toString", from passing as
      // parameters.
      if (Object.hasOwn(parameters, parameterName)) continue
      const known = Object.keys(parameters).join(', ') || 'none'
      told(`ActionTransform ${quoted} has no parameter ${JSON.stringify(parameterName)} (parameters: ${known})`)
    }
    // An unregistered transform is stored under its name, which keeps the record whole; the error
    // pushed above already tells of it.
    return { transformPackageId: context.packageId, transformId: transformId ?? call.transformName }
  }
  // Without a definition object the call carries ids, and a missing package id means this package.
  const { transformPackageId = context.packageId, transformId = '' } = call
  requireDependency(context, transformPackageId, place)
  return { transformPackageId, transformId }
}

/** Reads what the calls of types and resources have in common; `readProperty` reads the rest. */
export function argumentReader(context: BuildContext, readProperty: ArgumentReader): ArgumentReader {
  // Named so that nested calls can pass the reader itself on; arguments at every depth are thus
  // read by the same rules, including those of `readProperty`.
  const read: ArgumentReader = (source, place) => {
    switch (source.kind) {
      case 'static':
      case 'actionLiteral':
        return { kind: source.kind, value: storedValue(context, source.value, place) }
      case 'placeholder':
        return { kind: source.kind, value: source.value }
      case 'actionTransformRef': {
        const invocation = invocationRecord(context, source.invocation, `${place}, nested`, read)
        return { kind: source.kind, invocation }
      }
      default:
        return readProperty(source, place)
    }
  }
  return read
}

/** A property of the row in which the call stands. */
export const ownPropertyReader =
  (context: BuildContext, slots: PropertySlots): ArgumentReader =>
  (source, place) =>
    source.kind === 'ownProperty'
      ? { kind: 'domainProperty', propertyId: resolvePropertySlot(context, slots, source.propertyName, place) }
      : undefined

/** A property of the own row or a fixed value. */
export const ownValueReader = (context: BuildContext, slots: PropertySlots): ArgumentReader => {
  const readProperty = ownPropertyReader(context, slots)
  return (source, place) =>
    source.kind === 'static'
      ? { kind: source.kind, value: storedValue(context, source.value, place) }
      : readProperty(source, place)
}
