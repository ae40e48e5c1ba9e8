/*
 * Turns the definitions of action transforms into the records that a built package stores. A
 * direct output has its bindings mapped by the kind of their directive; another output is stored
 * as an invocation with its arguments. A parameter or mapping that cannot be stored is reported
 * and left out, so that building goes on and one run can tell several problems. The ids must be in
 * `transformIdByDef` before the records are made.
 */
import type {
  ActionTransformDefinition,
  Directive,
  OutputSpec,
  PropertyTypeSpec,
} from '#cli/dsl/module/definition-types.ts'
import { resourceRefOf } from '#cli/dsl/references/resource-references.ts'
import { flattenBindingRecord } from '#cli/dsl/resources/binding-records.ts'
import { namedTarget } from '#cli/dsl/types/declared-properties.ts'
import { storedValue } from '#cli/dsl/types/stored-values.ts'
import { type ArgumentReader, invocationRecord, refuseDirective } from '#cli/dsl/types/transform-arguments.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import type { BuildContext } from './build-context.ts'
import type { BuiltActionTransform, BuiltResourceRef } from './built-package.ts'
import { about, tellDefinition } from './definition-places.ts'

/** The ids of the transforms were drawn before, because resources and types call them. */
export const actionTransformRecords = (
  context: BuildContext,
  definitions: readonly ActionTransformDefinition[],
): readonly BuiltActionTransform[] =>
  definitions.map((definition) =>
    about(context.errors, definition, () => tellDefinition(transformRecord(context, definition), definition)),
  )

function transformRecord(context: BuildContext, definition: ActionTransformDefinition): BuiltActionTransform {
  const { name, spec } = definition
  // Filled by the callback while the outputs are mapped, so they must be complete before the
  // record below reads its size. With the JSON text as key, two mentions of one resource make a
  // single entry; objects as keys would be told apart by identity.
  const imported = new Map<string, BuiltResourceRef>()
  const outputs = spec.outputs.map((output, index) => {
    const place = `actionTransform[${name}].outputs[${index}]`
    return output.kind === 'direct'
      ? directOutput(context, output, place, (ref) => imported.set(JSON.stringify(ref), ref))
      : {
          kind: output.kind,
          invocation: invocationRecord(context, output.invocation, place, forwardedArgument(context)),
        }
  })
  // The name stands in as id for a definition that was given none. A parameter whose type was
  // refused is missing from the list, and `required` is true unless the definition says otherwise.
  return {
    id: context.transformIdByDef.get(definition) ?? name,
    name,
    category: spec.category,
    parameters: Object.entries(spec.parameters).flatMap(([parameterName, { type, description, required = true }]) => {
      const parameterType = parameterTypeOf(context, type.type, name, parameterName)
      if (parameterType === undefined) return []
      return [{ name: parameterName, ...(description && { description }), type: parameterType, required }]
    }),
    outputs,
    ...(imported.size > 0 && { importedResourceRefs: [...imported.values()] }),
  }
}

/**
 * Undefined means that an error has been pushed already, so the caller only has to drop the
 * parameter.
 */
function parameterTypeOf(
  context: BuildContext,
  type: PropertyTypeSpec,
  transformName: string,
  parameterName: string,
): ParameterType | undefined {
  switch (type.kind) {
    case 'primitive':
      return { kind: type.kind, primitiveType: type.primitiveType }
    case 'enum':
      return { kind: type.kind, values: [...type.values] }
    case 'ref': {
      const target = namedTarget(context, type.target)
      if (target.id !== undefined) return { kind: type.kind, targetTypeId: target.id }
      context.errors.push({
        kind: 'invalidRefTarget',
        typeName: transformName,
        propertyName: parameterName,
        targetType: target.name,
      })
      return undefined
    }
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return { kind: type.kind }
    default: {
      // For a list the message names the kind of its elements too: a list of strings is told as
      // `list<primitive>`.
      const typeKind = type.kind === 'list' ? `list<${type.elementType.kind}>` : type.kind
      context.errors.push({ kind: 'unsupportedTransformParameterType', transformName, parameterName, typeKind })
      return undefined
    }
  }
}

/**
 * An argument can pass on a parameter of the calling transform or carry a static value; for any
 * other directive this reader answers undefined.
 */
const forwardedArgument =
  (context: BuildContext): ArgumentReader =>
  (source, place) => {
    if (source.kind === 'parameter') return { kind: source.kind, sourceParameter: source.sourceParameter }
    return source.kind === 'static'
      ? { kind: source.kind, value: storedValue(context, source.value, place) }
      : undefined
  }

/** `importRef` is told of each resource of another package that the output names. */
function directOutput(
  context: BuildContext,
  { kind, actionName, resourceRef, parameterMappings, conditions = [] }: Extract<OutputSpec, { kind: 'direct' }>,
  place: string,
  importRef: (ref: BuiltResourceRef) => void,
): StoredRecord {
  // The resource of the output itself and those in its mappings both come through here, so that no
  // external one misses `importRef`. References of other kinds are only returned.
  const refOf = (written: Parameters<typeof resourceRefOf>[1]): BuiltResourceRef => {
    const ref = resourceRefOf(context, written, place)
    if (ref.kind === 'external') importRef(ref)
    return ref
  }
  // Gives the fields that a mapping has besides `kind` and `parameterName`. An empty object is a
  // valid answer, as for `resourceKey`, whereas undefined makes the caller drop the entry.
  const mappingOf = (directive: Directive, parameterName: string): StoredRecord | undefined => {
    const parameterPlace = `${place} "${parameterName}"`
    switch (directive.kind) {
      case 'parameter':
        return { sourceParameter: directive.sourceParameter }
      case 'static':
        return { value: storedValue(context, directive.value, parameterPlace) }
      // Kept as written, without passing through `storedValue`.
      case 'placeholder':
        return { value: directive.value }
      case 'resourceKey':
        return {}
      case 'mountedResourceProperty': {
        const { resource, keyPropertyName } = directive
        return { resourceRef: refOf(resource), ...(keyPropertyName !== undefined && { keyPropertyName }) }
      }
      default:
        refuseDirective(context, directive, parameterPlace)
        return undefined
    }
  }
  // `resourceRef` is left out when the output names none, instead of being stored as undefined.
  // Conditions are counted from 0 in the place given to `storedValue`, so the first is "condition
  // 0".
  return {
    kind,
    actionName,
    ...(resourceRef !== undefined && { resourceRef: refOf(resourceRef) }),
    parameterMappings: flattenBindingRecord(context, parameterMappings).flatMap(({ parameterName, directive }) => {
      const mapping = mappingOf(directive, parameterName)
      return mapping === undefined ? [] : [{ kind: directive.kind, parameterName, ...mapping }]
    }),
    conditions: conditions.map(({ sourceParameter, operator, value }, index) => ({
      sourceParameter,
      operator,
      value: storedValue(context, value, `${place} condition ${index}`),
    })),
  }
}
