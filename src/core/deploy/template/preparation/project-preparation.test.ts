/*
 * Checks what preflight counts as deployable when packages are held back by a missing row, have no
 * resources, or collide in their stack names. The second test passes its own function for the
 * templates, so that just the package names make a difference.
 */
import { expect, test } from 'vitest'
import { serializeDeployTemplate } from '#core/deploy/template/template-yaml.ts'
import { Package, PackageCollection } from '#core/model/packages/package.ts'
import { Project } from '#core/model/project/project.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { GUILD_PACKAGE, guildProject } from '#fixtures/guild-project.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { buildDeployProjectPreparation, DeployPreflight, prepareDeployProject } from './project-preparation.ts'

test('a namespace that waits for its row keeps its package back, and packages without resources are left out', () => {
  // No rows are given for `Game`, so the namespace mounted on it has nothing to be built from; the
  // package becomes a blocking entry and is not counted as deployable.
  const Guilds = { ...GUILD_PACKAGE.masterData.Guilds, mount: 'Game' }
  const project = guildProject({ types: { Game: {} }, masterData: { Guilds } }, { empty: {} })
  const { preflight } = prepareDeployProject(project, catalog)
  expect(preflight).toMatchObject({
    blockingEntries: [{ packageId: 'core' }],
    requiredMasterDataEntries: [
      { packageId: 'core', resourceId: 'md_Guilds', service: 'guild', modelName: 'Namespace' },
    ],
    deployablePackageCount: 0,
    excludedPackageNames: ['empty'],
  })
  expect(DeployPreflight.sendsNothing(preflight)).toBe(true)
})

test('packages that would share a stack are not sent', () => {
  const packages = ['my game', 'my-game', 'other'].map((name, index) =>
    Package.createLocal(PackageId.trusted(`p${index}`), PackageName.trusted(name)),
  )
  const project = new Project(Result.unwrap(PackageCollection.from(packages)))
  const template = serializeDeployTemplate(new Map(), [])
  // `my game` and `my-game` collide, and both are refused rather than the first one winning: of
  // three ready packages one remains.
  expect(buildDeployProjectPreparation(project, () => ({ kind: 'ready', template })).preflight).toMatchObject({
    deployablePackageCount: 1,
    stackNameRefusals: [{ packageId: 'p0' }, { packageId: 'p1' }],
  })
})
