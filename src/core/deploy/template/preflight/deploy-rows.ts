import { collectComposedDeployIdentityIssues } from '#core/deploy/rows/composed-identity-issues.ts'
import { isResolvedRowSource } from '#core/deploy/rows/deploy-row-sources.ts'
import type { ComposedDeployIdentityIssue } from '#core/deploy/rows/deploy-row-types.ts'
import { warningTypeRefForCriteria } from '#core/deploy/rows/type-references.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import { canonicalDeployIdentities, composeDeployRows } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import type { TypeReference } from '#core/rows/identity/instance-view.ts'
import { Result, type Success } from '#core/values/result.ts'
import { assessRowReads, type RowReadFailure } from './row-read-failures.ts'

/** The rows of a type with those of their ids that do not hold. */
export type ComposedDeployRows = {
  readonly composition: RowComposition
  /** As the package knows the type. */
  readonly domainType: TypeReference
  readonly identityIssues: readonly ComposedDeployIdentityIssue[]
}

/** All rows that the master data of a package reads. */
export type MasterDataDeployRows = {
  /** Each type once. */
  readonly compositions: readonly ComposedDeployRows[]
  readonly inlineIssues: readonly InlineElementDeployIssue[]
}

export function prepareMasterDataDeployRows(
  pkg: Package,
  project: Project,
): Success<MasterDataDeployRows> | RowReadFailure {
  const { preparation } = assessRowReads(pkg, project)
  if (preparation.kind === 'failure') return preparation
  const sources = [...preparation.value.sources()].filter(isResolvedRowSource)
  const types = PackageTypeKey.distinct(sources.map(({ source: { root } }) => root))
  return Result.success({
    compositions: types.flatMap((type) => composedRowsOf(pkg, project, type)),
    inlineIssues: sources.flatMap(({ inlineIssues }) => inlineIssues),
  })
}

/** Nothing for a type whose rows do not compose. Its key must not be contested. */
export function composedRowsOf(pkg: Package, project: Project, type: PackageTypeKey): readonly ComposedDeployRows[] {
  const rows = composeDeployRows(project, type)
  if (rows.kind !== 'selected') return []
  const { composition } = rows
  const { identities } = canonicalDeployIdentities(project, pkg, type, composition.rows)
  return [
    {
      composition,
      domainType: warningTypeRefForCriteria({ canonicalType: type }, pkg, project),
      identityIssues: collectComposedDeployIdentityIssues([{ composition, identities }]),
    },
  ]
}
