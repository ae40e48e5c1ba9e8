import { expect, test } from 'vitest'
import { prepareDeployProject } from '#core/deploy/template/preparation/project-preparation.ts'
import { commitPackageMutation } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures } from '#fixtures/shipped-features.ts'
import { addHostedMasterDataProperty } from './hosted-property.ts'

const game = PackageId.trusted('game')
const ITEM = { packageId: PackageId.trusted('items'), domainTypeId: DomainTypeId.trusted('dt_Item') }
const hosting = { hostPackageId: game, sourceRoute: { direct: ITEM, canonical: ITEM } }

function withProperty(project: Project, name: string): Project {
  const property = { id: PropertyId.trusted(`prop_${name}`), name, preferredHint: 'assetDelivery' } as const
  const command = addHostedMasterDataProperty({ hosting, property })
  const added = Result.unwrap(command({ ...requirePackage(project, game), catalog }))
  return Result.unwrap(commitPackageMutation(project, game, added))
}

const templatesOf = (project: Project) =>
  prepareDeployProject(project, catalog).entries.map(({ preparation }) =>
    preparation.kind === 'ready' ? preparation.template.yaml : preparation.kind,
  )

test('own properties of a feature stand in one extension, whoever adds the first', async () => {
  const before = await gameWithFeatures({ rows: FIRST_ROWS })
  const after = ['rarity', 'weight'].reduce(withProperty, before)
  const { pkg } = requirePackage(after, game)
  expect(
    Array.from(pkg.domainTypes, ({ name, declared }) => [
      name,
      Array.from(declared.values(), (property) => `${property.name} ${property.bindingHint}`),
    ]),
  ).toEqual([['Item', ['rarity assetDelivery', 'weight assetDelivery']]])
  const ids = (project: Project) => [...requirePackage(project, game).pkg.domainTypes.keys()]
  expect(ids(withProperty(before, 'weight'))).toEqual(ids(after))
  expect(templatesOf(after)).toEqual(templatesOf(before))
  expect(packageReport({ pkg, project: after, catalog }).subjects).toEqual([])
})
