/*
 * Checks that stored bindings, programs and projections survive a round trip and that broken ones
 * are refused at the exact place of the fault. The stored fixtures run through three checks:
 * restoring gives back the same JSON, the grammar accepts the same input, and renaming a package
 * changes its references and nothing else. The later tests damage single fields of those fixtures
 * and look at the path of the error.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { bindingGrammar } from '#core/values/grammars/binding-grammar.ts'
import { referenceGrammar } from '#core/values/grammars/reference-grammar.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS, STORED_PROGRAMS, STORED_PROJECTIONS } from '#fixtures/stored-bindings.ts'
import { ActionProgram } from './action-program.ts'
import { renameValueBindingPackageId } from './binding-references.ts'
import { restoreBinding, restoreRuntimeBinding } from './restore-binding.ts'
import { UserDataProjection, UserDataProjectionBindings } from './user-data/user-data-projection.ts'

const [base, core] = [PackageId.trusted('base'), PackageId.trusted('core')]
const text = z.string()
/**
 * Parses the same fixtures as the restore functions, so a field known to one side alone shows up
 * as a failure. Conditions are set to never, so a fixture with one would not pass.
 */
const grammar = bindingGrammar({
  selection: text,
  references: referenceGrammar(text, text),
  exactOptionals: true,
  condition: z.never(),
})

test.each(Object.entries(STORED_BINDINGS))('a %s binding is restored as it was stored', (_, stored) => {
  const restored = Result.unwrap(restoreBinding(stored))
  // Comparing text instead of objects also pins the order of the fields.
  expect(JSON.stringify(restored)).toBe(JSON.stringify(stored))
  expect(grammar.userDataValue.safeParse(stored).success).toBe(true)
  // The fixture does not refer to core, so there is nothing to rename, and the very same object
  // has to come back, not an equal copy.
  expect(renameValueBindingPackageId(restored, core, base)).toBe(restored)
  const renamed = JSON.stringify(renameValueBindingPackageId(restored, base, core))
  // The quotes limit the replacement to strings that are exactly base. A reference that the rename
  // misses would keep base and differ from this text.
  expect(renamed).toBe(JSON.stringify(stored).replaceAll('"base"', '"core"'))
})

test.each(Object.entries(STORED_PROGRAMS))('a %s program is restored as it was stored', (_, stored) => {
  const restored = Result.unwrap(ActionProgram.restore(stored))
  // A program is turned back into its stored form by toSnapshotDto before the texts are compared;
  // bindings and projections are serialized directly.
  expect(JSON.stringify(ActionProgram.toSnapshotDto(restored))).toBe(JSON.stringify(stored))
  expect(grammar.actionProgram.safeParse(stored).success).toBe(true)
  expect(ActionProgram.renamePackageId(restored, core, base)).toBe(restored)
  const renamed = ActionProgram.toSnapshotDto(ActionProgram.renamePackageId(restored, base, core))
  expect(JSON.stringify(renamed)).toBe(JSON.stringify(stored).replaceAll('"base"', '"core"'))
})

test.each(Object.entries(STORED_PROJECTIONS))('a %s projection is restored as it was stored', (_, stored) => {
  const restored = Result.unwrap(UserDataProjection.restore(stored))
  expect(JSON.stringify(restored)).toBe(JSON.stringify(stored))
  expect(grammar.userDataProjection.safeParse(stored).success).toBe(true)
  const projections = UserDataProjectionBindings.of([restored])
  // The collection keeps its identity too when none of its projections changes.
  expect(projections.renamePackageId(core, base)).toBe(projections)
  expect(projections.renamePackageId(base, core).toArray()).toMatchObject([
    { targetMountPath: { firstHopPackageId: 'core' } },
  ])
})

const { domainProperty, elementProjection, modelArrayDecode, transformDecode, zuqRef } = STORED_BINDINGS
/**
 * Takes one field out of a complete binding; the test of unfinished bindings needs the rest.
 */
const { idSourceField: _, ...withoutIdSource } = modelArrayDecode

// The columns are the name of the case, the stored value, the path of the error and the expected
// text, where undefined means that the path alone counts. The last row has two faults, an empty
// fieldName and projections that are no list, and pins that the selector is reported.
test.each([
  ['a parameter that is no path', { ...domainProperty, parameterName: 'a b' }, ['parameterName'], undefined],
  ['a path where a whole field stands', { ...zuqRef, parameterName: 'a.b' }, ['parameterName'], undefined],
  ['a field of another kind', { ...domainProperty, value: 1 }, ['value'], 'no such field'],
  ['an unknown kind', { ...domainProperty, kind: 'other' }, ['kind'], 'value binding kind'],
  [
    'a mapping into an inline element',
    { ...zuqRef, keyMappings: [{ ...zuqRef.keyMappings[0], targetMountPath: { kind: 'inlineElement' } }] },
    ['keyMappings', 0, 'targetMountPath', 'kind'],
    'domain type mount path kind',
  ],
  [
    'a transform that is not chosen',
    { ...transformDecode, entries: [{ target: { kind: 'unselected' }, arguments: [] }] },
    ['entries', 0, 'target', 'kind'],
    'selected',
  ],
  [
    'an argument of a decoder with a placeholder',
    {
      ...transformDecode,
      entries: [
        { ...transformDecode.entries[0], arguments: [{ parameterName: 'a', source: { kind: 'placeholder' } }] },
      ],
    },
    ['entries', 0, 'arguments', 0, 'source', 'kind'],
    'domainProperty or static source',
  ],
  [
    'a selector before a projection',
    { ...elementProjection, entries: [{ selectors: [{ fieldName: '' }], projections: 1 }] },
    ['entries', 0, 'selectors', 0, 'fieldName'],
    undefined,
  ],
])('%s is refused at its place', (_name, stored, path, expected) => {
  expect(restoreBinding(stored)).toMatchObject({
    kind: 'failure',
    error: { path, ...(expected === undefined ? {} : { problem: { expected } }) },
  })
})

test('a value that no project can store is refused', () => {
  // JSON has no NaN and would write it as null, so the value could not come back as it was.
  const stored = { ...STORED_BINDINGS.static, value: Number.NaN }
  expect(restoreBinding(stored)).toMatchObject({ error: { path: ['value'], problem: { kind: 'invalidValue' } } })
})

test('unfinished bindings are restored', () => {
  // An empty zuqFormat or keyMappings is a matter for BindingStructuralError, which does not block
  // saving for it. Restoring must therefore let such bindings through unchanged.
  for (const stored of [withoutIdSource, { ...zuqRef, zuqFormat: '', keyMappings: [] }]) {
    expect(JSON.stringify(Result.unwrap(restoreBinding(stored)))).toBe(JSON.stringify(stored))
  }
})

test('master data and requests take no binding of player data', () => {
  // The same value passes restoreBinding. Its parameterName is a valid path, so the refusal falls
  // on the kind.
  expect(restoreRuntimeBinding(zuqRef)).toMatchObject({ error: { path: ['kind'] } })
})
