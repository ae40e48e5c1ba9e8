import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildBlocker } from '#core/deploy/master-data/build-blockers.ts'
import type { BuildRefusalError, MasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import type { ScopedResolverResult } from '#core/deploy/rows/deploy-instance-resolver.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { Success } from '#core/values/result.ts'
import type { MasterDataBuildRefusal, NamespaceDeployment, RefusedRootBuild } from './namespace-judgement.ts'

/** Why the rows of a package cannot be read at all. */
export type UnreadableRows = Extract<ScopedResolverResult, { readonly kind: 'failure' }>

/** A value with the resources to repair, where it is a refusal that names some. */
export type ExplainedResult<T> =
  (Success<T> & { readonly refusals?: readonly MasterDataBuildRefusal[] }) | UnreadableRows

type Refused = MasterDataBuildRefusal['result']

/** Names the resources to repair; nothing for a result that says all by itself. */
export function masterDataBuildRefusals(
  rootPackageId: PackageId,
  rootResourceId: MasterDataResourceId,
  result: Refused,
): readonly MasterDataBuildRefusal[] {
  const root = { rootPackageId, rootResourceId, result }
  switch (result.kind) {
    case 'bindingRefused': {
      const owner = { ownerPackageId: rootPackageId, ownerResourceId: rootResourceId }
      return [{ kind: 'programRefused', ...root, ...owner, cause: result.cause }]
    }
    case 'namespaceNotBuilt': {
      const { reason } = result
      if (reason.kind !== 'expansionFailed') return []
      return [
        ...reason.blockers.map((blocker) => resourceBlocked(root, blocker)),
        ...(reason.cause === undefined ? [] : [expansionRefused(root, reason.cause)]),
      ]
    }
    case 'refused': {
      const { error } = result
      if (error.kind === 'buildBlocked') return error.blockers.map((blocker) => resourceBlocked(root, blocker))
      return isExpansionFailure(error) ? [expansionRefused(root, error)] : []
    }
    default:
      return assertNever(result)
  }
}

type OfRoot = Pick<MasterDataBuildRefusal, 'rootPackageId' | 'rootResourceId' | 'result'>

const resourceBlocked = (root: OfRoot, blocker: BuildBlocker): MasterDataBuildRefusal => ({
  kind: 'resourceBlocked',
  ...root,
  ownerPackageId: blocker.packageId,
  ownerResourceId: blocker.resourceId,
  blocker,
})

const expansionRefused = (root: OfRoot, cause: ExpansionFailure): MasterDataBuildRefusal => ({
  kind: 'expansionRefused',
  ...root,
  ...(cause.kind === 'nonLocalMountPath'
    ? cause.source
    : { ownerPackageId: root.rootPackageId, ownerResourceId: cause.resourceId }),
  cause,
})

export const isExpansionFailure = (error: BuildRefusalError | ApplicationError): error is ExpansionFailure =>
  error.kind === 'nonLocalMountPath' || error.kind === 'ownedSourceUnresolved' || error.kind === 'rowSourceUnresolved'

/** The refusals of a judgement or a build, as its result carries them: none rather than an empty list. */
export function explainedBy(
  rootPackageId: PackageId,
  rootResourceId: MasterDataResourceId,
  result: NamespaceDeployment | RefusedRootBuild | { readonly kind: 'traced' },
): { readonly refusals?: readonly MasterDataBuildRefusal[] } {
  if (result.kind !== 'bindingRefused' && result.kind !== 'namespaceNotBuilt' && result.kind !== 'refused') return {}
  const refusals = masterDataBuildRefusals(rootPackageId, rootResourceId, result)
  return refusals.length === 0 ? {} : { refusals }
}

/** Rows that share a key, as pages show them. */
export type MasterDataKeyDuplicate = {
  readonly cause: Extract<MasterDataBuildError, { readonly kind: 'duplicateKey' }>
  /** In the order of the model's keys. */
  readonly keyValues: readonly { readonly keyName: string; readonly value: string }[]
  readonly rows: readonly {
    readonly resourceId: MasterDataResourceId
    readonly rowId?: MountedRowId
    readonly storedRowId?: MountedRowId
  }[]
}

export const masterDataKeyDuplicateOfBuildError = (cause: MasterDataKeyDuplicate['cause']): MasterDataKeyDuplicate => ({
  cause,
  keyValues: Array.from(cause.keyValues, ([keyName, value]) => ({ keyName, value: displayMasterDataKeyValue(value) })),
  rows: cause.rows.map(({ resourceId, instanceId: rowId, storedInstanceId: storedRowId }) => ({
    resourceId,
    ...(rowId === undefined ? {} : { rowId }),
    ...(storedRowId === undefined ? {} : { storedRowId }),
  })),
})

/** Texts as they are: a key is rarely anything else. */
const displayMasterDataKeyValue = (value: StaticValue): string =>
  typeof value === 'string' ? value : JSON.stringify(value)
