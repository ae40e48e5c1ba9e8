import type { MasterDataBuildWarning } from '#core/deploy/build/build-warnings.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, ValuePath } from '#core/values/paths/property-path.ts'

/** A report that tells a cause. */
export type LeadingReport = {
  readonly report: MasterDataBuildWarning
  /** What follows from it, also in rows other than the first, for which alone the cause is told. */
  readonly consequences: readonly MasterDataBuildWarning[]
}

/** A field of the model, of one action property's request, or of any request. */
type FieldPlace = { readonly scope: string; readonly path: string }

const MODEL = 'model'
const ANY_REQUEST = 'request'

type ReportOf<Kind> = Extract<MasterDataBuildWarning, { readonly kind: Kind }>

/** Reports that only tell that something is empty, or cannot be used, and where. */
const EMPTINESS: {
  readonly [Kind in MasterDataBuildWarning['kind']]?: (report: ReportOf<Kind>) => readonly FieldPlace[]
} = {
  expressionUnresolvedRef: ({ actionProperty: scope = MODEL, unresolvedRef: path }) => [{ scope, path }],
  expressionEvalError: ({ actionProperty: scope = MODEL, expression }) =>
    Array.from(expression.matchAll(/\$([A-Za-z][\w.]*)/g), ([, path = '']) => ({ scope, path })),

  requiredRequestFieldMissing: ({ actionProperty: scope = MODEL }) => [{ scope, path: ACTION_PROGRAM_PATH }],
  requiredTargetParameterUnbound: ({ actionProperty: scope = MODEL }) => [{ scope, path: ACTION_PROGRAM_PATH }],
  zuqAssemblySkipped: ({ propertyName: path }) => [{ scope: MODEL, path }],

  requiredFieldMissing: ({ fieldName, fieldPath: path = fieldName }) => [{ scope: MODEL, path }],
  requiredPropertiesMissing: ({ fieldPaths }) => fieldPaths.map((path) => ({ scope: MODEL, path })),
  primitiveArrayMissing: ({ elementName: path }) => [{ scope: MODEL, path }],
  primitiveArrayTypeMismatch: ({ elementName: path }) => [{ scope: MODEL, path }],
  actionValueInvalid: () => [{ scope: ANY_REQUEST, path: ACTION_PROGRAM_PATH }],
  actionRequestIssue: ({ issue }) => [{ scope: ANY_REQUEST, path: ValuePath.format(issue.path) }],
}

type ReportKind = MasterDataBuildWarning['kind']

/** They lack what the action of one property takes, or what makes up the name of a resource. */
const PARTS_MISSING: ReadonlySet<ReportKind> = new Set([
  'requiredRequestFieldMissing',
  'requiredTargetParameterUnbound',
  'zuqAssemblySkipped',
])

/** What one step finds empty may be the cause of what the next one does. Expressions read each other, in their order. */
const emptinessInSteps = (
  reports: readonly MasterDataBuildWarning[],
): readonly (readonly MasterDataBuildWarning[])[] => {
  const empty = reports.filter(({ kind }) => EMPTINESS[kind] !== undefined)
  const others = empty.filter(({ kind }) => !kind.startsWith('expression'))
  return [
    ...empty.filter(({ kind }) => kind.startsWith('expression')).map((report) => [report]),
    others.filter(({ kind }) => PARTS_MISSING.has(kind)),
    others.filter(({ kind }) => !PARTS_MISSING.has(kind)),
  ]
}

const emptyPlaces = <Kind extends MasterDataBuildWarning['kind']>(kind: Kind, report: ReportOf<Kind>) =>
  EMPTINESS[kind]?.(report)

type Leader = { readonly report: MasterDataBuildWarning; readonly consequences: MasterDataBuildWarning[] }

/**
 * Tells that a field or a parameter is empty only where no other report of the resource says why: one about the same
 * field, one around it or one inside it.
 */
export function leadingReports(reports: readonly MasterDataBuildWarning[]): readonly LeadingReport[] {
  const leaders = new Map<MasterDataBuildWarning, Leader>()
  const causes = new CauseIndex()
  const lead = (report: MasterDataBuildWarning): Leader =>
    entryOf(leaders, report, () => ({ report, consequences: [] }))
  for (const report of reports) if (EMPTINESS[report.kind] === undefined) causes.add(report, lead(report))
  for (const step of emptinessInSteps(reports)) {
    const judged = step.map((report) => {
      const found = (emptyPlaces(report.kind, report) ?? []).map((place) => causes.find(report, place))
      const cause = found.find((leader) => leader !== undefined)
      const isExplained = report.kind !== 'requiredPropertiesMissing' || !found.includes(undefined)
      if (cause === undefined || !isExplained) return { report, leader: lead(report) }
      cause.consequences.push(report)
      return { report, leader: cause }
    })
    for (const { report, leader } of judged) causes.add(report, leader)
  }
  return reports.flatMap((report) => leaders.get(report) ?? [])
}

/** Finds causes by resource, field and row, without a search over all of them. */
class CauseIndex {
  readonly #causes = new Map<string, { readonly path: string; readonly leader: Leader }[]>()

  add(report: MasterDataBuildWarning, leader: Leader): void {
    for (const { scope, path } of filledPlaces(report)) {
      for (const row of [undefined, rowOf(report)]) {
        entryOf(this.#causes, keyOf(report, scope, path, row), () => []).push({ path, leader })
      }
    }
  }

  /** Causes in the same row go before those in others. */
  find(report: MasterDataBuildWarning, { scope, path }: FieldPlace): Leader | undefined {
    for (const row of [rowOf(report), undefined]) {
      for (const field of new Set([path, ACTION_PROGRAM_PATH])) {
        const cause = this.#causes.get(keyOf(report, scope, field, row))?.find((each) => areRelated(each.path, field))
        if (cause !== undefined) return cause.leader
      }
    }
    return undefined
  }
}

const keyOf = (report: MasterDataBuildWarning, scope: string, path: string, row: string | undefined): string =>
  JSON.stringify([
    resourceOf(report),
    scope,
    BindingParameterPath.topLevelName(BindingParameterPath.trusted(path)),
    row,
  ])

const areRelated = (path: string, other: string): boolean =>
  isSameOrDescendantPropertyPath(path, other) || isSameOrDescendantPropertyPath(other, path)

/** The fields that get no value, or another one, because of what the report tells. */
function filledPlaces(report: MasterDataBuildWarning): readonly FieldPlace[] {
  if (report.kind === 'zuqAssemblySkipped' || report.kind === 'zuqKeyParentKeyResolutionSkipped') {
    return [{ scope: MODEL, path: report.propertyName }]
  }
  const named = report.kind === 'bindingSlotIssue' ? report.cause : report
  if (!('parameterName' in named)) return []
  const path = named.parameterName
  const scope = 'actionProperty' in report ? report.actionProperty : undefined
  return [
    { scope: scope ?? MODEL, path },
    { scope: ANY_REQUEST, path },
    ...(scope === undefined ? [] : [{ scope: MODEL, path: scope }]),
  ]
}

const resourceOf = (report: MasterDataBuildWarning): string | undefined => {
  if ('resourceId' in report) return report.resourceId
  return 'parentResourceId' in report ? report.parentResourceId : undefined
}

const rowOf = (report: MasterDataBuildWarning): string | undefined => {
  if ('instanceId' in report) return report.instanceId
  return 'parentInstanceId' in report ? report.parentInstanceId : undefined
}
