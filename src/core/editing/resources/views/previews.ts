import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { buildZuqFromKeys, classifyZuqKeyValue, editableZuqKeyNames } from '#core/catalog/values/zuq-keys.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'

/** A resource name as far as its keys are known. */
type ZuqPreview = {
  readonly text: string
  /** In the order of the format. */
  readonly missingKeys: readonly string[]
}

type NamingBindings = {
  readonly format: ZuqFormat
  readonly fieldName: KvxPropertyName
  readonly bindings: readonly RuntimeValueBinding[]
  /** What the named resource gives, by key. */
  readonly mountedKeys?: ReadonlyMap<string, string> | undefined
  readonly labelOf: (source: BindingSource) => string
}

/** The name that a field sends, with properties in the places of the values that each row gives. */
export function buildZuqPreview({ format, fieldName, bindings, mountedKeys, labelOf }: NamingBindings): ZuqPreview {
  const texts = new Map<string, string>()
  for (const keyName of editableZuqKeyNames(format)) {
    const path = ZuqKeyPath.fromParts(fieldName, keyName)
    const binding = bindings.find(({ parameterName }) => `${parameterName}` === path)
    const text = mountedKeys?.get(keyName) ?? (binding && resolveBindingPreview(binding, labelOf))
    if (text !== undefined && classifyZuqKeyValue(text) === undefined) texts.set(keyName, text)
  }
  return {
    text: buildZuqFromKeys(format, texts),
    missingKeys: editableZuqKeyNames(format).filter((keyName) => !texts.has(keyName)),
  }
}

/** The value as it can be told without a row. */
function resolveBindingPreview(
  binding: RuntimeValueBinding,
  labelOf: (source: BindingSource) => string,
): string | undefined {
  switch (binding.kind) {
    case 'static':
      return typeof binding.value === 'string' ? binding.value : undefined
    case 'placeholder':
      return binding.value
    case 'domainProperty':
      return `\${${labelOf(binding.source)}}`
    case 'expression':
      return `\${${binding.expression}}`
    case 'domainProperties':
    case 'skip':
    case 'resourceKey':
      return undefined
  }
}
