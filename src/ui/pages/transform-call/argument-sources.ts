import type { DelegationParameterBinding } from '#core/model/action-transforms/transform-output.ts'
import type { PropertySource, TransformArgumentSource } from '#core/model/bindings/transform-invocation.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { UNSELECTED_CALL } from './transform-calls.ts'

/** The one that is called so, or else the only one. Nothing when a person has to choose. */
export const namedOrOnly = <Offered extends { readonly name: string }>(
  name: string,
  offered: readonly Offered[],
): Offered | undefined => offered.find((each) => each.name === name) ?? (offered.length === 1 ? offered[0] : undefined)

type ArgumentChange<Property extends PropertySource> =
  /** Without a source nothing is handed over. */
  | { readonly kind: 'given'; readonly source: TransformArgumentSource<Property> | undefined }
  /** What was handed over stays until a person has chosen the property. */
  | { readonly kind: 'toChoose' }

/** What a parameter of a called transform gets once another source was chosen for it. */
export function argumentFrom<Property extends PropertySource>(
  kind: TransformArgumentSource['kind'],
  name: TransformParameterName,
  propertiesOf: () => readonly { readonly name: string; readonly source: Property }[],
): ArgumentChange<Property> {
  switch (kind) {
    case 'domainProperty': {
      const property = namedOrOnly(name, propertiesOf())
      return property === undefined ? { kind: 'toChoose' } : { kind: 'given', source: property.source }
    }
    case 'actionTransformRef':
      return { kind: 'given', source: { kind, invocation: UNSELECTED_CALL } }
    case 'placeholder':
      return { kind: 'given', source: { kind, value: '' } }
    case 'static':
    case 'actionLiteral':
      return { kind: 'given', source: undefined }
  }
}

/** The same where a transform calls another one, and hands its own parameters on. */
export function handedOnFrom(
  kind: DelegationParameterBinding['source']['kind'],
  name: TransformParameterName,
  parametersOf: () => readonly { readonly name: TransformParameterName }[],
): DelegationParameterBinding['source'] | undefined {
  if (kind === 'static') return undefined
  const parameter = namedOrOnly(name, parametersOf())
  return { kind, ...(parameter && { sourceParameter: parameter.name }) }
}
