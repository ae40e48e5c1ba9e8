import { expect, test } from 'vitest'
import { buildScopeOf } from '#core/deploy/master-data/graph/build-inputs.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { GUILD_PACKAGE } from '#fixtures/guild-project.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { prepareMasterDataDeployRows } from './deploy-rows.ts'
import { collectDeployTemplateWarnings } from './package-warnings.ts'

function warningsOf(packages: ShortProject, packageId = 'core') {
  const project = buildProject(packages)
  const pkg = project.getPackage(PackageId.trusted(packageId))
  if (pkg === undefined) throw new Error('The project has the package')
  const rows = Result.unwrap(prepareMasterDataDeployRows(pkg, project))
  return collectDeployTemplateWarnings(buildScopeOf({ project, catalog, pkg }), rows)
}

const { Clan } = GUILD_PACKAGE.types
const changed = { title: 'Changed' }

test.each<[string, ShortProject, readonly object[]]>([
  ['a sound package', { core: GUILD_PACKAGE }, []],
  [
    'changes of rows that are not there, before those of rows that are hidden',
    {
      core: GUILD_PACKAGE,
      event: { on: ['core'], changes: { 'core.Clan': { red: 'hidden' } } },
      sequel: { on: ['event', 'core'], changes: { 'core.Clan': { red: changed, gone: changed } } },
    },
    [
      { kind: 'overlayTargetsMissingRow', packageId: 'sequel', rowId: 'gone' },
      { kind: 'overlayOnSuppressedRow', packageId: 'sequel', rowId: 'red' },
    ],
  ],
  [
    'resources below one that is gone, and in a circle',
    {
      core: {
        ...GUILD_PACKAGE,
        masterData: {
          ...GUILD_PACKAGE.masterData,
          Clans: { ...GUILD_PACKAGE.masterData.Clans, parent: 'Gone' },
          Odd: { model: 'guild/GuildModel', parent: 'Even' },
          Even: { model: 'guild/GuildModel', parent: 'Odd' },
        },
      },
    },
    [
      { kind: 'parentOutsideNamespaces', resourceId: 'md_Clans', parentId: 'md_Gone', reason: 'missing' },
      { kind: 'parentOutsideNamespaces', resourceId: 'md_Odd', parentId: 'md_Even', reason: 'circular' },
      { kind: 'parentOutsideNamespaces', resourceId: 'md_Even', parentId: 'md_Odd', reason: 'circular' },
    ],
  ],
  [
    'two writers of one field',
    {
      core: {
        ...GUILD_PACKAGE,
        masterData: {
          ...GUILD_PACKAGE.masterData,
          Clans: {
            ...GUILD_PACKAGE.masterData.Clans,
            bindings: { ...GUILD_PACKAGE.masterData.Clans.bindings, 'metadata.text': 'Clan.title' },
          },
        },
      },
    },
    [
      { kind: 'boundFieldInvalid', resourceId: 'md_Clans', fieldName: 'metadata.text', reason: 'unknown' },
      { kind: 'masterDataBuildWarning', resourceId: 'md_Clans', reports: [{ kind: 'conflictingBindingWrites' }] },
    ],
  ],
  [
    'a transform over a property that is gone',
    {
      base: { types: { Clan } },
      core: {
        on: ['base'],
        overlays: {
          Clan: {
            of: 'base.Clan',
            actionPropertyTransforms: [
              {
                targetPropertyId: 'prop_gone',
                mode: 'replace',
                invocation: { target: { kind: 'unselected' }, arguments: [] },
              },
            ],
          },
        },
      },
    },
    [
      {
        kind: 'actionPropertyTransformTargetMissing',
        packageId: 'core',
        domainType: { typeId: 'dt_Clan' },
        targetPropertyId: 'prop_gone',
      },
    ],
  ],
])('%s', (_, packages, expected) => {
  const warnings = warningsOf(packages)
  expect(warnings).toHaveLength(expected.length)
  expect(warnings).toMatchObject(expected)
})
