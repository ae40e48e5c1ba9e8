/*
 * Turns faulty resource references and resource keys in a transform's outputs into
 * `TransformValidationError` values. The key checks follow a reference to the catalog model behind
 * it and then compare the mapping with that model's keys. They report nothing when no model is
 * found, so that a dead reference is left to the check for unresolved references. The last
 * function translates diagnostics that arise when references are remapped during expansion.
 * Findings are returned as data, and no state is kept between calls.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import {
  type MountedKeyIssue,
  resolveMountedKey,
  resolveTargetResourceAndPackage,
} from '#core/transforms/requests/mounted-resource-property.ts'
import type { ResourceRefRemapDiagnostic } from '#core/transforms/requests/transform-expansion.ts'
import type {
  MappingPlace,
  ResourceChoice,
  TransformValidationError,
} from '#core/transforms/transform-checks/transform-validation-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

/**
 * References are resolved from the view of `bound`; the location found that way is then looked up
 * in `catalog`.
 */
type KeyScope = { readonly bound: ProjectPackage; readonly catalog: Catalog }

/**
 * A service `shop` with a model `Item` gives `shop::Item`, the form in which the errors here name
 * a model.
 */
const modelNameOf = ({ serviceName, name }: ModelCatalog): string => `${serviceName}::${name}`

/** Mappings that take a key which the resource of their output does not have. */
export function collectResourceKeyChainErrors(
  { resourceRef, parameterMappings }: ActionTransformDirectOutput,
  placeOf: (requestParameter: BindingParameterPath) => MappingPlace,
  { bound, catalog }: KeyScope,
): readonly TransformValidationError[] {
  const model = resourceRef && modelBehind(resourceRef, { bound, catalog })
  // Without a reference or a model there is no key chain to compare with, so the mappings go
  // unjudged instead of being reported as wrong.
  if (resourceRef === undefined || model === undefined) return []
  return parameterMappings.flatMap(({ kind, parameterName }) => {
    if (kind !== 'resourceKey') return []
    const name = BindingParameterPath.asParameterName(parameterName)
    // When `asParameterName` gives undefined there is no name to look up, and the mapping is
    // reported just like a name for which the key chain has no source.
    if (name !== undefined && model.keyChain.sourceOfActionParameter(name) !== undefined) return []
    const named = { key: ResourceRef.toKey(resourceRef), readFromPackageId: bound.pkg.id }
    const where = placeOf(parameterName)
    return [{ kind: 'resourceKeyNotInModel' as const, where, resourceRef: named, model: modelNameOf(model) }]
  })
}

/**
 * Two lookups in a row, from reference to resource and from its location to the model. Callers get
 * undefined from either one and cannot tell a missing resource from one without a model.
 */
function modelBehind(ref: ResourceRef, { bound, catalog }: KeyScope): ModelCatalog | undefined {
  const target = resolveTargetResourceAndPackage(ref, bound)
  return target && catalog.getModelFor(target.resource.location)
}

/** A resource that a transform names, in an output or in the list of its imports. */
export type ChosenResource = { readonly ref: ResourceRef; readonly chosenIn?: ResourceChoice }

/** References that lead to no resource, those to other packages first. */
export function collectUnresolvedRefErrors(
  refs: Iterable<ChosenResource>,
  bound: ProjectPackage,
): readonly TransformValidationError[] {
  // Copied into an array first, because `errorsOf` goes over the result twice and an iterable may
  // be spent after one pass. A reference that is named twice gives two errors.
  const unresolved = Array.from(refs).filter(({ ref }) => bound.resolveResourceRef(ref) === undefined)
  // Keeps the input order within one kind of reference. Unresolved references local A, external B,
  // local C come out as B, A, C. `chosenIn` is left out, not set to undefined, when the caller
  // gave none.
  const errorsOf = (refKind: ResourceRef['kind'], kind: ResourceNotResolvable) =>
    unresolved
      .filter(({ ref }) => ref.kind === refKind)
      .map(({ ref, chosenIn }) => ({
        kind,
        where: { kind: 'transform' as const },
        resourceRef: { key: ResourceRef.toKey(ref), readFromPackageId: bound.pkg.id },
        ...(chosenIn && { chosenIn }),
      }))
  return [
    ...errorsOf('external', 'dependencyResourceNotResolvable'),
    ...errorsOf('local', 'importedResourceNotResolvable'),
  ]
}

