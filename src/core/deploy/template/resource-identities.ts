import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { lowerFirst, upperFirst } from '#core/values/names/letter-case.ts'
import { Result } from '#core/values/result.ts'
import type { GeneratedResource } from './template-yaml.ts'

/** What the backend knows a resource by: an update keeps a resource as long as both stay. */
type DeployResourceIdentity = {
  /** Its key in the template. */
  readonly resourceName: string
  readonly resourceType: string
}

/** The namespace that other resources of a template refer to. */
export type DeployedNamespace = { readonly name: string; readonly resourceName: string }

const NAMESPACE_MODEL = 'Namespace'

export const namespaceDeployResourceIdentity = (
  service: KvxServiceName,
  namespaceName: string,
): DeployResourceIdentity => identityOf(service, NAMESPACE_MODEL, namespaceName)

/** The model is the one of the service's format that takes all master data. */
export const masterDataSettingsDeployResourceIdentity = (
  service: KvxServiceName,
  masterDataType: KvxModelName,
  namespaceName: string,
): DeployResourceIdentity => identityOf(service, masterDataType, namespaceName)

export const namespaceChildDeployResourceIdentity = (
  { service, modelName }: KvxResourceLocation,
  namespaceName: string,
  name: string,
): DeployResourceIdentity => identityOf(service, modelName, namespaceName, name)

function identityOf(service: string, model: string, ...names: readonly string[]): DeployResourceIdentity {
  const owner = upperFirst(service)
  return {
    resourceName: [owner, model, ...names].map(resourceNamePart).join('__'),
    resourceType: `KVX::${owner}::${model}`,
  }
}

/** No part holds two underscores in a row, so that no two resources get one name. */
const resourceNamePart = (text: string): string =>
  text.replace(/[^A-Za-z0-9]/g, (unit) => `_${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** What the name of a resource in a template says of it. */
export type NamedResource = {
  readonly service: string
  readonly modelName: string
  /** Its namespace; for what stands below that, also its own name. */
  readonly names: readonly string[]
}

/** For resources that the project no longer has. Nothing for names that other tools gave. */
export function resourceIdentityOfName(resourceName: string): NamedResource | undefined {
  const [service, modelName, ...names] = resourceName
    .split('__')
    .map((part) => part.replace(/_([0-9a-f]{4})/g, (_, unit) => String.fromCharCode(Number.parseInt(unit, 16))))
  if (service === undefined || modelName === undefined || names.length === 0) return undefined
  const isOurs = [service, modelName, ...names].map(resourceNamePart).join('__') === resourceName
  return isOurs ? { service: lowerFirst(service), modelName, names } : undefined
}

/** Players have their data in namespaces. */
export const isNamespace = ({ resourceType }: Pick<DeployResourceIdentity, 'resourceType'>): boolean =>
  resourceType.endsWith(`::${NAMESPACE_MODEL}`)

/** All rows of a namespace are one resource. */
export const isMasterData = (identity: DeployResourceIdentity): boolean =>
  resourceIdentityOfName(identity.resourceName)?.names.length === 1 && !isNamespace(identity)

/** The same for all that stands inside one namespace. */
export function namespaceKeyOf(resourceName: string): string {
  const named = resourceIdentityOfName(resourceName)
  return named === undefined ? resourceName : `${named.service}/${named.names[0]}`
}

type RegisteredResource = { readonly identity: DeployResourceIdentity; readonly resource: GeneratedResource }

/** The resources of one template by their names. */
export class DeployResourceNameRegistry {
  readonly #resources = new Map<string, RegisteredResource>()

  asMap(): ReadonlyMap<string, RegisteredResource> {
    return this.#resources
  }

  /** The second resource of a name would take the place of the first one on the backend. */
  register(
    identity: DeployResourceIdentity,
    resource: Omit<GeneratedResource, 'type'>,
  ): Result<undefined, ApplicationError> {
    const { resourceName, resourceType } = identity
    if (this.#resources.has(resourceName)) {
      return Result.failure(
        typedValidationError({ code: 'deployTemplate.resourceNameTaken', context: { resourceName, resourceType } }),
      )
    }
    this.#resources.set(resourceName, { identity, resource: { type: resourceType, ...resource } })
    return Result.success(undefined)
  }
}

export const registerGeneratedResource = (
  { resources }: { readonly resources: DeployResourceNameRegistry },
  identity: DeployResourceIdentity,
  resource: Omit<GeneratedResource, 'type'>,
): Result<undefined, ApplicationError> => resources.register(identity, resource)
