/*
 * Checks that a bind file is refused with its full list of problems, and that an accepted file
 * keeps only what later lookups use. The helpers give the smallest valid pieces, and each case
 * overrides just the part it is about. Refused files are compared by the path and message of their
 * issues, accepted ones through the lookups of the resulting bind surface.
 */
import { expect, test } from 'vitest'
import { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { createBindJsonSchema } from './bind-file-schema.ts'
import { BindLoaderKey } from './bind-surface.ts'

/**
 * The extra fields are spread last, so a case can add to the basic loader or replace parts of it.
 */
const loader = (ctor: string[], more: object = {}) => ({ className: 'BoxLoader', ctor, ezType: 'Sdk.EzBox', ...more })
/**
 * This standalone loader has no elementKey: fine for a top-level loader, but refused for an
 * embedded one.
 */
const boxes = { standalone: loader(['namespaceName']) }
const reset = { ezName: 'Reset', stampSheet: false }

/**
 * Fills in every required field of the file, so an issue can come only from what the case passes.
 * The directory's service is fixed as "lottery".
 */
const read = (file: object) =>
  createBindJsonSchema(KvxServiceName.trusted('lottery')).safeParse({
    service: 'lottery',
    loaders: {},
    actions: {},
    unhostedActions: [],
    ...file,
  })

// The second case shows that one bad loader does not hide the next, nor the action's bad
// reference. In the third, "size" is reported before "boxName" because unknown defaults are
// checked before the order of the parameters.
test.each([
  ['another service', { service: 'quest' }, [['service', 'service must match the catalog directory "lottery"']]],
  [
    'loaders that cannot be used, and an action without its loader',
    {
      loaders: {
        Boxes: { arrays: [] },
        'Boxes.items': { ...boxes, element: 'BoxItem' },
        'Boxes.prizes': { ...boxes, element: 'Prize', parent: 'Boxes' },
      },
      actions: { 'KvxLottery:Reset': { ...reset, loader: 'Boxen' } },
    },
    [
      ['loaders/Boxes', 'loader must declare standalone, at least one array loader, or both'],
      ['loaders/Boxes.items', 'parent and element must be declared together: an embedded loader needs both'],
      ['loaders/Boxes.prizes/standalone', 'an element loader must declare elementKey'],
      ['actions/KvxLottery:Reset/loader', 'loader "Boxen" is not declared in loaders'],
    ],
  ],
  [
    'defaults that a call could not leave out',
    {
      loaders: {
        Boxes: { standalone: loader(['isOpen', 'boxName'], { defaults: { isOpen: true, size: 1 } }) },
        Prizes: { arrays: [loader(['a', 'b'], { defaults: { a: 1 } })] },
      },
    },
    [
      ['loaders/Boxes/standalone/defaults/size', 'defaults key "size" is not a ctor parameter of this loader'],
      ['loaders/Boxes/standalone/ctor', 'ctor parameter "boxName" has no default but follows a defaulted parameter'],
      ['loaders/Prizes/arrays/0/ctor', 'ctor parameter "b" has no default but follows a defaulted parameter'],
    ],
  ],
  [
    'names that the SDK cannot have',
    {
      loaders: { Boxes: { standalone: loader([], { elementKey: { kind: 'name', name: 'boxName' } }) } },
      actions: {
        'KvxLottery:Reset': {
          ...reset,
          iapVariant: { methodName: 'Buy', extraParameters: [{ name: 'id', csharpType: 'List<int>' }] },
        },
      },
    },
    [
      ['loaders/Boxes/standalone/elementKey/kind', 'must be one of index|member'],
      ['actions/KvxLottery:Reset/iapVariant/extraParameters/0/csharpType', 'must be a C# SDK type name'],
    ],
  ],
])('a bind file is refused with all its problems: %s', (_, file, expected) => {
  // Loader keys contain dots, so the path is joined with slashes to keep its steps apart.
  const issues = read(file).error?.issues.map(({ path, message }) => [path.join('/'), message])
  expect(issues).toEqual(expected)
})

test('what only describes the SDK is not kept', () => {
  const bind = read({
    loaders: {
      'Boxes.items': {
        parent: 'Boxes',
        element: 'BoxItem',
        standalone: loader(['boxItemIndex'], { elementKey: { kind: 'index', name: 'boxItemIndex' }, defaults: {} }),
        arrays: [loader([], { iterator: 'Items' })],
      },
    },
    actions: {
      'KvxLottery:Reset': reset,
      'KvxLottery:Open': { ...reset, methodName: 'OpenAction', loader: null, domainModel: null, varnModel: 'Boxes' },
    },
    unhostedActions: ['Open'],
  }).data
  // The parent, the iterator and the empty defaults are gone, and the array loader has gained its
  // default limit of false. The comparison treats an undefined property like an absent one.
  const items = {
    key: 'Boxes.items',
    embedded: { element: 'BoxItem' },
    standalone: loader(['boxItemIndex'], { elementKey: { kind: 'index', name: 'boxItemIndex' } }),
    arrays: [loader([], { limit: false })],
  }
  expect(bind?.getLoader(BindLoaderKey.trusted('Boxes.items'))).toEqual(items)
  expect(bind?.getElementArrayLoaders(KvxModelName.trusted('BoxItem'))).toEqual([items])
  // A null loader in the file is read as no loader, and the fields that merely describe the SDK
  // are dropped.
  expect(bind?.getAction(KvxActionName.trusted('KvxLottery:Open'))).toEqual({
    action: 'KvxLottery:Open',
    methodName: 'OpenAction',
    params: [],
  })
  // Reset declares no methodName, so its ezName is used.
  expect(bind?.getAction(KvxActionName.trusted('KvxLottery:Reset'))?.methodName).toBe('Reset')
})
