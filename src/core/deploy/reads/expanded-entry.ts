import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId, RowSelection } from '#core/rows/identity/row-selection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, MasterDataResourceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { InlineElementMountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'

type RuntimeFilled = {
  /** Places inside the value that the client fills while the game runs. */
  readonly runtimePaths?: readonly ValuePath[]
}

/** What a field receives in one row. */
export type ExpandedBinding = RuntimeFilled & {
  readonly parameterName: BindingParameterPath
  readonly value: StaticValue
}

/** The action of one row: still as bindings, or as the value that the field takes. */
export type ExpandedProgram =
  | {
      readonly kind: 'concrete'
      readonly actionName: UnverifiedKvxActionName
      readonly requestBindings: readonly ExpandedBinding[]
    }
  | (RuntimeFilled & { readonly kind: 'evaluated'; readonly value: StaticValue })

export type ExpandedActionProperty = { readonly propertyName: KvxPropertyName; readonly program?: ExpandedProgram }

/** What is filled in for a row, whether it has parents or not. */
export type ExpandedFields = {
  readonly bindings: readonly ExpandedBinding[]
  readonly actionProgram?: ExpandedProgram
  /** One for each action property group of the resource, in its order; absent without groups. */
  readonly actionPropertyBindings?: readonly ExpandedActionProperty[]
}

/** One row under one choice of parent rows. */
export type ExpandedEntry = ExpandedFields & {
  readonly rowId: MountedRowId
  readonly sourceRow?: RowWithOrigin
  /** Ids of the chosen parent rows; an entry without any belongs to every parent row. */
  readonly parentInstanceIds?: ReadonlyMap<MasterDataResourceId, MountedRowId>
  readonly parentInstanceRows?: ReadonlyMap<MasterDataResourceId, RowWithOrigin>
  /** Marks a row that finds no place under its parents. A marked entry fills nothing and passes every later step. */
  readonly unplacedChildScope?: true
  /** Marks a parent row that refers to no single row of the resource; the entry carries the id of its first row. */
  readonly unplacedParentScope?: true
}

/** How a row finds its rows among those of a parent whose rows multiply it. */
export type ParentRowChoice =
  /** By the named reference. */
  | { readonly kind: 'refMatch'; readonly refPropertyId: PropertyId }
  /** By the row scope that the author of the resource chose. */
  | { readonly kind: 'rowScope' }
  /** It is read, no more: where the row stands follows from all rows above, as for a row that reads none. */
  | { readonly kind: 'anyRow' }

/** A parent whose rows come from its own type. */
export type FanoutParent = {
  /** The parameter through which the parent is read, or the array that the resource fills. */
  readonly parameterName: BindingParameterPath | KvxPropertyName
  readonly ownedMount?: undefined
  readonly mountTypeId: DomainTypeId
  readonly canonicalTypeId: DomainTypeId
  readonly instances: readonly MountedRow[]
  readonly placement: ParentRowChoice
}

/** A parent whose rows are elements of an inline list. */
export type OwnedMountParent = {
  readonly ownedMount: InlineElementMountPath
  readonly selection: RowSelection
  /** From a parent resource to those of its ancestors that are parents here too. */
  readonly relations: ReadonlyMap<MasterDataResourceId, ReadonlySet<MasterDataResourceId>>
  /** The parameter through which the parent is read. */
  readonly parameterName: BindingParameterPath
}

/** A parent resource with each of whose rows a row is written once. */
export type CrossProductParent = FanoutParent | OwnedMountParent

export type CrossProductParents = ReadonlyMap<MasterDataResourceId, CrossProductParent>
