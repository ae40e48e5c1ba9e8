import { formatUnresolvedId } from '#core/messages/labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import { shortened } from '#core/messages/shown-value.ts'
import type { Translate } from '#core/messages/translator.ts'
import { formatDiagnosticTypeLabelForDisplay } from '#core/messages/type-labels.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ResourceId } from '#core/model/references/parent-ref.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import type { FindingPlace, PlaceInside } from '#core/rows/checks/finding-place.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type {
  ActionTransformId,
  PackageId,
  PropertyId,
  UiComponentDefinitionId,
} from '#core/values/names/identifiers.ts'

const MAX_LISTED_NAMES = 5

type NamedPackage = { readonly packageId: string; readonly packageName?: string }

/** Parameters about packages each of which can end a fault: all, and those that can be edited here. */
export const packagesInvolved = (
  refs: readonly { readonly packageId: PackageId; readonly packageName?: string }[],
  names: FindingNames,
) => ({
  packages: names.packages(refs),
  editable: names.packages(refs.filter(({ packageId }) => !names.isAdded(packageId))),
})

/** A resource, a model or the request of an action, whose fields are named. */
export type FieldHolder =
  | ProblemSubject
  | KvxResourceLocation
  | { readonly actionName: KvxActionName | UnverifiedKvxActionName }
  /** What the game itself calls. */
  | { readonly operationName: KvxActionName }

/** What was probably meant by a name that nothing has, and how its reader can make it so. */
export type NearestName = {
  /** As the files have it. */
  readonly name: string
  readonly label: string
  readonly remedy: 'changeTo' | 'changeParentTo' | 'enterThere'
}

/** What a field of a resource can take from the rows that it reads. */
type RowFilling =
  | {
      readonly kind: 'property'
      /** The one that fits by its name, or alone. */
      readonly property?: string | undefined
      /** The field tells the rows apart. */
      readonly isName: boolean
    }
  /** Only IDs would fit, or texts that name nothing. */
  | { readonly kind: 'value' }

/** Fields of its own that a field has in place of a value, or a resource that is added in it. */
type FieldContent = 'fields' | 'entry'

/** What a project calls its things. Nothing for what it lacks. */
export type NameLookups = {
  readonly isAdded: (packageId: PackageId) => boolean
  readonly package: (packageId: string) => string | undefined
  readonly type: (type: PackageTypeKey) => string | undefined
  /** The column of a table. */
  readonly column: (rowType: PackageTypeKey, propertyId: PropertyId) => string | undefined
  readonly resource: (packageId: PackageId, resourceId: ResourceId) => string | undefined
  /** The resources below which another one could stand. */
  readonly parentsFor: (packageId: PackageId, resourceId: ResourceId) => readonly string[]
  /** What could hold the resource, if the project had it; empty for one that stands at the top. */
  readonly parentModelsFor: (packageId: PackageId, resourceId: ResourceId) => readonly string[] | undefined
  /** The resource above whose parent was probably meant to be another one. */
  readonly misplacedAbove: (subject: ProblemSubject) => string | undefined
  /** Whether an action or player data needs master data that nobody has. */
  readonly lacksResources: (subject: ProblemSubject) => boolean
  readonly transform: (packageId: PackageId, transformId: ActionTransformId) => string | undefined
  readonly hasTransforms: () => boolean
  readonly uiComponent: (packageId: PackageId, definitionId: UiComponentDefinitionId) => string | undefined
  readonly field: (holder: FieldHolder, path: string) => string | undefined
  /** What one entry of the model is. */
  readonly entry: (location: KvxResourceLocation) => string | undefined
  /** The action in whose request the place is. */
  readonly actionAt: (place: FindingPlace) => KvxActionName | UnverifiedKvxActionName | undefined
  /** What is probably meant at the place by a name that nothing has, such as by this argument of a call. */
  readonly nearest: (place: FindingPlace, argument?: string) => NearestName | undefined
  /** Nothing when no property of the rows fits the field. The rows are those of the draft, if there is one. */
  readonly rowFilling: (place: FindingPlace, draft?: MasterDataResource) => RowFilling | undefined
  /** Nothing for a field that takes a value. */
  readonly contentOf: (place: FindingPlace, draft?: MasterDataResource) => FieldContent | undefined
}

/** What the reader calls the things in findings and errors. What is gone meanwhile is called by its id. */
export type FindingNames = {
  readonly t: Translate
  /** Whether the package was added from elsewhere, so that nobody can edit it here. */
  readonly isAdded: (packageId: PackageId) => boolean
  /** Whether the project has the package. */
  readonly hasPackage: (packageId: PackageId) => boolean
  readonly package: (ref: NamedPackage) => string
  readonly packages: (refs: readonly NamedPackage[]) => readonly string[]
  readonly type: (type: DiagnosticTypeLabel | PackageTypeKey) => string
  /** The column of a table. */
  readonly column: (rowType: PackageTypeKey, property: NamedProperty) => string
  readonly resource: (packageId: PackageId, resourceId: ResourceId) => string
  /** By the key of a reference, as the package writes it. */
  readonly resourceRef: (key: string, packageId: PackageId) => string
  /** The resources below which another one could stand. */
  readonly parentsFor: (packageId: PackageId, resourceId: ResourceId) => readonly string[]
  /** What could hold the resource, if the project had it; empty for one that stands at the top. */
  readonly parentModelsFor: (packageId: PackageId, resourceId: ResourceId) => readonly string[] | undefined
  /** The resource above whose parent was probably meant to be another one. */
  readonly misplacedAbove: (subject: ProblemSubject) => string | undefined
  /** Whether an action or player data needs master data that nobody has. */
  readonly lacksResources: (subject: ProblemSubject) => boolean
  readonly transform: (packageId: PackageId, transformId: ActionTransformId) => string
  /** Whether the project has any action transform. */
  readonly hasTransforms: () => boolean
  readonly subject: (subject: ProblemSubject) => string
  /** `path` may lead into the field. */
  readonly field: (holder: FieldHolder, path: string) => string
  /** What one entry of the model is. */
  readonly entry: (location: KvxResourceLocation) => string
  /** The same for a field of the request in which the place is. */
  readonly requestField: (place: FindingPlace, path: string) => string
  /** What is probably meant at the place by a name that nothing has, such as by this argument of a call. */
  readonly nearest: (place: FindingPlace, argument?: string) => NearestName | undefined
  /** Nothing when no property of the rows fits the field. The rows are those of the draft, if there is one. */
  readonly rowFilling: (place: FindingPlace, draft?: MasterDataResource) => RowFilling | undefined
  /** Nothing for a field that takes a value. */
  readonly contentOf: (place: FindingPlace, draft?: MasterDataResource) => FieldContent | undefined
  /** The first names, and how many more there are. */
  readonly list: (names: readonly string[]) => string
}

