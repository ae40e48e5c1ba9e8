/*
 * Checks how edits of a resource are compared and merged field by field. Small generated revisions
 * of one resource are merged, and the outcome is held against an expectation worked out name by
 * name from the plain values. Fixed resources of both kinds then cover their other members, and
 * the last test the several ways to fill one field.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  masterDataResource,
  STORED_MASTER_DATA,
  STORED_USER_DATA,
  userDataResource,
} from '#fixtures/stored-resources.ts'
import {
  changedFields,
  contestedFields,
  filledModelFields,
  rebaseResource,
  withFieldsOf,
  withoutModelField,
} from './edited-fields.ts'

const FIELDS = ['name', 'price', 'limits', 'rewards']

const constant = (parameterName: string, value: unknown) => ({ kind: 'static', parameterName, value })

/** A resource by the values of its fields; those of a list are bound element by element. */
const resourceOf = (values: Readonly<Record<string, number>>, fields: object = {}): MasterDataResource =>
  masterDataResource('items', {
    declaredBindings: Object.entries(values).flatMap(([name, value]) =>
      name === 'rewards'
        ? Array.from({ length: value }, (_, index) => constant(`rewards[${index}].count`, value))
        : [constant(name, value)],
    ),
    ...fields,
  })

/**
 * Few names and values from 1 to 3 make equal, differing and absent fields all likely, so that the
 * three revisions often meet in one field.
 */
const valuesOf = fc.dictionary(fc.constantFrom(...FIELDS), fc.integer({ min: 1, max: 3 }))

test('what others change in other fields is there after the edit, and what the edit changes too', () => {
  fc.assert(
    fc.property(valuesOf, valuesOf, valuesOf, (before, after, others) => {
      const [base, edited, present] = [before, after, others].map((values) => resourceOf(values))
      // Only narrows the types, since the list mapped above has three items.
      if (!base || !edited || !present) return
      const merged = rebaseResource({ base, edited, present })
      const expected = Object.fromEntries(
        FIELDS.flatMap((name) => {
          // With price 1 before: an edit that leaves 1 yields to the others' 3, an edit to 2 wins
          // over it, and an edit that removes price leaves it out.
          const value = before[name] === after[name] ? others[name] : after[name]
          return value === undefined ? [] : [[name, value]]
        }),
      )
      // Compared by field, so the order in which the merge puts different fields does not matter.
      expect(changedFields({ base: merged, edited: resourceOf(expected) })).toEqual([])
      const contested = FIELDS.filter(
        (name) => before[name] !== after[name] && before[name] !== others[name] && after[name] !== others[name],
      )
      expect(contestedFields({ base, edited, present }).toSorted()).toEqual(
        contested.map((name) => `model.${name}`).toSorted(),
      )
    }),
  )
})

test('all that a resource holds can be taken from another revision of it, and is told when it changes', () => {
  const kinds = [
    { full: masterDataResource('items', STORED_MASTER_DATA), empty: masterDataResource('items') },
    { full: userDataResource('items', STORED_USER_DATA), empty: userDataResource('items') },
  ]
  for (const { full, empty } of kinds) {
    const fields = changedFields({ base: empty, edited: full })
    const filled = withFieldsOf(empty, full, fields)
    expect(changedFields({ base: filled, edited: full })).toEqual([])
    // The way back: taking the same fields from the empty resource must clear each of them.
    expect(changedFields({ base: withFieldsOf(filled, empty, fields), edited: empty })).toEqual([])
  }
})

test('a program, a mount and a binding of one field are one thing', () => {
  const program = { kind: 'domainProperty' }
  const base = resourceOf({ price: 1 })
  const edited = resourceOf({}, { actionPropertyBindings: [{ propertyName: 'price', program }] })
  expect(changedFields({ base, edited })).toEqual(['model.price'])
  // The present price 2 goes although it is a binding and the edit holds a program, because both
  // belong to model.price.
  expect(rebaseResource({ base, edited, present: resourceOf({ price: 2, name: 1 }) })).toMatchObject({
    actionPropertyBindings: [{ propertyName: 'price' }],
    declaredBindings: resourceOf({ name: 1 }).declaredBindings,
  })
  expect(filledModelFields(edited)).toEqual(['price'])
  expect(changedFields({ base: resourceOf({}), edited: withoutModelField(edited, 'price') })).toEqual([])
})
