/*
 * Builds projects from short descriptions, compiles the types of one package and checks the read
 * views made from them. The three tests share one description: a package with a local type, one
 * that overlays it, and one whose overlay has no way to its source.
 */
import { expect, test } from 'vitest'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { projectReadView } from './read-view.ts'

/**
 * Both members of the composite key are made this way; note and pay rely on the defaults of the
 * builder.
 */
const required = (type: string) => ({ type, requirement: { kind: 'always' }, bindingHint: 'masterData' })

const PROJECT: ShortProject = {
  base: {
    types: {
      Item: {
        key: ['stage', 'chapter'],
        properties: { stage: required('int32'), chapter: required('string'), note: 'string', pay: 'consumeAction' },
        sort: { key: 'prop_note', direction: 'desc' },
        localizedDisplay: { ja: { label: 'アイテム', description: '持ち物' }, en: { label: 'Item' } },
      },
      Note: {},
    },
  },
  event: {
    on: ['base'],
    overlays: {
      Item: {
        of: 'base.Item',
        renames: { note: 'remark' },
        localizedDisplay: { ja: { label: 'イベントのアイテム', description: ' ' } },
      },
    },
  },
  // Without the dependency that its source needs.
  lost: { overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' } } } },
}

/**
 * Compiles without passing a catalog and keys the views by type id. Each call builds a new
 * project, so the tests share no project object.
 */
function viewsIn(short: ShortProject, packageId: string) {
  const project = buildProject(short)
  const pkg = project.getPackage(PackageId.trusted(packageId))
  if (pkg === undefined) throw new Error(`no package ${packageId}`)
  const snapshots = projectSnapshotReaderFor(project).getCompiledSnapshots(pkg)
  return new Map(Array.from(snapshots, ([id, snapshot]) => [id, projectReadView(snapshot)]))
}

const itemOf = (packageId: string) => viewsIn(PROJECT, packageId).get(DomainTypeId.trusted('dt_Item'))

test('a type is one plain record, with what its editor may offer for each property', () => {
  const item = itemOf('base')
  expect(item).toMatchObject({
    kind: 'local',
    compositeKey: ['prop_stage', 'prop_chapter'],
    derivesInstanceIdFromCompositeKey: true,
    identityModeAvailability: { singleEntry: { kind: 'blocked' }, compositeKey: { kind: 'available' } },
    sort: { direction: 'desc', keyClassification: 'notRequired' },
    isSourceOperable: true,
  })
  // pay is held too, but is an action and no candidate; note is one although it is neither in the
  // key nor required.
  const candidates = item?.heldProperties.filter(
    ({ isCompositeKeyAuthoringCandidate }) => isCompositeKeyAuthoringCandidate,
  )
  expect(candidates?.map(({ property }) => property.name)).toEqual(['stage', 'chapter', 'note'])
})

test('an overlay shows its own texts and names, and those of its source where it has none', () => {
  const item = itemOf('event')
  // The blank Japanese description counts as none, so that of the source shows; the label is the
  // overlay's own, and English comes wholly from the source.
  expect(item?.localizedDisplay).toEqual({
    ja: { label: 'イベントのアイテム', description: '持ち物' },
    en: { label: 'Item' },
  })
  const remark = item?.heldProperties.find(({ property }) => property.name === 'remark')
  expect(remark).toMatchObject({ origin: 'inherited', alias: { kind: 'applied', sourcePropertyName: 'note' } })
  expect(item).toMatchObject({ canonicalType: { packageId: 'base' }, overlay: { source: { packageId: 'base' } } })
})

test('an overlay whose source does not link still tells what it states itself', () => {
  const item = itemOf('lost')
  // lost names base.Item without depending on base: the stated source is still told, but
  // canonicalType must be absent even as a key, and of the properties only the overlay's own bonus
  // is left.
  expect(item).toMatchObject({ isSourceOperable: false, overlay: { source: { packageId: 'base' } } })
  expect(item).not.toHaveProperty('canonicalType')
  expect(item?.effectiveProperties.ordered.map(({ name }) => name)).toEqual(['bonus'])
})
