/*
 * Checks the pure functions behind the graph view: lifting lines, emphasis, arrow keys, line
 * paths, label places and views. Graphs are written as short strings and results are compared as
 * strings or plain numbers, so that a case fits on one line. All boxes and views are computed by
 * hand-sized figures, without a browser or the layout engine.
 */
import { expect, test } from 'vitest'
import type { GraphBox, GraphEdge, GraphNode } from './graph.ts'
import { linePath, placeLabels } from './graph-lines.tsx'
import { applyGraphEmphasis } from './graph-selection.ts'
import { liftEdges } from './lift-edges.ts'
import { type Direction, nextCard } from './next-card.ts'
import { openingView, viewOfAll, withCardInSight, zoomed } from './view-of-picture.ts'

/** "a", or "a.b" for b inside a. */
const nodesOf = (...paths: readonly string[]): readonly GraphNode[] =>
  paths.map((path) => {
    // Reversed, "a.b" gives the id `b` and the parent `a`, while a plain "a" leaves the parent
    // undefined.
    const [id = '', parentId] = path.split('.').reverse()
    return { id, parentId, position: { x: 0, y: 0 }, data: { emphasis: 'neutral' } }
  })

const edgesOf = (...pairs: readonly string[]): readonly GraphEdge[] =>
  pairs.map((id) => {
    const [source = '', target = ''] = id.split('>')
    return { id, source, target, data: { emphasis: 'neutral' } }
  })

// `x>z` compares the paths a, x and b, z, which differ at once, so it becomes `a>b`; `y>z` gives
// the same pair and is dropped. For `a>x` the path of `a` ends where that of `x` goes on, so no
// sibling pair remains.
test.each([
  ['siblings', ['a>b'], ['a>b']],
  ['from one frame into another, each pair once', ['x>z', 'y>z'], ['a>b']],
  ['within a frame', ['x>y'], ['x>y']],
  ['into its own frame, out of it, and to nothing', ['a>x', 'x>a', 'x>gone', 'a>a'], []],
])('the layout sees lines between siblings: %s', (_, drawn, expected) => {
  const nodes = nodesOf('a', 'a.x', 'a.y', 'b', 'b.z')
  const lifted = liftEdges(edgesOf(...drawn), new Map(nodes.map((node) => [node.id, node])))
  expect(lifted.map(({ sources, targets }) => `${sources}>${targets}`)).toEqual(expected)
})

test.each([
  ['nothing', undefined, 'a- f- x- b- c- | a>x- x>b-'],
  ['a card with its neighbours; its frame stays readable', { kind: 'node', id: 'a' }, 'a+ f- x+ b. c. | a>x+ x>b.'],
  ['a card without lines', { kind: 'node', id: 'c' }, 'a. f. x. b. c+ | a>x. x>b.'],
  ['a line with its ends', { kind: 'edge', id: 'x>b' }, 'a. f- x+ b+ c. | a>x. x>b+'],
  ['a line that leads nowhere', { kind: 'edge', id: 'a>gone' }, 'a- f- x- b- c- | a>x- x>b-'],
] as const)('selected is %s', (_, selection, expected) => {
  const marks = { neutral: '-', highlighted: '+', dimmed: '.' }
  const marked = (items: readonly (GraphNode | GraphEdge)[]) =>
    items.map(({ id, data }) => id + marks[data?.emphasis ?? 'neutral']).join(' ')
  const edges = edgesOf('a>x', 'x>b', 'a>gone')
  // Frame `f` is neutral while `x` inside it is highlighted, but dimmed like the rest when only
  // `c` is. The line to the absent `gone` is passed in, though left out of the compared text.
  const emphasised = applyGraphEmphasis(nodesOf('a', 'f', 'f.x', 'b', 'c'), edges, selection)
  expect(`${marked(emphasised.nodes)} | ${marked(emphasised.edges.slice(0, 2))}`).toBe(expected)
})

const boxAt = (x: number, y: number): GraphBox => ({ x, y, width: 100, height: 28 })

