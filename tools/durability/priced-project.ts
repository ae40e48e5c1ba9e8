import { readFileSync } from 'node:fs'
import type { Project } from '#core/model/project/project.ts'
import { restoreProjectSnapshot } from '#core/model/project/project-snapshot-codec.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import type { KnownState } from '#host/project-store/save/known-state.ts'

const PRICE = PropertyId.trusted('prop_price')

/** The project of a snapshot file, with the same price in every row. */
export const withPriceEverywhere = (snapshotFile: string, price: number): Project =>
  Result.unwrap(
    restoreProjectSnapshot(
      JSON.parse(readFileSync(snapshotFile, 'utf8').replaceAll(/"prop_price":\d+/g, `"prop_price":${price}`)),
    ),
  )

type PricedRows = { readonly price: number; readonly rows: number }

/** Nothing when rows of two states stand side by side; as many as others have written do not count. */
export function pricedRowsOf(project: Project, foreignRows = 0): PricedRows | undefined {
  const rows = project.packages.toArray().flatMap((pkg) => pkg.authoredInstances.toArray())
  const byPrice = Map.groupBy(rows, ({ values }) => values.get(PRICE))
  for (const [price, { length }] of byPrice) {
    if (typeof price === 'number' && length >= rows.length - foreignRows) return { price, rows: rows.length }
  }
  return undefined
}

type ForeignRows = { readonly foreignRows: number; readonly knownState: KnownState }

/** Throws unless the project opens with all rows of one save. Gives their price. */
export async function requireOneState(projectDir: string, rows: number, others?: ForeignRows): Promise<number> {
  const loaded = await loadProjectFolder(projectDir, smallCatalog, others)
  if (loaded.kind === 'failure') {
    throw new Error(`The project does not open: ${loaded.error.error.errors.map(({ message }) => message).join('; ')}`)
  }
  const found = pricedRowsOf(loaded.value.data.project, others?.foreignRows)
  if (found?.rows !== rows) throw new Error('The project has rows of two saves, or lacks some')
  return found.price
}

/** Numbers from 0 to 1, the same for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}
