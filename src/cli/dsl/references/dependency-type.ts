import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { SurfaceInlineSchema } from './surface-document.ts'

type NamedMap<Item> = { readonly [name: string]: Item }

/** What the build needs to know of a type of another package; `dependency(…).overlay` gives it. */
export type DependencyTypeFacts = {
  readonly source: {
    readonly directSourcePackageId: string
    readonly directSourceTypeId: string
    readonly canonicalType: { readonly packageId: string; readonly domainTypeId: string }
  }
  readonly singleEntry: boolean
  readonly singleEntryRowId?: string
  readonly publishedInlineSchemas?: NamedMap<SurfaceInlineSchema>
  /** Ids by name. */
  readonly publishedProperties: NamedMap<string>
  /** By name, as people read them. */
  readonly publishedPropertyTypes?: NamedMap<string>
  readonly publishedDelegatedActions: NamedMap<PublishedDelegatedAction>
}

export type PublishedDelegatedAction = {
  readonly targetResource: ExternalResourceRef
  readonly targetActionKey: string
}

/** What `dependency(…).type` gives: it can stand wherever a script names a type. */
export type DependencyTypeDefinition = DependencyTypeFacts & {
  readonly kind: 'dependencyDomainType'
  readonly packageId: string
  readonly typeName: string
  /** The same as `typeName`, as other types have it. */
  readonly name: string
}
