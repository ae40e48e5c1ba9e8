/*
 * Compares the project properties that a user data resource reads with the types of the model's
 * fields. Each read is judged alone: its target is looked up in the schema, then its source is
 * checked for being there and belonging to the mounted rows, and last the two types are graded.
 * The first obstacle ends the work on that read, so it gives a warning about its source or a
 * grade, not both.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { iterateResourceBindingAccess } from '#core/rows/binding-access/resource-access.ts'
import { detachedSourceReason } from '#core/rows/binding-analysis/sources/detached-sources.ts'
import { unresolvableBindingSourceDetailOf } from '#core/rows/binding-analysis/sources/source-issue-detail.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeBindingPropertyType } from '#core/transforms/binding-checks/binding-types/type-checks.ts'
import {
  type BindingFindings,
  NO_BINDING_FINDINGS,
  warningOf,
} from '#core/transforms/binding-checks/schema/schema-validation.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** Whether the properties that a resource binds can take the player's values, or name the player's record. */
export function validateUserDataBindingTypes({
  model,
  properties,
  resource,
  bound,
}: {
  /** Of the resource. */
  readonly model: ModelCatalog
  readonly properties: readonly CatalogSchemaSlot[]
  readonly resource: UserDataResource
  readonly bound: ProjectPackage
}): BindingFindings {
  // Compared with the whole parameter name below, so a path to a part of a field does not count as
  // a key.
  const keyFields = new Set<string>(model.keyChain.fieldNames)
  const { effectiveTypeMount } = resolveUserDataMountContext(bound.pkg.structure, resource)
  const reads = [...iterateResourceBindingAccess({ bound, resource, checks: 'withoutCatalog' })]
  const findings = reads.map((access) => {
    if (access.kind !== 'read') return NO_BINDING_FINDINGS
    const { owner, parameterName, sourceProperty: source } = access
    if (owner.kind !== 'domainProperty' && owner.kind !== 'domainProperties') return NO_BINDING_FINDINGS
    // Looked up before the source is examined: a binding to a field that the schema lacks gives
    // nothing here, even if its source is broken as well.
    const slot = CatalogSchemaProperty.resolvePathString(properties, parameterName)
    if (slot === undefined) return NO_BINDING_FINDINGS
    if (source.kind === 'failure') return unresolvableSource(parameterName, source.error.issue)
    // The property exists but may belong to other rows. With `Item` mounted, `Shelf.size` is an
    // int64 that would fit `count`, and still gives `differentMountPath`, so this has to come
    // before the types.
    const detached = detachedSourceReason(access.source, effectiveTypeMount, bound)
    // Returns even where the reason leads to no finding, as for an unresolvable mount path, so
    // that no type is graded for rows that were not found.
    if (detached !== undefined) return unresolvableSource(parameterName, detached)
    const { property } = source.value
    // With several sources the parameter alone does not tell which property is meant, so the
    // finding gets the property's name too.
    const isOneOfSeveral = owner.kind === 'domainProperties' && owner.sources.length > 1
    // The direction depends on the field: a key names the record to find, another field hands its
    // value to the property. `count` gives `primitiveMismatch` for the int32 `Item.price` and
    // nothing for the int64 `Item.total`.
    return gradeBindingPropertyType({
      parameterName,
      schemaType: slot.type,
      propertyType: property.type,
      isId: DomainTypeProperty.isIdProperty(property),
      dataKind: 'userData',
      direction: keyFields.has(parameterName) ? FIELD_DIRECTIONS.userDataKey : FIELD_DIRECTIONS.userData,
      isPlaced: true,
      ...(isOneOfSeveral ? { sourcePropertyName: property.name } : {}),
    })
  })
  return { errors: findings.flatMap(({ errors }) => errors), warnings: findings.flatMap(({ warnings }) => warnings) }
}

/** The value leads to no property of the rows. Those of lost mounts are told together. */
const unresolvableSource = (
  parameterName: BindingParameterPath,
  issue: Parameters<typeof unresolvableBindingSourceDetailOf>[0],
): BindingFindings =>
  issue.kind === 'mountPathUnresolvable'
    ? NO_BINDING_FINDINGS
    : warningOf({
        kind: 'sourceStateWarning',
        code: 'bindingSourceUnresolvable',
        parameterName,
        ...unresolvableBindingSourceDetailOf(issue),
      })
