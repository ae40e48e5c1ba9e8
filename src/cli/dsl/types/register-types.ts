import type { LocalTypeDefinition, OverlayTypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext, TypeEntry } from '#cli/dsl/records/build-context.ts'
import { about } from '#cli/dsl/records/definition-places.ts'
import { requireDependency } from '#cli/dsl/references/declared-dependencies.ts'
import { canonicalKeyOf } from '#cli/dsl/references/type-entries.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { drawPropertyIds } from './declared-properties.ts'

/** Gives types their ids, so that everything after can name them. Explicit ones come first: their names win. */
export function registerTypes(
  context: BuildContext,
  definitions: readonly (LocalTypeDefinition | OverlayTypeDefinition)[],
): void {
  for (const definition of definitions) {
    about(context.errors, definition, () => registerType(context, definition))
  }
}

function registerType(context: BuildContext, def: LocalTypeDefinition | OverlayTypeDefinition): TypeEntry {
  const { name } = def
  if (context.domainTypeByName.has(name)) context.errors.push({ kind: 'duplicateDomainTypeName', typeName: name })
  const id = context.ids?.domainTypeId(name, DomainTypeId.generate) ?? DomainTypeId.generate()
  const propertyIdByName = drawPropertyIds(context, {
    scope: name,
    properties: def.spec.properties ?? {},
    ...(def.kind === 'localDomainType'
      ? { key: def.spec.compositeKey }
      : { key: overridingKeyOf(def), inheritedIds: Object.values(def.source.publishedProperties) }),
  })
  const common = { def, id, name, propertyIdByName }
  const entry: TypeEntry = def.kind === 'localDomainType' ? localEntry(context, def, common) : overlayEntry(def, common)
  context.domainTypeByDef.set(def, entry)
  if (!context.domainTypeById.has(id)) context.domainTypeById.set(id, entry)
  if (!context.domainTypeByName.has(name)) context.domainTypeByName.set(name, entry)
  if (def.kind === 'overlayDomainType') {
    requireDependency(context, def.source.source.directSourcePackageId, `the type ${JSON.stringify(name)}`)
    const key = canonicalKeyOf(entry.canonicalType)
    if (!context.domainTypeByCanonicalKey.has(key)) context.domainTypeByCanonicalKey.set(key, entry)
  }
  return entry
}

const overridingKeyOf = ({ spec: { compositeKey } }: OverlayTypeDefinition): readonly string[] | undefined =>
  compositeKey?.kind === 'override' ? compositeKey.members : undefined

type CommonEntry = Pick<TypeEntry, 'def' | 'id' | 'name' | 'propertyIdByName'>

const localEntry = ({ packageId }: BuildContext, { spec }: LocalTypeDefinition, common: CommonEntry): TypeEntry => ({
  ...common,
  singleEntry: spec.singleEntry ?? false,
  canonicalType: { packageId, domainTypeId: common.id },
  publishedProperties: new Map(),
  publishedInlineSchemas: new Map(),
  publishedDelegatedActions: new Map(),
})

const overlayEntry = ({ source }: OverlayTypeDefinition, common: CommonEntry): TypeEntry => ({
  ...common,
  singleEntry: source.singleEntry,
  canonicalType: source.source.canonicalType,
  publishedProperties: new Map(Object.entries(source.publishedProperties)),
  publishedInlineSchemas: new Map(Object.entries(source.publishedInlineSchemas ?? {})),
  publishedDelegatedActions: new Map(Object.entries(source.publishedDelegatedActions)),
})
