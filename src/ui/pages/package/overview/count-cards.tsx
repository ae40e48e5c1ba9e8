/*
 * Shows one card per kind of thing in a package, with the number of things and of those in error.
 * The things come from the package tree and the errors from validation, joined by each thing's
 * subject. A card with things opens a popover of links, and following a link closes it again.
 */
import { useState } from 'react'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { diagnosticBadgeClass } from '#ui/kit/status/diagnostic-badge.tsx'
import { severityTextClass, statusIcon } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ThingLink } from '#ui/pages/package/tree/thing-link.tsx'
import { usePackageTreeModel } from '#ui/pages/package/tree/tree-model.ts'
import type { TreeNode } from '#ui/pages/package/tree/tree-nodes.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'

/** How much there is of everything that a package can hold. Each count opens the list of its things by name. */
export function CountCards({ packageId }: { packageId: PackageId }) {
  const t = useTranslate()
  const { thingsOf } = usePackageTreeModel(packageId)
  // Stays undefined while there is no validation result. The counts still appear then, just
  // without error badges.
  const findingsOf = usePackageValidation(packageId, { priority: true })?.details.findingsOf
  // The order here is the order of the cards. Each kind selects the things from the tree and also
  // becomes part of the test ids.
  const cards: readonly (readonly [ProblemSubject['kind'], string])[] = [
    ['domainType', t('common:tree.domainModels')],
    ['masterDataResource', t('pages:packageOverview.count.masterData')],
    ['userDataResource', t('pages:packageOverview.count.userData')],
    ['actionTransform', t('common:tree.actionTransforms')],
    ['uiComponent', t('common:tree.uiComponents')],
  ]
  return (
    <ul className="grid max-w-4xl grid-cols-5 overflow-hidden rounded-md border border-border bg-surface @max-[672px]/page:grid-cols-2">
      {cards.map(([kind, title]) => (
        <li key={kind} className="border-border border-l shadow-[0_-1px] shadow-border first:border-l-0">
          <CountCard
            kind={kind}
            title={title}
            things={thingsOf(kind)}
            hasError={({ subject }) => subject !== undefined && findingsOf?.(subject)[0]?.tier === 'error'}
          />
        </li>
      ))}
    </ul>
  )
}

type CountCardProps = {
  readonly kind: ProblemSubject['kind']
  readonly title: string
  readonly things: readonly TreeNode[]
  /**
   * Looks at the first finding of a thing only, so it relies on errors standing before milder
   * findings. A thing without a subject has no error.
   */
  readonly hasError: (thing: TreeNode) => boolean
}

function CountCard({ kind, title, things, hasError }: CountCardProps) {
  const t = useTranslate()
  // The open state is held here, not in the popover, because a followed link has to close it.
  const [isOpen, setIsOpen] = useState(false)
  // Counts things, not findings: of five things, two whose first finding is an error give 2,
  // however many errors each of them has.
  const errorCount = things.filter(hasError).length
  // The name is capitalised because JSX takes a lower-case tag for a plain HTML element.
  const ErrorIcon = statusIcon('error')
  const content = (
    <>
      <span className="flex items-center gap-2">
        <span data-testid={`count-${kind}`} className="text-lg tabular-nums">
          {things.length}
        </span>
        {errorCount > 0 && (
          <span data-testid={`count-${kind}-errors`} className={diagnosticBadgeClass('error')}>
            <ErrorIcon role="img" aria-label={t('common:severity.error')} className="size-3" />
            {errorCount}
          </span>
        )}
      </span>
      <span className="text-muted">{title}</span>
    </>
  )
  // An empty list has nothing to open, so the card is a plain box and not a button. The hooks
  // above have already run, which keeps their order the same when the count moves between zero and
  // more.
  if (things.length === 0) return <div className={CARD_CLASSES}>{content}</div>
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      label={title}
      className="w-72"
      testId={`things-${kind}`}
      trigger={
        <button type="button" className={`${CARD_CLASSES} w-full text-left -outline-offset-2 hover:bg-hover`}>
          {content}
        </button>
      }
    >
      <ul>
        {things.map((thing) => (
          <li key={thing.nodeId}>
            <Thing thing={thing} hasError={hasError(thing)} onFollow={() => setIsOpen(false)} />
          </li>
        ))}
      </ul>
    </Popover>
  )
}

/**
 * Shared by the plain box and the button, so a card keeps its layout when its first thing appears.
 */
const CARD_CLASSES = 'flex h-full flex-col px-3 py-2 transition-colors'

type ThingProps = { readonly thing: TreeNode; readonly hasError: boolean; readonly onFollow: () => void }

/**
 * One line of the popover. The error icon repeats the test behind the badge, so the number of
 * icons equals the number on the card.
 */
function Thing({ thing: { label, secondaryLabel, subject, to }, hasError, onFollow }: ThingProps) {
  const t = useTranslate()
  const ErrorIcon = statusIcon('error')
  return (
    <ThingLink label={label} secondaryLabel={secondaryLabel} subject={subject} to={to} onFollow={onFollow}>
      {hasError && (
        <ErrorIcon
          role="img"
          aria-label={t('common:severity.error')}
          className={`ml-auto size-3.5 shrink-0 ${severityTextClass('error')}`}
        />
      )}
    </ThingLink>
  )
}
