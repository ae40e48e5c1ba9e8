/*
 * These tests check that UI components keep up with the row ids they name. The same project is
 * built again and again with another id in its components, while the package "base" holds just the
 * row "gold". One test renames that row and compares the components with those of a project built
 * with the new id. The other builds them with an id that no row has and expects each mention to be
 * reported.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { unknownValuesOf } from '#core/rows/checks/unknown-values.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { buildProject } from '#fixtures/project-builder.ts'

const kinds = new EditedRows('base.Kind', 'base')
const game = PackageId.trusted('game')

const property = (name: string) => ({ kind: 'property', propertyId: name === 'id' ? 'id' : `prop_${name}` })
const literal = (value: string) => ({ kind: 'literal', value })
/**
 * Names the row directly in a value source, with no property of a row in between.
 */
const powerOf = (rowId: string) => ({
  kind: 'foreignRow',
  sourceDomainTypeId: 'dt_Kind',
  rowId,
  propertyId: 'prop_power',
})
/**
 * The sides keep their order, so an id can stand on the left as well as on the right.
 */
const comparison = (lhs: object, rhs: object) => ({ kind: 'comparison', operator: 'eq', lhs, rhs })

/** An extension of the type with the rows, a type that refers to it, and components of both. */
const projectWith = (id: string) =>
  buildProject({
    base: { types: { Kind: { properties: { power: 'int32' } } }, rows: { Kind: { gold: { power: 3 } } } },
    game: {
      on: ['base'],
      overlays: { Kind: { of: 'base.Kind' } },
      types: { Item: { properties: { kind: 'ref Kind', word: 'string', parts: { elements: { kind: 'ref Kind' } } } } },
      components: {
        Item: [
          { ...emptyUiComponentItem('label'), name: 'Power', source: powerOf(id) },
          {
            ...emptyUiComponentItem('gauge'),
            name: 'Band',
            max: { kind: 'tableBand', table: property('word'), position: powerOf(id), edge: 'upper' },
          },
          {
            ...emptyUiComponentItem('activeToggle'),
            name: 'Shine',
            condition: {
              kind: 'or',
              children: [
                comparison(property('kind'), literal(id)),
                { kind: 'not', child: comparison(literal(id), property('kind')) },
                comparison(property('word'), literal('gold')),
              ],
            },
          },
        ],
        'Item/parts': [
          {
            ...emptyUiComponentItem('interactable'),
            name: 'Part',
            condition: comparison(property('kind'), literal(id)),
          },
        ],
        Kind: [
          { ...emptyUiComponentItem('activeToggle'), name: 'Own', condition: comparison(property('id'), literal(id)) },
        ],
      },
    },
  })

// The comparison of "word" with "gold" is text and no reference, so it has to stay "gold" while
// the other mentions become "coin".
test('components follow a row that gets another id', () => {
  const rename = { type: 'PASTE_CELLS', renames: [kinds.rename('gold', 'coin')], changes: [] } as const
  const { project } = kinds.apply(projectWith('gold'), rename)
  const componentsIn = (one: typeof project) =>
    JSON.stringify(requirePackage(one, game).pkg.uiComponents.toSnapshotDto())
  // Item ids say nothing about the rename, so they are cut out of both texts before these are
  // compared.
  const withoutItemIds = (text: string) => text.replace(/"id":"[^"]*",/g, '')
  expect(withoutItemIds(componentsIn(project))).toBe(withoutItemIds(componentsIn(projectWith('coin'))))
  expect(unknownValuesOf(game, project)).toEqual([])
})

test('a component that names no row is found', () => {
  // "Shine" comes twice because two of its conditions name the row; its text "gold" is not
  // reported.
  const found = unknownValuesOf(game, projectWith('copper'))
  expect(found.map(({ place, text }) => 'itemName' in place && `${place.itemName}: ${text}`)).toEqual([
    'Power: copper',
    'Band: copper',
    'Shine: copper',
    'Shine: copper',
    'Part: copper',
    'Own: copper',
  ])
})
