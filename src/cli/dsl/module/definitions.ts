import { withPlace } from '#cli/dsl/records/definition-places.ts'
import type * as Dsl from '#dsl/index.d.ts'
import { asWritten } from './as-written.ts'
import { callArguments } from './binding-makers.ts'
import type {
  ActionTransformDefinition,
  CallSpec,
  InlineSchemaDefinition,
  LocalTypeDefinition,
  MasterDataDefinition,
  OverlayRowDefinition,
  OverlayTypeDefinition,
  ProgramSpec,
  RowDefinition,
  UiComponentDefinitionSpec,
  UserDataDefinition,
} from './definition-types.ts'

// The makers only put together what they are given. The build reads it, and tells what is wrong with it all at once.

export const defineDomainType: typeof Dsl.defineDomainType = (name, spec) => {
  const definition: LocalTypeDefinition = { kind: 'localDomainType', name, spec: asWritten(spec) }
  return withPlace(definition)
}

export const defineInlineSchema: typeof Dsl.defineInlineSchema = (name, spec) => {
  const definition: InlineSchemaDefinition = { token: Symbol(name), name, spec: asWritten(spec) }
  return withPlace(definition)
}

export const defineOverlay: typeof Dsl.defineOverlay = (name, source, spec) => {
  const definition: OverlayTypeDefinition = {
    kind: 'overlayDomainType',
    name,
    source: asWritten(source),
    spec: asWritten(spec ?? {}),
  }
  return withPlace(definition)
}

export const row: typeof Dsl.row = (type, id, values) => {
  const made: RowDefinition = { kind: 'row', type: asWritten(type), id, values }
  return withPlace(made)
}

export const overlayRow: typeof Dsl.overlayRow = (type, sourceInstanceId, change) => {
  const made: OverlayRowDefinition = { kind: 'overlayRow', type: asWritten(type), sourceInstanceId, change }
  return withPlace(made)
}

export const defineActionTransform: typeof Dsl.defineActionTransform = (name, spec) => {
  const definition: ActionTransformDefinition = { kind: 'actionTransform', name, spec: asWritten(spec) }
  return withPlace(definition)
}

export const transformCall: typeof Dsl.transformCall = (transform, args) => {
  const call: CallSpec = {
    transform: asWritten(transform),
    transformName: transform.name,
    arguments: callArguments(asWritten(args)),
  }
  return call
}

export const transformProgram: typeof Dsl.transformProgram = (transform, args) => {
  const program: ProgramSpec = { kind: 'transform', invocation: asWritten(transformCall(transform, args)) }
  return asWritten(program)
}

export const defineMasterData: typeof Dsl.defineMasterData = (spec) => {
  const definition: MasterDataDefinition = { kind: 'masterData', spec: asWritten(spec) }
  return withPlace(definition)
}

export const defineUserData: typeof Dsl.defineUserData = (spec) => {
  const definition: UserDataDefinition = { kind: 'userData', spec: asWritten(spec) }
  return withPlace(definition)
}

export const defineUiComponent: typeof Dsl.defineUiComponent = (target, spec) => {
  const definition: UiComponentDefinitionSpec = {
    kind: 'uiComponent',
    target: asWritten(target),
    spec: asWritten(spec),
  }
  return withPlace(definition)
}