/** The names for findings of an edited resource, which are about the actions and rows that it has now. */
export function namesForDraft(names: FindingNames, draft: MasterDataResource | UserDataResource): FindingNames {
  const field: FindingNames['field'] = (holder, path) => {
    const told = names.field(holder, path)
    // Others may have deleted the stored resource.
    const isUnknown = told === shortened(path) && 'resourceId' in holder && holder.resourceId === draft.id
    return isUnknown ? names.field(draft.location, path) : told
  }
  if (isUserDataResource(draft)) return { ...names, field }
  return {
    ...names,
    field,
    rowFilling: (place) => names.rowFilling(place, draft),
    contentOf: (place) => names.contentOf(place, draft),
    requestField(place, path) {
      const actionName = actionInside(draft, place.inside)
      return actionName === undefined ? shortened(path) : names.field({ actionName }, path)
    },
  }
}

/** The action in whose request the place is. */
export function actionInside(
  resource: MasterDataResource,
  inside: PlaceInside | undefined,
): KvxActionName | UnverifiedKvxActionName | undefined {
  const site = inside?.kind === 'field' ? inside.program : undefined
  const program = site && MasterDataResource.programAt(resource, site)
  return program?.kind === 'concrete' ? program.actionName : undefined
}

/** Without lookups things have only the names that the records bring along. */
export function createFindingNames(t: Translate, lookups: Partial<NameLookups> = {}): FindingNames {
  const named = (name: string | undefined, id: string): string =>
    name === undefined ? formatUnresolvedId(t, shortened(id)) : shortened(name)

  const names: FindingNames = {
    t,
    isAdded: (packageId) => lookups.isAdded?.(packageId) ?? false,
    hasPackage: (packageId) => lookups.package === undefined || lookups.package(packageId) !== undefined,
    // People choose the ids of packages, and add a missing one by it.
    package: ({ packageId, packageName }) => shortened(lookups.package?.(packageId) ?? packageName ?? packageId),
    packages: (refs) => refs.map(names.package),
    type: (type) =>
      'kind' in type ? formatDiagnosticTypeLabelForDisplay(t, type) : named(lookups.type?.(type), type.domainTypeId),
    column: (rowType, { propertyId, propertyName }) => lookups.column?.(rowType, propertyId) ?? propertyName,
    resource: (packageId, id) => named(lookups.resource?.(packageId, id), id),
    resourceRef(key, packageId) {
      const ref = ResourceRef.fromKey(key)
      if (ref === undefined) return shortened(key)
      return names.resource(ref.kind === 'external' ? ref.sourcePackageId : packageId, ref.resourceId)
    },
    parentsFor: (packageId, id) => lookups.parentsFor?.(packageId, id) ?? [],
    parentModelsFor: (packageId, id) => lookups.parentModelsFor?.(packageId, id),
    misplacedAbove: (subject) => lookups.misplacedAbove?.(subject),
    lacksResources: (subject) => lookups.lacksResources?.(subject) ?? false,
    transform: (packageId, id) => named(lookups.transform?.(packageId, id), id),
    hasTransforms: () => lookups.hasTransforms?.() ?? true,
    subject(subject) {
      const { packageId } = subject
      switch (subject.kind) {
        case 'package':
          return names.package(subject)
        case 'masterDataResource':
        case 'userDataResource':
          return names.resource(packageId, subject.resourceId)
        case 'domainType':
          return names.type({ packageId, domainTypeId: subject.domainTypeId })
        case 'uiComponent':
          return named(lookups.uiComponent?.(packageId, subject.definitionId), subject.definitionId)
        case 'actionTransform':
          return names.transform(packageId, subject.actionTransformId)
        default:
          return assertNever(subject)
      }
    },
    field: (holder, path) => shortened(lookups.field?.(holder, path) ?? path),
    entry: (location) => lookups.entry?.(location) ?? location.modelName,
    requestField(place, path) {
      const actionName = lookups.actionAt?.(place)
      return actionName === undefined ? shortened(path) : names.field({ actionName }, path)
    },
    nearest: (place, argument) => lookups.nearest?.(place, argument),
    rowFilling: (place, draft) => lookups.rowFilling?.(place, draft),
    contentOf: (place, draft) => lookups.contentOf?.(place, draft),
    list: (listed) => NameList.formatCapped(t, listed.map(shortened), MAX_LISTED_NAMES),
  }
  return names
}
