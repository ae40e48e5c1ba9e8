/*
 * Checks which repair is proposed for player data that the game does not read. Each case builds a
 * project around a resource called `Asked`, finds what is wrong with it, and compares the proposed
 * step or the resources that keep it out.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { findUnreadUserData } from '#core/transforms/binding-checks/user-data/unread-user-data.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { withStep } from './repair-steps.ts'

const properties = {
  value: { type: 'int32', bindingHint: 'userData' },
  isOwned: { type: 'bool', bindingHint: 'userData' },
}

const stamina = { model: 'stamina/Stamina', bindings: { value: 'Item.value' } }
/**
 * Has no master data and no bindings; its existence flag is the only thing it writes.
 */
const unloadable = { model: 'inventory/SimpleInventory', mount: 'Item', existencePropertyId: 'prop_isOwned' }

// `Below` names `Asked` as its parent, so `Asked` is emptied and kept; without such a child it is
// removed. In the last case the step belongs to `First`, which keeps `Asked` out.
test.each<[string, ShortPackage['userData'], object]>([
  [
    'that lacks its master data belongs to it',
    { Above: { ...stamina, mount: 'Item', master: 'Staminas' }, Asked: { ...stamina, parent: 'Above' } },
    { step: { kind: 'link', masterResourceId: 'md_Staminas', refusals: [] } },
  ],
  ['that the client cannot load is removed', { Asked: unloadable }, { step: { kind: 'remove' } }],
  [
    'that others need writes nothing',
    { Asked: unloadable, Below: { ...stamina, master: 'Staminas', parent: 'Asked' } },
    { step: { kind: 'unbind', edited: { id: 'ud_Asked' } } },
  ],
  [
    'that others keep out is mended there',
    { First: { ...unloadable, master: 'Staminas' }, Asked: { ...stamina, mount: 'Item' } },
    { refusers: [{ resource: { resourceId: 'ud_First' }, step: { kind: 'remove' } }] },
  ],
])('player data %s', (_, userData, expected) => {
  // `Staminas` exists in every case, so `remove` and `unbind` also show that no link to it would
  // have helped.
  const project = buildProject({
    game: {
      types: { Item: { properties } },
      masterData: { Staminas: { model: 'stamina/StaminaModel', mount: 'Item' } },
      userData,
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Asked')) ?? expect.fail('no resource')
  // A case whose data is read has no finding and would prove nothing, so it fails here.
  const finding = findUnreadUserData({ resource, bound, catalog }) ?? expect.fail('The data is read')
  expect(withStep(finding, { resource, bound, catalog })).toMatchObject(expected)
})
