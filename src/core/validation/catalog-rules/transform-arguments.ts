import type { Catalog } from '#core/catalog/catalog.ts'
import type { ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { VisibleTransformLookup } from '#core/model/project/visible-transforms.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { missingRequestPaths } from '#core/transforms/requests/missing-request-fields.ts'
import type { ResourceFieldSources } from '#core/transforms/resource-facts/field-sources/resource-field-sources.ts'
import {
  type ArgumentNode,
  collectTransformArgumentValidationEvents,
  domainTypeArgumentNode,
  resourceArgumentNode,
} from '#core/transforms/transform-checks/arguments/argument-walk.ts'
import { collectActionPropertyTransformInvocations } from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PackageId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import { type CatalogDemand, type CatalogFinding, isMissingAnyway, type SentRow } from './catalog-findings.ts'

/** A property without whose value an action cannot be made. */
export type RequiredArgument = {
  readonly propertyId: PropertyId
  readonly demand: Extract<CatalogDemand, { readonly kind: 'transformArgumentEmpty' | 'catalogRequired' }>
  readonly neededBy: PackageId
  /** The field that takes the action; absent for the program of the whole resource. */
  readonly fieldName?: KvxPropertyName
}

/** What the programs of a resource need from its own rows. */
export function requiredArgumentsOf(
  resource: MasterDataResource,
  sources: ResourceFieldSources,
  bound: ProjectPackage,
  catalog: Catalog,
): readonly RequiredArgument[] {
  const propertyOf = (source: BindingSource): PropertyId | undefined => {
    const read = sources.directSource(source)
    return read.kind === 'rowProperty' && read.cell === 'authored' ? read.propertyId : undefined
  }
  const neededBy = bound.pkg.id
  return MasterDataResource.programScopes(resource).flatMap(({ scope, program }) => {
    if (program === undefined) return []
    const place = { neededBy, ...(scope.kind === 'actionProperty' && { fieldName: scope.propertyName }) }
    if (program.kind === 'concrete') {
      return requiredRequestFields(program, propertyOf, catalog).map((needed) => ({ ...place, ...needed }))
    }
    return ActionProgram.transformInvocations(program).flatMap(({ target, arguments: args }) =>
      requiredByTransform(
        target,
        args.map((argument) => resourceArgumentNode(argument, propertyOf)),
        bound.visibleTransformLookup(),
      ).map((needed) => ({ ...place, ...needed })),
    )
  })
}

/** What transforms that overlays lay over the actions of a resource need from the rows of a type. */
export const requiredOverlayArguments = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly { readonly rowType: PackageTypeKey; readonly argument: RequiredArgument }[] =>
  collectActionPropertyTransformInvocations(resource, bound).flatMap(
    ({ rowType, transformPackageId, transformId, transformArguments, lookup }) =>
      requiredByTransform(
        { kind: 'selected', transformPackageId, transformId },
        transformArguments.map(domainTypeArgumentNode),
        lookup,
      ).map((needed) => ({ rowType, argument: { ...needed, neededBy: bound.pkg.id } })),
  )

type Needed = Pick<RequiredArgument, 'propertyId' | 'demand'>

function requiredByTransform(
  target: TransformTarget,
  nodes: readonly ArgumentNode[],
  transformLookup: VisibleTransformLookup,
): readonly Needed[] {
  if (target.kind === 'unselected') return []
  const called = transformLookup.resolveCrossPackageRef(target.transformPackageId, target.transformId)
  if (called.kind === 'failure') return []
  return collectTransformArgumentValidationEvents(called.target, nodes, {
    transformLookup,
    resolveActionLiteralCategory: () => undefined,
    inspectsUndeclaredParameters: false,
  }).flatMap((event): readonly Needed[] => {
    if (event.kind !== 'propertyArgument' || !event.requiredThroughout || event.propertyId === RESERVED_ID) return []
    const { propertyId, consumerPackageId: transformPackageId, transformId, parameterName: argumentName } = event
    return [{ propertyId, demand: { kind: 'transformArgumentEmpty', transformPackageId, transformId, argumentName } }]
  })
}

/** Fields of the request that the action always takes, whatever the others hold. */
function requiredRequestFields(
  { actionName, requestBindings }: ConcreteProgram,
  propertyOf: (source: BindingSource) => PropertyId | undefined,
  catalog: Catalog,
): readonly Needed[] {
  const entry = catalog.getTransactionActionEntry(actionName)
  const slots = entry && catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots?.kind !== 'success') return []
  const bindings = requestBindings.preferredBindings.toArray()
  return bindings.flatMap((binding): readonly Needed[] => {
    const propertyId = binding.kind === 'domainProperty' ? propertyOf(binding.source) : undefined
    const names = PropertyPath.fromBindingParameterPath(binding.parameterName).segments.map(({ name }) => name)
    const [fieldName] = names
    // Members of objects are missing only where the object is sent.
    if (propertyId === undefined || fieldName === undefined || names.length > 1) return []
    const others = bindings.flatMap(({ parameterName }) => (parameterName === fieldName ? [] : [[parameterName]]))
    const missing = missingRequestPaths({}, slots.value, others).map(ValuePath.format)
    return missing.includes(fieldName)
      ? [{ propertyId, demand: { kind: 'catalogRequired', fieldName: KvxPropertyName.trusted(fieldName) } }]
      : []
  })
}

/** The arguments that the row leaves empty. */
export const emptyArguments = (
  needed: readonly RequiredArgument[],
  row: SentRow,
  properties: EffectiveProperties,
): readonly CatalogFinding[] =>
  needed.flatMap(({ propertyId, demand, neededBy }) => {
    const property = properties.byId.get(propertyId)
    if (property === undefined || isMissingAnyway(property, row, properties)) return []
    const value = PropertyValueRead.effectiveValue(row, propertyId, properties)
    const isEmpty =
      demand.kind === 'catalogRequired'
        ? StaticValue.isEmptyForRequiredCheck(value)
        : value === undefined || value === null
    return isEmpty ? [{ property, demand, neededBy }] : []
  })
