import type { SortDirection } from '#core/model/domain-types/domain-type-sort.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'

type NamedMap<Item> = { readonly [name: string]: Item }

/** Names and ids of one package, for scripts that build on it. All maps are sorted by key. */
export type SurfaceDocument = {
  readonly packageId: string
  readonly types: NamedMap<SurfaceType>
  readonly actionTransforms: NamedMap<{ readonly id: string }>
  readonly actionTransformSignatures: NamedMap<{ readonly parameters: SurfaceParameters }>
  readonly masterDataResources: NamedMap<{ readonly id: string }>
}

/** By the name of each parameter; `type` is written as people read it. */
export type SurfaceParameters = NamedMap<{ readonly type: string; readonly required: boolean }>

export type SurfaceDelegatedAction = {
  readonly targetResource: ExternalResourceRef
  readonly targetActionKey: string
  /** Those that the action exposes; absent when it is blocked. */
  readonly parameters?: SurfaceParameters
}

/** What one type says, in this order of keys. */
export type SurfaceType = {
  readonly id: string
  readonly singleEntry: boolean
  readonly singleEntryRowId?: string
  readonly shippedRowIds: readonly string[]
  readonly canonicalPackageId: string
  readonly canonicalTypeId: string
  readonly delegatedActions?: NamedMap<SurfaceDelegatedAction>
  readonly inlineSchemas?: NamedMap<SurfaceInlineSchema>
  readonly sort?: { readonly key: string | null; readonly direction: SortDirection }
  /** Classes of the components that scenes can have for the rows. Absent while the type's package cannot be generated. */
  readonly generatedHandlers?: readonly string[]
  readonly mountedBy: readonly string[]
  readonly uiComponents: SurfaceUiComponents
  readonly properties: NamedMap<string>
  readonly propertyDetails: NamedMap<SurfacePropertyDetails>
}

export type SurfacePropertyDetails = { readonly type: string; readonly required: boolean; readonly bindingHint: string }

/** The records of a list property, by the name of the property. */
export type SurfaceInlineSchema = {
  /** By name, the id of each; "id" is among them. */
  readonly properties: NamedMap<string>
  readonly elementKey: readonly string[] | null
  readonly delegatedActions?: NamedMap<SurfaceDelegatedAction>
  readonly inlineSchemas?: NamedMap<SurfaceInlineSchema>
  readonly uiComponents: SurfaceUiComponents
}

/** By component class name. */
export type SurfaceUiComponents = NamedMap<{
  readonly kind: string
  readonly name: string
  readonly packageId: string
  readonly method?: string
}>
