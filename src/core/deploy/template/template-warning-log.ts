import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import {
  type DeployTemplateWarning,
  isReportGroupWarning,
  type MasterDataResourceSite,
  type ReportGroupWarning,
} from './deploy-warnings.ts'

type ReportGroup = {
  /** The list that the first warning of the group carries. */
  readonly reports: MasterDataBuildWarning[]
  readonly known: Set<MasterDataBuildWarning>
}

/** The warnings of one template in their order; what is reported about one resource is gathered in its first warning. */
export type DeployTemplateWarningLog = {
  readonly ordered: DeployTemplateWarning[]
  readonly groups: Map<string, ReportGroup>
}

export const createDeployTemplateWarningLog = (): DeployTemplateWarningLog => ({ ordered: [], groups: new Map() })

export function logWarning(log: DeployTemplateWarningLog, warning: DeployTemplateWarning): void {
  if (!isReportGroupWarning(warning)) {
    log.ordered.push(warning)
    return
  }
  const key = reportGroupKey(warning)
  let group = log.groups.get(key)
  if (group === undefined) {
    group = { reports: [], known: new Set() }
    log.groups.set(key, group)
    log.ordered.push({ ...warning, reports: group.reports })
  }
  for (const report of warning.reports) {
    if (group.known.has(report)) continue
    group.known.add(report)
    group.reports.push(report)
  }
}

/** Nothing to report is no warning. */
export function logBuildReports(
  log: DeployTemplateWarningLog,
  kind: ReportGroupWarning['kind'],
  site: MasterDataResourceSite,
  reports: readonly MasterDataBuildWarning[],
): void {
  if (reports.length > 0) logWarning(log, { kind, ...site, reports })
}

/** A template belongs to one package, so that the resource's id tells resources apart. */
const reportGroupKey = ({ kind, resourceId }: ReportGroupWarning): string => `${kind}/${resourceId}`
