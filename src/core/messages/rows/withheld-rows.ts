import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { RowWithholding, WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'

/** Somebody refers to a row that other packages keep from being sent. */
type WithheldRow = { readonly row: string; readonly withheldBy: readonly WithholdingPackage[] }

/** "unnamed" when no single package keeps the row back. */
type WithheldRowBy = WithheldRow & { readonly way: RowWithholding | 'unnamed' }

const WAYS: readonly RowWithholding[] = ['hides', 'replaces', 'overridesKey']

const editableOf = ({ withheldBy }: WithheldRow, names: FindingNames): readonly WithholdingPackage[] =>
  withheldBy.filter(({ packageId }) => !names.isAdded(packageId))

const paramsOf = (withheld: WithheldRow, names: FindingNames) => ({
  row: withheld.row,
  count: withheld.withheldBy.length,
  packages: names.packages(withheld.withheldBy),
  editable: names.packages(editableOf(withheld, names)),
})

const WITHHELD_ROWS: WordingTable<'findings:withheldRow', WithheldRowBy, 'way'> = {
  hides: [(row, names) => (editableOf(row, names).length > 0 ? 'chooseOrShowRow' : 'chooseRow'), paramsOf],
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
