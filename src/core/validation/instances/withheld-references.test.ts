import { expect, test } from 'vitest'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { deployWithheldReferences } from './withheld-references.ts'

test('a reference to a row that a later package hides is told where it stands, and counts where master data follows it', () => {
  const project = buildProject({
    game: {
      types: { Clan: {}, Role: { properties: { clan: 'ref Clan' } }, Note: { properties: { clan: 'ref Clan' } } },
      rows: { Clan: { red: {}, blue: {} }, Role: { master: { clan: 'red' } }, Note: { first: { clan: 'red' } } },
      masterData: {
        Guilds: { model: 'guild/Namespace', bindings: { name: 'static guilds' } },
        Clans: { model: 'guild/GuildModel', parent: 'Guilds', mount: 'Clan', bindings: { name: 'Clan.id' } },
        Roles: { model: 'guild/RoleModel', parent: 'Clans', mount: 'Role', bindings: { name: 'Role.id' } },
      },
    },
    event: { on: ['game'], changes: { 'game.Clan': { red: 'hidden' } } },
  })
  const references = deployWithheldReferences({ project, catalog })
  expect(references).toMatchObject([
    { rowId: 'master', refId: 'red', tier: 'error', withheldBy: [{ packageId: 'event', withholds: ['hides'] }] },
    { rowId: 'first', refId: 'red', tier: 'notice' },
  ])
  const counts = Array.from(project, (pkg) => collectPackageValidationDetails({ pkg, project, catalog }).counts)
  // The package that hides the row can end it too.
  expect(counts).toMatchObject([
    { masterDataRowErrorCount: 1, packageIssueCount: 0 },
    { masterDataRowErrorCount: 0, packageIssueCount: 1 },
  ])
})
