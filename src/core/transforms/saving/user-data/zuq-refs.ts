/*
 * Judges the bindings that split a resource name into keys and match them with rows. For each
 * binding the field and its format are compared with the catalog's model, and each mapping is then
 * evaluated at the place where the resource's rows are mounted. Mappings with a blank key name are
 * passed over in both steps, since they are not filled in yet.
 */
import type { ZuqKeyMapping, ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import {
  evaluateZuqRefKeyMappingTarget,
  resolveZuqRefCatalogField,
} from '#core/rows/binding-analysis/targets/zuq-ref-targets.ts'
import { type ModelledUserData, refusedPart, type UserDataSaveErrors } from './user-data-fault.ts'

/** Names of resources that are taken apart into the keys of rows. */
export const zuqRefErrors = (question: ModelledUserData): UserDataSaveErrors =>
  question.resource.declaredBindings
    .filterByKind('zuqRef')
    .flatMap((binding) => [
      ...fieldErrors(binding, question),
      ...binding.keyMappings
        .filter(({ extractedKeyName }) => extractedKeyName.trim() !== '')
        .flatMap((mapping) => mappingErrors(mapping, binding, question)),
    ])

/**
 * Keyed by the kinds of failure that `resolveZuqRefCatalogField` gives, so a new kind there needs
 * a code here.
 */
const FIELD_CODES = {
  noField: 'zuqRef.parameterNotTopLevelField',
  notZuq: 'zuqRef.parameterNotZuqField',
  formatMismatch: 'zuqRef.zuqFormatMismatch',
} as const

function fieldErrors(binding: ZuqRefBinding, { model }: ModelledUserData): UserDataSaveErrors {
  const { parameterName, zuqFormat } = binding
  // A format that is not chosen yet is merely missing.
  if (zuqFormat.trim() === '') return []
  const field = resolveZuqRefCatalogField(binding, model)
  if (field.kind === 'failure') {
    // Returns at once, because the key names can only be compared with a format that was found.
    return [refusedPart(FIELD_CODES[field.error.kind], { parameterName }, { parameterName, zuqFormat })]
  }
  // Without a format the set is empty, and each key that is filled in counts as unknown.
  const keyNames = new Set(field.value.zuqFormat?.keys.map(({ name }) => name))
  return binding.keyMappings
    .filter(({ extractedKeyName }) => extractedKeyName.trim() !== '' && !keyNames.has(extractedKeyName))
    .map(({ extractedKeyName: zuqKeyName }) =>
      refusedPart('zuqFieldMount.unknownZuqKeyName', { zuqKeyName }, { parameterName, zuqKeyName }),
    )
}

function mappingErrors(
  mapping: ZuqKeyMapping,
  { parameterName }: ZuqRefBinding,
  { resource, bound }: ModelledUserData,
): UserDataSaveErrors {
  const { effectiveTypeMount: mount } = resolveUserDataMountContext(bound.pkg.structure, resource)
  const { extractedKeyName: keyName } = mapping
  const facts = { parameterName, keyName }
  // No mount and a mount that leads nowhere are told apart; only the second can name the mount.
  if (mount === undefined) return [refusedPart('zuqRef.keyHostMountMissing', facts, facts)]
  const site = bound.resolveMountPathToSite(mount)
  if (site === undefined) return [refusedPart('zuqRef.keyHostMountUnresolved', facts, { ...facts, mount })]
  const target = evaluateZuqRefKeyMappingTarget(mapping, site, bound)
  // A key property that cannot take a string is let through here; any other reason refuses the
  // mapping and is passed on in the facts.
  return target.kind === 'success' || target.error.code === 'notStringAssignable'
    ? []
    : [refusedPart('zuqRef.keyMappingRejected', { ...facts, reason: target.error.code }, { parameterName, mapping })]
}
