import { expect, test } from 'vitest'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { applyResourceEdit } from './resource-commands.ts'

const game = PackageId.trusted('game')
const rateId = MasterDataResourceId.trusted('md_Rate')
const price = { properties: { price: 'int64', note: 'string' } }

const projectWith = (bindings: Readonly<Record<string, string>>) =>
  buildProject({
    game: {
      types: { Item: price, Goods: price },
      masterData: {
        Rate: { model: 'exchange/RateModel', mount: 'Item', bindings: { name: 'Item.id', ...bindings } },
        Part: { model: 'exchange/RateModel', parent: 'Rate', bindings: { lockTime: 'Item.price' } },
      },
    },
  })

const rateIn = (project: ReturnType<typeof projectWith>): MasterDataResource => {
  const rate = project.getPackage(game)?.masterDataResources.get(rateId)
  if (rate === undefined) throw new Error('The rate is missing')
  return rate
}

test('what others have bound to the old type meanwhile, and resources below, follow to the new one', () => {
  const base = rateIn(projectWith({}))
  const edited = withMembers(base, { ownMountPath: MountPath.local(DomainTypeId.trusted('dt_Goods')) })
  const changed = afterPackageCommands(
    projectWith({ metadata: 'Item.note' }),
    game,
    applyResourceEdit({ base, edited }),
  )
  const sources = [...(changed.getPackage(game)?.masterDataResources ?? [])].flatMap(({ declaredBindings }) =>
    declaredBindings.toArray().flatMap(getStructuralBindingSources),
  )
  expect(sources.map((source) => BindingSource.getMountPath(source))).toEqual(Array(3).fill(edited.ownMountPath))
})
