/** Keys that a resource gives to its own records. */
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import { serializeCSharpStringLiteral } from '#codegen/csharp-text/literals.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { isUserDataResource } from '#core/model/resources/user-data-resource.ts'
import { prepareResourceKeyResolution } from '#core/transforms/requests/resource-key-resolution.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { readOwnModel } from './constructor-reference.ts'
import { fixedKey, type KeyAnswer, type KeyOwner } from './key-answers.ts'

/** `binding` is what the owner says of the key. */
export function ownKeyAnswer(
  type: TypeToPlan,
  owner: KeyOwner,
  key: ModelKey,
  binding: ValueBinding | undefined,
): KeyAnswer {
  if (binding === undefined) return { kind: 'unbound' }
  switch (binding.kind) {
    case 'skip':
      return { kind: 'unbound' }
    case 'static':
      return fixedKey(key, binding.value)
    case 'resourceKey':
      return referencedKey(type, owner, key)
    case 'domainProperty':
      return readOwnModel(type, owner, binding.source, key)
    case 'domainProperties':
      return readEachOf(type, owner, binding.sources, key)
    case 'domainPropertyKey':
      return withSuffix(readOwnModel(type, owner, binding.source, key), binding.suffix)
    default:
      // A formula or a value that exists only while the game runs is no key that the game can know before.
      return { kind: 'invalid' }
  }
}

/** All sources must lead somewhere; the one that reads the row's id tells most. */
function readEachOf(type: TypeToPlan, owner: KeyOwner, sources: readonly BindingSource[], key: ModelKey): KeyAnswer {
  const answers = sources.map((source) => readOwnModel(type, owner, source, key))
  return (
    answers.find(({ kind }) => kind !== 'found') ??
    answers.find((answer) => answer.kind === 'found' && answer.isOwnId) ??
    answers[0] ?? { kind: 'unbound' }
  )
}

function withSuffix(answer: KeyAnswer, suffix: string): KeyAnswer {
  if (answer.kind !== 'found') return answer
  const { argument } = answer
  if (argument.kind !== 'propertyAccess' || argument.suffix !== undefined) return { kind: 'invalid' }
  const text = ` + ${serializeCSharpStringLiteral(suffix)}`
  return { kind: 'found', argument: { ...argument, suffix: text } }
}

/** The key of the master that the resource refers to, where it is the same for each row. */
function referencedKey({ planning: { catalog } }: TypeToPlan, { bound, pkg }: KeyOwner, key: ModelKey): KeyAnswer {
  const ref = isUserDataResource(bound.resource) ? undefined : bound.resource.resourceLinks.resourceRef
  const target = ref && pkg.resolveResourceRef(ref)
  if (target?.kind !== 'masterData') return { kind: 'unbound' }
  const parameterName = BindingParameterPath.trusted(key.externalName)
  const keys = prepareResourceKeyResolution(
    [{ parameterName }],
    { resource: target.resource, pkg: target.pkg.structure },
    catalog,
  )
  const value = keys.kind === 'success' ? keys.value.staticKeys[0]?.value : undefined
  return value === undefined ? { kind: 'unbound' } : fixedKey(key, value)
}
