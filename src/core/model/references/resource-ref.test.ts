import { expect, test } from 'vitest'
import { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ExternalResourceRef, ResourceRef, ResourceRefTarget } from './resource-ref.ts'

const items = MasterDataResourceId.trusted('md_items')
const base = PackageId.trusted('base')
const external = (ref: ExternalResourceRef): ResourceRef => ({ kind: 'external', ...ref })

test.each([
  ['a local reference', ResourceRef.local('masterData', items)],
  ['an external reference', external(ExternalResourceRef.userData(base, UserDataResourceId.trusted('ud_items')))],
])('%s comes back from its key and from its stored form', (_, ref) => {
  expect(ResourceRef.fromKey(ResourceRef.toKey(ref))).toEqual(ref)
  expect(ResourceRef.restore(JSON.parse(JSON.stringify(ref)))).toEqual(Result.success(ref))
})

test('references to one id in another package or of another kind differ', () => {
  const refs = [
    ResourceRef.local('masterData', items),
    ResourceRef.local('userData', UserDataResourceId.trusted('md_items')),
    external(ExternalResourceRef.masterData(base, items)),
    external(ExternalResourceRef.masterData(PackageId.trusted('local'), items)),
  ]
  expect(new Set(refs.map(ResourceRef.toKey)).size).toBe(refs.length)
})

test.each(['', 'local:masterData', 'local:masterData:a b', 'absolute:base:script:md_items'])('%j is no key', (text) => {
  expect(ResourceRef.fromKey(text)).toBeUndefined()
})

test.each([
  [{ kind: 'local', resourceKind: 'script', resourceId: 'md_a' }, ['resourceKind']],
  [{ kind: 'external', resourceKind: 'masterData', resourceId: 'md_a' }, ['sourcePackageId']],
  [{ kind: 'local', resourceKind: 'masterData', resourceId: 'md_a', sourcePackageId: 'base' }, ['sourcePackageId']],
  [{ kind: 'local', resourceKind: 'userData', resourceId: 'ud/a' }, ['resourceId']],
])('%j is refused at its faulty field', (json, path) => {
  expect(ResourceRef.restore(json)).toMatchObject({ kind: 'failure', error: { path } })
})

test('a target takes only an id of its kind', () => {
  expect(ResourceRefTarget.create('userData', 'a b')).toMatchObject({ error: { subject: 'UserDataResourceId' } })
})

test('a package rename reaches external references to it and leaves all others as they are', () => {
  const renamed = PackageId.trusted('core')
  const local = ResourceRef.local('masterData', items)
  const ref = external(ExternalResourceRef.masterData(base, items))
  expect(ResourceRef.renamePackageId(ref, base, renamed)).toEqual({ ...ref, sourcePackageId: renamed })
  expect(ResourceRef.renamePackageId(ref, renamed, base)).toBe(ref)
  expect(ResourceRef.renamePackageId(local, base, renamed)).toBe(local)
})
