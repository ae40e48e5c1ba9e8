import { expect, test } from 'vitest'
import { NamespaceDeployProperties } from '#core/deploy/build/namespaces/namespace-deployment.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { GUILD_PACKAGE, guildProject } from '#fixtures/guild-project.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { createDeployReferenceReads, unsentReferenceReadsOf } from './reference-reads.ts'
import { rootBuildReach } from './root-build-reach.ts'

const { masterData } = GUILD_PACKAGE
const project = guildProject({
  types: { Item: {}, Clan: { properties: { item: 'ref Item', other: 'ref Item' } } },
  rows: { Item: { sword: {} }, Clan: { red: { item: 'gone' }, blue: { item: 'sword' } } },
  masterData: {
    ...masterData,
    Clans: { ...masterData.Clans, bindings: { ...masterData.Clans.bindings, metadata: 'Clan.item' } },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('core'))
const guilds = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Guilds'))
if (guilds === undefined) throw new Error('The package has the namespace')
const root = bindMasterDataResource(pkg.structure, guilds)

const deployed = { project, catalog, pkg }
const reads = unsentReferenceReadsOf(
  rootBuildReach(deployed, guilds, NamespaceDeployProperties.forPackageRoot(deployed, guilds)),
)
const cells = reads === 'unchecked' ? [] : reads.flatMap(({ cell }) => (cell.kind === 'known' ? [cell] : []))

const source: RowSourceCoordinate = {
  kind: 'ordinary',
  type: { packageId: pkg.id, domainTypeId: DomainTypeId.trusted('dt_Clan') },
}
const property = (name: string) => ({
  id: PropertyId.trusted(`prop_${name}`),
  type: { kind: 'ref', targetTypeId: DomainTypeId.trusted('dt_Item') } as const,
})

test('a reference that no sent row has is sent as it is', () => {
  expect(cells).toMatchObject([{ propertyId: 'prop_item', row: { rowKey: 'row_red' } }])
  const { classify } = createDeployReferenceReads(deployed, [{ root, reads }])
  expect(classify(source, property('item'), cells)).toBe('value')
  expect(classify(source, property('item'), [])).toBe('none')
})

test('below a root that was not built only the properties are open that it reads', () => {
  const { classify } = createDeployReferenceReads(deployed, [{ root, reads: 'unchecked' }])
  expect(classify(source, property('item'), cells)).toBe('unchecked')
  expect(classify(source, property('other'), [])).toBe('none')
})
