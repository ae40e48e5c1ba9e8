import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { DeployIdentities } from '#core/rows/identity/deploy/deploy-identities.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { ComposedDeployIdentityIssue } from './deploy-row-types.ts'

/** Names a row as its author stores it, whatever its id is. */
export const storedRowIdKey = (authorPackageId: PackageId, rowKey: AuthoredValueRowKey): string =>
  `${authorPackageId}/${rowKey}`

type IdentifiedRows = {
  readonly composition: Pick<RowComposition, 'type' | 'rows'>
  readonly identities: Pick<DeployIdentities, 'issueOrigins'>
}

/** Each issue once, however many readers the rows have. */
export function collectComposedDeployIdentityIssues(
  composed: readonly IdentifiedRows[],
): readonly ComposedDeployIdentityIssue[] {
  const found = new Map<string, ComposedDeployIdentityIssue>()
  for (const { composition, identities } of composed) {
    for (const { inputIndex, issue } of identities.issueOrigins) {
      const row = composition.rows[inputIndex]
      if (row?.instance.rowKey !== issue.rowKey) {
        invariantViolation(`Invariant violation: no composed row has the identity issue of '${issue.instanceId}'`)
      }
      const { authorPackageId } = row
      const storedIdKey = storedRowIdKey(authorPackageId, issue.rowKey)
      entryOf(found, `${PackageTypeKey.toKeyString(composition.type)} ${storedIdKey}`, () =>
        issue.kind === 'storedIdShadowed' ? { ...issue, authorPackageId, storedIdKey } : { ...issue, authorPackageId },
      )
    }
  }
  return [...found.values()]
}
