/*
 * Checks the preview of a resource name: which source wins for a key, how a property is shown, and
 * which keys are reported as missing.
 */
import { expect, test } from 'vitest'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { parseZuqFormat } from '#core/values/names/zuq-format.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { buildZuqPreview } from './previews.ts'

/**
 * `region` and `ownerId` are not keys that a binding has to fill, so they are never expected among
 * the missing ones.
 */
const format = Result.unwrap(parseZuqFormat('zuq:kvx:{region}:{ownerId}:limit:{namespaceName}:limit:{limitName}'))
const named = (key: string) => BindingParameterPath.trusted(`exchangeCountId.{${key}}`)
const previewOf = (bindings: readonly RuntimeValueBinding[], mountedKeys?: ReadonlyMap<string, string>) =>
  buildZuqPreview({
    format,
    fieldName: KvxPropertyName.trusted('exchangeCountId'),
    bindings,
    mountedKeys,
    // The label is the bare property id, which is why `prop_limit` appears in the expected text.
    labelOf: (source) => BindingSource.getPropertyId(source),
  })

test('a resource name shows what the named resource, values and properties give to it', () => {
  const source = BindingSource.direct(
    MountPath.local(DomainTypeId.trusted('dt_Item')),
    PropertyId.trusted('prop_limit'),
  )
  const bindings = [
    { kind: 'static', parameterName: named('namespaceName'), value: 'typed' },
    { kind: 'domainProperty', parameterName: named('limitName'), source },
  ] as const
  // Both sources give `namespaceName`. The named resource is asked first, so `shop` wins over
  // `typed`.
  const { text, missingKeys } = previewOf(bindings, new Map([['namespaceName', 'shop']]))
  expect(text).toMatch(/:limit:shop:limit:\$\{prop_limit\}$/)
  expect(missingKeys).toEqual([])
  // Without the static binding and without a named resource, nothing gives `namespaceName`.
  expect(previewOf(bindings.slice(1)).missingKeys).toEqual(['namespaceName'])
  // `namespaceName` has no binding and the value for `limitName` does not count, which makes two.
  expect(previewOf([{ kind: 'static', parameterName: named('limitName'), value: '' }]).missingKeys).toHaveLength(2)
})
