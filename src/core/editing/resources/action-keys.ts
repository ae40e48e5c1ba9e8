import type { ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { ResourceRef } from '#core/model/references/resource-ref.ts'
import {
  isSameScope,
  materializedRequestBindings,
  type ProgramScope,
} from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { replaceProgramAtScope } from '#core/model/resources/resource-drafts.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** A resource with the fields of a request that it fills with the same values for all rows. */
export type KeyResource = { readonly ref: ResourceRef; readonly fields: StaticObject }

/**
 * Puts the action there, with its keys from a resource. One resource has one reference for all its actions: where another
 * action takes its keys from it, this one gets them as fixed values, also from the same resource. Else whoever changes
 * where one of the two takes its keys from would change it for both, unseen when the other one was added elsewhere.
 */
export function withActionKeys(
  resource: MasterDataResource,
  scope: ProgramScope,
  program: ConcreteProgram,
  keys: KeyResource | undefined,
): MasterDataResource {
  const { resourceRef: present, ...links } = resource.resourceLinks
  const isTaken = takesKeysElsewhere(resource, scope)
  const canRefer = keys !== undefined && !isTaken
  const fields = Object.entries(keys?.fields ?? {})
  const filled = new Set(fields.map(([name]) => name))
  const requestBindings = ValueBindingCollection.of([
    ...fields.map(([name, value]) => {
      const parameterName = BindingParameterPath.trusted(name)
      return canRefer ? { kind: 'resourceKey' as const, parameterName } : staticValueBinding(parameterName, value)
    }),
    ...program.requestBindings
      .toArray()
      .filter(({ kind, parameterName }) => kind !== 'resourceKey' && !filled.has(parameterName)),
  ])
  const resourceRef = canRefer ? keys.ref : isTaken ? present : undefined
  return {
    ...replaceProgramAtScope(resource, scope, { ...program, requestBindings }),
    resourceLinks: { ...links, ...(resourceRef && { resourceRef }) },
  }
}

/** Whether anything but this action takes a key from the resource's reference. */
const takesKeysElsewhere = (resource: MasterDataResource, scope: ProgramScope): boolean =>
  hasKeys(resource.declaredBindings) ||
  MasterDataResource.programScopes(resource).some(
    (site) => !isSameScope(site.scope, scope) && hasKeys(materializedRequestBindings(site.program)),
  )

const hasKeys = (bindings: MasterDataResource['declaredBindings']): boolean =>
  bindings.filterByKind('resourceKey').length > 0

/** Without its program; a reference that no other action needs goes with it. */
export function withoutProgram(resource: MasterDataResource, scope: ProgramScope): MasterDataResource {
  const { resourceRef, ...links } = resource.resourceLinks
  const isNeeded = resourceRef !== undefined && takesKeysElsewhere(resource, scope)
  const resourceLinks = isNeeded ? resource.resourceLinks : links
  return { ...replaceProgramAtScope(resource, scope, undefined), resourceLinks }
}

/** Without the programs of these fields. */
export const withoutActions = (
  resource: MasterDataResource,
  isConcerned: (propertyName: KvxPropertyName) => boolean,
): MasterDataResource =>
  MasterDataResource.programScopes(resource)
    .map(({ scope }) => scope)
    .filter((scope) => scope.kind === 'actionProperty' && isConcerned(scope.propertyName))
    // From the last one, since those behind it move up.
    .reduceRight(withoutProgram, resource)
