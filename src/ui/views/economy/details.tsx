import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { rowPlace } from '#core/deploy/template/preflight/row-places.ts'
import { placeUrl, subjectUrl } from '#core/messages/findings/finding-places.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever } from '#core/values/invariant.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { flowsText } from './economy-graph.ts'
import type { FlowEdge, FlowKind, FlowNode, RowNode, StoredRowPlace } from './model/flow-graph.ts'
import type { ShownGraph } from './model/neighbourhood.ts'
import type { EconomyNames } from './use-economy-names.ts'

/** More stand behind the last one as a number. */
const MOST_LISTED = 50

type OnSelect = (node: FlowNode) => void

type NodeDetailsProps = {
  node: FlowNode
  graph: ShownGraph
  names: EconomyNames
  /** Counts lines instead of telling their amounts, which are of different rows. */
  isCounted: boolean
  /** The rows of a cluster, the most connected first. */
  members: readonly RowNode[]
  onSelect: OnSelect
}

/** A card in words: what it is, and what gives and takes it, or what it gives and takes. */
export function NodeDetails({ node, graph, names, isCounted, members, onSelect }: NodeDetailsProps) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const { label } = names.card(node)
  const link = linkOf(node, project, t)
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-col">
        <p className="text-muted text-sm">{t(`pages:economy.nodeKind.${nodeKind(node)}`)}</p>
        <h2 className="break-words font-semibold">{label}</h2>
        {link?.to !== undefined && (
          <Link
            to={link.to}
            data-testid="economy-instance-open-row"
            className="w-fit text-accent-hover hover:underline"
          >
            {link.label}
          </Link>
        )}
      </div>
      <DetailRows rows={[...economyNodeDetailRows(node, names, t), ...loopRows(node, graph, t)]} />
      {SECTIONS.map(({ kind, role }) => (
        <LinesOfNode key={`${kind}/${role}`} {...{ node, graph, names, isCounted, onSelect, kind, role }} />
      ))}
      {members.length > 0 && (
        <Listed title={t('pages:economy.details.rows', { count: members.length })} items={members}>
          {(member) => <CardButton key={member.id} node={member} names={names} onSelect={onSelect} />}
        </Listed>
      )}
    </div>
  )
}

const MOST_HELD_THINGS = 10

/** Leads at once to what people most often ask about, such as gold, on whatever level the picture stands. */
export function HeldThings({
  things,
  names,
  onSelect,
}: {
  things: readonly RowNode[]
  names: EconomyNames
  onSelect: OnSelect
}) {
  const t = useTranslate()
  if (things.length === 0) return null
  return (
    <Listed title={t('pages:economy.heldThings')} items={things} most={MOST_HELD_THINGS}>
      {(thing) => <CardButton key={thing.id} node={thing} names={names} onSelect={onSelect} />}
    </Listed>
  )
}

const nodeKind = (node: FlowNode) => {
  if (node.kind === 'cluster') return node.cluster.kind
  if (node.kind === 'row') return node.isLeftOut ? 'leftOut' : node.isActor ? 'actor' : 'held'
  return node.kind === 'placeholder' && node.isAmbiguous ? 'ambiguous' : node.kind
}

type DetailRow = { readonly label: string; readonly value: string }

function economyNodeDetailRows(node: FlowNode, names: EconomyNames, t: Translate): readonly DetailRow[] {
  const packageRow = (value: string): DetailRow => ({ label: t('pages:economy.details.package'), value })
  const modelRows = (location: RowNode['location']): readonly DetailRow[] => [
    { label: t('pages:economy.details.service'), value: location.service },
    { label: t('pages:economy.details.model'), value: names.model(location) },
  ]
  switch (node.kind) {
    case 'row':
      return [packageRow(names.package(node.row?.authorPackageId ?? node.packageId)), ...modelRows(node.location)]
    case 'placeholder':
      return modelRows(node.location)
    case 'cluster':
      if (node.cluster.kind === 'package') return []
      return [
        packageRow(names.package(node.cluster.packageId)),
        ...(node.cluster.kind === 'masterDataResource' ? modelRows(node.cluster.location) : []),
      ]
    case 'realtime':
      return []
    default:
      return assertNever(node)
  }
}

