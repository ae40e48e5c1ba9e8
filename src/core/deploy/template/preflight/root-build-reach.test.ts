import { expect, test } from 'vitest'
import { NamespaceDeployProperties } from '#core/deploy/build/namespaces/namespace-deployment.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { GUILD_PACKAGE, guildProject } from '#fixtures/guild-project.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { rootBuildReach } from './root-build-reach.ts'
import { collectMasterDataDeployRowFailures } from './row-read-failures.ts'

function reachOf(core: ShortPackage) {
  const project = guildProject(core)
  const pkg = project.getPackage(PackageId.trusted('core'))
  const root = pkg?.masterDataResources.get(MasterDataResourceId.trusted('md_Guilds'))
  if (pkg === undefined || root === undefined) throw new Error('The project has the namespace')
  const deployed = { project, catalog, pkg }
  return rootBuildReach(deployed, root, NamespaceDeployProperties.forPackageRoot(deployed, root))
}

const { masterData } = GUILD_PACKAGE
const { Guilds, Clans } = masterData

test.each<[string, ShortPackage, object]>([
  ['built', GUILD_PACKAGE, { kind: 'built', trace: { result: { isEmpty: false } } }],
  ['without master data', { masterData: { Guilds } }, { kind: 'noMasterData' }],
  [
    'below something else than a namespace',
    { masterData: { Guilds: { model: 'guild/RoleModel' } } },
    { kind: 'unchecked', why: { kind: 'notUnderNamespace' } },
  ],
  [
    'below a namespace without a name',
    { ...GUILD_PACKAGE, masterData: { ...masterData, Guilds: { model: 'guild/Namespace' } } },
    { kind: 'unchecked', why: { kind: 'namespaceNotDeployed', deployment: { kind: 'nameMissing' } } },
  ],
  [
    'beside a resource that cannot be built',
    { ...GUILD_PACKAGE, masterData: { ...masterData, Clans: { ...Clans, mount: 'Gone' } } },
    {
      kind: 'unchecked',
      why: {
        kind: 'resourcesBlocked',
        blockers: [{ resourceId: 'md_Clans' }, { resourceId: 'md_Master' }, { resourceId: 'md_Member' }],
      },
    },
  ],
])('rows %s', (_, core, expected) => {
  expect(reachOf(core)).toMatchObject(expected)
})

test('rows on which packages disagree are told at the resources that read them', () => {
  const same = { on: ['base'], rows: { 'base.Clan': { red: { title: 'Red' } } } }
  const project = buildProject({
    base: { types: GUILD_PACKAGE.types },
    first: same,
    second: same,
    core: { on: ['base'], overlays: { Clan: { of: 'base.Clan' } }, masterData },
  })
  const pkg = project.getPackage(PackageId.trusted('core'))
  if (pkg === undefined) throw new Error('The project has the package')
  const { byResource, packageFailure } = collectMasterDataDeployRowFailures(pkg, project)
  expect(packageFailure).toBeUndefined()
  expect(byResource.get(MasterDataResourceId.trusted('md_Clans'))).toMatchObject({ code: 'hostMapping.rowsConflicted' })
  expect(byResource.has(MasterDataResourceId.trusted('md_Guilds'))).toBe(false)
})
