import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import { rowFaults } from '#core/validation/instances/row-checks.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** What packages are told of rows that are sent in the place of others, as far as the package has one of the two. */
export function replacedRowFaults({ project, pkg, catalog }: DeployedPackage): readonly Fault[] {
  const isConcerned = (author: PackageId, replaced: readonly PackageId[]): boolean =>
    replaced.length > 0 && (author === pkg.id || replaced.includes(pkg.id))
  const authorsIn = (rows: readonly ComposedRow[]) =>
    rows.flatMap(({ authorPackageId: author, shadowedAuthorPackageIds: replaced }) =>
      isConcerned(author, replaced) ? [author] : [],
    )
  const authors = pkg.authoredInstances.types.flatMap((type) => {
    const rows = composeProjectRows(project, type)
    return rows.kind === 'composed' ? authorsIn(rows.composition.rows) : []
  })
  return [...new Set(authors)].flatMap((author) =>
    rowFaults({ bound: requirePackage(project, author), catalog }).filter(({ family, source }) => {
      const cause = family === 'cell' ? source.cause : undefined
      if (cause?.kind !== 'replacesRow') return false
      return isConcerned(
        author,
        cause.packages.map(({ packageId }) => packageId),
      )
    }),
  )
}
