/*
 * Checks what the editor offers as the type of a property. One part covers targets of references:
 * which types are listed, in which order, and under whose name. The other covers the menu of
 * types, its exclusions, its round trip between choice and type, and the change of an element
 * type. The shared project at the top serves the first test, and tests that need rows or deeper
 * extension build their own.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import {
  buildPropertyTypeOptionGroups,
  choiceOfType,
  propertyTypeOfChoice,
  withElementType,
} from './property-type-options.ts'
import { likelyTargetsFirst, listRefTargetChoicesInPackage, refTargetNames } from './ref-target-choices.ts'

/**
 * `Twin` exists in both packages below `game`, and `Note` in `base` and in `game` itself, so each
 * makes one case of an unclear name.
 */
const project = buildProject({
  base: { types: { Item: { properties: { price: 'int32', tags: 'ref Item[]' } }, Twin: {}, Note: {}, Seller: {} } },
  shop: { types: { Twin: { id: 'dt_other' } } },
  game: {
    on: ['base', 'shop'],
    types: { Note: { id: 'dt_note' }, Empty: {} },
    overlays: { Thing: { of: 'base.Item' } },
  },
})
const { pkg: game } = requirePackage(project, PackageId.trusted('game'))

test('references may point at own types and at types of others whose names are clear', () => {
  const choices = listRefTargetChoicesInPackage(game, project)
  // Sorted by `name`, not by what is shown: `Thing` stands second because its root is called
  // `Item`.
  expect(choices.map(({ name, displayName }) => [name, displayName])).toEqual([
    ['Empty', 'Empty'],
    ['Item', 'Thing'],
    ['Note', 'Note'],
    ['Seller', 'Seller'],
  ])
  // The name alone would not tell the two notes apart; the id proves that the own one was kept.
  expect(choices.find(({ name }) => name === 'Note')?.id).toBe('dt_note')
})

test('the type to whose rows the values of a reference lead is proposed first', () => {
  // The declared target `Gone` does not exist, so the order can come from the stored value
  // `member` alone.
  const shop = buildProject({
    shop: {
      types: { Area: {}, Role: {}, Guild: { properties: { role: 'ref Gone' } } },
      rows: { Area: { north: {} }, Role: { member: {} }, Guild: { clan: { role: 'member' } } },
    },
  })
  const { pkg } = requirePackage(shop, PackageId.trusted('shop'))
  const targets = listRefTargetChoicesInPackage(pkg, shop)
  const property = { domainTypeId: DomainTypeId.trusted('dt_Guild'), propertyId: PropertyId.trusted('prop_role') }
  const likely = likelyTargetsFirst(targets, { packageId: pkg.id, ...property }, shop)
  // `Role` has one matching row and the others none, so `Area` and `Guild` stay in order of name
  // behind it.
  expect(likely.map(({ name }) => name)).toEqual(['Role', 'Area', 'Guild'])
})

test('an inherited reference calls its type as its package does, unless the reader extends that type', () => {
  // Reads `later`, which is declared below; that works because the function is first called after
  // the project is built.
  const names = (readerId: string) => {
    const { pkg: reader } = requirePackage(later, PackageId.trusted(readerId))
    return refTargetNames(requirePackage(later, game.id).pkg, later, reader).get(DomainTypeId.trusted('dt_Item'))
  }
  const later = buildProject({
    base: { types: { Item: {} } },
    game: { on: ['base'], overlays: { Thing: { of: 'base.Item' } } },
    event: { on: ['game'] },
    season: { on: ['game'], overlays: { Prize: { of: 'game.Thing' } } },
  })
  // `event` extends nothing and gets the name from `game`, while `season` has its own extension
  // and sees `Prize`.
  expect([names('event'), names('season')]).toEqual(['Thing', 'Prize'])
})

test('the menu of types leaves out what a place excludes, and groups without any', () => {
  const actions = ['verifyAction', 'consumeAction', 'acquireAction'] as const
  // With these three excluded, the group that held them must vanish instead of staying as an empty
  // heading.
  expect(buildPropertyTypeOptionGroups({ excluded: actions }).map(({ key }) => key)).toEqual(['primitive', 'complex'])
})

test('each choice of the menu gives a type that the menu marks as that choice', () => {
  for (const { options } of buildPropertyTypeOptionGroups()) {
    for (const { value } of options) {
      // List and single form must lead back to the same choice, so being a list is no part of the
      // choice.
      for (const isList of [false, true]) {
        const type = propertyTypeOfChoice(value, isList)
        expect(choiceOfType(type as Parameters<typeof choiceOfType>[0])).toBe(value)
      }
    }
  }
})

test('a list stays a list when it gets another target', () => {
  const elementType = { kind: 'ref', targetTypeId: DomainTypeId.trusted('dt_Item') } as const
  // The first case replaces the type outright; the second keeps the list around the new element
  // type.
  expect(withElementType({ kind: 'ref' }, elementType)).toEqual(elementType)
  expect(withElementType({ kind: 'list' }, elementType)).toEqual({ kind: 'list', elementType })
})
