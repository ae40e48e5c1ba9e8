import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isStaticObject } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

type Bindings = ValueBindingCollection<RuntimeValueBinding>

type BindingTransfer = {
  readonly parentBindings: Bindings
  readonly childBindings: Bindings
  /** What the child's model has no field for. It stays in the parent, where it is not sent. */
  readonly staying: readonly string[]
}

type Transfer = {
  readonly parent: MasterDataResource
  readonly child: MasterDataResource
  /** The field of the parent that the child becomes. */
  readonly propertyName: KvxPropertyName
  readonly childModel: ModelCatalog | undefined
  /** The child reads other rows than its parent. */
  readonly hasOtherRows: boolean
}

/** A child that becomes an object of its parent takes over what the parent has bound in that object. */
export function transferChildBindings({
  parent,
  child,
  propertyName,
  childModel,
  hasOtherRows,
}: Transfer): BindingTransfer {
  const judged = parent.declaredBindings.toArray().map((binding) => {
    const isInside = BindingParameterPath.topLevelName(binding.parameterName) === propertyName
    return { binding, isInside, fields: isInside ? fieldsOf(binding, childModel) : undefined }
  })
  const kept = judged.filter(({ fields }) => fields === undefined)
  // The keys of the child were chosen for it.
  const keyFields = new Set<string>(childModel?.keys.map(({ fieldName }) => fieldName))
  const own = child.declaredBindings.toArray()
  const chosen = new Set(own.map(fieldOf).filter((field) => keyFields.has(field)))
  const taken = judged
    .flatMap(({ fields = [] }) => fields)
    .filter((binding) => !chosen.has(fieldOf(binding)))
    .map((binding) => (hasOtherRows ? readInParent(binding, parent.id) : binding))
  const replaced = new Set(taken.map(fieldOf))
  return {
    parentBindings: ValueBindingCollection.of(kept.map(({ binding }) => binding)),
    childBindings: ValueBindingCollection.of([...own.filter((binding) => !replaced.has(fieldOf(binding))), ...taken]),
    staying: kept.flatMap(({ isInside, binding }) => (isInside ? [binding.parameterName] : [])),
  }
}

const fieldOf = ({ parameterName }: RuntimeValueBinding): string => BindingParameterPath.topLevelName(parameterName)

const readInParent = (binding: RuntimeValueBinding, parentId: MasterDataResource['id']): RuntimeValueBinding =>
  binding.kind === 'domainProperty' ? { ...binding, source: BindingSource.parent(parentId, binding.source) } : binding

/** The binding as bindings of the child's fields; nothing when the child cannot take it. */
function fieldsOf(
  binding: RuntimeValueBinding,
  childModel: ModelCatalog | undefined,
): readonly RuntimeValueBinding[] | undefined {
  const { parameterName } = binding
  const inner = parameterName.indexOf('.')
  if (inner === -1) return wholeObjectFields(binding, childModel)
  const path = BindingParameterPath.create(parameterName.slice(inner + 1))
  if (path.kind === 'failure' || !childModel?.hasProperty(BindingParameterPath.topLevelName(path.value)))
    return undefined
  return [{ ...binding, parameterName: path.value }]
}

/** An object that is left out has no fields. */
function wholeObjectFields(
  binding: RuntimeValueBinding,
  childModel: ModelCatalog | undefined,
): readonly RuntimeValueBinding[] | undefined {
  if (binding.kind === 'skip' || (binding.kind === 'static' && binding.value === null)) return []
  if (binding.kind !== 'static' || childModel === undefined || !isStaticObject(binding.value)) return undefined
  const members = Object.entries(binding.value)
  if (!members.every(([name]) => childModel.hasProperty(name))) return undefined
  return members.map(([name, value]) => ({ kind: 'static', parameterName: BindingParameterPath.trusted(name), value }))
}
