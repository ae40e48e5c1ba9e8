import { ActionPropertyTransformCollection } from '#core/model/domain-types/actions/action-property-transform.ts'
import { DelegatedActionCollection } from '#core/model/domain-types/actions/delegated-action.ts'
import { restoreCompositeKeyMode, restoreOptionalKey } from '#core/model/domain-types/identity/composite-key-mode.ts'
import { type DeclaredProperties, DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { displayAt, restoreDeclaredProperties } from '#core/model/domain-types/properties/restore-property.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { DomainType, DomainTypeCommonFields, LocalDomainType, OverlayDomainType } from './domain-type.ts'
import { DomainTypeSort } from './domain-type-sort.ts'

const COMMON_FIELDS = ['id', 'name', 'localizedDisplay', 'singleEntry', 'declared', 'delegatedActions', 'sort']
const FIELDS = {
  local: [...COMMON_FIELDS, 'idLocalizedDisplay', 'compositeKey'],
  overlay: [...COMMON_FIELDS, 'source', 'actionPropertyTransforms', 'compositeKeyMode', 'renamedInheritedProperties'],
}

export function restoreDomainType(json: unknown): Result<DomainType, RestoreError> {
  const refusal = RestoreError.unlessTaggedObject(json, 'domain type', FIELDS, 'local or overlay')
  if (refusal) return refusal
  return RestoreError.fieldsOf(json).kind === 'local' ? restoreLocal(json) : restoreOverlay(json)
}

/** The checks of both kinds in their order. A caller that has read the declared properties before hands them in. */
function restoreCommonDomainTypeFields(
  json: unknown,
  restoreDeclared: (declared: unknown) => Result<DeclaredProperties, RestoreError> = restoreDeclaredProperties,
): Result<DomainTypeCommonFields, RestoreError> {
  const refusal = RestoreError.unlessObject(json, 'domain type')
  if (refusal) return refusal
  const fields = RestoreError.fieldsOf(json)
  return Result.combine({
    id: () => RestoreError.parseAt(['id'], fields.id, DomainTypeId),
    localizedDisplay: () => displayAt('localizedDisplay', fields),
    name: () => RestoreError.parseAt(['name'], fields.name, DomainTypeName),
    declared: () => RestoreError.at(['declared'], restoreDeclared(fields.declared)),
    singleEntry: () => RestoreError.booleanAt(['singleEntry'], fields.singleEntry),
    delegatedActions: () =>
      RestoreError.at(['delegatedActions'], DelegatedActionCollection.restore(fields.delegatedActions)),
    sort: () => RestoreError.at(['sort'], DomainTypeSort.restore(fields.sort)),
  })
}

function restoreLocal(json: unknown): Result<LocalDomainType, RestoreError> {
  const common = restoreCommonDomainTypeFields(json)
  if (common.kind === 'failure') return common
  const fields = RestoreError.fieldsOf(json)
  const own = Result.combine({
    idLocalizedDisplay: () => displayAt('idLocalizedDisplay', fields),
    compositeKey: () => RestoreError.at(['compositeKey'], restoreOptionalKey(fields.compositeKey ?? null)),
  })
  return Result.map(own, ({ idLocalizedDisplay, compositeKey }) => ({
    kind: 'local',
    ...common.value,
    idProperty: DomainTypeProperty.ofId(idLocalizedDisplay),
    compositeKey,
  }))
}

function restoreOverlay(json: unknown): Result<OverlayDomainType, RestoreError> {
  const common = restoreCommonDomainTypeFields(json)
  if (common.kind === 'failure') return common
  const fields = RestoreError.fieldsOf(json)
  const own = Result.combine({
    source: () => RestoreError.at(['source'], PackageTypeKey.restore(fields.source)),
    actionPropertyTransforms: () =>
      RestoreError.at(
        ['actionPropertyTransforms'],
        ActionPropertyTransformCollection.restore(fields.actionPropertyTransforms),
      ),
    compositeKeyMode: () => RestoreError.at(['compositeKeyMode'], restoreCompositeKeyMode(fields.compositeKeyMode)),
    renamedInheritedProperties: () =>
      RestoreError.at(['renamedInheritedProperties'], restoreAliases(fields.renamedInheritedProperties)),
  })
  return Result.map(own, (overlay) => ({ kind: 'overlay', ...common.value, ...overlay }))
}

function restoreAliases(json: unknown): Result<ReadonlyMap<PropertyId, PropertyName>, RestoreError> {
  const refusal = RestoreError.unlessObject(json, 'renamed inherited properties')
  if (refusal) return refusal
  const entries = Result.traverse(Object.entries(RestoreError.fieldsOf(json)), ([key, alias]) =>
    Result.combine({
      id: () => RestoreError.parseAt([key], key, PropertyId),
      alias: () => RestoreError.parseAt([key], alias, PropertyName),
    }),
  )
  return Result.map(entries, (restored) => new Map(restored.map(({ id, alias }) => [id, alias])))
}
