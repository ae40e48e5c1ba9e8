/*
 * Checks that properties added to a shipped feature's type gather in a single extension of the
 * game package, and that adding them leaves deploy templates and the package report undisturbed.
 */
import { expect, test } from 'vitest'
import { prepareDeployProject } from '#core/deploy/template/preparation/project-preparation.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures, withOwnProperty } from '#fixtures/shipped-features.ts'

const game = PackageId.trusted('game')

/**
 * An entry that is not ready contributes its kind, so a template that stops being ready shows up
 * as a difference.
 */
const templatesOf = (project: Project) =>
  prepareDeployProject(project, catalog).entries.map(({ preparation }) =>
    preparation.kind === 'ready' ? preparation.template.yaml : preparation.kind,
  )

test('own properties of a feature stand in one extension, whoever adds the first', async () => {
  const before = await gameWithFeatures({ rows: FIRST_ROWS })
  // Each step adds to the project that the step before returned, so the second property meets an
  // extension that already exists.
  const after = ['rarity', 'weight'].reduce(withOwnProperty, before)
  const { pkg } = requirePackage(after, game)
  expect(
    Array.from(pkg.domainTypes, ({ name, declared }) => [
      name,
      Array.from(declared.values(), (property) => `${property.name} ${property.bindingHint}`),
    ]),
  ).toEqual([['Item', ['rarity assetDelivery', 'weight assetDelivery']]])
  // Adding weight first must give the same type ids as adding rarity first, so the id cannot
  // depend on the property.
  const ids = (project: Project) => [...requirePackage(project, game).pkg.domainTypes.keys()]
  expect(ids(withOwnProperty(before, 'weight'))).toEqual(ids(after))
  expect(templatesOf(after)).toEqual(templatesOf(before))
  expect(packageReport({ pkg, project: after, catalog }).subjects).toEqual([])
})
