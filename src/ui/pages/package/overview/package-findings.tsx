import { useMemo } from 'react'
import { joinSentences } from '#core/messages/name-list.ts'
import { REF_SEVERITY } from '#core/rows/checks/validation-tiers.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { neededDependencyOf } from '#core/validation/packages/needed-dependency.ts'
import { type PackageValidationDetails, warningsIn } from '#core/validation/packages/package-details.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import { PackageValidationCounts } from '#core/validation/packages/validation-counts.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { diagnosticBadgeClass, SeverityCount } from '#ui/kit/status/diagnostic-badge.tsx'
import { type DiagnosticLine, DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useReferenceRepair } from '#ui/pages/package/use-reference-repair.ts'
import { useGenerationFindings } from '#ui/shell/hooks/project-judgement.ts'
import { judgeAgain } from '#ui/shell/hooks/project-judging.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useValidationAttempt } from '#ui/shell/hooks/use-package-validation.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { useShowDependency } from './dependency-section.ts'
import { useEffectText } from './use-effect-text.ts'
import { useRowRepair } from './use-row-repair.tsx'

/** So many lines stand there until somebody wants to see all. */
const FIRST_LINES = 8

type PackageFindingsProps = {
  readonly packageId: PackageId
  /** Keeps no place for findings that may still come. */
  readonly onlyWhenFound?: boolean
}

/** All that is wrong in a package, the gravest first. Each line leads to its place. */
export function PackageFindings({ packageId, onlyWhenFound = false }: PackageFindingsProps) {
  const t = useTranslate()
  const attempt = useValidationAttempt(packageId, { priority: true })
  const { validation } = attempt
  const { hasFailed: hasCodeFailed } = useGenerationFindings()
  const details = validation?.details
  const isCurrent = validation?.isCurrent && validation.isDeploymentCurrent && validation.isGenerationCurrent
  const findings = useMemo(() => (details === undefined ? [] : findingsByWeight(details)), [details])
  // What was found can be mended meanwhile.
  const hasFailed = attempt.hasFailed || (hasCodeFailed && findings.length === 0)
  if (onlyWhenFound && findings.length === 0 && !hasFailed) return null
  return (
    <Section
      title={t('common:severity.findings')}
      count={details && <FindingCounts details={details} />}
      testId="package-findings"
    >
      {hasFailed ? (
        <div className="flex items-center gap-3">
          <DiagnosticText severity="error">{t('pages:packageOverview.findingsFailed')}</DiagnosticText>
          <Button size="small" onClick={attempt.hasFailed ? attempt.tryAgain : judgeAgain} testId="findings-retry">
            {t('common:button.tryAgain')}
          </Button>
        </div>
      ) : findings.length === 0 ? (
        <p className="py-1 text-muted">
          {isCurrent ? t('pages:packageOverview.noFindings') : t('pages:packageOverview.checking')}
        </p>
      ) : (
        <FindingLines packageId={packageId} findings={findings} />
      )}
    </Section>
  )
}

/** The same numbers as in the list of packages. */
function FindingCounts({ details }: { details: PackageValidationDetails }) {
  const warningCount = useMemo(() => warningsIn(details), [details])
  const counts = [
    ['error', PackageValidationCounts.total(details.counts)],
    ['warning', warningCount],
  ] as const
  return (
    <span className="flex gap-1">
      {counts.map(
        ([severity, count]) =>
          count > 0 && (
            <span key={severity} className={diagnosticBadgeClass(severity)} data-testid={`finding-count-${severity}`}>
              <SeverityCount severity={severity} count={count} />
            </span>
          ),
      )}
    </span>
  )
}

const findingsByWeight = ({ subjects, findingsOf }: PackageValidationDetails): readonly Finding[] =>
  subjects.flatMap(findingsOf).sort((a, b) => REF_SEVERITY[b.tier] - REF_SEVERITY[a.tier])

function FindingLines({ packageId, findings }: { packageId: PackageId; findings: readonly Finding[] }) {
  const t = useTranslate()
  const { lineIn } = useFindingWording()
  const [showsAll, setShowsAll] = usePageState(`package.findings.${packageId}`, false)
  const isShortened = !showsAll && findings.length > FIRST_LINES
  const showDependency = useShowDependency(packageId)
  const repairReference = useReferenceRepair()
  const { repairOf: repairRows, dialog } = useRowRepair()
  const effectOf = useEffectText()
  function lineOf(finding: Finding): DiagnosticLine {
    const worded = lineIn('package')(finding)
    const effect = effectOf(finding)
    const line = {
      ...worded,
      message: effect === undefined ? worded.message : joinSentences(t, [worded.message, effect]),
      action: repairReference(finding) ?? repairRows(finding),
    }
    // A dependency that is missing is added on this page.
    const neededId = neededDependencyOf(finding)
    if (neededId !== undefined) return { ...line, to: undefined, onSelect: () => showDependency(neededId) }
    // Rows may be of a type that the package does not declare.
    if (finding.subject.kind !== 'package' || placeOf(finding).rowType !== undefined) return line
    // What is wrong with the package itself is mended on this page, if anywhere.
    const dependencyId = faultyDependencyOf(finding)
    return { ...line, to: undefined, onSelect: dependencyId && (() => showDependency(dependencyId)) }
  }
  return (
    <div className="-ml-1.5 flex max-w-4xl flex-col items-start">
      <DiagnosticList
        label={t('common:severity.findings')}
        findings={isShortened ? findings.slice(0, FIRST_LINES) : findings}
        lineOf={lineOf}
        testId="package-issues"
      />
      {isShortened && (
        <Button variant="quiet" size="small" onClick={() => setShowsAll(true)} testId="all-findings">
          {t('pages:packageOverview.allFindings', { count: findings.length })}
        </Button>
      )}
      {dialog}
    </div>
  )
}

function faultyDependencyOf({ family, source }: Finding): PackageId | undefined {
  if (family !== 'package') return undefined
  if (source.kind === 'dependencyNotInProject') return source.source.dependency.packageId
  return source.kind === 'declaredRangeNotMet' ? source.dependency.packageId : undefined
}
