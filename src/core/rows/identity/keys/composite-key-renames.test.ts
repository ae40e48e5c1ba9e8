/*
 * Builds small projects and checks which rows of `base` get a new id when ids are composed again
 * from the key `code`. Short rows go through the project builder, the type is resolved as `base`
 * reads it, and the outcome is either a list of renames or the first failure.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { recomposePackageCompositeKeyRenames } from './composite-key-renames.ts'

const HOST = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

/** New ids for the rows of `base`. */
function renamesOf(rows: NonNullable<ShortPackage['rows']>[string], event: ShortPackage = {}) {
  // The name of a row is its current id and `code` is its whole key, so row `b` with code `c` has
  // to move to id `c`, while row `a` with code `a` is left out of the result.
  const base = { types: { Item: { key: ['code'], properties: { code: 'string' } } }, rows: { Item: rows } }
  const project = buildProject({ base, event: { on: ['base'], ...event } })
  const bound = requirePackage(project, HOST.packageId)
  const { resolved } = bound.requireTypeResolution(bound.pkg, HOST.domainTypeId)
  const compositeKey = resolved.identity.compositeKey ?? []
  return recomposePackageCompositeKeyRenames({
    pkg: bound.pkg,
    type: HOST,
    host: HOST,
    resolved,
    compositeKey,
    project,
  })
}

const failure = (error: object) => ({ kind: 'failure', error: { host: HOST, ...error } })

// The calls to `renamesOf` run while this table is built, before any case starts, so an exception
// in one of them stops the whole file from loading.
test.each<[string, ReturnType<typeof renamesOf>, object]>([
  ['keeps ids that are right', renamesOf({ a: { code: 'a' } }), { kind: 'success', value: [] }],
  [
    'names rows by their key',
    renamesOf({ a: { code: 'a' }, b: { code: 'c' } }),
    { kind: 'success', value: [{ rowKey: 'row_b', newId: 'c' }] },
  ],
  [
    'refuses a key that does not compose',
    renamesOf({ a: { code: 'b' }, b: {} }),
    failure({ kind: 'compositionFailure', failure: { reason: 'empty' } }),
  ],
  [
    'refuses one id for two rows',
    renamesOf({ a: { code: 'c' }, b: { code: 'c' } }),
    failure({ kind: 'idCollision', rowPackageId: 'base', id: 'c' }),
  ],
  [
    'refuses the id of a row of another package, which would replace it',
    renamesOf({ a: { code: 'b' } }, { rows: { 'base.Item': { b: {} } } }),
    failure({ kind: 'idCollision', rowPackageId: 'event', id: 'b' }),
  ],
])('a recomputation of ids %s', (_, renames, expected) => {
  expect(renames).toMatchObject(expected)
})
