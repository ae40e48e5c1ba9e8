import type { RowTarget } from '#core/contract/app-routes.ts'
import { type SimpleTableTab, simpleTableUrl } from '#core/contract/simple-routes.ts'
import type { TableTarget } from '#core/editing/master-index/table-target.ts'

/** Where a table opens in simple mode. */
export const tableAddress = (
  { packageId, domainTypeId, rowOwnerPackageId: owner }: TableTarget,
  target: RowTarget = {},
  tab?: SimpleTableTab,
): string => simpleTableUrl(packageId, domainTypeId, { ...(owner !== undefined && { owner }), ...target }, tab)