/** What a card gives to itself or takes from itself. */
function loopRows({ id }: FlowNode, { edges }: ShownGraph, t: Translate): readonly DetailRow[] {
  const loops = edges.filter(({ sourceId, targetId }) => sourceId === id && targetId === id)
  const count = loops.reduce((sum, { flows }) => sum + flows.length, 0)
  return count === 0 ? [] : [{ label: t('pages:economy.details.selfLoop'), value: `×${count}` }]
}

/** The row itself, or the resource where no row fills it. */
function linkOf(node: FlowNode, project: Project, t: Translate) {
  if (node.kind === 'row' && node.row !== undefined) {
    return { to: rowUrl(node.row, project), label: t('pages:economy.details.openRow') }
  }
  const resource = node.kind === 'cluster' ? node.cluster : node
  if (!('resourceId' in resource)) return undefined
  const { packageId, resourceId } = resource
  return {
    to: subjectUrl({ kind: 'masterDataResource', packageId, resourceId }),
    label: t('pages:economy.details.openResource'),
  }
}

/** The page of the package that has written the row; for an element of a list the row that holds it. */
export function rowUrl(
  { authorPackageId, identity }: Pick<StoredRowPlace, 'authorPackageId' | 'identity'>,
  project: Project,
): string | undefined {
  const [type, rowKey, elements] =
    identity.kind === 'authored'
      ? [identity.type, identity.rowKey, []]
      : [identity.hostType, identity.hostRowKey, identity.path]
  const stored = project.getPackage(authorPackageId)?.authoredInstances.get(rowKey)
  if (stored === undefined) return undefined
  return placeUrl(rowPlace(project, { packageId: authorPackageId, type, instanceId: stored.id, rowKey, elements }))
}

function DetailRows({ rows }: { rows: readonly DetailRow[] }) {
  if (rows.length === 0) return null
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
      {rows.map(({ label, value }) => (
        <div key={label} className="contents">
          <dt className="text-muted">{label}</dt>
          <dd title={value} className="truncate">
            {value}
          </dd>
        </div>
      ))}
    </dl>
  )
}

/** The part of a card in a flow: it acts, or players hold it. */
type Role = 'actor' | 'held'

const KINDS: readonly FlowKind[] = ['gives', 'takes', 'affects']
const SECTIONS = KINDS.flatMap((kind) => (['held', 'actor'] as const).map((role) => ({ kind, role })))

/** The cards at the other ends of its lines. */
function LinesOfNode({
  node,
  graph: { nodes, edges },
  names,
  isCounted,
  onSelect,
  kind,
  role,
}: Omit<NodeDetailsProps, 'members'> & { kind: FlowKind; role: Role }) {
  const t = useTranslate()
  const found = edges.flatMap((edge) => {
    if (edge.kind !== kind || edge.sourceId === edge.targetId) return []
    const [first] = edge.flows
    const actorEnd = first?.category === 'acquire' ? edge.sourceId : edge.targetId
    const heldEnd = first?.category === 'acquire' ? edge.targetId : edge.sourceId
    const other = nodes.get(role === 'actor' ? heldEnd : actorEnd)
    return other !== undefined && (role === 'actor' ? actorEnd : heldEnd) === node.id ? [{ edge, other }] : []
  })
  const lines = isCounted ? joinedByCard(found) : found
  const title = t(`pages:economy.lines.${role}.${kind}`)
  // That nothing gives or takes a thing is an answer, too.
  const isAsked = role === 'held' && kind !== 'affects' && node.kind === 'row' && !node.isActor
  if (lines.length === 0 && !isAsked) return null
  return (
    <Listed title={title} items={lines} empty={t('pages:economy.details.nothing')}>
      {({ edge, other }) => (
        <CardButton key={edge.id} node={other} names={names} onSelect={onSelect}>
          {isCounted ? `×${edge.flows.length}` : flowsText(edge, names)}
        </CardButton>
      )}
    </Listed>
  )
}

