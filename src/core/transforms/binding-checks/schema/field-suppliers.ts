import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { autoResolvableZuqKeysFor, ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { classifyZuqKeyValue, editableZuqKeyNames } from '#core/catalog/values/zuq-keys.ts'
import { staticParentZuqKeyValues } from '#core/model/bound-resources/parent-keys.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  autoFixedZuqKeyPaths,
  collectZuqFieldMountHostParameterIssues,
  collectZuqFieldMountIncompatibilities,
} from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import { createPackageMountedResourceAccessor } from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import { CompositeKeyMetadata } from '#core/rows/identity/keys/composite-key-metadata.ts'
import { ACTION_FIELDS } from '#core/transforms/binding-checks/documents/program-fields.ts'
import { indexChildFilledFields } from '#core/transforms/binding-checks/resources/child-filled-fields.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'

/** What fills fields of a master data resource beside its bindings. */
export type FieldSuppliers = {
  readonly zuqMounts: readonly ZuqMountLink[]
  /** Keys of resource names that the mounts fix. */
  readonly autoFixedZuqKeyPaths: ReadonlySet<ZuqKeyPath>
  /** Those that the names of parents fill. */
  readonly parentZuqKeyPaths: ReadonlySet<ZuqKeyPath>
  /** Fields that need no binding at all. */
  readonly filledFields: ReadonlySet<string>
}

type SuppliedResource = {
  readonly resource: MasterDataResource
  readonly bound: ProjectPackage
  readonly catalog: Catalog
}

const suppliers = new WeakChainCache<FieldSuppliers>()

/** The same for checks, which ask nothing of these fields, and for repairs, which leave them alone. */
export function fieldSuppliersOf({ resource, bound, catalog }: SuppliedResource): FieldSuppliers {
  const { id, location, parent, ownMountPath, resourceLinks, actionPropertyBindings } = resource
  // Bindings of the resource itself supply nothing, so that the answer outlives their edits.
  const inputs = [
    bound.project.structure,
    catalog,
    parent,
    resourceLinks,
    actionPropertyBindings,
    ownMountPath ?? parent,
  ]
  return cachedComputeWeakChain(
    suppliers,
    inputs,
    [bound.pkg.id, id, location.service, location.modelName].join('/'),
    () => computeFieldSuppliers({ resource, bound, catalog }),
  )
}

function computeFieldSuppliers({ resource, bound, catalog }: SuppliedResource): FieldSuppliers {
  const { zuqMounts } = resource.resourceLinks
  const fixedPaths = autoFixedZuqKeyPaths(zuqMounts, createPackageMountedResourceAccessor({ bound, catalog }))
  const model = catalog.getModelFor(resource.location)
  const filledFields = new Set<string>([
    ...(indexChildFilledFields(catalog, bound.pkg.structure).filledFields.get(resource.id) ?? []),
    ...MasterDataResource.listAuthoredActionProperties(resource),
  ])
  if (model !== undefined) {
    const isAction = isTransactionActionModelRef(model.serviceName, model.name)
    if (isAction) for (const field of ACTION_FIELDS) filledFields.add(field)
    else if (deployWritesKeyMetadata(resource, bound)) filledFields.add(CompositeKeyMetadata.fieldName)
    const suppliedPaths = new Set([...fixedPaths, ...parentKeyPaths(model, resource, { bound, catalog })])
    for (const field of suppliedZuqFields(model, suppliedPaths)) filledFields.add(field)
    for (const mount of zuqMounts) {
      if (hasFinding(mount, model, { resource, bound, catalog })) filledFields.add(mount.parameterName)
    }
  }
  const parentZuqKeyPaths = new Set(model && autoResolvableZuqKeysFor(model).keys())
  return { zuqMounts, autoFixedZuqKeyPaths: fixedPaths, parentZuqKeyPaths, filledFields }
}

/** The game learns the key of a row from its metadata, so that the deployment writes it there. */
export function deployWritesKeyMetadata(resource: MasterDataResource, bound: ProjectPackage): boolean {
  const mount = bound.resolveEffectiveMountPath(resource)
  const type = mount?.kind === 'local' ? bound.resolveMountPathToTypeResolution(mount)?.resolution : undefined
  if (type?.canonicalType === undefined) return false
  const election = bound.resolveCanonicalIdentity(type.canonicalType)
  return election.kind === 'elected' && CompositeKeyMetadata.isRestoreShape(election.key)
}

type Scope = Pick<SuppliedResource, 'bound' | 'catalog'>

const parentKeyPaths = (
  model: ModelCatalog,
  resource: MasterDataResource,
  { bound, catalog }: Scope,
): readonly ZuqKeyPath[] =>
  Array.from(staticParentZuqKeyValues(model, { resource, pkg: bound.pkg.structure, catalog })).flatMap(
    ([path, value]) => (classifyZuqKeyValue(value) === undefined ? [path] : []),
  )

/** Fields whose resource name is complete without a binding. */
const suppliedZuqFields = (model: ModelCatalog, supplied: ReadonlySet<ZuqKeyPath>): readonly string[] =>
  supplied.size === 0
    ? []
    : model.getPropertyEntries().flatMap(([name, { zuqFormat }]) => {
        const keyNames = zuqFormat === undefined ? [] : editableZuqKeyNames(zuqFormat)
        const isSupplied = keyNames.every((keyName) => {
          const path = ZuqKeyPath.fromParts(name, keyName)
          return path !== undefined && supplied.has(path)
        })
        return keyNames.length > 0 && isSupplied ? [name] : []
      })

/** What is wrong with a mount is told of the mount, and not again as a missing value. */
function hasFinding(
  mount: ZuqMountLink,
  model: ModelCatalog,
  { resource, bound, catalog }: Scope & { readonly resource: MasterDataResource },
): boolean {
  const { mountedResourceId } = mount
  const target = mountedResourceId && bound.resolveMasterDataResourceId(mountedResourceId)
  const mounted = { location: resource.location, zuqFieldMounts: [mount] }
  return (
    target?.kind !== 'masterData' ||
    ZuqMountLink.collectStructuralErrors(mount).length > 0 ||
    collectZuqFieldMountHostParameterIssues(mount, model).length > 0 ||
    collectZuqFieldMountIncompatibilities(mounted, catalog, bound).length > 0
  )
}
