/*
 * Runs the edit command for one transform and checks what becomes of it in a project that others
 * may have changed since the edit was begun. The tables give project states in the order base,
 * edited, present and expected. The first two make up the command, which then runs on the third,
 * and the transform that comes out must equal that of the fourth. The later tests follow a change
 * of a parameter's type into conditions and into calls from another package, and check when a
 * field that is filled twice is refused.
 */
import { expect, test } from 'vitest'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import type { ShortTransform } from '#fixtures/short-form/resources.ts'
import { rebaseTransform } from './rebase-transform.ts'
import { editActionTransform } from './transform-commands.ts'

/**
 * The text "static 1" gives the field a fixed value, while a bare "count" takes it from the
 * parameter of that name.
 */
const give = (count: string, field = 'count') => ({ action: 'KvxShop:Give', request: { [field]: count } })

const projectOf = (...outputs: readonly object[]): Project =>
  buildProject({ game: { transforms: { give: { parameters: { count: 'int32' }, outputs } as ShortTransform } } })

/**
 * Throws when the transform is absent, since two undefined results would count as equal and the
 * comparison would pass.
 */
function transformOf(project: Project): ActionTransform {
  const transform = project
    .getPackage(PackageId.trusted('game'))
    ?.actionTransforms.get(ActionTransformId.trusted('at_give'))
  if (transform === undefined) throw new Error('The package has the transform')
  return transform
}

/**
 * Takes only the transforms out of both projects, so whatever else differs between them never
 * reaches the command.
 */
const edit = (before: Project, after: Project) =>
  editActionTransform({ base: transformOf(before), edited: transformOf(after) })

/**
 * With two fixed fields, a sword of 1 and a gem of 9 differ in two parts, too many to pass for the
 * same output, while a gem of 1 and a gem of 9 differ in one.
 */
const giveItem = (itemName: string, count: number) => ({
  action: 'KvxShop:Give',
  request: { itemName: `static ${itemName}`, count: `static ${count}` },
})
const [sword, gem] = [giveItem('sword', 1), giveItem('gem', 1)]

/**
 * These differ in a single field, so any of them can be recognised as a changed form of another.
 */
const [a, b, c, changed] = [give('static 1'), give('static 2'), give('static 3'), give('count')]

// In the row with the deleted output, the present gem of 9 is matched to the base gem of 1. The
// sword is gone from the present, but the edit raised it from 1 to 5, so it is treated as new and
// comes back before the gem. Where both sides change the same field, as in the third row, the edit
// wins.
test.each([
  ['changes an output', projectOf(a, b), projectOf(changed, b), projectOf(a, b, c), projectOf(changed, b, c)],
  ['changes an output that has moved', projectOf(a, b), projectOf(a, changed), projectOf(b), projectOf(changed)],
  ['changes an output that others change too', projectOf(a), projectOf(changed), projectOf(c), projectOf(changed)],
  [
    'changes an output that others delete while they change a similar one',
    projectOf(sword, gem),
    projectOf(giveItem('sword', 5), gem),
    projectOf(giveItem('gem', 9)),
    projectOf(giveItem('sword', 5), giveItem('gem', 9)),
  ],
  ['removes an output', projectOf(a, b), projectOf(b), projectOf(a, c, b), projectOf(c, b)],
  ['adds an output', projectOf(a), projectOf(a, changed), projectOf(b), projectOf(b, changed)],
])('an edit that %s leaves what others have done', (_, base, edited, present, expected) => {
  const after = afterPackageCommands(present, 'game', edit(base, edited))
  expect(transformOf(after)).toEqual(transformOf(expected))
})

type Parts = { readonly parameters?: object; readonly outputs?: readonly object[] }

/**
 * Unlike projectOf, this lets a case set the parameters too.
 */
const withParts = (parts: Parts): Project => buildProject({ game: { transforms: { give: parts as ShortTransform } } })

const counts = { count: 'int32', bonus: 'int32' }
const ofFields = (fields: object) => ({ outputs: [{ action: 'KvxShop:Give', request: fields }] })
/**
 * The operator follows from the value: 1 and 2 give "gt", 10 and 11 give "lt". Both conditions are
 * on the same parameter, so the unchanged operator is what pairs 1 with 2 and not with 10.
 */
const onlyWhen = (...values: readonly number[]) => ({
  parameters: counts,
  outputs: [
    {
      ...a,
      conditions: values.map((value) => ({ sourceParameter: 'count', operator: value > 9 ? 'lt' : 'gt', value })),
    },
  ],
})
/**
 * The target stays the same, so the calls are matched by it however many arguments differ.
 */
const callOf = (values: object) => ({
  parameters: counts,
  outputs: [{ transform: 'game.give', arguments: values }],
})

