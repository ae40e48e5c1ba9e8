/*
 * Compares, for each type with authored rows, the order of the script with the order by row key,
 * and words one warning per type where they differ. Types that have no place order, or whose place
 * order sorts by a property, are passed over before their rows are read.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { compareRowKeys } from '#core/model/instances/row-key-order.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { placeOrderOfType } from '#core/transforms/resource-facts/place-order.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'

/**
 * Rows keep their files, and so their order, when a script moves them: scenes know the assets of rows by these. `built` has
 * them as the script does.
 */
export const movedRowWarnings = (built: Package, project: Project, catalog: Catalog): readonly string[] =>
  built.authoredInstances.types.flatMap((type) => {
    const order = placeOrderOfType(project, type, catalog)
    if (order === undefined || order.sort !== undefined) return []
    const { rows } = built.authoredInstances.getByType(type)
    // Maps each row object to the one above it in the script; the first gets undefined from index
    // -1. `toSorted` copies the array but not the rows, so the same objects find their entries
    // below.
    const above = new Map(rows.map((row, place) => [row, rows[place - 1]]))
    const sent = rows.toSorted((a, b) => compareRowKeys(a.rowKey, b.rowKey))
    const moved = sent.flatMap((row, place) => {
      const rowAbove = sent[place - 1]
      // A row is told when its neighbour above changed, not when its index did. Script a, c, b
      // against keys a, b, c: a stays silent, b now follows a instead of c, and c follows b
      // instead of a.
      if (above.get(row) === rowAbove) return []
      return [rowAbove === undefined ? `${row.id} comes first` : `${row.id} comes after ${rowAbove.id}`]
    })
    if (moved.length === 0) return []
    const name = requirePackage(project, type.packageId).pkg.domainTypes.getLocalById(type.domainTypeId)?.name
    return [
      `The rows of ${name} are sent in the places that they got when they were first built, not as the script has them: ` +
        `${joinMessages(moved)}. To change their order, give ${name} a number and "sort" by it`,
    ]
  })
