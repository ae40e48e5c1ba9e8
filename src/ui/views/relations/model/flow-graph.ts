/*
 * Turns the facts about a project or a package into the boxes and lines of a picture, and says in
 * words what a line stands for. Both builders make cards from the fact nodes and fold parallel
 * edges into one line; the package builder also nests its cards in sections under a frame. Boxes
 * leave here without a real position and with neutral emphasis. The folded edges stay in the
 * `uses` of their line, from which `textsOfLine` makes its texts, given the subject at the source.
 */
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { Translate } from '#core/messages/translator.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { resourceOfSubject } from '#core/model/packages/resource-of-subject.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Graph, GraphEdge, GraphNode } from '#ui/views/graph/graph.ts'
import { type FactEdge, type FactGraph, type FactNode, masterDataNodeId, nodeId } from './fact-graph.ts'
import { impliedDependencies } from './implied-dependencies.ts'

/** A box of the picture. */
export type RelationsBox =
  /** Around all that a package has. */
  | { readonly kind: 'frame'; readonly label: string }
  /** A heading over things of one kind. Columns stand side by side in their order. */
  | { readonly kind: 'section'; readonly label: string; readonly column: number }
  | RelationsCard

export type RelationsCard = {
  readonly kind: 'card'
  readonly subject: ProblemSubject
  readonly label: string
  /** Muted words behind the label. */
  readonly note?: string | undefined
  /**
   * Set in the graph of a package; the cards of the project graph go without.
   */
  readonly location?: KvxResourceLocation | undefined
}

type RelationsLine = {
  /** All that the two ends have to do with each other; `textsOfLine` says it. */
  readonly uses: readonly FactEdge[]
  readonly isDashed: boolean
  /** Follows from others: shown only while one of its ends is selected. */
  readonly isImplied: boolean
}

export type RelationsNode = GraphNode<RelationsBox>
export type RelationsEdge = GraphEdge<RelationsLine>
type RelationsGraph = Graph<RelationsBox, RelationsLine>

type RelationsNames = {
  readonly names: FindingNames
  readonly t: Translate
  readonly structure: ProjectStructure
  readonly modelName: (location: KvxResourceLocation) => string
}

export function buildProjectFlowGraph({ nodes, edges }: FactGraph, { names }: RelationsNames): RelationsGraph {
  // Only dependencies are handed over, as other kinds of edges must not make a dependency look
  // superfluous. The result is asked by the key of `pairOf`, so both have to build it alike.
  const implied = impliedDependencies(edges.filter(({ kind }) => kind === 'dependency'))
  // A pair with an extension is not marked as implied, even if its dependency is: the line also
  // stands for the extension, which would otherwise be hidden with it.
  const extended = new Set(edges.filter(({ kind }) => kind === 'extension').map(pairOf))
  return {
    nodes: [...nodes.values()].map(({ subject }) => boxNode(nodeId(subject), cardOf(subject, names))),
    edges: mergedEdges(edges).map((edge) => ({
      ...edge,
      data: {
        ...edge.data,
        isImplied: implied.has(pairOf(edge)) && !extended.has(pairOf(edge)),
      },
    })),
  }
}

