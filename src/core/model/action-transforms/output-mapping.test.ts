/*
 * Checks what becomes of a mapping when another package sees it: kept as the same object, given a
 * mapped reference, or handed to the caller's `unmapped`.
 */
import { expect, test } from 'vitest'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { OutputParameterMapping, withSlotRefMapped } from './output-mapping.ts'

const parameterName = BindingParameterPath.trusted('itemName')
const ref = (id: string) => ResourceRef.local('masterData', MasterDataResourceId.trusted(id))
const key: OutputParameterMapping = { kind: 'resourceKey', parameterName }
const mounted: OutputParameterMapping = { kind: 'mountedResourceProperty', parameterName, resourceRef: ref('own') }

test.each([
  ['a fixed value stays', OutputParameterMapping.static(parameterName, 1), ref('out'), undefined, 'same'],
  ['a key of the output goes to the caller', key, ref('out'), ref('new'), 'out'],
  ['a key without a resource stays', key, undefined, ref('new'), 'same'],
  ['a reference that cannot follow goes to the caller', mounted, undefined, undefined, 'own'],
  ['an equal reference keeps the mapping', mounted, undefined, ref('own'), 'same'],
])('seen from another package %s', (_, mapping, outputRef, mappedRef, expected) => {
  // `unmapped` fails with the id of the reference it was given, so `out` shows that it got the
  // output's and `own` the mapping's. In the second row `mapRef` could answer `new`, yet the key
  // goes to `unmapped` without asking it.
  const seen = withSlotRefMapped(
    mapping,
    outputRef,
    () => mappedRef,
    (unmapped) => Result.failure(unmapped.resourceId),
  )
  // An equal reference is no reason to copy the mapping, hence `toBe` and not `toEqual`.
  if (expected === 'same') expect(seen.kind === 'success' && seen.value).toBe(mapping)
  else expect(seen).toEqual(Result.failure(expected))
})

test('seen from another package a mounted resource has its reference there', () => {
  const seen = withSlotRefMapped(mounted, undefined, () => ref('new'), Result.failure)
  expect(seen).toEqual(Result.success({ ...mounted, resourceRef: ref('new') }))
})
