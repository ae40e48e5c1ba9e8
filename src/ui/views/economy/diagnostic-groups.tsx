/*
 * Words the problems of a flow graph as lines of a diagnostic list, with a link and, for some
 * kinds, a disclosure of candidate rows. diagnosticGroups sets key, severity and the limit, and
 * lineOf chooses the rest by the kind of problem. Problems that carry a reason, issue, report or
 * fault are worded by the shared message functions, the others by texts of this page.
 */
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { wordReport } from '#core/messages/deploy/reports.ts'
import { wordUnsentRow } from '#core/messages/deploy/warnings.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedRowsText, placeText, placeUrl, subjectUrl } from '#core/messages/findings/finding-places.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import { type FindingText, textLine } from '#core/messages/findings/wording-table.ts'
import { wordRowScope } from '#core/messages/rows/row-scopes.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { type Candidate, CandidateRowsDisclosure } from './candidate-rows.tsx'
import { rowUrl } from './details.tsx'
import type { FlowProblem } from './model/flow-graph.ts'
import type { EconomyNames } from './use-economy-names.ts'

const MOST_GROUPS = 10

type Wording = {
  readonly t: Translate
  readonly words: FindingNames
  readonly project: Project
  readonly entryName: EconomyNames['entry']
}

/** What the picture lacks, a line for each resource and cause with its first rows. Leads to the first of them. */
export function diagnosticGroups(problems: readonly FlowProblem[], wording: Wording): readonly DiagnosticLine[] {
  const { t } = wording
  // Keys are positions, "0" to "9", so they cannot clash with the key of the closing line. The
  // type of lineOf leaves out key and severity, which keeps the spread from replacing them.
  const lines = problems
    .slice(0, MOST_GROUPS)
    .map((problem, index): DiagnosticLine => ({ key: `${index}`, severity: 'warning', ...lineOf(problem, wording) }))
  // For 13 problems this is 3, told in one info line after the ten warnings; at 10 or fewer the
  // lines are returned alone.
  const more = problems.length - MOST_GROUPS
  if (more <= 0) return lines
  return [...lines, { key: 'more', severity: 'info', message: t('common:label.nameListMore', { count: more }) }]
}

function lineOf(
  problem: FlowProblem,
  { t, words, project, entryName }: Wording,
): Omit<DiagnosticLine, 'key' | 'severity'> {
  const { packageId, resourceId, rows } = problem
  const subject = { kind: 'masterDataResource', packageId, resourceId } as const
  const resource = placeText({ subject }, words, 'package')
  // Nameless rows are left out here but still counted in `count` below, so the number in a text
  // may exceed the names listed.
  const listed = words.list(rows.flatMap(({ name }) => (name === '' ? [] : [name])))
  const place = rows[0]?.row
  // Two steps can fail: there may be no first row, or rowUrl may give no address for it. Either
  // way the line leads to the resource.
  const to = (place && rowUrl(place, project)) ?? subjectUrl(subject)
  /** In the words in which the same fault is told on the page of the resource, and before a deployment. */
  const told = (text: FindingText) => placedRowsText(resource, textLine(text, words.t), listed, words.t)
  // Appends the row names to a fact, or returns the fact unchanged when no row has a name, so that
  // no empty list is shown.
  const ofRows = (fact: string) => (listed === '' ? fact : t('pages:economy.problem.ofRows', { fact, rows: listed }))
  const count = rows.length
  switch (problem.kind) {
    // Leads to the deploy page of the package instead of to a row, and names no rows.
    case 'notDeployed':
      return {
        message: t('pages:economy.problem.notDeployed', { resource }),
        to: linkTo(AppRoutes.deployUrl(packageId)),
      }
    case 'rowsLeftOut':
      return { message: told(wordUnsentRow({ kind: problem.reason }, words)), to }
    case 'parentUnresolved': {
      const { issue } = problem
      // Only some issues carry candidates. For the others the defaults give no rows and a count of
      // zero, and `below` becomes false instead of an empty disclosure.
      const { candidateRows = [], candidateCount = 0 } = 'candidateRows' in issue ? issue : {}
      const candidates = candidateRows.map(({ rowId: name, identity, ownerPackageIds: packageIds }): Candidate => {
        // The first owning package completes the address of the row. A candidate without an owner
        // is still listed, but without a link.
        const [authorPackageId] = packageIds
        return { name, packageIds, to: authorPackageId && rowUrl({ authorPackageId, identity }, project) }
      })
      return {
        message: told(wordRowScope(issue, words)),
        to,
        below: candidateCount > 0 && <CandidateRowsDisclosure rows={candidates} count={candidateCount} />,
      }
    }
    case 'parentAmbiguous':
    case 'actionFaulty':
      return { message: told(wordReport(problem.report, words)), to }
    case 'actionField':
    case 'targetMissing':
      // The fault knows its own place, so both text and link come from it and not from the first
      // row.
      return { message: placedLine(problem.fault, words, 'package'), to: placeUrl(placeOf(problem.fault)) }
    case 'targetUndecided': {
      const model = entryName(problem.location)
      return { message: ofRows(t('pages:economy.problem.targetUndecided', { resource, count, model })), to }
    }
    case 'targetAmbiguous': {
      const model = entryName(problem.location)
      // Once row and name are taken out, the rest identifies the resource, which serves as the
      // link for a candidate that has no row.
      const candidates = problem.candidates.map(({ row, name, ...resource }): Candidate => {
        const owner = { kind: 'masterDataResource', ...resource } as const
        // The package that wrote the row takes precedence over the package of the resource, which
        // stands in only when there is no row.
        const packageIds = [row?.authorPackageId ?? resource.packageId]
        return { name, packageIds, to: row ? rowUrl(row, project) : subjectUrl(owner) }
      })
      return {
        message: ofRows(t('pages:economy.problem.targetAmbiguous', { resource, count, model })),
        to,
        below: <CandidateRowsDisclosure rows={candidates} count={problem.candidateCount} />,
      }
    }
    // Of several rows that lack the same, the build names the first.
    case 'actionIncomplete':
      return { message: ofRows(t('pages:economy.problem.actionIncomplete', { resource })), to }
    case 'actionUnknown':
    case 'requestInvalid':
    case 'itemsMissing':
      return { message: ofRows(t(`pages:economy.problem.${problem.kind}`, { resource, count })), to }
    default:
      // Takes the whole problem, because the switch narrows the union by its kind; a kind without
      // a case fails to type-check here.
      return assertNever(problem)
  }
}
