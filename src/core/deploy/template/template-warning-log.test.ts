/*
 * Sends reports about two resources through one log and checks the order and grouping of what
 * comes out. Kind and resource id decide the group, while a report counts as known only if it is
 * the very same object.
 */
import { expect, test } from 'vitest'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { createDeployTemplateWarningLog, logBuildReports, logWarning } from './template-warning-log.ts'

const serviceName = KvxServiceName.trusted('guild')

test('what is reported about a resource later joins its first warning', () => {
  const site = (id: string) => ({
    resourceId: MasterDataResourceId.trusted(id),
    service: serviceName,
    modelName: KvxModelName.trusted('GuildModel'),
  })
  const [first, second, third] = ['a', 'b', 'c'].map(
    (elementName): MasterDataBuildWarning => ({ kind: 'noResourceForElement', elementName, elementType: 'model' }),
  )
  if (first === undefined || second === undefined || third === undefined) throw new Error('three reports are made')
  const log = createDeployTemplateWarningLog()
  const given = [first]
  // This call fixes the place of the group: the report added two calls later joins it ahead of the
  // warning logged in between. Another kind for the same resource opens its own group, and the
  // empty list leaves nothing.
  logBuildReports(log, 'masterDataBuildWarning', site('md_clans'), given)
  logWarning(log, { kind: 'noServiceCatalog', serviceName })
  logBuildReports(log, 'masterDataBuildWarning', site('md_clans'), [first, second])
  logBuildReports(log, 'namespaceBuildWarning', site('md_clans'), [third])
  logBuildReports(log, 'masterDataBuildWarning', site('md_roles'), [])
  expect(log.ordered).toEqual([
    { kind: 'masterDataBuildWarning', ...site('md_clans'), reports: [first, second] },
    { kind: 'noServiceCatalog', serviceName },
    { kind: 'namespaceBuildWarning', ...site('md_clans'), reports: [third] },
  ])
  // The log gathers in a list of its own, so the caller's list has not grown by the second report.
  expect(given).toEqual([first])
})
