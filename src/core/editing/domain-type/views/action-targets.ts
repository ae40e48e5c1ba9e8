/*
 * Finds the backend actions that a type's mounted resources provide, and the parameters of a
 * chosen action that may be given a fixed value. The listing goes from the resolved type to the
 * resources that mount it, then to the catalog's actions for their models; the actionKey of a
 * candidate is what classifyOverridableParameters takes. Gaps in the catalog come back as data: an
 * unlisted resource, a support value or an unresolved status. A type that the package does not
 * declare breaks an invariant instead.
 */
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { getOperationActionEntriesForModel } from '#core/catalog/actions/operation-actions.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { classifyDelegatedActionTargetParameters } from '#core/model/compiled-types/delegated-actions/delegated-action-parameters.ts'
import {
  collectHostMountedResources,
  type HostMountedResource,
} from '#core/model/compiled-types/host-mounted-resources.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxActionName, KvxActionParameterName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** A backend action that a type can offer to the game. */
export type DelegatedActionTarget = {
  /** As the delegated action would have it. */
  readonly stableKey: string
  readonly identity: ExternalResourceRef
  readonly actionKey: ActionKey
  readonly actionName: KvxActionName
  /** Without a loader the client SDK has nothing that could have the method. */
  readonly support: 'supported' | 'loaderUnavailable'
  readonly reach: HostMountedResource['reach']
}

type DelegatedActionTargets = {
  /** In the order of the resources, then by name. */
  readonly candidates: readonly DelegatedActionTarget[]
  /** Their models are not in the catalog. */
  readonly unlistedResources: readonly { readonly identity: ExternalResourceRef; readonly error: NotFoundError }[]
}

type TargetedType = {
  readonly project: Project
  readonly pkg: Package
  readonly typeId: DomainTypeId
  readonly catalog: Catalog
}

/** The actions of all resources that mount the type. */
export function listDelegatedActionTargetsInProject({
  project,
  pkg,
  typeId,
  catalog,
}: TargetedType): DelegatedActionTargets {
  // The type and its resources are both read from bound, so they belong to the same project and
  // package.
  const bound = requirePackageRevision(project, pkg)
  const resolution =
    bound.project.typeIndex.resolvedTypeInPackage(bound.pkg, typeId) ??
    invariantViolation(`Invariant violation: the package ${pkg.id} declares no type ${typeId}`)
  const candidates: DelegatedActionTarget[] = []
  const unlistedResources: DelegatedActionTargets['unlistedResources'][number][] = []
  for (const { identity, catalogServiceName: service, modelName, reach } of collectHostMountedResources(
    bound,
    resolution,
  )) {
    const actions = getOperationActionEntriesForModel({ catalog, service, modelName })
    // One unknown model does not end the listing: its resource is set aside with the error and the
    // loop goes on.
    if (actions.kind === 'failure') {
      unlistedResources.push({ identity, error: actions.error })
      continue
    }
    const model = catalog.getModel(service, modelName)
    // A loader belongs to the model, so this is decided once per resource. Actions without one
    // stay in the list, marked loaderUnavailable.
    const hasLoader = model !== undefined && catalog.bind.getDelegatedActionLoaderClassName(model) !== undefined
    for (const { actionName } of actions.value) {
      const actionKey = ActionKey.fromKvxActionName(actionName, modelName)
      // Two resources can share a model and thus an action key, so the stable key takes in the
      // resource as well.
      const stableKey = ExternalResourceRef.actionKey(identity, actionKey)
      const support = hasLoader ? 'supported' : 'loaderUnavailable'
      candidates.push({ stableKey, identity, actionKey, actionName, support, reach })
    }
  }
  return { candidates, unlistedResources }
}

/** A parameter that the generated method need not take, because the type gives it a value. */
export type OverridableParameter = {
  readonly name: KvxActionParameterName
  readonly type: ParsedCatalogType
  readonly required: boolean
  /** Only for a list. */
  readonly listElement?: ListElement
}

/** Single values are typed as that; keys and names of resources are texts. */
export type ListElement =
  | { readonly kind: 'scalar'; readonly primitiveType: PrimitiveType }
  | {
      readonly kind: 'fields'
      readonly fields: readonly { readonly name: KvxPropertyName; readonly primitiveType: PrimitiveType }[]
    }

/**
 * A resolved status with an empty list means that the action is known but has nothing to override.
 */
export type OverridableParameters =
  | { readonly status: 'resolved'; readonly overridableParameters: readonly OverridableParameter[] }
  /** The catalog lacks the action or its model. */
  | { readonly status: 'unresolved' }

export function classifyOverridableParameters(catalog: Catalog, actionKey: ActionKey): OverridableParameters {
  const parameters = classifyDelegatedActionTargetParameters(catalog, actionKey)
  if (parameters === undefined) return { status: 'unresolved' }
  const overridableParameters = parameters
    .filter(({ kind }) => kind === 'explicit')
    .map(({ name, type, requirement, listElementType }): OverridableParameter => {
      // Undefined both for a parameter that is no list and for a list whose elements have no
      // usable form; the key is then left out of the result.
      const listElement = listElementType && listElementOf(listElementType)
      return { name, type, required: Requirement.mayBeRequired(requirement), ...(listElement && { listElement }) }
    })
  return { status: 'resolved', overridableParameters }
}

/**
 * Tries a scalar first, then an inner model; any other type gives undefined, so the parameter is
 * still listed, but without a listElement.
 */
function listElementOf(type: CatalogSchemaType): ListElement | undefined {
  const primitiveType = CatalogSchemaType.sdkScalarOf(type)
  if (primitiveType !== undefined) return { kind: 'scalar', primitiveType }
  if (type.kind !== 'innerModel') return undefined
  // Goes one level deep: a property without a scalar type is skipped, not looked into. A model
  // with no scalar property therefore gives an empty fields list, not undefined.
  const fields = type.properties.flatMap((slot) => {
    const fieldType = CatalogSchemaType.sdkScalarOf(slot.type)
    return fieldType === undefined ? [] : [{ name: slot.name, primitiveType: fieldType }]
  })
  return { kind: 'fields', fields }
}
