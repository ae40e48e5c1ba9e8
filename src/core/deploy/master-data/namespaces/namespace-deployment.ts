/*
 * Judges what a root resource becomes on deployment: a namespace with its properties, or the
 * reason why there is none. The entry point for a package first settles the revision that is sent,
 * then caches the judgement by the objects it depends on. The judgement checks the service and
 * model before it reads any binding, and looks at the name and the resources below only once the
 * properties are there. Resources created below a namespace take a separate path that is not
 * cached here.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { buildScopeOf } from '#core/deploy/master-data/graph/build-inputs.ts'
import { sentRevision } from '#core/deploy/reads/sent-values.ts'
import { deployInstanceResolverFor } from '#core/deploy/rows/deploy-instance-resolver.ts'
import { rowsReachedByMasterData } from '#core/deploy/rows/mapping/reached-rows.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { resourceModelBindingFacts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result, type Success } from '#core/values/result.ts'
import type { UnreadableRows } from './build-refusals.ts'
import type {
  NamelessNamespace,
  NamespaceDeployment,
  NamespaceMasterData,
  NamespaceProperties,
} from './namespace-judgement.ts'
import {
  NAME_FIELD,
  type NamespaceReader,
  type NamespaceRefusal,
  namespacePropertiesOf,
  staticPropertiesOf,
} from './namespace-properties.ts'

type OfPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

/**
 * Holds failures to read the rows as well as judgements, so a package whose rows are unreadable is
 * not resolved again for each root.
 */
const packageRootDeployments = new WeakChainCache<Success<NamespaceDeployment> | UnreadableRows>()

const NAME_PARAMETER = BindingParameterPath.trusted(NAME_FIELD)

/** What becomes of the root resources of a package, each of which stands for a namespace of its service. */
export const NamespaceDeployProperties = {
  /** The same object as long as neither types and resources change nor the rows that the package reads. */
  forPackageRoot(
    { catalog, ...ofPackage }: OfPackage,
    { id }: Pick<MasterDataResource, 'id'>,
  ): Success<NamespaceDeployment> | UnreadableRows {
    // All that follows must use the project and package of this revision and not those passed in.
    // That is why only the id of the root is taken and the resource is looked up again.
    const bound = sentRevision(ofPackage.project, ofPackage.pkg)
    const { project, pkg } = bound
    const root =
      pkg.masterDataResources.get(id) ?? invariantViolation('Invariant violation: the package holds the root')
    // These are compared by identity, so a new object in any place leads to a new judgement.
    // Whatever else the computation comes to read must be covered by one of them, or a stale
    // result is returned.
    const inputs = [project.structure, catalog, root, rowsReachedByMasterData(bound)]
    return cachedComputeWeakChain(packageRootDeployments, inputs, pkg.id, () => {
      const resolver = deployInstanceResolverFor(pkg, project)
      if (resolver.kind === 'failure') return resolver
      const scope = buildScopeOf({ pkg, project, catalog })
      return Result.success(NamespaceDeployProperties.forRoot(root, { scope, instanceResolver: resolver.value }))
    })
  },

  forRoot(root: MasterDataResource, reader: NamespaceReader): NamespaceDeployment {
    const { catalog } = reader.scope
    const service = catalog.getService(root.location.service)
    // The checks run from general to specific, and the first that fails decides. Each one relies
    // on those before it: the model can only be compared when the service has a root model.
    if (service === undefined) return { kind: 'serviceNotDeployable', reason: 'noServiceCatalog' }
    if (service.rootModelName === undefined) return { kind: 'serviceNotDeployable', reason: 'noRootModel' }
    if (root.location.modelName !== service.rootModelName) return { kind: 'notNamespaceRoot' }

    const namespace = NamespaceDeployProperties.forNamespace(root, reader)
    if (namespace.kind === 'failure') {
      const { error } = namespace
      // A misplaced program is told as a refused binding; all other refusals mean that the
      // namespace could not be built.
      return error.kind === 'programPlacement'
        ? { kind: 'bindingRefused', cause: error }
        : { kind: 'namespaceNotBuilt', reason: error }
    }
    const { value: properties } = namespace
    const { nameValue } = properties
    // Trimming serves only this test. A blank name counts as missing, but a name with spaces
    // around it is passed on as it is.
    if (nameValue === undefined || nameValue.trim() === '') return namelessNamespace(root, properties, reader)
    return { kind: 'namespaceCreated', properties, nameValue, masterData: masterDataOf(root, reader) }
  },

  forNamespace: (root: MasterDataResource, reader: NamespaceReader): Result<NamespaceProperties, NamespaceRefusal> =>
    namespacePropertiesOf(root, reader),

  /** For a resource that is created below a namespace and is no master data. */
  forStaticChild(
    resource: MasterDataResource,
    { catalog, ...ofPackage }: OfPackage,
  ): Result<NamespaceProperties, NamespaceRefusal> | UnreadableRows {
    // Uses the sent revision just as forPackageRoot does, so a child and its namespace are read
    // from the same state of the package.
    const { project, pkg } = sentRevision(ofPackage.project, ofPackage.pkg)
    const resolver = deployInstanceResolverFor(pkg, project)
    if (resolver.kind === 'failure') return resolver
    return staticPropertiesOf(resource, {
      scope: buildScopeOf({ pkg, project, catalog }),
      instanceResolver: resolver.value,
    })
  },
}

/**
 * Runs the binding checks a second time only to say why the name is missing. The gap is added when
 * the checks complete and report the name key as unbound, as they do for a root without bindings;
 * otherwise the result goes without it.
 */
function namelessNamespace(
  resource: MasterDataResource,
  properties: NamespaceProperties,
  { scope: { catalog, pkg, project } }: NamespaceReader,
): NamelessNamespace {
  const { result } = resourceModelBindingFacts({ resource, pkg, project, catalog })
  const errors = result.kind === 'completed' ? result.bindingResult.errors : []
  for (const error of errors) {
    if (error.kind === 'perParameter' && error.code === 'keyBindingMissing' && error.parameterName === NAME_PARAMETER) {
      return { kind: 'nameMissing', properties, keyGap: error }
    }
  }
  return { kind: 'nameMissing', properties }
}

function masterDataOf(root: MasterDataResource, { scope: { catalog, pkg } }: NamespaceReader): NamespaceMasterData {
  if (catalog.getService(root.location.service)?.masterData === undefined) return 'serviceHasNoMasterData'
  // The subtree includes the root itself, so a length of 1 means that nothing lies below it.
  return bindMasterDataResource(pkg.structure, root).subtree.length > 1 ? 'sent' : 'rootHasNoChildren'
}