type LineTo = { readonly edge: FlowEdge; readonly other: FlowNode }

/** Checks and changes between two cards are two lines, since they run in opposite directions. Counted, they are one. */
export const joinedByCard = (lines: readonly LineTo[]): readonly LineTo[] =>
  [...Map.groupBy(lines, ({ other }) => other.id).values()].flatMap((ofCard) => {
    const flows = ofCard.flatMap(({ edge }) => edge.flows)
    return ofCard.slice(0, 1).map(({ edge, other }) => ({ edge: { ...edge, flows }, other }))
  })

type ListedProps<Item> = {
  title: string
  items: readonly Item[]
  most?: number
  empty?: string
  children: (item: Item) => ReactNode
}

function Listed<Item>({ title, items, most = MOST_LISTED, empty, children }: ListedProps<Item>) {
  const t = useTranslate()
  const more = items.length - most
  return (
    <section aria-label={title}>
      <h2 className="pb-0.5 text-muted">{title}</h2>
      {items.length === 0 ? <p>{empty}</p> : <ul className="-mx-1.5">{items.slice(0, most).map(children)}</ul>}
      {more > 0 && <p className="text-muted">{t('common:label.nameListMore', { count: more })}</p>}
    </section>
  )
}

type CardButtonProps = { node: FlowNode; names: EconomyNames; onSelect: OnSelect; children?: ReactNode }

function CardButton({ node, names, onSelect, children }: CardButtonProps) {
  const { label, note } = names.card(node)
  return (
    <li>
      <button
        type="button"
        onClick={() => onSelect(node)}
        className="flex min-h-7 w-full items-center gap-1.5 rounded-md px-1.5 text-left hover:bg-hover"
      >
        <span className="min-w-0 truncate">{label}</span>
        {note !== label && <span className="min-w-0 shrink-[2] truncate text-muted text-sm">{note}</span>}
        {children !== undefined && <span className="ml-auto shrink-0 tabular-nums">{children}</span>}
      </button>
    </li>
  )
}

type EdgeDetailsProps = { edge: FlowEdge; graph: ShownGraph; names: EconomyNames; onSelect: OnSelect }

/** A line in words: each action with its field and its amount. */
export function EdgeDetails({ edge, graph: { nodes }, names, onSelect }: EdgeDetailsProps) {
  const t = useTranslate()
  const ends = [...new Set([edge.sourceId, edge.targetId])].flatMap((id) => nodes.get(id) ?? [])
  return (
    <div className="flex flex-col gap-3">
      <div>
        <p className="text-muted text-sm">{t(`pages:economy.edgeKind.${edge.kind}`)}</p>
        <ul className="-mx-1.5">
          {ends.map((node) => (
            <CardButton key={node.id} node={node} names={names} onSelect={onSelect} />
          ))}
        </ul>
      </div>
      <Listed title={t('pages:economy.details.actions', { count: edge.flows.length })} items={edge.flows}>
        {(flow) => (
          <li key={flow.id} className="px-1.5 py-1">
            <span className="flex gap-1.5">
              <span className="min-w-0 flex-1">
                {flow.action ? names.action(flow.action.name) : t('pages:economy.realtime')}
              </span>
              <span className="shrink-0 tabular-nums">
                {flow.amount && flowsText({ ...edge, flows: [flow] }, names)}
              </span>
            </span>
            {flow.action && (
              <span className="block text-muted text-sm">{names.field(flow.action.location, flow.action.field)}</span>
            )}
          </li>
        )}
      </Listed>
    </div>
  )
}
