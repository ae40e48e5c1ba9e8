import type { IdProvider } from '#cli/dsl/ledger/id-provider.ts'
import type {
  ActionTransformDefinition,
  InlineSchemaDefinition,
  LocalTypeDefinition,
  MasterDataDefinition,
  OverlayTypeDefinition,
  TypeDefinition,
  UserDataDefinition,
} from '#cli/dsl/module/definition-types.ts'
import type { PublishedDelegatedAction } from '#cli/dsl/references/dependency-type.ts'
import type { SurfaceInlineSchema } from '#cli/dsl/references/surface-document.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PropertyId,
  UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import type { BuildError } from './build-error.ts'
import type { BuiltDomainType } from './built-package.ts'

/** A type of the package, explicit or implicit, while the package is built. */
export type TypeEntry = {
  readonly def: LocalTypeDefinition | OverlayTypeDefinition
  readonly id: DomainTypeId
  readonly name: string
  readonly singleEntry: boolean
  readonly canonicalType: { readonly packageId: string; readonly domainTypeId: string }
  readonly propertyIdByName: ReadonlyMap<string, PropertyId>
  /** What the source of an overlay publishes, by name. */
  readonly publishedProperties: ReadonlyMap<string, string>
  readonly publishedInlineSchemas: ReadonlyMap<string, SurfaceInlineSchema>
  readonly publishedDelegatedActions: ReadonlyMap<string, PublishedDelegatedAction>
  /** Absent until the record of the type is built. */
  dto?: BuiltDomainType
}

/** What one build has found out so far. Definitions themselves keep nothing: each is built twice. */
export type BuildContext = {
  readonly catalog: Catalog
  readonly packageId: string
  /** The packages that the header declares. */
  readonly dependencyIds: ReadonlySet<string>
  /** Absent in the build that the ledger is compared with. */
  readonly ids: IdProvider | undefined
  readonly errors: BuildError[]
  readonly usedInlineSchemas: Set<InlineSchemaDefinition['token']>
  readonly masterIdByDef: Map<MasterDataDefinition, MasterDataResourceId>
  readonly masterDefaultIdByDef: Map<MasterDataDefinition, MasterDataResourceId>
  readonly userIdByDef: Map<UserDataDefinition, UserDataResourceId>
  readonly transformIdByDef: Map<ActionTransformDefinition, ActionTransformId>
  readonly domainTypeByDef: Map<TypeDefinition, TypeEntry>
  /** Overlays, by `PackageTypeKey.toKeyString` of the type that they extend in the end. */
  readonly domainTypeByCanonicalKey: Map<string, TypeEntry>
  readonly domainTypeById: Map<string, TypeEntry>
  readonly domainTypeByName: Map<string, TypeEntry>
  /** The types of properties that hold records of a named type. */
  readonly inlineTypeByPropertyId: Map<string, TypeDefinition>
  /** Packages that the script names without declaring them; each is told once. */
  readonly undeclaredDependencies: Set<string>
}

export const createBuildContext = (
  catalog: Catalog,
  packageId: string,
  dependencyIds: ReadonlySet<string>,
  ids: IdProvider | undefined,
  errors: BuildError[] = [],
): BuildContext => ({
  catalog,
  packageId,
  dependencyIds,
  ids,
  errors,
  usedInlineSchemas: new Set(),
  masterIdByDef: new Map(),
  masterDefaultIdByDef: new Map(),
  userIdByDef: new Map(),
  transformIdByDef: new Map(),
  domainTypeByDef: new Map(),
  domainTypeByCanonicalKey: new Map(),
  domainTypeById: new Map(),
  domainTypeByName: new Map(),
  inlineTypeByPropertyId: new Map(),
  undeclaredDependencies: new Set(),
})
