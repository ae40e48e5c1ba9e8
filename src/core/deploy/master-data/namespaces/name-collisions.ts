/*
 * Finds the namespaces of a package that would share both service and name. Each root resource is
 * judged first, and only those that really create a namespace are grouped, by service and then by
 * name. Each group with more than one root becomes a collision that carries its own refusal.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { NamespaceDeployProperties } from './namespace-deployment.ts'

/** Namespaces of a service that would write over each other. */
type NamespaceNameCollision = {
  readonly serviceName: KvxServiceName
  readonly namespaceName: string
  /** The roots that share the name, in the order of the package. */
  readonly resourceIds: readonly MasterDataResourceId[]
  /** Why the package gets no template. */
  readonly refusal: ApplicationError
}

/**
 * Handed on unchanged to the judgement of each root, which needs all three.
 */
type OfPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

export const NamespaceNameCollisions = {
  forPackage: (ofPackage: OfPackage): readonly NamespaceNameCollision[] => collectNamespaceNameCollisions(ofPackage),
}

/** Services in the order in which the package first names them. */
export function collectNamespaceNameCollisions(ofPackage: OfPackage): readonly NamespaceNameCollision[] {
  const namespaces = ofPackage.pkg.masterDataResources.toArray().flatMap((root) => {
    if (root.parent.kind !== 'root') return []
    const judged = NamespaceDeployProperties.forPackageRoot(ofPackage, root)
    // A root that creates no namespace has no usable name, so it cannot collide; why it fails is
    // not told here.
    if (judged.kind === 'failure' || judged.value.kind !== 'namespaceCreated') return []
    return [{ resourceId: root.id, serviceName: root.location.service, namespaceName: judged.value.nameValue }]
  })
  // A Map keeps the order in which keys were first added, which gives the promised order of
  // services, names and roots.
  const ofServices = Map.groupBy(namespaces, ({ serviceName }) => serviceName)
  return Array.from(ofServices).flatMap(([serviceName, ofService]) =>
    Array.from(
      Map.groupBy(ofService, ({ namespaceName }) => namespaceName),
      ([namespaceName, sharing]): readonly NamespaceNameCollision[] => {
        // Groups are never empty, so one member means that the name is unique. Guild roots named
        // a, b and a give one collision with the first and third.
        if (sharing.length === 1) return []
        const resourceIds = sharing.map(({ resourceId }) => resourceId)
        const context = { serviceName, namespaceName, resourceIds }
        const refusal = typedValidationError({ code: 'deployTemplate.namespaceNameShared', context })
        return [{ serviceName, namespaceName, resourceIds, refusal }]
      },
    ).flat(),
  )
}
