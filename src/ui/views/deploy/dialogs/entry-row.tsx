import { ChevronRight } from 'lucide-react'
import { useId } from 'react'
import { isNamespace } from '#core/deploy/template/resource-identities.ts'
import { NameList } from '#core/messages/name-list.ts'
import { DeployStackName } from '#core/model/package-sources/stack-name.ts'
import { quoteForShell } from '#core/values/names/shell-quoting.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { QuietInput } from '#ui/kit/fields/quiet-field.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import { type DiagnosticLine, DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import { DeployAllEntries, type DeployAllEntry } from '#ui/views/deploy/flow/deploy-entries.ts'
import type { DeployReview } from '#ui/views/deploy/flow/deploy-phase.ts'
import type { HeldResource } from '#ui/views/deploy/flow/stack-claims.ts'
import type { DeployAllFlow } from '#ui/views/deploy/flow/use-deploy-all-flow.ts'
import { useDeployLines } from '#ui/views/deploy/use-deploy-lines.ts'
import { ChangeSetDetails, ChangeSetStateBadge } from './change-set-view.tsx'
import { deployStatusText, type NameOfEntry } from './deploy-status.ts'
import { namespaceName, resourceText, useResourceWords } from './resource-names.ts'
import { Tick } from './tick.tsx'

type EntryRowProps = {
  readonly entry: DeployAllEntry
  readonly nameOf: NameOfEntry
  readonly review: DeployReview
  readonly flow: DeployAllFlow
  readonly isOpen: boolean
  readonly onToggle: () => void
  /** Why the stack cannot have this name. */
  readonly stackRefusal: string | undefined
  readonly held: readonly HeldResource[]
  /** Shown besides the name and the changes. */
  readonly columns: { readonly stack: boolean; readonly resources: boolean }
}

