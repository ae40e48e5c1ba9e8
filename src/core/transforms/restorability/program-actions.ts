import type { Catalog } from '#core/catalog/catalog.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { ActionProgram, type ConcreteProgram, type DomainPropertyProgram } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type {
  OwnPropertySource,
  TransformArgument,
  TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { ExpandedOutput } from '#core/transforms/requests/delegation-materialisation.ts'
import { ActionTransformResolver } from '#core/transforms/requests/transform-expansion.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionName, type KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import {
  type PreparedCall,
  preparedCall,
  prepareRestorabilityAnalysis,
  type TransformUnresolved,
} from './prepared-calls.ts'
import { type CalledFor, rowsAt, staysInRow, type ValueFromAbove, valuesFromAbove } from './rows-above.ts'

export type RestorabilityFailure =
  | TransformUnresolved
  /** Nobody knows whose properties the arguments mean. */
  | { readonly kind: 'mountedRowSourceNotFound'; readonly mountPathKey: string }

type SentCall = {
  readonly call: PreparedCall
  /** Absent where no row of the resource's own is known. */
  readonly rows?: CalledFor | undefined
  readonly isTransform: boolean
}

/** All that can stand in one field, or in the resource itself where that is an action. */
export type ActionField = {
  readonly actionProperty?: KvxPropertyName
  readonly calls: readonly SentCall[]
  /** The actions that rows store stand in front. */
  readonly hasStoredActions: boolean
  readonly fromAbove: readonly ValueFromAbove[]
}

/** The actions that the programs of a resource send, by the field that takes them. */
export function actionFieldsOf(
  bound: ProjectPackage,
  resource: MasterDataResource,
  catalog: Catalog,
): Result<readonly ActionField[], RestorabilityFailure> {
  const model = catalog.getModelFor(resource.location)
  const mount = bound.resolveEffectiveMountPath(resource)
  const reading: ProgramReading = {
    bound,
    resource,
    catalog,
    resolver: new ActionTransformResolver({ project: bound.project, rootPkg: bound.pkg, catalog }),
    mount,
    rows: rowsAt(bound, mount),
  }
  const sites = MasterDataResource.programScopes(resource).flatMap(({ scope, program }) => {
    const actionProperty = scope.kind === 'actionProperty' ? scope.propertyName : undefined
    // Nothing reaches a field that the model lacks.
    const isSent = actionProperty === undefined || model?.hasProperty(actionProperty) === true
    return program === undefined || !isSent ? [] : [{ actionProperty, program }]
  })
  const fields = Map.groupBy(sites, ({ actionProperty }) => actionProperty)
  return Result.traverse([...fields], ([actionProperty, programs]) =>
    Result.map(
      Result.traverse(programs, ({ program }) => callsOfProgram(program, reading)),
      (found): ActionField => ({
        ...(actionProperty === undefined ? {} : { actionProperty }),
        calls: found.flatMap(({ calls }) => calls),
        hasStoredActions: found.some(({ hasStoredActions }) => hasStoredActions),
        fromAbove: programs.flatMap(({ program }) => valuesFromAbove(program, reading)),
      }),
    ),
  )
}

type ProgramReading = {
  readonly bound: ProjectPackage
  readonly resource: MasterDataResource
  readonly catalog: Catalog
  readonly resolver: ActionTransformResolver
  readonly mount: MountPath | undefined
  readonly rows: CalledFor | undefined
}

type ProgramCalls = Result<Pick<ActionField, 'calls' | 'hasStoredActions'>, RestorabilityFailure>

const NO_PROPERTIES: EffectiveProperties = { ordered: [], byId: new Map() }

function callsOfProgram(program: ActionProgram, reading: ProgramReading): ProgramCalls {
  const { resolver, rows, mount } = reading
  if (mount !== undefined && rows === undefined) {
    const sources = ActionProgram.collectSources(program)
    if (sources.some((source) => ownPropertyOf(source, reading) !== undefined)) {
      return Result.failure({ kind: 'mountedRowSourceNotFound', mountPathKey: MountPath.toResolutionKey(mount) })
    }
  }
  switch (program.kind) {
    case 'concrete': {
      const call = concreteCall(program, reading)
      return Result.success({ calls: call ? [{ call, rows, isTransform: false }] : [], hasStoredActions: false })
    }
    case 'domainProperty':
      return laidCalls(program, reading)
    case 'transform':
    case 'transformEntries': {
      const selected = ActionProgram.transformInvocations(program).flatMap(({ target, arguments: args }) =>
        target.kind === 'unselected'
          ? []
          : [{ ...target, transformArguments: adaptDeclaredTransformArguments(args, reading) }],
      )
      const calls = Result.traverse(selected, (invocation) =>
        prepareRestorabilityAnalysis(invocation, resolver, rows?.properties ?? NO_PROPERTIES),
      )
      return Result.map(calls, (prepared) => ({
        calls: prepared.map((call) => ({ call, rows, isTransform: true })),
        hasStoredActions: false,
      }))
    }
    default:
      return assertNever(program)
  }
}

