import { type FindingNames, packagesInvolved } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type Remedy, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { RowWithholding, WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'

/** Somebody refers to a row that other packages keep from being sent. */
type WithheldRow = { readonly row: string; readonly withheldBy: readonly WithholdingPackage[] }

/** "unnamed" when no single package keeps the row back. */
type WithheldRowBy = WithheldRow & { readonly way: RowWithholding | 'unnamed' }

const WAYS: readonly RowWithholding[] = ['hides', 'replaces', 'overridesKey']

const paramsOf = ({ row, withheldBy }: WithheldRow, names: FindingNames) => ({
  row,
  count: withheldBy.length,
  ...packagesInvolved(withheldBy, names),
})

/** Each of the packages has to show the row again. */
export const hiddenRowRemedy = (hiddenBy: readonly PackageRef[], names: FindingNames): Remedy =>
  hiddenBy.some(({ packageId }) => names.isAdded(packageId)) ? 'chooseRow' : 'chooseOrShowRow'

const WITHHELD_ROWS: WordingTable<'findings:withheldRow', WithheldRowBy, 'way'> = {
  hides: [({ withheldBy }, names) => hiddenRowRemedy(withheldBy, names), paramsOf],
  replaces: ['chooseRow', paramsOf],
  overridesKey: ['chooseRow', paramsOf],
  unnamed: ['chooseRow', paramsOf],
}

const wordWay = wordedBy('findings:withheldRow', WITHHELD_ROWS, ({ way }: WithheldRowBy) => way)

/** Of several ways the first one tells why, with the packages that take it. */
export function wordWithheldRow({ row, withheldBy }: WithheldRow, names: FindingNames): FindingText {
  const way = WAYS.find((one) => withheldBy.some(({ withholds }) => withholds.includes(one)))
  if (way === undefined) return wordWay({ way: 'unnamed', row, withheldBy }, names)
  return wordWay({ way, row, withheldBy: withheldBy.filter(({ withholds }) => withholds.includes(way)) }, names)
}
