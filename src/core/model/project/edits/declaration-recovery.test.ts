/*
 * Builds short projects in which an overlay of `Item` is broken in some way, and checks how the
 * recovery analysis sorts the trouble: defects of the package's own declaration, defects inherited
 * from a source, and sources that cannot be resolved.
 */
import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { analyzeDeclarationRecovery } from './declaration-recovery.ts'

/** The recovery of `Item` in the last package. */
function recoveryOf(packages: ShortProject) {
  const project = buildProject(packages)
  // The package under test must be written last in the literal; adding one behind it changes what
  // is analysed.
  const pkg = project.packages.toArray().at(-1) ?? expect.fail('no package')
  const resolution = project.typeIndex.resolvedTypeInPackage(pkg, DomainTypeId.trusted('dt_Item'))
  return analyzeDeclarationRecovery(resolution ?? expect.fail('no type Item'))
}

const item = { properties: { price: 'int32' } }
const overlay = (of: string, properties = {}) => ({ overlays: { Item: { of, properties } } })
/** Has the id of an inherited property under another name. */
const repeated = { cost: { type: 'int32', id: 'prop_price' } }

test('a property id that the source has too is mended where it was declared', () => {
  const base = { types: { Item: item } }
  const event = { on: ['base'], ...overlay('base.Item', repeated) }
  expect(recoveryOf({ base, event })).toMatchObject({
    ownDefects: [{ declaration: { packageId: 'event' }, defect: { propertyId: 'prop_price' } }],
    inheritedDefects: [],
  })
  // `season` adds no properties, so the clash is not its own: it is reported as inherited, with
  // `event` as the host.
  const season = { on: ['event'], ...overlay('event.Item') }
  expect(recoveryOf({ base, event, season })).toMatchObject({
    ownDefects: [],
    inheritedDefects: [{ hostDeclaration: { packageId: 'event' } }],
  })
})

test('a source that is gone is named', () => {
  // `base` exists but declares no types, so the missing piece is the source type, not the package.
  expect(recoveryOf({ base: {}, event: { on: ['base'], ...overlay('base.Item') } })).toMatchObject({
    ownDefects: [],
    unresolved: [{ sourcePackageId: 'base', sourceTypeId: 'dt_Item', cause: 'directSourceMissing' }],
  })
})

test('a second overlay of the type is a defect of its own', () => {
  // `Gem` and `Item` both overlay `base.Item`, and the defect names `dt_Item` as the duplicate.
  const event = { on: ['base'], overlays: { Gem: { of: 'base.Item' }, Item: { of: 'base.Item' } } }
  expect(recoveryOf({ base: { types: { Item: item } }, event }).ownDefects).toMatchObject([
    { defect: { code: 'duplicateCanonicalOverlay', conflict: { duplicateOverlayId: 'dt_Item' } } },
  ])
})
