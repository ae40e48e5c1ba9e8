/*
 * Pins which conflicts the path checks report, in which order, and which of the two bindings a
 * report names first. Paths given as text become static bindings, and the results are compared as
 * whole lists, so an extra or misplaced report fails a test.
 */
import { expect, test } from 'vitest'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { bindingPathConflicts, bindingWriteConflicts, findAsciiCaseDuplicates } from './request-path-conflicts.ts'

const bindings = (...paths: string[]) =>
  paths.map((path) => ({ kind: 'static', parameterName: BindingParameterPath.trusted(path) }))

const conflictsOf = (...paths: string[]) =>
  bindingWriteConflicts(bindings(...paths)).map((conflict) =>
    [conflict.code, conflict.parameterName, 'otherParameterName' in conflict && conflict.otherParameterName].join(' '),
  )

test('overlapping paths are reported as whole fields, then lists used as objects, then nested paths', () => {
  // Whole-field reports name the containing path first, nested ones the contained path: a stands
  // before a.b, yet a.b.c before a.b. The path other overlaps nothing and stays out.
  expect(conflictsOf('a.b.c', 'a.b', 'list[0]', 'list.name', 'b.c', 'a', 'b', 'other')).toEqual([
    'MIXED_BINDING_CONFLICT a a.b.c',
    'MIXED_BINDING_CONFLICT a a.b',
    'MIXED_BINDING_CONFLICT b b.c',
    'CONTAINER_SHAPE_BINDING_CONFLICT list[0] list.name',
    'ANCESTOR_DESCENDANT_BINDING_CONFLICT a.b.c a.b',
  ])
})

test('a binding that writes nothing is in nobody’s way', () => {
  const [whole, part] = [...bindings('a'), ...bindings('a.b')]
  for (const kind of ['skip', 'domainProperties']) {
    // With the kind static, a would conflict with a.b here.
    expect(whole && part && bindingWriteConflicts([{ ...whole, kind }, part])).toEqual([])
  }
})

test('a gap names the list and the first binding behind it; player data has duplicates alone', () => {
  const written = bindings('a[3].name', 'a[0]', 'a[2].name', 'b[0]', 'd', 'd')
  // Positions 0, 2 and 3 are bound and 1 is missing, so a[2].name is named although a[3].name
  // comes earlier in the input. b[0] alone leaves no gap.
  const gap = { code: 'NON_CONTIGUOUS_ARRAY_INDICES', arrayPath: 'a', indices: [0, 2, 3], parameterName: 'a[2].name' }
  const duplicate = { code: 'DUPLICATE_BINDING', parameterName: 'd', otherParameterName: 'd' }
  expect(bindingPathConflicts(written, 'masterData')).toEqual([duplicate, gap])
  expect(bindingPathConflicts(written, 'userData')).toEqual([duplicate])
})

test('a repeated name is reported once, a name in other letter case against its first form', () => {
  // Both id at 1 and ID at 2 are measured against Id at 0, id at 3 against the same spelling at 1,
  // and id at 4 is silent. É and é stay apart because folding covers A to Z alone.
  expect(findAsciiCaseDuplicates(['Id', 'id', 'ID', 'id', 'id', 'É', 'é'])).toEqual([
    { kind: 'caseMismatch', previousIndex: 0, inputIndex: 1 },
    { kind: 'caseMismatch', previousIndex: 0, inputIndex: 2 },
    { kind: 'exact', previousIndex: 1, inputIndex: 3 },
  ])
})
