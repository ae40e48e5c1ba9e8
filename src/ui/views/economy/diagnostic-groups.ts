/*
 * Turns the problems recorded in a flow graph into the lines of a diagnostic list. problemText
 * words the fact for a problem's kind, diagnosticGroups adds the names of the affected rows where
 * there are any, and the link goes to the first row or else to the resource. Problems beyond the
 * limit are summed up in one closing line.
 */
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { rowUrl } from './details.tsx'
import type { FlowProblem } from './model/flow-graph.ts'
import type { EconomyNames } from './use-economy-names.ts'

const MOST_GROUPS = 10
const MOST_CONTEXTS = 5

type Wording = { readonly t: Translate; readonly names: EconomyNames; readonly project: Project }

/** What the picture lacks, a line for each resource and cause with its first rows. Leads to the first of them. */
export function diagnosticGroups(problems: readonly FlowProblem[], { t, names, project }: Wording) {
  const lines = problems.slice(0, MOST_GROUPS).map((problem, index): DiagnosticLine => {
    const { packageId, resourceId, rows } = problem
    const subject = { kind: 'masterDataResource', packageId, resourceId } as const
    // Rows without a name are dropped from the list, but the counts that problemText takes from
    // rows.length still include them.
    const contexts = rows.flatMap(({ name }) => (name === '' ? [] : [name]))
    const listed = NameList.formatCapped(t, {
      names: contexts,
      maxListed: MOST_CONTEXTS,
      formatRemainder: (count) => t('common:label.nameListMore', { count }),
    })
    const fact = problemText(problem, names.resource(subject).label, t)
    // Undefined when the problem has no rows; the link then falls back to the resource.
    const place = rows[0]?.row
    return {
      key: `${index}`,
      severity: 'warning',
      message: listed === '' ? fact : t('pages:economy.problem.ofRows', { fact, rows: listed }),
      to: (place && rowUrl(place, project)) ?? subjectUrl(subject),
    }
  })
  // With 12 problems, 10 get a line and the closing one counts 2. With 10 or fewer this is zero or
  // negative and no closing line is added.
  const more = problems.length - MOST_GROUPS
  if (more <= 0) return lines
  return [
    ...lines,
    { key: 'more', severity: 'info', message: t('common:label.nameListMore', { count: more }) } as const,
  ]
}

function problemText(problem: FlowProblem, resource: string, t: Translate): string {
  const { kind, rows } = problem
  switch (kind) {
    case 'notDeployed':
      return t('pages:economy.problem.notDeployed', { resource })
    case 'rowsLeftOut':
      return t('pages:economy.problem.rowsLeftOut', { resource, count: problem.count })
    case 'targetMissing':
    case 'targetUndecided':
      // The key is built from the kind, so renaming a kind means renaming its text too.
      return t(`pages:economy.problem.${kind}`, {
        resource,
        count: rows.length,
        model: problem.location.modelName,
      })
    case 'actionUnknown':
    case 'requestInvalid':
    case 'itemsMissing':
      return t(`pages:economy.problem.${kind}`, { resource, count: rows.length })
    default:
      return assertNever(kind)
  }
}
