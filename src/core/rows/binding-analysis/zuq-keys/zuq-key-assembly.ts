/*
 * Turns bindings that each give one key of a field's resource name into a single binding with the
 * whole name. Key bindings are first grouped by field and set apart from the rest; each group is
 * then assembled, kept as it is or left out. The field's format decides which keys are needed, and
 * the key paths that parents give decide whether a gap is reported. Issues are returned beside the
 * bindings.
 */
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import {
  buildZuqFromKeys,
  classifyZuqKeyValue,
  editableZuqKeyNames,
  holdsZuqSeparator,
} from '#core/catalog/values/zuq-keys.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** What a binding gives for a row. */
type EvaluatedBinding = { readonly parameterName: BindingParameterPath; readonly value: StaticValue }

type AssembledZuqBinding = { readonly parameterName: BindingParameterPath; readonly value: string }

/** Why the field lacks its resource name, or one of its keys. */
export type ZuqAssemblyIssue = { readonly propertyName: KvxPropertyName } & (
  | { readonly reason: 'zuqKeyNotString' | 'zuqKeyWithColon'; readonly keyName: string }
  | { readonly reason: 'zuqFormatMissing' }
  | { readonly reason: 'zuqKeysMissing'; readonly keyNames: readonly string[] }
)

/** A model, or the parameters of an action. */
type ZuqFields = { readonly getProperty: (name: string) => { readonly zuqFormat?: ZuqFormat } | undefined }

type ZuqKeyGroup<Binding> = {
  readonly propertyName: KvxPropertyName
  /** The bindings with a text, by key name. */
  readonly keys: Map<string, { readonly binding: Binding; readonly text: string }>
}

type GroupedBindings<Binding> = {
  readonly groups: readonly ZuqKeyGroup<Binding>[]
  readonly regular: readonly Binding[]
  readonly issues: readonly ZuqAssemblyIssue[]
}

/** The keys of each field together, in the order in which the fields come first. */
function groupZuqKeyBindings<Binding extends EvaluatedBinding>(bindings: readonly Binding[]): GroupedBindings<Binding> {
  const groups = new Map<KvxPropertyName, ZuqKeyGroup<Binding>>()
  const regular: Binding[] = []
  const issues: ZuqAssemblyIssue[] = []
  for (const binding of bindings) {
    const keyPath = ZuqKeyPath.parse(binding.parameterName)
    if (keyPath === undefined) {
      regular.push(binding)
      continue
    }
    const { topLevelName: propertyName, keyName } = ZuqKeyPath.parts(keyPath)
    // The group is made before the value is looked at, so a field whose only key is a number still
    // has one, without keys. For a repeated key name the later text wins.
    const { keys } = entryOf(groups, propertyName, () => ({ propertyName, keys: new Map() }))
    if (typeof binding.value === 'string') keys.set(keyName, { binding, text: binding.value })
    else issues.push({ propertyName, reason: 'zuqKeyNotString', keyName })
  }
  return { groups: [...groups.values()], regular, issues }
}

type AssembledGroup =
  | { readonly kind: 'assembled'; readonly binding: AssembledZuqBinding }
  /** Its keys stay as they are. */
  | { readonly kind: 'preserved'; readonly issue: ZuqAssemblyIssue }
  | { readonly kind: 'omitted'; readonly issue?: ZuqAssemblyIssue }

/**
 * Checks the format, then gaps, then separators, and stops at the first hit, so a group gives at
 * most one issue. If ns is main:item:old and id is absent, the colon goes unmentioned.
 */
function assembleZuqGroup(
  { propertyName, keys }: ZuqKeyGroup<unknown>,
  parentKeyPaths: ReadonlySet<ZuqKeyPath>,
  fields: ZuqFields,
): AssembledGroup {
  const format = fields.getProperty(propertyName)?.zuqFormat
  if (format === undefined) return { kind: 'preserved', issue: { propertyName, reason: 'zuqFormatMissing' } }
  // An undefined classification means a usable text, so absent and blank keys remain here. With
  // {ns} and {id} in the format and only ns = main, that leaves id.
  const keyNames = editableZuqKeyNames(format).filter(
    (keyName) => classifyZuqKeyValue(keys.get(keyName)?.text) !== undefined,
  )
  if (keyNames.length > 0) {
    // What parents give by themselves says nothing about a field that nobody filled.
    const isUntouched = [...keys.keys()].every((keyName) => {
      const path = ZuqKeyPath.fromParts(propertyName, keyName)
      return path !== undefined && parentKeyPaths.has(path)
    })
    // A group without keys counts as untouched too, so a field that got nothing but non-texts has
    // no second issue for missing keys.
    return isUntouched
      ? { kind: 'omitted' }
      : { kind: 'omitted', issue: { propertyName, reason: 'zuqKeysMissing', keyNames } }
  }
  const texts = new Map(Array.from(keys, ([keyName, { text }]) => [keyName, text]))
  // A colon in a value would shift the parts after it: ns = main:item:old and id = sword would
  // give shop:main:item:old:item:sword. Only the first such key is named.
  const keyName = editableZuqKeyNames(format).find((name) => holdsZuqSeparator(texts.get(name) ?? ''))
  if (keyName !== undefined) return { kind: 'omitted', issue: { propertyName, reason: 'zuqKeyWithColon', keyName } }
  const parameterName = BindingParameterPath.trusted(propertyName)
  return { kind: 'assembled', binding: { parameterName, value: buildZuqFromKeys(format, texts) } }
}

const NO_ISSUES: readonly ZuqAssemblyIssue[] = []

/** Puts the keys of each field together to the resource name that the backend takes. */
export function assembleZuqKeyBindings<Binding extends EvaluatedBinding>(
  bindings: readonly Binding[],
  parentKeyPaths: ReadonlySet<ZuqKeyPath>,
  fields: ZuqFields,
): {
  readonly bindings: readonly (Binding | AssembledZuqBinding)[]
  readonly issues: readonly ZuqAssemblyIssue[]
} {
  // Without key bindings the caller gets its own array back, so comparisons by identity still
  // hold.
  if (!bindings.some(({ parameterName }) => ZuqKeyPath.parse(parameterName) !== undefined)) {
    return { bindings, issues: NO_ISSUES }
  }
  const { groups, regular, issues } = groupZuqKeyBindings(bindings)
  // The group stays beside its outcome because a preserved outcome carries only an issue; its
  // bindings are read from the group.
  const outcomes = groups.map((group) => ({ group, outcome: assembleZuqGroup(group, parentKeyPaths, fields) }))
  // Regular bindings come first, then assembled names, then preserved keys, so the result need not
  // follow the input order.
  return {
    bindings: [
      ...regular,
      ...outcomes.flatMap(({ outcome }) => (outcome.kind === 'assembled' ? [outcome.binding] : [])),
      ...outcomes.flatMap(({ group, outcome }) =>
        outcome.kind === 'preserved' ? Array.from(group.keys.values(), ({ binding }) => binding) : [],
      ),
    ],
    issues: [
      ...issues,
      ...outcomes.flatMap(({ outcome }) =>
        outcome.kind === 'assembled' || outcome.issue === undefined ? [] : [outcome.issue],
      ),
    ],
  }
}
