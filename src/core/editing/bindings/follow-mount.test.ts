import { expect, test } from 'vitest'
import { analyzeMasterDataResourceCandidate } from '#core/deploy/rows/package-analysis.ts'
import { extendMountedType } from '#core/editing/resources/extend-mounted-type.ts'
import { applyResourceEdit } from '#core/editing/resources/resource-commands.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { masterDataResourceBindingProblems } from '#core/validation/resources/resource-problems.ts'
import { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { followMount } from './follow-mount.ts'

const game = PackageId.trusted('game')
const goods = DomainTypeId.trusted('dt_Goods')
const behindReference = {
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'idRef',
      refChain: [
        {
          refPropertyId: 'prop_kind',
          targetMountPath: { kind: 'dependency', firstHopPackageId: 'base', typeId: 'dt_Kind' },
        },
      ],
      propertyId: 'prop_note',
    },
  },
}
const readOfParent = {
  kind: 'domainProperty',
  source: {
    scopes: [{ kind: 'parent', parentResourceId: 'md_Rate' }],
    terminal: {
      kind: 'direct',
      mountPath: { kind: 'dependency', firstHopPackageId: 'base', typeId: 'dt_Item' },
      propertyId: 'prop_price',
    },
  },
}

const project = buildProject({
  base: {
    types: {
      Kind: { properties: { note: 'string' } },
      Item: { properties: { label: 'string', price: 'int64', count: 'int64', kind: 'ref Kind' } },
    },
  },
  game: {
    on: ['base'],
    types: {
      // The count has a type that cannot stand for the old one, and there is no label.
      Goods: {
        properties: {
          price: { type: 'int32', id: 'prop_cost' },
          count: { type: 'string', id: 'prop_number' },
          kind: { type: 'ref Kind', id: 'prop_sort' },
        },
      },
    },
    masterData: {
      Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } },
      Rate: {
        model: 'exchange/RateModel',
        parent: 'Shop.rateModels.0',
        mount: 'base.Item',
        bindings: { name: 'base.Item.id', metadata: 'base.Item.label', lockTime: behindReference },
        groups: {
          consumeActions: {
            action: 'KvxInventory:ConsumeSimpleItemsByUserId',
            request: { 'consumeCounts[0].count': 'base.Item.price', 'consumeCounts[1].count': 'base.Item.count' },
          },
        },
      },
      Below: { model: 'exchange/RateModel', parent: 'Rate.others.0', bindings: { metadata: readOfParent } },
    },
  },
})

const sourcesOf = (resource: MasterDataResource): readonly BindingSource[] => [
  ...resource.declaredBindings.toArray().flatMap(getStructuralBindingSources),
  ...MasterDataResource.programScopes(resource).flatMap(({ program }) =>
    program ? ActionProgram.collectSources(program) : [],
  ),
]

function changed(bound: ProjectPackage, typeId: DomainTypeId) {
  const resource = bound.pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Rate'))
  if (resource === undefined) throw new Error('The resource is missing')
  const { pkg, project: present } = bound
  const change = { resource, mountPath: MountPath.local(typeId), bound }
  const followed = followMount(change)
  const analysis = analyzeMasterDataResourceCandidate({ pkg, project: present, catalog, resource: followed })
  const strays = masterDataResourceBindingProblems(analysis).flatMap((source) => {
    const issue = source.kind === 'bindingWarning' ? source.issue : undefined
    const isStray = issue?.kind === 'sourceStateWarning' && issue.code === 'bindingSourceUnresolvable'
    return isStray ? [issue.parameterName] : []
  })
  return { base: resource, followed, strays }
}

test('all that a resource reads follows it to an extension of its type', () => {
  const mountPath = {
    kind: 'dependency',
    firstHopPackageId: PackageId.trusted('base'),
    typeId: DomainTypeId.trusted('dt_Item'),
  } as const
  const edited = afterPackageCommands(project, game, extendMountedType(mountPath))
  const extension =
    edited
      .getPackage(game)
      ?.domainTypes.toArray()
      .find(({ kind }) => kind === 'overlay')?.id ?? goods
  const { base, followed, strays } = changed(requirePackage(edited, game), extension)
  expect(strays).toEqual([])
  expect(JSON.stringify(MasterDataResource.toSnapshotDto(followed))).not.toContain('dt_Item')

  const applied = afterPackageCommands(edited, game, applyResourceEdit({ base, edited: followed }))
  const below = applied.getPackage(game)?.masterDataResources.get(MasterDataResourceId.trusted('md_Below'))
  expect(below && sourcesOf(below)).toMatchObject([
    { terminal: { mountPath: { typeId: extension }, propertyId: 'prop_price' } },
  ])
})

test('what another type has under the same name is taken, and the rest is told', () => {
  const { followed, strays } = changed(requirePackage(project, game), goods)
  expect(sourcesOf(followed).map(({ terminal }) => terminal)).toMatchObject([
    { mountPath: { typeId: goods }, propertyId: 'id' },
    { propertyId: 'prop_label' },
    { refChain: [{ refPropertyId: 'prop_sort' }] },
    { mountPath: { typeId: goods }, propertyId: 'prop_cost' },
    { propertyId: 'prop_count' },
  ])
  expect(strays).toEqual(['metadata', 'consumeCounts[1].count'])
})