type ResourceNotResolvable = 'dependencyResourceNotResolvable' | 'importedResourceNotResolvable'

/** A key of a mounted resource that does not exist, or that the field cannot take. */
export function findMountedKeyError(
  mapping: Extract<
    ActionTransformDirectOutput['parameterMappings'][number],
    { readonly kind: 'mountedResourceProperty' }
  >,
  where: MappingPlace,
  leaf: MappingLeaf,
  scope: KeyScope,
): TransformValidationError | undefined {
  // The checks build on one another: the model, then the key in it, then the type of that key. The
  // first one that fails decides, so a mapping gets at most one error.
  const model = modelBehind(mapping.resourceRef, scope)
  if (model === undefined) return undefined
  const key = resolveMountedKey(model, mapping.keyPropertyName)
  if (key.kind === 'failure') return mountedKeyIssueToValidationError(key.error, where, modelNameOf(model))
  if (isMountedPropertyAssignable(key.value, leaf)) return undefined
  return {
    kind: 'mountedResourcePropertyTypeIncompatible',
    where,
    keyName: key.value.externalName,
    actualType: key.value.parsedType.typeString,
    expectedType: leaf.parsedType.typeString,
  }
}

/**
 * A type without a primitive, on either side, counts as not assignable. The direction matters:
 * `from` is the key that is read and `to` the field that takes it, so swapping them would change
 * the verdict.
 */
export function isMountedPropertyAssignable(key: ModelKey, { parsedType }: Pick<MappingLeaf, 'parsedType'>): boolean {
  const from = CatalogTypeParser.scalarOrRefPrimitive(key.parsedType)
  const to = CatalogTypeParser.scalarOrRefPrimitive(parsedType)
  return from !== undefined && to !== undefined && PrimitiveType.isWideningCompatible({ from, to })
}

function mountedKeyIssueToValidationError(
  issue: MountedKeyIssue,
  where: MappingPlace,
  model: string,
): TransformValidationError {
  switch (issue.kind) {
    case 'noOwnKey':
      return { kind: 'mountedResourceNoOwnKey', where, model }
    case 'keyPropertyRequired':
      return { kind: 'mountedResourcePropertyRequired', where, model }
    case 'unknownKey':
      return { kind: 'mountedResourceUnknownOwnKey', where, keyPropertyName: issue.keyPropertyName, model }
    // A new kind of issue without a case above no longer narrows to `never` here and fails to
    // compile.
    default:
      return assertNever(issue)
  }
}

/**
 * `satisfies` demands an entry for each diagnostic kind, while `as const` keeps the literal values
 * that the error's `kind` needs below.
 */
const REMAP_ERRORS = {
  resourceRefTargetUnresolvable: 'transitiveResourceRefCleared',
  mappingRevertSchemaUnresolvable: 'transitiveMappingRevertUnresolved',
} as const satisfies Record<ResourceRefRemapDiagnostic['kind'], TransformValidationError['kind']>

/**
 * The reference is reported as read from the package that owns it, which need not be the package
 * being checked. No mapping place is passed in, so the error points at the transform as a whole.
 */
export const remapDiagnosticToValidationError = ({
  kind,
  originalResourceRefKey: key,
  ownerPackageId: readFromPackageId,
}: ResourceRefRemapDiagnostic): TransformValidationError => ({
  kind: REMAP_ERRORS[kind],
  where: { kind: 'transform' },
  resourceRef: { key, readFromPackageId },
})
