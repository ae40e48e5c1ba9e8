/*
 * Checks the schema that reads a service's master data file: what a valid file turns into, and
 * which issues an invalid one reports. Small builders supply valid elements, and each test
 * overrides just the fields it is about. Issues are compared as complete lists of texts, so a
 * superfluous or misplaced one fails a test too.
 */
import { expect, test } from 'vitest'
import { createMasterDataJsonSchema } from './master-data-format.ts'

const table = (fields: object) => ({
  name: 'values',
  type: 'int32',
  minimumItems: 1,
  maximumItems: 1024,
  minimumValue: 1,
  maximumValue: 2147483646,
  ...fields,
})

/**
 * The default maximum of 100 is what a minimum of 101 breaks below.
 */
const model = (fields: object) => ({
  name: 'staminaModels',
  type: 'stamina::StaminaModel',
  minimumItems: 1,
  maximumItems: 100,
  ...fields,
})

const file = (...elements: object[]) => ({
  hasMasterData: true,
  type: 'CurrentStaminaMaster',
  format: { version: '2019-02-14', elements },
})

/**
 * Gives `undefined` for a file that parses, so a row that expects issues cannot pass by accident.
 */
const issuesOf = (json: unknown) =>
  createMasterDataJsonSchema()
    .safeParse(json)
    .error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`)

test('a service without master data has no format', () => {
  expect(createMasterDataJsonSchema().parse({ hasMasterData: false })).toBeUndefined()
})

test('a format gives its elements with their keys and models', () => {
  const format = createMasterDataJsonSchema().parse(
    file(model({ name: 'StaminaModels', children: [table({ type: 'int64', maximumValue: '9223372036854775807' })] })),
  )
  expect(format).toMatchObject({ masterDataModelName: 'CurrentStaminaMaster', version: '2019-02-14' })
  const [element] = format?.elements ?? []
  // The key comes from the name with its first letter lowered, while the name itself stays as
  // written.
  expect(element).toMatchObject({
    name: 'StaminaModels',
    jsonKey: 'staminaModels',
    modelRef: { kind: 'model', service: 'stamina', model: 'StaminaModel' },
  })
  // The bound stays a text because a JavaScript number cannot hold this integer exactly.
  expect(element?.children?.[0]?.maximumValue).toBe('9223372036854775807')
  expect(element?.children?.[0]?.modelRef).toBeUndefined()
})

// The last row shows how far checking goes on after an issue. The element's own 101 to 100 bounds
// are reported although its children are refused. The second `rates` is not called a duplicate,
// because the first was refused and no longer takes part. `Others` clashes with `others` since
// both give the same key, and the later one is reported.
test.each([
  ['a flag that is a text', { hasMasterData: 'true' }, ['hasMasterData: hasMasterData must be a boolean']],
  [
    'top-level elements that are no single model',
    file(model({ type: '[]stamina::StaminaModel' }), table({})),
    [0, 1].map(
      (index) => `format.elements.${index}.type: a top-level master data element must refer to a single model`,
    ),
  ],
  [
    'the key of the version',
    file(model({ name: 'version' })),
    ['format.elements.0.name: the key "version" is taken by the version of the format'],
  ],
  [
    'every issue of the file at once',
    file(
      model({
        minimumItems: 101,
        children: [
          table({ type: 'string' }),
          table({ name: 'rates', minimumValue: '9223372036854775807' }),
          table({ name: 'rates' }),
        ],
      }),
      model({ name: 'no name' }),
      model({ name: 'others' }),
      model({ name: 'Others' }),
    ),
    [
      'format.elements.0.children.0.minimumValue: minimumValue is only valid for numeric primitive elements',
      'format.elements.0.children.0.maximumValue: maximumValue is only valid for numeric primitive elements',
      'format.elements.0.children.1: minimumValue must be less than or equal to maximumValue',
      'format.elements.0: minimumItems must be less than or equal to maximumItems',
      'format.elements.1.name: "no name" is not a valid KvxPropertyName',
      'format.elements.3.name: the key "others" is taken by another element of the same list',
    ],
  ],
])('refuses %s', (_, json, issues) => {
  expect(issuesOf(json)).toEqual(issues)
})