/** The property of the row itself that a source reads. */
function ownPropertyOf(source: BindingSource, reading: ProgramReading): PropertyId | undefined {
  const { bound, mount } = reading
  const { terminal } = source
  if (mount === undefined || terminal.kind !== 'direct') return undefined
  const isOwn =
    MountPath.equals(terminal.mountPath, mount) || bound.mountRootKey(terminal.mountPath) === bound.mountRootKey(mount)
  return isOwn && staysInRow(source, reading) ? terminal.propertyId : undefined
}

/** What is read of other rows tells nothing of this one, like what only the game knows. */
const UNKNOWN = { kind: 'placeholder', value: '' } as const

/** As if the type of the rows made the call itself. */
const adaptDeclaredTransformArguments = (
  args: readonly TransformArgument[],
  reading: ProgramReading,
): readonly TransformArgument<OwnPropertySource>[] =>
  args.map(({ parameterName, source }) => {
    switch (source.kind) {
      case 'domainProperty': {
        const propertyId = ownPropertyOf(source.source, reading)
        return { parameterName, source: propertyId === undefined ? UNKNOWN : { kind: source.kind, propertyId } }
      }
      case 'actionTransformRef': {
        const { target, arguments: inner }: TransformInvocation = source.invocation
        const invocation = { target, arguments: adaptDeclaredTransformArguments(inner, reading) }
        return { parameterName, source: { kind: source.kind, invocation } }
      }
      default:
        return { parameterName, source }
    }
  })

/** A request that the resource writes itself is that of a transform without conditions. */
function concreteCall({ actionName, requestBindings }: ConcreteProgram, reading: ProgramReading) {
  const name = Result.valueOrUndefined(KvxActionName.verify(actionName))
  if (name === undefined) return undefined
  const given: PreparedCall['given'] = new Map(
    requestBindings.preferredBindings.toArray().flatMap((binding) => {
      const propertyId = binding.kind === 'domainProperty' ? ownPropertyOf(binding.source, reading) : undefined
      const property = propertyId && reading.rows?.properties.byId.get(propertyId)
      return property ? [[TransformParameterName.trusted(binding.parameterName), { kind: 'property', property }]] : []
    }),
  )
  const parameterMappings = requestBindings.preferredBindings.toArray().flatMap((binding): OutputParameterMapping[] => {
    const { kind, parameterName } = binding
    if (kind === 'skip') return []
    if (kind === 'static') return [{ kind, parameterName, value: binding.value }]
    const sourceParameter = TransformParameterName.trusted(parameterName)
    return [
      given.has(sourceParameter)
        ? { kind: 'parameter', parameterName, sourceParameter }
        : { ...UNKNOWN, parameterName },
    ]
  })
  const output = ActionTransformDirectOutput.of({ actionName: name, parameterMappings, conditions: [] })
  return preparedCall([ExpandedOutput.own(output)], reading.resolver, {
    parameters: ActionTransformParameterCollection.empty(),
    given,
    hasUnresolvedOutputs: false,
  })
}

/** Only the transforms that packages lay over a property write values of a row into the actions that rows store. */
function laidCalls(program: DomainPropertyProgram, reading: ProgramReading): ProgramCalls {
  const { bound, resource, resolver } = reading
  const resolution = materializeResolutions(resource, bound).find(({ target }) => target.program === program)
  // Other rows above get nothing back from here.
  if (resolution === undefined || program.source === undefined || !staysInRow(program.source, reading)) {
    return Result.success({ calls: [], hasStoredActions: true })
  }
  const calls = Result.traverse(materializeContextsOf(resolution), ({ transform, hostPackageId, hostResolution }) => {
    const { target, arguments: transformArguments } = transform.invocation
    const { canonicalType, resolved } = hostResolution
    const { project, catalog } = resolver
    const { pkg: rootPkg } = requirePackage(project, hostPackageId)
    const { effectiveProperties: properties } = resolved
    if (target.kind === 'unselected' || canonicalType === undefined) return Result.success([])
    const host = new ActionTransformResolver({ project, rootPkg, catalog })
    const rows: CalledFor = { coordinate: { kind: 'ordinary', type: canonicalType }, properties }
    return Result.map(prepareRestorabilityAnalysis({ ...target, transformArguments }, host, properties), (call) => [
      { call, rows, isTransform: true },
    ])
  })
  const isReplaced = resolution.selection.kind === 'selected' && resolution.selection.replace !== undefined
  return Result.map(calls, (found) => ({ calls: found.flat(), hasStoredActions: !isReplaced }))
}
