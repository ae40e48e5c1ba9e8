import { expect, test } from 'vitest'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { createMasterDataResource } from './create/create-resource.ts'
import { applyResourceEdit } from './resource-commands.ts'

const game = PackageId.trusted('game')
const [rateId, partId] = [MasterDataResourceId.trusted('md_Rate'), MasterDataResourceId.trusted('md_Part')]
const price = { properties: { price: 'int64', note: 'string' } }

type Bindings = Readonly<Record<string, string>>

const projectWith = (type: 'Item' | 'Goods', ofRate: Bindings, ofPart: Bindings = {}): Project =>
  buildProject({
    game: {
      types: { Item: price, Goods: price },
      masterData: {
        Rate: { model: 'exchange/RateModel', mount: type, bindings: { name: `${type}.id`, ...ofRate } },
        Part: { model: 'exchange/RateModel', parent: 'Rate', bindings: { lockTime: `${type}.price`, ...ofPart } },
      },
      userData: { Waiting: { model: 'exchange/Await', master: 'Rate', bindings: { count: `${type}.price` } } },
    },
  })

const resourceIn = (project: Project, id: MasterDataResourceId): MasterDataResource =>
  project.getPackage(game)?.masterDataResources.get(id) ?? expect.unreachable('the resource is there')

/** The rows that each binding of the package reads or writes. */
const boundRowsIn = (project: Project) =>
  Array.from(project.getPackage(game)?.iterateResources() ?? []).flatMap(({ declaredBindings }) =>
    declaredBindings
      .toArray()
      .flatMap(getStructuralBindingSources)
      .map((source) => BindingSource.getMountPath(source)),
  )

const goods = MountPath.local(DomainTypeId.trusted('dt_Goods'))

test('what others have bound to the old type meanwhile, resources below and player data follow to the new one', () => {
  const base = resourceIn(projectWith('Item', {}), rateId)
  const edited = withMembers(base, { ownMountPath: goods })
  const present = projectWith('Item', { metadata: 'Item.note' })
  const changed = afterPackageCommands(present, game, applyResourceEdit({ base, edited }))
  expect(boundRowsIn(changed)).toEqual(Array(4).fill(goods))
})

test('what is bound to the rows above follows when others have chosen another type there', () => {
  const base = resourceIn(projectWith('Item', {}), partId)
  const edited = resourceIn(projectWith('Item', {}, { metadata: 'Item.note' }), partId)
  const edit = { base, edited, rows: MountPath.local(DomainTypeId.trusted('dt_Item')) }
  const changed = afterPackageCommands(projectWith('Goods', {}), game, applyResourceEdit(edit))
  expect(boundRowsIn(changed)).toEqual(Array(4).fill(goods))
})

test('a new resource reads the rows that others have chosen above it meanwhile', () => {
  const resource = resourceIn(projectWith('Item', {}), partId)
  const rowsAbove = MountPath.local(DomainTypeId.trusted('dt_Item'))
  const present = projectWith('Goods', {})
  const created = createMasterDataResource({
    resource: { ...resource, id: MasterDataResourceId.trusted('md_New') },
    rowsAbove,
  })
  expect(boundRowsIn(afterPackageCommands(present, game, created))).toEqual(Array(4).fill(goods))
})