/** One package with sections for its resources, the types that they use, and the transforms. */
export function buildPackageFlowGraph(
  { nodes: facts, edges }: FactGraph,
  packageId: PackageId,
  { names, t, structure, modelName }: RelationsNames,
): RelationsGraph {
  const boxes = new Map<string, RelationsNode>()
  const frame = nodeId({ kind: 'package', packageId })
  // Makes the section when the first thing asks for it and returns the same id afterwards, so
  // there are no empty sections. The parent is part of the id, which keeps sections with the same
  // key under different parents apart. Label and column of the first call stay.
  const section = (parentId: string, key: string, label: string, column: number): string => {
    const id = JSON.stringify([parentId, key])
    entryOf(boxes, id, () => boxNode(id, { kind: 'section', label, column }, parentId))
    return id
  }
  // Without facts there is not even a frame, and the graph is empty.
  if (facts.size > 0) boxes.set(frame, boxNode(frame, { kind: 'frame', label: names.package({ packageId }) }))

  // Returns the id of the section in which a thing stands, and adds that section to `boxes` if
  // need be. The kinds are told apart by a field that just one member of the union has: `category`
  // for transforms, `isExtension` for types, `isServiceRoot` for master data.
  const containerOf = (node: FactNode): string => {
    if ('category' in node) return section(frame, 'transforms', t('pages:relations.section.transforms'), 1)
    if ('isExtension' in node) return section(frame, 'types', t('pages:relations.section.types'), 1)
    // A function, not a value: calling it creates the section, which must not happen for a
    // resource that goes under a parent.
    const resources = () => section(frame, 'resources', t('pages:relations.section.resources'), 0)
    if ('isServiceRoot' in node) {
      const parentId = node.parentId && masterDataNodeId(packageId, node.parentId)
      const parent = parentId === undefined ? undefined : facts.get(parentId)
      // A parent that is not among the facts, or is no master data, has no card to stand under.
      // The resource then goes to the top section instead of pointing to a box that does not
      // exist.
      if (parentId === undefined || parent === undefined || !('isServiceRoot' in parent)) return resources()
      if (node.arrayProperty !== undefined) {
        return section(parentId, node.arrayProperty, names.field(parent.subject, node.arrayProperty), 1)
      }
      return parent.isServiceRoot
        ? section(parentId, 'masterData', t('pages:relations.section.masterData'), 1)
        : section(parentId, 'children', '', 1)
    }
    // Covers both a node without this field and one where it is undefined; either ends up among
    // the resources.
    const rootId = 'rootMasterId' in node && node.rootMasterId
    const masterId = rootId && masterDataNodeId(packageId, rootId)
    // Column 0 puts player data before the master data under the same card, which has column 1.
    return masterId && facts.has(masterId)
      ? section(masterId, 'userData', t('pages:relations.section.playerData'), 0)
      : resources()
  }

  const pkg = structure.require(packageId)
  // The map of boxes keeps the order of insertion, so the order of this loop carries over to the
  // cards and to the sections that they bring about.
  for (const node of inColumnOrder([...facts.values()], edges)) {
    const { subject } = node
    const id = nodeId(subject)
    const card = {
      ...cardOf(subject, names, noteOf(node, t, packageId, names)),
      location: resourceOfSubject(pkg, subject)?.location,
    }
    // `containerOf` runs before the card is set, so a new section comes ahead of its first card.
    // The card of a parent may still come later than its children, which the sorting at the end
    // puts right.
    boxes.set(id, boxNode(id, withModel(card, modelName), containerOf(node)))
  }
  return {
    nodes: sortNodesWithParentsFirst([...boxes.values()]),
    edges: mergedEdges(edges),
  }
}

/**
 * The position is a placeholder that nothing here fills in. Frames and sections cannot be
 * selected, cards can.
 */
const boxNode = (id: string, box: RelationsBox, parentId?: string): RelationsNode => ({
  id,
  parentId,
  position: { x: 0, y: 0 },
  selectable: box.kind === 'card',
  data: { ...box, emphasis: 'neutral' },
})

const cardOf = (subject: ProblemSubject, names: FindingNames, note?: string): RelationsCard => ({
  kind: 'card',
  subject,
  label: names.subject(subject),
  note,
})

/** The model of a resource, unless its label says it already. */
function withModel(card: RelationsCard, modelNameOf: RelationsNames['modelName']): RelationsCard {
  const modelName = card.location && modelNameOf(card.location)
  // A model name takes the place of a note that the card already had.
  return modelName === undefined || card.label.includes(modelName) ? card : { ...card, note: modelName }
}

/**
 * The first match counts: a transform shows its category, a type of another package the name of
 * that package, and a type of this package at most that it is an extension.
 */
function noteOf(node: FactNode, t: Translate, packageId: PackageId, names: FindingNames): string | undefined {
  if ('category' in node) return t(`common:actionCategory.${node.category}`)
  if (!('isExtension' in node)) return undefined
  if (node.subject.packageId !== packageId) return names.package(node.subject)
  return node.isExtension ? t('pages:relations.extension') : undefined
}

/** Resources in the order of the package, then types and transforms by the mean place of what uses them. */
function inColumnOrder(nodes: readonly FactNode[], edges: readonly FactEdge[]): readonly FactNode[] {
  // Goes by the ending of the kind, which fits `masterDataResource` and `userDataResource`. A new
  // kind that ends alike would be placed among them.
  const isResource = ({ subject }: FactNode) => subject.kind.endsWith('Resource')
  const resources = nodes.filter(isResource)
  const placeOf = new Map(resources.map(({ subject }, place) => [nodeId(subject), place]))
  const users = Map.groupBy(edges, ({ target }) => target)
  // Takes the mean over the edges that come from resources; other sources have no place and are
  // skipped. Edges from the resources at 0 and 3 give 1.5, which comes before a type used only by
  // the one at 2. Without such edges the sum 0 is divided by 1, not by 0, and the thing moves to
  // the front.
  const meanPlace = ({ subject }: FactNode): number => {
    const places = (users.get(nodeId(subject)) ?? []).flatMap(({ source }) => placeOf.get(source) ?? [])
    return places.reduce((sum, place) => sum + place, 0) / Math.max(1, places.length)
  }
  const used = nodes.filter((node) => !isResource(node)).map((node) => ({ node, place: meanPlace(node) }))
  // The sort is stable, so things with the same place keep the order of the facts.
  used.sort((left, right) => left.place - right.place)
  const [transforms, types] = [true, false].map((isTransform) =>
    used.flatMap(({ node }) => ('category' in node === isTransform ? [node] : [])),
  )
  return [...resources, ...(types ?? []), ...(transforms ?? [])]
}

