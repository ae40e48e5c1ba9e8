/*
 * Draws what a deletion would touch as a list of sections, each made of blocks of text, bullets,
 * named items or nested groups. The data is plain and holds no elements, so callers can build it
 * apart from any rendering. `ImpactSections` puts the sections in order, and `Blocks` and `Block`
 * call each other to descend into groups. `onFollow` is handed down the whole way and runs when a
 * link to an item is clicked.
 */
import { Link } from 'react-router'
import { classNames } from '#ui/kit/class-names.ts'
import { severityTextClass, statusIcon } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

export type ImpactItem = {
  readonly key: string
  readonly label: string
  /** Without an address it is only named. */
  readonly to?: string | undefined
  /** Follows the label as it stands. */
  readonly suffix?: string | undefined
}

/**
 * `kind` decides which fields exist, and `Block` has one case for each. A group holds blocks
 * again, so groups may nest to any depth.
 */
export type ImpactBlock =
  | { readonly kind: 'text'; readonly text: string; readonly isEmphasised?: boolean }
  | { readonly kind: 'bullets'; readonly texts: readonly string[] }
  /** The first of `totalCount`. */
  | { readonly kind: 'items'; readonly items: readonly ImpactItem[]; readonly totalCount: number }
  | {
      readonly kind: 'group'
      readonly title?: string | undefined
      readonly testId: string
      readonly blocks: readonly ImpactBlock[]
    }

export type ImpactSection = {
  /** Unique among the sections of the dialog. */
  readonly key: string
  /** What goes with the target is a consequence; a blocking section keeps the target from being deleted. */
  readonly kind: 'blocking' | 'consequence' | 'informational'
  readonly title: string
  readonly hint?: string | undefined
  readonly blocks: readonly ImpactBlock[]
  readonly testId?: string
}

/**
 * Cuts the list that `itemsBlock` makes; `totalCount` still tells the full number.
 */
const NAMED_ITEMS = 10

/** Names the first things; labels are made for these alone. */
export const itemsBlock = <Thing,>(
  things: readonly Thing[],
  itemOf: (thing: Thing, position: number) => ImpactItem,
): ImpactBlock => ({ kind: 'items', items: things.slice(0, NAMED_ITEMS).map(itemOf), totalCount: things.length })

/**
 * One blocking section is enough. An empty list refuses nothing.
 */
export const refusesDeletion = (sections: readonly ImpactSection[]): boolean =>
  sections.some(({ kind }) => kind === 'blocking')

type ImpactSectionsProps = { sections: readonly ImpactSection[]; onFollow: () => void }

/** What refuses the deletion stands first. */
export function ImpactSections({ sections, onFollow }: ImpactSectionsProps) {
  // Two passes keep the given order within each half and leave the caller's array as it is.
  // Consequence A, blocking B, informational C come out as B, A, C.
  const shown = [
    ...sections.filter(({ kind }) => kind === 'blocking'),
    ...sections.filter(({ kind }) => kind !== 'blocking'),
  ]
  return shown.map(({ key, kind, title, hint, blocks, testId }) => (
    <section key={key} aria-label={title} data-testid={testId} className="flex gap-2">
      <SectionMark kind={kind} />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <h3 className="font-medium">{title}</h3>
        {hint !== undefined && <p className="text-muted">{hint}</p>}
        <Blocks blocks={blocks} onFollow={onFollow} />
      </div>
    </section>
  ))
}

/**
 * Translates a section's kind into the status name from which both the icon and its colour are
 * taken, so that the two cannot disagree.
 */
const MARKS = { blocking: 'error', consequence: 'warning', informational: 'info' } as const

function SectionMark({ kind }: Pick<ImpactSection, 'kind'>) {
  const Icon = statusIcon(MARKS[kind])
  return <Icon aria-hidden="true" className={classNames('mt-0.5 size-4 shrink-0', severityTextClass(MARKS[kind]))} />
}

type BlocksProps = { blocks: readonly ImpactBlock[]; onFollow: () => void }

function Blocks({ blocks, onFollow }: BlocksProps) {
  // Blocks carry no key of their own, and two may be equal, so the position stands in for one.
  return blocks.map((block, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: plain blocks, which may repeat
    <Block key={index} block={block} onFollow={onFollow} />
  ))
}

const LIST_CLASSES = 'flex list-disc flex-col gap-0.5 pl-4 marker:text-muted'

function Block({ block, onFollow }: { block: ImpactBlock; onFollow: () => void }) {
  const t = useTranslate()
  switch (block.kind) {
    case 'text':
      return <p className={block.isEmphasised ? 'font-medium' : undefined}>{block.text}</p>
    // Each text is also its key, so the texts of one bullet block have to differ from each other.
    case 'bullets':
      return (
        <ul className={LIST_CLASSES}>
          {block.texts.map((text) => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      )
    // With 14 things `itemsBlock` names 10, so `more` is 4 and a last line tells of them. With 10
    // or fewer it is 0 and that line is left out.
    case 'items': {
      const more = block.totalCount - block.items.length
      return (
        <ul className={LIST_CLASSES}>
          {block.items.map(({ key, label, to, suffix }) => (
            <li key={key} className="break-words">
              {to === undefined ? (
                label
              ) : (
                <Link to={to} onClick={onFollow} className="rounded-sm text-accent-hover hover:underline">
                  {label}
                </Link>
              )}
              {suffix}
            </li>
          ))}
          {more > 0 && <li className="text-muted">{t('dialogs:impactList.andMore', { count: more })}</li>}
        </ul>
      )
    }
    // The same `onFollow` goes down, so a link deep in a group acts like one at the top.
    case 'group':
      return (
        <div data-testid={block.testId} className="flex flex-col gap-1">
          {block.title !== undefined && <p className="font-medium">{block.title}</p>}
          <Blocks blocks={block.blocks} onFollow={onFollow} />
        </div>
      )
  }
}