// The card `right` wins although it lies 10 lower than `start` and `far right` is exactly level:
// it is 200 nearer.
test('the arrows go to the nearest card in their direction, and stop at the last one', () => {
  const boxes = new Map([
    ['start', boxAt(0, 0)],
    ['below', boxAt(0, 40)],
    ['right', boxAt(200, 10)],
    ['far right', boxAt(400, 0)],
  ])
  const nextOf = (direction: Direction) => nextCard(boxes, 'start', direction)
  expect([nextOf('right'), nextOf('down'), nextOf('left'), nextOf('up')]).toEqual([
    'right',
    'below',
    undefined,
    undefined,
  ])
})

// Cards are 100 wide and 28 high, so 14 is the middle of their height. The way back leaves at the
// left edge and runs 5 lower, at 19. Within a column both ends are at the right edge, x = 100.
test.each([
  ['forward', boxAt(200, 0), /^M100 14C.* 200 14$/],
  ['back, a little lower', boxAt(-200, 0), /^M0 19C.* -100 19$/],
  ['to a card in the same column', boxAt(0, 50), /^M100 14C.* 100 64$/],
])('a line goes %s', (_, target, expected) => {
  expect(linePath(boxAt(0, 0), target).path).toMatch(expected)
})

// The line runs from x = 100 to 600, so its middle is 350. Its twin finds that place taken and
// moves to 312. A card from 300 to 400 pushes the labels out to both sides, and one that covers
// the whole line leaves them both at 350.
test('a label stands where neither cards nor other labels hide it, else in the middle of its line', () => {
  const [from, to] = [boxAt(0, 0), boxAt(600, 0)]
  const line = { ...linePath(from, to), labelSize: { width: 20, height: 16 } }
  const middlesWith = (...between: readonly GraphBox[]) =>
    placeLabels([line, line], [from, to, ...between]).map(({ box }) => Math.round(box.x + box.width / 2))
  expect(middlesWith()).toEqual([350, 312])
  expect(middlesWith(boxAt(300, 0))).toEqual([271, 429])
  expect(middlesWith({ x: 0, y: 0, width: 700, height: 28 })).toEqual([350, 350])
})

test('a picture is shown whole, zoomed around its middle, and moved only for a card out of sight', () => {
  const size = { width: 548, height: 548 }
  // The boxes span 1000 by 1000. At zoom 0.5 that is 500 of 548, which leaves 24 on each side.
  const all = viewOfAll([boxAt(0, 0), boxAt(900, 972)], size)
  expect(all).toEqual({ x: 24, y: 24, zoom: 0.5 })
  expect(openingView([boxAt(0, 0), boxAt(900, 972)], size)).toEqual({ x: 24, y: 24, zoom: 0.6 })
  // The middle of the view, 274, shows the picture's point 500; at zoom 1 it stays there with x =
  // 274 - 500 = -226.
  const larger = zoomed(all, size, 2)
  expect(larger).toEqual({ x: -226, y: -226, zoom: 1 })
  // `toBe` demands the very same object when the card is already in sight. The other two cards
  // move x only, until they stand 24 inside the left or right edge.
  expect(withCardInSight(larger, size, boxAt(300, 300))).toBe(larger)
  expect(withCardInSight(larger, size, boxAt(0, 300))).toEqual({ x: 24, y: -226, zoom: 1 })
  expect(withCardInSight(larger, size, boxAt(900, 300))).toEqual({ x: -476, y: -226, zoom: 1 })
})

test('a picture that begins around a card cuts off none at the left edge', () => {
  const size = { width: 548, height: 548 }
  const columns = Array.from({ length: 20 }, (_, column) => boxAt(column * 170, 0))
  const frame = { x: 0, y: 0, width: 5000, height: 300 }
  // Each column takes a turn as the starting card. The wide frame is not among the boxes checked
  // for being cut, and the starting card itself must fit wholly between the left and right edges.
  for (const start of columns) {
    const { x, zoom } = openingView([frame, ...columns, boxAt(0, 2000)], size, start)
    const lefts = columns.map((box) => x + box.x * zoom)
    expect(lefts.filter((left) => left < 0 && left + 100 * zoom > 0)).toEqual([])
    expect(x + start.x * zoom).toBeGreaterThanOrEqual(0)
    expect(x + (start.x + start.width) * zoom).toBeLessThanOrEqual(size.width)
  }
})
