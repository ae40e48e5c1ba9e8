import { expect, test } from 'vitest'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { masterDataResource, STORED_MASTER_DATA } from '#fixtures/stored-resources.ts'
import { canonicalActionPropertyBindings, canonicalBindings, sortZuqMountLinks } from './domain-fingerprint.ts'

const textOf = (fields: object) => {
  const { declaredBindings, actionPropertyBindings, resourceLinks } = masterDataResource('items', { ...fields })
  return DomainFingerprint.canonicalize([
    canonicalBindings(declaredBindings),
    canonicalActionPropertyBindings(actionPropertyBindings),
    sortZuqMountLinks(resourceLinks.zuqMounts),
  ])
}

test('the order in which somebody wrote the parts of a resource makes no difference', () => {
  const { declaredBindings, actionPropertyBindings } = STORED_MASTER_DATA
  const keys = ['a', 'b'].map((zuqKeyName) => ({ zuqKeyName, sourceKeyName: 'name' }))
  const zuqMounts = [
    { parameterName: 'itemId', keyMappings: keys },
    { parameterName: 'itemId', keyMappings: [] },
    { parameterName: 'eventId', mountedResourceId: 'md_shops', keyMappings: [] },
  ]
  const written = textOf({ declaredBindings, actionPropertyBindings, resourceLinks: { zuqMounts } })
  const reversed = textOf({
    declaredBindings: declaredBindings.toReversed(),
    actionPropertyBindings: actionPropertyBindings.toReversed(),
    resourceLinks: {
      zuqMounts: zuqMounts.toReversed().map((link) => ({ ...link, keyMappings: link.keyMappings.toReversed() })),
    },
  })
  expect(reversed).toBe(written)
  expect(textOf({ declaredBindings: declaredBindings.slice(1) })).not.toBe(written)
})

test('of bindings of one parameter the order counts, because it decides which takes effect', () => {
  const bindings = [1, 2].map((value) => ({ kind: 'static', parameterName: 'count', value }))
  expect(textOf({ declaredBindings: bindings })).not.toBe(textOf({ declaredBindings: bindings.toReversed() }))
})
