/*
 * Decides which fields of a master data resource get their text from the deployment, for the
 * resource as a whole and without any row. The lookups of mounted and inherited keys are prepared
 * once; the returned function is then asked field by field, together with the source that the
 * bindings gave. An answer takes the place of that source, and undefined leaves it as it is.
 * Resource names are judged key by key, ahead of the metadata field.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { editableZuqKeyNames } from '#core/catalog/values/zuq-keys.ts'
import { staticParentZuqKeyValues } from '#core/model/bound-resources/parent-keys.ts'
import { autoFixedZuqKeyPaths } from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import {
  createPackageMountedResourceAccessor,
  readMountedZuqKeyValue,
} from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import { CompositeKeyMetadata } from '#core/rows/identity/keys/composite-key-metadata.ts'
import type { BoundResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { deployWritesKeyMetadata } from '#core/transforms/binding-checks/schema/field-suppliers.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { FieldSource } from './field-source.ts'

type AssembledField = Extract<FieldSource, { readonly kind: 'assembledByDeploy' | 'unknown' }>

/** How a key of a resource name gets its text; nothing when it gets none. */
type KeySupply = 'fixed' | 'varies'

/** Tells for a field, with what its bindings give, whether the deployment puts its value together. */
export function deployAssembledFields(
  model: ModelCatalog,
  question: BoundResourceQuestion,
): (fieldName: KvxPropertyName, source: FieldSource) => AssembledField | undefined {
  const zuqAssembly = createZuqAssembly(model, question)
  const writesMetadata = !model.isTransactionValueModel && deployWritesKeyMetadata(question.resource, question.bound)
  return (fieldName, source) => {
    // An empty static text counts like no value: `static ` on the metadata field leaves it to the
    // deployment, while `static x` stays the text of the binding.
    const isEmpty = source.kind === 'noValue' || (source.kind === 'static' && source.value === '')
    const isMetadata = writesMetadata && isEmpty && fieldName === CompositeKeyMetadata.fieldName
    return zuqAssembly(fieldName) ?? (isMetadata ? { kind: 'assembledByDeploy' } : undefined)
  }
}

function createZuqAssembly(
  model: ModelCatalog,
  { catalog, resource, bound }: BoundResourceQuestion,
): (fieldName: KvxPropertyName) => AssembledField | undefined {
  const { declaredBindings, resourceLinks } = resource
  const mounted = autoFixedZuqKeyPaths(
    resourceLinks.zuqMounts,
    createPackageMountedResourceAccessor({ bound, catalog }),
  )
  const inherited = staticParentZuqKeyValues(model, { resource, pkg: bound.pkg.structure, catalog })
  const supplyOf = (path: ZuqKeyPath): KeySupply | undefined => {
    if (mounted.has(path)) return 'fixed'
    const binding = declaredBindings.getPreferredByParameterName(path)
    // Parent values count only where no binding is declared. A skip or a row binding on the same
    // key hides the inherited value.
    const fixed = binding === undefined ? inherited.get(path) : binding.kind === 'static' ? binding.value : undefined
    if (readMountedZuqKeyValue(fixed) !== undefined) return 'fixed'
    return binding === undefined || binding.kind === 'static' || binding.kind === 'skip' ? undefined : 'varies'
  }
  return (fieldName) => {
    const format = model.getProperty(fieldName)?.zuqFormat
    const keyNames = format === undefined ? [] : editableZuqKeyNames(format)
    // Without this exit an ordinary field would pass both tests below with an empty list and be
    // reported as `assembledByDeploy`.
    if (keyNames.length === 0) return undefined
    const supplies = keyNames.map((keyName) => {
      const path = ZuqKeyPath.fromParts(fieldName, keyName)
      return path && supplyOf(path)
    })
    // One key without text is enough to give no answer, so this is asked before `varies`: with one
    // key fixed, one varying and one missing, the source from the bindings stands.
    if (supplies.includes(undefined)) return undefined
    return { kind: supplies.includes('varies') ? 'unknown' : 'assembledByDeploy' }
  }
}
