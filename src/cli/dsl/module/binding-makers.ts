import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { TransformArgumentSource } from '#core/model/bindings/transform-invocation.ts'
import type { DecoderBinding } from '#core/model/bindings/user-data/user-data-binding.ts'
import type { ValueBindingKind } from '#core/model/bindings/value-binding.ts'
import type { ParameterOverrideSource } from '#core/model/domain-types/actions/parameter-override-source.ts'
import type * as Dsl from '#dsl/index.d.ts'
import { asWritten } from './as-written.ts'
import type { CallArgumentSpec, Directive, DirectiveKind, SourceSpec } from './definition-types.ts'
import { Source } from './source-makers.ts'

/** Makers for all that the model can store in these places, but for the lists that player data has members for. */
type StoredKind =
  | Exclude<ValueBindingKind, DecoderBinding['kind'] | 'zuqRef'>
  | OutputParameterMapping['kind']
  | TransformArgumentSource['kind']
  | ParameterOverrideSource['kind']

const directive = <Kind extends DirectiveKind>(made: Directive<Kind>): Directive<Kind> => made

export const Bind = {
  static: (value) => directive<'static'>({ kind: 'static', value }),
  domainProperty: (from, propertyName) =>
    directive<'domainProperty'>({ kind: 'domainProperty', source: sourceOf(from, propertyName) }),
  domainProperties: (...sources) =>
    directive<'domainProperties'>({ kind: 'domainProperties', sources: asWritten(sources) }),
  ownProperty: (propertyName) => directive<'ownProperty'>({ kind: 'ownProperty', propertyName }),
  domainPropertyKey: (source, suffix) =>
    directive<'domainPropertyKey'>({ kind: 'domainPropertyKey', source: asWritten(source), suffix }),
  expression: (expression) => directive<'expression'>({ kind: 'expression', expression }),
  placeholder: (value) => directive<'placeholder'>({ kind: 'placeholder', value }),
  resourceKey: () => directive<'resourceKey'>({ kind: 'resourceKey' }),
  mountedResourceProperty: (resource, keyPropertyName) =>
    directive<'mountedResourceProperty'>({
      kind: 'mountedResourceProperty',
      resource: asWritten(resource),
      ...(keyPropertyName !== undefined && { keyPropertyName }),
    }),
  skip: () => directive<'skip'>({ kind: 'skip' }),
  parameter: (sourceParameter) => directive<'parameter'>({ kind: 'parameter', sourceParameter }),
  actionLiteral: (value) => directive<'actionLiteral'>({ kind: 'actionLiteral', value }),
  actionTransformRef: (invocation) =>
    directive<'actionTransformRef'>({ kind: 'actionTransformRef', invocation: asWritten(invocation) }),
  listEntries: (...entries) => directive<'listEntries'>({ kind: 'listEntries', entries: asWritten(entries) }),
} satisfies typeof Dsl.Bind & Record<StoredKind | DirectiveKind, unknown>

const sourceOf = (from: object, propertyName = ''): SourceSpec =>
  'terminal' in from ? asWritten(from) : Source.direct(asWritten<Dsl.TypeRef>(from), asWritten<'id'>(propertyName))

/** The arguments of a call in the order in which they are written. Absent ones are as good as not written. */
export const callArguments = (written: {
  readonly [parameter: string]: Dsl.Binding | undefined
}): readonly CallArgumentSpec[] =>
  Object.entries(written).flatMap(([parameterName, source]) =>
    source === undefined ? [] : [{ parameterName, source: asWritten(source) }],
  )