// In the parameter row, count gets its type from the edit and its required flag from the present,
// and extra follows bonus as it did in the edit. In the last row, amount stands in the place of
// count with all else equal, so it counts as a rename, and the edit's new field "more" ends up
// reading amount.
test.each<[string, Parts, Parts, Parts, Parts]>([
  [
    'another field of the same request',
    ofFields({ count: 'static 1', name: 'static a' }),
    ofFields({ count: 'static 2', name: 'static a' }),
    ofFields({ count: 'static 1', name: 'static b' }),
    ofFields({ count: 'static 2', name: 'static b' }),
  ],
  ['another condition', onlyWhen(1, 10), onlyWhen(2, 10), onlyWhen(1, 11), onlyWhen(2, 11)],
  [
    'another argument of the same call',
    callOf({ count: 'static 1', bonus: 'static 1' }),
    callOf({ count: 'count', bonus: 'static 1' }),
    callOf({ count: 'static 1', bonus: 'bonus' }),
    callOf({ count: 'count', bonus: 'bonus' }),
  ],
  [
    'the order of the parameters, and another member of the same one',
    { parameters: counts },
    { parameters: { ...counts, count: 'string', extra: 'int32' } },
    { parameters: { bonus: 'int32', count: { required: false } } },
    {
      parameters: {
        bonus: 'int32',
        extra: 'int32',
        count: { type: { kind: 'primitive', primitiveType: 'string' }, required: false },
      },
    },
  ],
  [
    'the name of a parameter',
    { parameters: counts, ...ofFields({ count: 'count' }) },
    { parameters: counts, ...ofFields({ count: 'count', more: 'count' }) },
    { parameters: { amount: 'int32', bonus: 'int32' }, ...ofFields({ count: 'amount' }) },
    { parameters: { amount: 'int32', bonus: 'int32' }, ...ofFields({ count: 'amount', more: 'amount' }) },
  ],
])('an edit leaves what others have changed: %s', (_, base, edited, present, expected) => {
  const after = transformOf(afterPackageCommands(withParts(present), 'game', edit(withParts(base), withParts(edited))))
  expect(after).toEqual(transformOf(withParts(expected)))
  // By this the journal knows that nothing of theirs is lost.
  const theirs = { base: transformOf(withParts(base)), edited: transformOf(withParts(present)) }
  // Applies the others' change once more on top of the result. Had the edit dropped any of it,
  // this would put it back and the two would differ.
  expect(rebaseTransform(theirs, after)).toEqual(after)
})

// The number 5 becomes the text "5" for a string but stays 5 for a bool. The condition on bonus
// never fits its int32, yet must stay untouched because the type of bonus does not change.
test('the value of a condition goes along when its parameter gets another type, if it can be read there', () => {
  const comparing = (type: string, value: unknown) => ({
    parameters: { count: type, bonus: 'int32' },
    outputs: [
      {
        ...a,
        conditions: [
          { sourceParameter: 'count', operator: 'gte', value },
          { sourceParameter: 'bonus', operator: 'eq', value: 'old mistake' },
        ],
      },
    ],
  })
  const before = withParts(comparing('int32', 5))
  // In the last case somebody else has written another value meanwhile.
  for (const [type, present, expected] of [
    ['string', before, comparing('string', '5')],
    ['bool', before, comparing('bool', 5)],
    ['string', withParts(comparing('int32', 7)), comparing('string', '7')],
  ] as const) {
    // The edited transform still holds the number 5 in each case, so the conversion is the
    // command's work. In the last case the edit changes only the type, so the present 7 is kept
    // and becomes "7".
    const edited = afterPackageCommands(present, 'game', edit(before, withParts(comparing(type, 5))))
    expect(transformOf(edited)).toEqual(transformOf(withParts(expected)))
  }
})

test('so does what calls in all packages state for the parameter', () => {
  const projectWith = (type: string, count: unknown) => {
    const source = { kind: 'static', value: count }
    // The call sits in the package "event" and names its target by package and id.
    const call = { target: { kind: 'selected', transformPackageId: 'game', transformId: 'at_give' } }
    return buildProject({
      game: { transforms: { give: { parameters: { count: type, bonus: 'int32' }, outputs: [a] } as ShortTransform } },
      event: {
        on: ['game'],
        transforms: {
          gift: {
            outputs: [
              {
                kind: 'delegation',
                invocation: {
                  ...call,
                  arguments: [
                    { parameterName: 'count', source },
                    { parameterName: 'bonus', source: { kind: 'static', value: 3 } },
                  ],
                },
              },
            ],
          } as ShortTransform,
        },
      },
    })
  }
  const before = projectWith('int32', 5)
  const after = afterPackageCommands(before, 'game', edit(before, projectWith('string', 5)))
  // Compares whole packages, as the changed argument lies outside the edited one. The edit carries
  // nothing of "event", and the argument for bonus must remain 3.
  expect(Array.from(after, packageToSnapshotDto)).toEqual(Array.from(projectWith('string', '5'), packageToSnapshotDto))
})

test('a field that would be filled twice is refused, unless it was before', () => {
  // Spelled out as mappings, because a request object cannot hold the same key twice.
  const twice = (value: string) => ({
    kind: 'direct',
    actionName: 'KvxShop:Give',
    parameterMappings: [0, 1].map(() => ({ kind: 'static', parameterName: 'count', value })),
    conditions: [],
  })
  const [before, faulty, stillFaulty] = [projectOf(a), projectOf(twice('1')), projectOf(twice('2'))]
  expect(runPackageCommand(before, 'game', edit(before, faulty))).toMatchObject({
    error: { code: 'actionTransformStructure', cause: { code: 'duplicateOutputParameterName' } },
  })
  // The value goes from 1 to 2 so that there is a real change to make while the double field was
  // already there.
  expect(runPackageCommand(faulty, 'game', edit(faulty, stillFaulty)).kind).toBe('success')
})
