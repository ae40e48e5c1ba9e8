import { ActionProgram } from '#core/model/bindings/action-program.ts'
import { UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { InstanceIdChange } from '#core/rows/composition/id-changes/id-changes.ts'
import type { ResourceKeyValues } from '#core/transforms/requests/output-resource-keys.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { withItemsOf } from '#core/values/collections/list-change.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** A resource whose edits collect in a draft. */
export type EditedResource = MasterDataResource | UserDataResource

const MEMBERS = [
  'location',
  'parent',
  'ownMountPath',
  'rowSelection',
  'actionProgram',
  'linkedMasterResourceId',
  'existencePropertyId',
] as const

/**
 * What two people who edit one resource decide about as one: a field of the model with all that fills it (bindings,
 * projections, mounts and programs), or another member of the resource.
 */
export type ResourceField = (typeof MEMBERS)[number] | 'resourceRef' | `model.${string}`

const MODEL_FIELD = 'model.'

const isModelField = (field: ResourceField): field is `model.${string}` => field.startsWith(MODEL_FIELD)

/** The field that the binding, mount, program or projection with this name fills. */
export const modelFieldOf = (parameterName: string): ResourceField =>
  `model.${BindingParameterPath.topLevelName(BindingParameterPath.trusted(parameterName))}`

/** A row that an edit names by its id, with what the row keeps when it gets another one. */
export type NamedRow = Pick<InstanceIdChange, 'type' | 'oldId'> & {
  readonly packageId: PackageId
  readonly rowKey: AuthoredValueRowKey
}

/** An edit of a resource, told by what it was made on and what came of it. */
export type ResourceEdit<Resource extends EditedResource = EditedResource> = {
  readonly base: Resource
  readonly edited: Resource
  /** Those that the edited resource read then, which others may change without touching it. */
  readonly rows?: MountPath | undefined
  /** What the reference of the edited resource filled in then, for when others have given the resource another one. */
  readonly keys?: ResourceKeyValues | undefined
  /** Those that its fixed values named then, which may get other ids. */
  readonly namedRows?: readonly NamedRow[] | undefined
}

/** The same with the resource as it is stored now. */
export type RebasedEdit<Resource extends EditedResource = EditedResource> = ResourceEdit<Resource> & {
  readonly present: Resource
}

/** What an edit changes. A field that was changed and taken back is not among it. */
export function changedFields({ base, edited }: ResourceEdit): readonly ResourceField[] {
  if (base === edited) return []
  const [before, after] = [contentOf(base), contentOf(edited)]
  return Array.from(new Set([...before.keys(), ...after.keys()])).filter(
    (field) => !isSameContent(before.get(field), after.get(field)),
  )
}

/** The present resource with what the edit changes; the same one for an edit that changes nothing. */
export function rebaseResource<Resource extends EditedResource>({
  base,
  edited,
  present,
}: RebasedEdit<Resource>): Resource {
  const changed = changedFields({ base, edited })
  return present === base && changed.length > 0 ? edited : withFieldsOf(present, edited, changed)
}

/** What both the edit and others have changed, and not to the same. */
export function contestedFields({ base, edited, present }: RebasedEdit): readonly ResourceField[] {
  const byOthers = new Set(changedFields({ base, edited: present }))
  if (byOthers.size === 0) return []
  const differing = new Set(changedFields({ base: present, edited }))
  return changedFields({ base, edited }).filter((field) => byOthers.has(field) && differing.has(field))
}

/** The resource with some fields of another revision of it. */
export function withFieldsOf<Resource extends EditedResource>(
  resource: Resource,
  source: Resource,
  fields: readonly ResourceField[],
): Resource {
  if (fields.length === 0) return resource
  const taken = new Set(fields)
  return {
    ...resource,
    ...Object.fromEntries(MEMBERS.filter((name) => taken.has(name)).map((name) => [name, Reflect.get(source, name)])),
    declaredBindings: ValueBindingCollection.of(
      mergedItems(resource.declaredBindings, source.declaredBindings, taken, parameterNameOf),
    ),
    ...mergedParts(resource, source, taken),
  }
}

type Named = { readonly parameterName: string }

const parameterNameOf = ({ parameterName }: Named): string => parameterName

/** What only one of the two kinds of resources has. */
function mergedParts(resource: EditedResource, source: EditedResource, taken: ReadonlySet<ResourceField>): object {
  if (isUserDataResource(resource)) {
    if (!isUserDataResource(source)) return {}
    const projections = mergedItems(resource.projectionBindings, source.projectionBindings, taken, parameterNameOf)
    return { projectionBindings: UserDataProjectionBindings.of(projections) }
  }
  if (isUserDataResource(source)) return {}
  const { actionPropertyBindings, resourceLinks } = resource
  return {
    actionPropertyBindings: mergedItems(
      actionPropertyBindings,
      source.actionPropertyBindings,
      taken,
      ({ propertyName }) => propertyName,
    ),
    resourceLinks: {
      resourceRef: (taken.has('resourceRef') ? source : resource).resourceLinks.resourceRef,
      zuqMounts: mergedItems(resourceLinks.zuqMounts, source.resourceLinks.zuqMounts, taken, parameterNameOf),
    },
  }
}

const mergedItems = <Item>(
  items: Iterable<Item>,
  source: Iterable<Item>,
  taken: ReadonlySet<ResourceField>,
  nameOf: (item: Item) => string,
): readonly Item[] => withItemsOf(items, source, taken, (item) => modelFieldOf(nameOf(item)))

/** Whether anything is entered for the field. */
export const fillsField = (resource: EditedResource, field: ResourceField): boolean => contentOf(resource).has(field)

/** The fields of the model for which something is stored, whether the model has them or not. */
export const filledModelFields = (resource: EditedResource): readonly string[] =>
  Array.from(contentOf(resource).keys()).flatMap((field) =>
    isModelField(field) ? field.slice(MODEL_FIELD.length) : [],
  )

/** The resource without anything for the field. */
export const withoutModelField = (resource: MasterDataResource, name: string): MasterDataResource => {
  const { declaredBindings, actionPropertyBindings, resourceLinks } = resource
  const isOther = ({ parameterName }: Named) => modelFieldOf(parameterName) !== modelFieldOf(name)
  return {
    ...resource,
    declaredBindings: ValueBindingCollection.of(declaredBindings.toArray().filter(isOther)),
    actionPropertyBindings: actionPropertyBindings.filter(({ propertyName }) => propertyName !== name),
    resourceLinks: { ...resourceLinks, zuqMounts: resourceLinks.zuqMounts.filter(isOther) },
  }
}

type Content = ReadonlyMap<ResourceField, readonly unknown[]>

const contents = new WeakMap<EditedResource, Content>()

/** All that stands in each field, as plain data. */
const contentOf = (resource: EditedResource): Content =>
  cachedCompute(contents, resource, () => {
    const content = new Map<ResourceField, unknown[]>()
    const add = (field: ResourceField, item: unknown) => entryOf(content, field, (): unknown[] => []).push(item)
    const addNamed = (items: Iterable<Named>) => {
      for (const item of items) add(modelFieldOf(item.parameterName), item)
    }
    const addMembers = (members: Partial<Record<ResourceField, unknown>>) => {
      for (const name of [...MEMBERS, 'resourceRef'] as const) {
        if (members[name] !== undefined) add(name, members[name])
      }
    }
    addNamed(resource.declaredBindings)
    if (isUserDataResource(resource)) {
      addMembers(resource)
      addNamed(resource.projectionBindings)
      return content
    }
    const { actionProgram, actionPropertyBindings, resourceLinks, ...members } = resource
    addMembers({
      ...members,
      resourceRef: resourceLinks.resourceRef,
      actionProgram: actionProgram && ActionProgram.toSnapshotDto(actionProgram),
    })
    addNamed(resourceLinks.zuqMounts)
    for (const { propertyName, program } of actionPropertyBindings) {
      add(modelFieldOf(propertyName), program === undefined ? 'noProgram' : ActionProgram.toSnapshotDto(program))
    }
    return content
  })

const isSameContent = (before: readonly unknown[] = [], after: readonly unknown[] = []): boolean =>
  before.length === after.length &&
  before.every(
    (item, index) =>
      item === after[index] || DomainFingerprint.canonicalize(item) === DomainFingerprint.canonicalize(after[index]),
  )