/**
 * The direction counts: A to B and B to A are different pairs. Encoding as JSON keeps two pairs
 * from sharing a key, whatever characters the ids contain.
 */
const pairOf = ({ source, target }: Pick<FactEdge, 'source' | 'target'>): string => JSON.stringify([source, target])

/** One line for each pair of cards. */
function mergedEdges(edges: readonly FactEdge[]): readonly (RelationsEdge & { readonly data: RelationsLine })[] {
  return [...Map.groupBy(edges, pairOf)].flatMap(([id, [first, ...others]]) => {
    // An edge from a thing to itself gives no line. The check for undefined is for the compiler,
    // since a group has at least one member.
    if (first === undefined || first.source === first.target) return []
    // A mount and a binding between the same two cards become one line with two uses. It is dashed
    // only if all its uses are transforms, so one mount among them makes it solid.
    const all = [first, ...others]
    return {
      id,
      source: first.source,
      target: first.target,
      data: {
        uses: all,
        isDashed: all.every(({ kind }) => kind === 'transform'),
        isImplied: false,
        emphasis: 'neutral' as const,
      },
    }
  })
}

/** What a line stands for, each in a text. `source` is the thing from which it leads. */
export const textsOfLine = (
  { uses }: RelationsLine,
  source: ProblemSubject,
  { names, t }: Pick<RelationsNames, 'names' | 't'>,
): readonly string[] => [...new Set(uses.map((use) => textOfUse(use, t, fieldNames(use, source, names))))]

/** The field in the words of the catalog. */
function fieldNames({ field }: FactEdge, source: ProblemSubject, names: FindingNames): readonly string[] {
  if (field === undefined) return []
  const { actionProperty, path } = field
  // Without an action property the path itself is the field, except where it means the whole
  // program; then there is no name and the text has to do without.
  if (actionProperty === undefined) return path === ACTION_PROGRAM_PATH ? [] : [names.field(source, path)]
  // The whole request of an action has no field of its own.
  return [names.field(source, actionProperty), ...(path === ACTION_PROGRAM_PATH ? [] : [path])]
}

function textOfUse({ kind, propertyName = '' }: FactEdge, t: Translate, fields: readonly string[]): string {
  // From the outer field to the inner one: an action property `reward` and a path `amount` give
  // "reward › amount", apart from the wording of the catalog.
  const field = fields.join(' › ')
  switch (kind) {
    case 'dependency':
      return t('pages:relations.use.dependency')
    case 'extension':
      return t('pages:relations.use.extension', { type: propertyName })
    case 'mount':
      return t('pages:relations.use.mount')
    case 'masterLink':
      return t('pages:relations.use.masterLink')
    case 'transform':
      return field === '' ? t('pages:relations.use.transform') : field
    case 'binding':
      // With both names this reads "field ← property". If one is missing, the other stands alone
      // without an arrow.
      return [field, propertyName].filter((name) => name !== '').join(' ← ')
  }
}

/** The same nodes, each behind its parent; those of a circle stand where they are first met. */
export function sortNodesWithParentsFirst<Node extends GraphNode>(nodes: readonly Node[]): readonly Node[] {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const sorted = new Set<Node>()
  // Climbs from each node to its parents and adds the chain in reverse. For C in B in A, given in
  // that order, the chain C, B, A is added as A, B, C, and the later turns of B and A change
  // nothing. The climb ends at a parent that is not in the list, at one already sorted, or at one
  // met before in this chain, without which a circle would never end.
  for (const node of nodes) {
    const chain: Node[] = []
    for (
      let at: Node | undefined = node;
      at !== undefined && !sorted.has(at) && !chain.includes(at);
      at = at.parentId === undefined ? undefined : byId.get(at.parentId)
    ) {
      chain.push(at)
    }
    for (const member of chain.reverse()) sorted.add(member)
  }
  return [...sorted]
}
