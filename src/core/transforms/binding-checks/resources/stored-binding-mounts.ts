/*
 * Finds the bindings of a resource that read at mounts which cannot be used, grouped by the place
 * where they stand. `inoperableBindingMounts` works out all groups of a resource at once and
 * remembers them; the two lookups at the end first make sure that the given binding is the one in
 * effect in the package, then pick its entry from the remembered groups. They compare bindings by
 * identity, so a copy of a stored binding gets no answer.
 */
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import { collectReferencedMounts } from '#core/model/bindings/binding-references.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { MasterDataProgramSlot, materializedRequestBindings } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isBindingMountOperable } from '#core/rows/binding-access/property-touches.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { KvxActionName, KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

type BindingMountSite =
  | { readonly kind: 'modelBindings' }
  | { readonly kind: 'rootProgram' }
  | {
      readonly kind: 'actionProperty'
      readonly propertyName: KvxPropertyName
      /** Position among all action property groups of the resource. */
      readonly groupIndex: number
      /** Counts the groups of the same property before this one. */
      readonly programIndex: number
    }

/** The mount that a person wrote for a binding. */
export type AuthoredMount = { readonly sourceKey: string }

/** Bindings of one place of a resource that read at mounts which lead nowhere. */
export type InoperableBindingMounts = {
  readonly kind: 'bindingMountUnresolved'
  readonly site: BindingMountSite
  /** What has the fields: the model of the resource, or the action whose request it writes. */
  readonly fieldHolder: KvxResourceLocation | { readonly actionName: KvxActionName | UnverifiedKvxActionName }
  readonly parameterNames: readonly string[]
  /** They all read types of the package whose sources are broken; this is the first. */
  readonly brokenType?: DomainTypeName
  /** By parameter: those that read a property directly. */
  readonly directSources: ReadonlyMap<string, AuthoredMount>
}

/**
 * Kept by identity: a resource or project structure that is replaced gets a new answer, while one
 * changed in place would keep the old.
 */
const mountsOfResource = new WeakChainCache<readonly InoperableBindingMounts[]>()

/** Of the model bindings, then of the requests. */
export const inoperableBindingMounts = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly InoperableBindingMounts[] =>
  cachedComputeWeakChain(mountsOfResource, [bound.project.structure, resource], bound.pkg.id, () => [
    ...bindingMounts({ kind: 'modelBindings' }, resource.location, resource.declaredBindings, bound),
    ...MasterDataResource.programScopes(resource).flatMap(({ scope, program, actionPropertyIndex: groupIndex = 0 }) => {
      // A root program stands alone and needs no position; any other takes its index among the
      // groups along.
      const site = scope.kind === 'rootProgram' ? scope : { ...scope, groupIndex }
      // Only a concrete program gives the action name that `fieldHolder` needs; others add no
      // entry.
      return program?.kind === 'concrete'
        ? bindingMounts(site, { actionName: program.actionName }, materializedRequestBindings(program), bound)
        : []
    }),
  ])

function bindingMounts(
  site: BindingMountSite,
  fieldHolder: InoperableBindingMounts['fieldHolder'],
  bindings: ValueBindingCollection<RuntimeValueBinding>,
  bound: ProjectPackage,
): readonly InoperableBindingMounts[] {
  // One bad mount is enough, even when the binding also reads at good ones.
  const inoperable = bindings
    .toArray()
    .filter((binding) => collectReferencedMounts(binding).some((mount) => !isBindingMountOperable(mount, bound)))
  if (inoperable.length === 0) return []
  const directSources = new Map<string, AuthoredMount>()
  for (const binding of inoperable) {
    // When two inoperable bindings fill the same parameter, both count for `parameterNames`, but
    // only the one in effect gets a source here.
    if (bindings.getPreferredByParameterName(binding.parameterName) !== binding) continue
    const mount = directMountOf(binding)
    if (mount !== undefined) directSources.set(binding.parameterName, mount)
  }
  const parameterNames = inoperable.map(({ parameterName }) => parameterName)
  const brokenType = brokenTypeOf(inoperable, bound)
  return [
    {
      kind: 'bindingMountUnresolved',
      site,
      fieldHolder,
      parameterNames,
      directSources,
      ...(brokenType && { brokenType }),
    },
  ]
}

function brokenTypeOf(inoperable: readonly RuntimeValueBinding[], bound: ProjectPackage): DomainTypeName | undefined {
  const names = inoperable
    .flatMap(collectReferencedMounts)
    .filter((mount) => !isBindingMountOperable(mount, bound))
    .map(({ mountPath }) => {
      // A mount that does not lead to a type of this package has no type id, and a type that is
      // gone has no name; both end as undefined.
      const typeId = MountPath.localTypeId(mountPath)
      return typeId && bound.pkg.domainTypes.get(typeId)?.name
    })
  // One undefined spoils the whole answer: `Item` and `Order` give `Item`, but `Item` and
  // undefined give undefined. The list has at least one entry, as each binding here has a bad
  // mount.
  return names.includes(undefined) ? undefined : names[0]
}

/** Only for a binding that reads a property of its resource's own rows. */
export function directMountOf(binding: RuntimeValueBinding): AuthoredMount | undefined {
  if (binding.kind !== 'domainProperty') return undefined
  const { source } = binding
  // A source that passes through scopes or ends in another terminal gives no authored mount,
  // though its binding still stands in `parameterNames`.
  const isDirect = source.scopes.length === 0 && source.terminal.kind === 'direct'
  return isDirect ? { sourceKey: BindingSource.identityKey(source) } : undefined
}

type StoredBinding = {
  readonly resourceId: MasterDataResourceId
  readonly binding: RuntimeValueBinding
  readonly bound: ProjectPackage
}

/** Nothing for a binding of a draft, or one that another binding replaces. */
export function storedMasterModelBindingMount({
  resourceId,
  binding,
  bound,
}: StoredBinding): AuthoredMount | undefined {
  const stored = bound.pkg.masterDataResources.get(resourceId)
  // One comparison covers three cases: the resource is not stored, the binding is from a draft, or
  // another binding takes effect for the parameter.
  if (stored?.declaredBindings.getPreferredByParameterName(binding.parameterName) !== binding) return undefined
  const mounts = inoperableBindingMounts(stored, bound).find(({ site }) => site.kind === 'modelBindings')
  return mounts?.directSources.get(binding.parameterName)
}

/** The same for a binding of a request. */
export function storedMasterProgramBindingMount({
  resourceId,
  slot,
  program,
  binding,
  bound,
}: StoredBinding & {
  readonly slot: MasterDataProgramSlot
  readonly program: ActionProgram
}): AuthoredMount | undefined {
  const stored = bound.pkg.masterDataResources.get(resourceId)
  const storedProgram =
    slot.kind === 'rootProgram' ? stored?.actionProgram : stored?.actionPropertyBindings[slot.groupIndex]?.program
  const bindings = materializedRequestBindings(storedProgram)
  // The program must be the stored one as well, since the same slot may hold another one in a
  // draft.
  const isStored = storedProgram === program && bindings.getPreferredByParameterName(binding.parameterName) === binding
  // `isStored` already implies a stored resource; the first test narrows the type.
  if (stored === undefined || !isStored) return undefined
  // The site comes from the remembered list and need not be the same object as `slot`, so their
  // keys are compared.
  const mounts = inoperableBindingMounts(stored, bound).find(
    ({ site }) => site.kind !== 'modelBindings' && MasterDataProgramSlot.key(site) === MasterDataProgramSlot.key(slot),
  )
  return mounts?.directSources.get(binding.parameterName)
}
