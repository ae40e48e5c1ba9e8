import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId, PackageId, RESERVED_ID, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { followPlayerRows } from './follow-rows.ts'
import { withFieldBinding } from './replace-bindings.ts'

const game = requirePackage(
  buildProject({
    game: {
      types: {
        Item: { properties: { count: 'int64', isOwned: 'bool', note: 'string' } },
        Good: { properties: { own: { type: 'int64', name: 'count' }, flag: { type: 'bool', name: 'isOwned' } } },
      },
      userData: {
        Held: {
          model: 'mission/Counter',
          mount: 'Item',
          existencePropertyId: 'prop_isOwned',
          bindings: {
            name: 'Item.note',
            values: {
              kind: 'elementProjection',
              targetMountPath: mountPathOf('Item'),
              entries: [{ selectors: [], projections: [{ fieldName: 'value', targetPropertyId: 'prop_count' }] }],
            },
          },
          projectionBindings: [
            {
              kind: 'keyProjection',
              parameterName: 'name',
              targetMountPath: mountPathOf('Item'),
              targetPropertyId: 'prop_count',
            },
          ],
        },
      },
    },
  }),
  PackageId.trusted('game'),
)
const held = game.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Held')) ?? expect.fail('no resource')

test('what players have follows to properties of the same name, and what finds none stays', () => {
  const ownMountPath = MountPath.local(DomainTypeId.trusted('dt_Good'))
  const moved = followPlayerRows(held, { ownMountPath }, game)
  const [name, values] = moved.declaredBindings
  expect(moved).toMatchObject({ ownMountPath, existencePropertyId: 'prop_flag' })
  expect(name).toMatchObject({ source: { terminal: { mountPath: mountPathOf('Item'), propertyId: 'prop_note' } } })
  expect(values).toMatchObject({
    targetMountPath: ownMountPath,
    entries: [{ projections: [{ targetPropertyId: 'prop_own' }] }],
  })
  expect([...moved.projectionBindings]).toMatchObject([{ targetMountPath: ownMountPath, targetPropertyId: 'prop_own' }])
})

test('a name that leads to a row of the former type goes on leading there', () => {
  const binding = {
    kind: 'zuqRef',
    parameterName: KvxPropertyName.trusted('counterId'),
    zuqFormat: 'zuq:{counterName}',
    keyMappings: [
      {
        extractedKeyName: 'counterName',
        targetMountPath: MountPath.local(DomainTypeId.trusted('dt_Item')),
        targetKeyPropertyId: RESERVED_ID,
      },
    ],
  } as const
  const named = withFieldBinding(held, binding.parameterName, binding)
  const moved = followPlayerRows(named, { ownMountPath: MountPath.local(DomainTypeId.trusted('dt_Good')) }, game)
  expect(moved.declaredBindings.getPreferredByParameterName(binding.parameterName)).toEqual(binding)
})

test('a field keeps its place among the others', () => {
  const replaced = withFieldBinding(held, 'name', { kind: 'skip', parameterName: 'name' as never })
  expect(replaced.declaredBindings.toArray().map(({ kind }) => kind)).toEqual(['skip', 'elementProjection'])
  const removed = withFieldBinding(replaced, 'name', undefined)
  expect(removed.declaredBindings.toArray().map(({ kind }) => kind)).toEqual(['elementProjection'])
})