/** One package of the confirmation, with what it changes below. */
export function EntryRow({
  entry,
  nameOf,
  review,
  flow,
  isOpen,
  onToggle,
  stackRefusal,
  held,
  columns,
}: EntryRowProps) {
  const t = useModeTranslate()
  const detailsId = useId()
  const { packageId, toCorrect, changeSetState } = entry
  const name = nameOf(entry)
  // As on the pages of the package. Its template has others: all master data of a namespace is one.
  const resourceCount = review.project.getPackage(packageId)?.masterDataResources.size
  const shownColumns = 2 + Number(columns.stack) + Number(columns.resources)
  const lines = useDeployLines(review.project, entry)
  const hasTemplate = DeployAllEntries.hasTemplate(entry)
  const isSent = entry.deployState.status === 'completed'
  const isUnchanged = changeSetState.status === 'loaded' && changeSetState.result.items.length === 0
  const hasNothingToShow = entry.preparation.kind === 'noResources' || isUnchanged
  const hasDetails = !isSent && (!hasNothingToShow || lines.others.length > 0)
  return (
    <tbody data-testid={`entry-${packageId}`} className="border-border border-b last:border-b-0">
      <tr className="h-9">
        <td>
          {hasDetails && (
            <Button
              variant="quiet"
              size="icon"
              aria-label={t('dialogs:kvxDeployAllConfirm.details', { package: name })}
              aria-expanded={isOpen}
              aria-controls={isOpen ? detailsId : undefined}
              onClick={onToggle}
              testId={`entry-toggle-${packageId}`}
            >
              <ChevronRight aria-hidden="true" className={classNames('transition-transform', isOpen && 'rotate-90')} />
            </Button>
          )}
        </td>
        <th scope="row" className="pr-2 text-left font-normal">
          <span className="flex items-center gap-2">
            <span title={name} className="min-w-0 truncate">
              {name}
            </span>
            {hasTemplate && <WarningsBadge lines={lines.others} />}
          </span>
        </th>
        {hasTemplate ? (
          <>
            {columns.stack && (
              <td className="pr-2">
                <QuietInput
                  value={DeployStackName.normalize(entry.stackName)}
                  aria-label={t('dialogs:kvxDeployAllConfirm.stackOf', { package: name })}
                  refusal={stackRefusal}
                  disabled={isSent}
                  // What is seen is sent.
                  onChange={({ target }) => flow.updateStackName(packageId, target.value.replace(/\s/g, '-'))}
                  testId={`entry-stack-${packageId}`}
                  className="-ml-2"
                />
              </td>
            )}
            {columns.resources && (
              <td className="text-right tabular-nums @xl:pr-3">
                <span className="sr-only @xl:not-sr-only">{resourceCount}</span>
              </td>
            )}
            <td className="py-1.5">
              <span className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
                <ChangeSetStateBadge entry={entry} nameOf={nameOf} />
              </span>
            </td>
          </>
        ) : (
          <td colSpan={shownColumns - 1} className="py-1.5">
            {DeployAllEntries.waitsForOthers(entry) ? (
              <span className="text-muted">
                {t('dialogs:kvxDeployAllConfirm.waitsFor', {
                  packages: NameList.format(
                    t,
                    toCorrect.map((id) => nameOf({ packageId: id })),
                  ),
                })}
              </span>
            ) : DeployAllEntries.isRefused(entry) ? (
              <Badge variant="destructive">{t('dialogs:kvxDeployAllConfirm.refused')}</Badge>
            ) : (
              <span className="text-muted">{deployStatusText(entry, { t, nameOf })}</span>
            )}
          </td>
        )}
      </tr>
      {isOpen && hasDetails && (
        <tr id={detailsId}>
          <td />
          <td colSpan={shownColumns} className="pb-3">
            <div className="flex flex-col gap-2">
              {lines.blocking.length > 0 && (
                <EntryLines lines={lines.blocking} label={t('pages:deploy.blockingErrorsTitle')} flow={flow} />
              )}
              {Array.from(
                Map.groupBy(held, ({ stackName }) => stackName),
                ([stackName, resources]) => (
                  <DiagnosticText key={stackName} severity="error" announce={false}>
                    <HeldResourcesText stack={stackName} held={resources} />
                  </DiagnosticText>
                ),
              )}
              <ChangeSetDetails entry={entry} onRetry={() => flow.refetchChangeSet(packageId)} />
              {entry.previewOptional && entry.changeSetState.status === 'failed' && (
                <Tick
                  label={t('dialogs:kvxDeployAllConfirm.previewWaived')}
                  checked={entry.isPreviewWaived}
                  onCheckedChange={(isWaived) => flow.setPreviewWaived(packageId, isWaived)}
                  testId={`entry-waive-${packageId}`}
                />
              )}
              {lines.others.length > 0 && (
                <EntryLines lines={lines.others} label={t('pages:deploy.warningsTitle')} flow={flow} />
              )}
              {entry.hasWarnings && (
                <Tick
                  label={t('dialogs:kvxDeployAllConfirm.warningsAcknowledge', { count: lines.others.length })}
                  checked={entry.warningsAcknowledged}
                  onCheckedChange={(isAcknowledged) => flow.setWarningsAcknowledged(packageId, isAcknowledged)}
                  testId={`entry-acknowledge-${packageId}`}
                />
              )}
            </div>
          </td>
        </tr>
      )}
    </tbody>
  )
}

function WarningsBadge({ lines }: { readonly lines: readonly DiagnosticLine[] }) {
  const t = useModeTranslate()
  const count = lines.filter(({ severity }) => severity !== 'info').length
  if (count === 0) return null
  return (
    <DiagnosticBadge
      severity="warning"
      count={count}
      summary={t('pages:deploy.packageHasWarningsTooltip', { count })}
    />
  )
}

type EntryLinesProps = {
  readonly lines: readonly DiagnosticLine[]
  readonly label: string
  readonly flow: DeployAllFlow
}

/** A line leads to its place, which the dialog would cover. */
const EntryLines = ({ lines, label, flow }: EntryLinesProps) => (
  <div className="-ml-1.5">
    <DiagnosticList
      findings={lines}
      label={label}
      lineOf={(line) => ({ ...line, ...(line.to !== undefined && { onSelect: flow.dismiss }) })}
    />
  </div>
)

/** What keeps a stack from giving resources up is the same for all of them. */
function HeldResourcesText({ stack, held }: { readonly stack: string; readonly held: readonly HeldResource[] }) {
  const words = useResourceWords()
  const { t } = words
  const names = NameList.format(
    t,
    held.map(({ item }) => (isNamespace(item) ? namespaceName(item) : resourceText(words, item.resourceName))),
  )
  const help = held[0]?.help
  if (help === undefined) return null
  // Other tools name stacks as they like, and a command is there to be pasted.
  const word = quoteForShell(stack)
  return 'packageName' in help
    ? t(`dialogs:kvxDeployAllConfirm.held.${help.kind}`, { names, stack, package: help.packageName })
    : t(`dialogs:kvxDeployAllConfirm.held.${help.kind}`, { names, stack, word })
}
