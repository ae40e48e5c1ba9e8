import { readFileSync } from 'node:fs'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot } from '#core/model/project/project-snapshot-codec.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

const PRICE = PropertyId.trusted('prop_price')

/** The project of a snapshot file, with the same price in every row. */
export const withPriceEverywhere = (snapshotFile: string, price: number): Project =>
  Result.unwrap(
    restoreProjectSnapshot(
      JSON.parse(readFileSync(snapshotFile, 'utf8').replaceAll(/"prop_price":\d+/g, `"prop_price":${price}`)),
    ),
  )

export type PricedRows = { readonly price: number; readonly rows: number }

/** Nothing when rows of two states stand side by side. */
export function pricedRowsOf(project: Project): PricedRows | undefined {
  const rows = project.packages.toArray().flatMap((pkg) => pkg.authoredInstances.toArray())
  const [price, ...others] = new Set(rows.map(({ values }) => values.get(PRICE)))
  return typeof price === 'number' && others.length === 0 ? { price, rows: rows.length } : undefined
}
