import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import { type AuthoredRow, MountedRow } from '#core/model/instances/mounted-row.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import type { CompositeKeyFailure } from '#core/rows/identity/keys/composite-key-failure.ts'
import { composeInstanceIdNamingMember, type KeyReferenceResolver } from '#core/rows/identity/keys/composite-key-id.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import type { DeployIdentityIssue } from './deploy-identity-issue.ts'

/** What gives the rows of a type their ids. */
export type RowIdKey =
  /** People write them. */
  | { readonly kind: 'storedId' }
  /** The members of a key do; the one row of a single entry has its id from the type, without any member. */
  | { readonly kind: 'derived'; readonly memberNames: readonly PropertyName[] }

const idKeys = new WeakMap<ResolvedType, RowIdKey>()

export const RowIdKey = {
  of: (type: ResolvedType): RowIdKey =>
    cachedCompute(idKeys, type, () => {
      const { compositeKey = [], singleEntry } = type.identity
      if (compositeKey.length === 0 && !singleEntry) return { kind: 'storedId' }
      const members = sortedCompositeKeyOrder(compositeKey)
      const memberNames = members.flatMap((id) => type.effectiveProperties.byId.get(id)?.name ?? [])
      return { kind: 'derived', memberNames }
    }),
}

/** A composed row under the id that a deployment gives it. */
export type DeployIdentityRow = {
  readonly instance: AuthoredRow
  /** Under the id that packages store. */
  readonly originalInstance: AuthoredRow
  /** Its place among the composed rows. */
  readonly inputIndex: number
  /** The stored id, when it is another one and names no other row. */
  readonly aliasIds: readonly DomainTypeInstanceId[]
  /** The row only keeps its stored id, because its key does not compose. */
  readonly isIdProvisional: boolean
}

export type DeployIdentities = {
  /** All composed rows in their order. */
  readonly rows: readonly DeployIdentityRow[]
  /** Those that have an id of their own. */
  readonly sentRows: readonly DeployIdentityRow[]
  /** One for a row at most. */
  readonly issueOrigins: readonly { readonly inputIndex: number; readonly issue: DeployIdentityIssue }[]
}

type KeyedRow = {
  readonly instance: AuthoredDomainInstance
  readonly inputIndex: number
  readonly deployId: Result<DomainTypeInstanceId, CompositeKeyFailure>
}

type RowsToIdentify = readonly Pick<ComposedRow, 'instance'>[]

/**
 * The ids under which a deployment sends the rows of a type; the stored ones when the type does not resolve. The
 * resolver tells which ids referenced rows are deployed under. It is made only when a key has a reference. `previous`
 * is an earlier state of the rows, in which type and references meant the same.
 */
export function deriveDeployIdentities(
  type: ResolvedType | undefined,
  rows: RowsToIdentify,
  createResolver: () => KeyReferenceResolver,
  previous?: DeployIdentities,
): DeployIdentities {
  const deployIdOf = deployIdComposer(type, createResolver)
  const asBefore = previous && withSameIds(rows, previous, deployIdOf)
  if (asBefore !== undefined) return asBefore
  const keyed = rows.map(
    ({ instance }, inputIndex): KeyedRow => ({ instance, inputIndex, deployId: deployIdOf(instance) }),
  )
  if (keepAllIds(keyed)) {
    const kept = keyed.map((row) => deployRow(row, NO_IDS))
    return { rows: kept, sentRows: kept, issueOrigins: [] }
  }
  const holders = Map.groupBy(keyed, ({ deployId }) => Result.valueOrUndefined(deployId))
  const storers = Map.groupBy(keyed, ({ instance }) => instance.id)
  const namesakes = new Map<DomainTypeInstanceId, readonly DomainTypeInstanceId[]>()
  // One list for all rows that store an id: a bad import can give it to every row of the type.
  const shadowingIdsOf = (storedId: DomainTypeInstanceId): readonly DomainTypeInstanceId[] =>
    cachedCompute(namesakes, storedId, () => {
      const holderIds = (holders.get(storedId) ?? []).map(({ instance }) => instance.id)
      const isShared = (storers.get(storedId) ?? []).length > 1
      return [...new Set([...holderIds, ...(isShared ? [storedId] : [])])]
    })
  const keyPropertyIds = sortedCompositeKeyOrder(type?.identity.compositeKey ?? [])
  const identities = keyed.map((row) => {
    const { id: storedId } = row.instance
    const hasNewId = row.deployId.kind === 'success' && row.deployId.value !== storedId
    const shadowingInstanceIds = hasNewId ? shadowingIdsOf(storedId) : NO_IDS
    const sharers = row.deployId.kind === 'success' ? (holders.get(row.deployId.value) ?? []) : []
    return {
      row: deployRow(row, hasNewId && shadowingInstanceIds.length === 0 ? [storedId] : NO_IDS),
      isSent: sharers.length === 1,
      issue: issueOf(row, { keyPropertyIds, count: sharers.length, shadowingInstanceIds }),
    }
  })
  return {
    rows: identities.map(({ row }) => row),
    sentRows: identities.filter(({ isSent }) => isSent).map(({ row }) => row),
    issueOrigins: identities.flatMap(({ row: { inputIndex }, issue }) => (issue ? [{ inputIndex, issue }] : [])),
  }
}

const NO_IDS: readonly DomainTypeInstanceId[] = []

/** After edits that leave all ids alone, only the edited rows are looked at. */
function withSameIds(
  rows: RowsToIdentify,
  previous: DeployIdentities,
  deployIdOf: (instance: AuthoredDomainInstance) => KeyedRow['deployId'],
): DeployIdentities | undefined {
  const keptAllIds = previous.rows === previous.sentRows
  if (!keptAllIds || previous.rows.length !== rows.length) return undefined
  const kept: DeployIdentityRow[] = []
  for (const [inputIndex, { instance }] of rows.entries()) {
    const before = previous.rows[inputIndex]
    if (before?.originalInstance.record === instance) {
      kept.push(before)
      continue
    }
    const deployId = deployIdOf(instance)
    const isSame = instance.id === before?.originalInstance.id && Result.valueOrUndefined(deployId) === instance.id
    if (!isSame) return undefined
    kept.push(deployRow({ instance, inputIndex, deployId }, NO_IDS))
  }
  return { rows: kept, sentRows: kept, issueOrigins: [] }
}

/** Every row is sent under the id that it stores, and no two share one. */
const keepAllIds = (rows: readonly KeyedRow[]): boolean =>
  rows.every(({ instance, deployId }) => deployId.kind === 'success' && deployId.value === instance.id) &&
  new Set(rows.map(({ instance }) => instance.id)).size === rows.length

function deployIdComposer(
  type: ResolvedType | undefined,
  createResolver: () => KeyReferenceResolver,
): (instance: AuthoredDomainInstance) => KeyedRow['deployId'] {
  const compositeKey = type?.identity.compositeKey
  if (type === undefined || compositeKey === undefined) return ({ id }) => Result.success(id)
  let resolver: KeyReferenceResolver | undefined
  const resolve: KeyReferenceResolver = (reference) => {
    resolver ??= createResolver()
    return resolver(reference)
  }
  return ({ values }) => composeInstanceIdNamingMember(type, compositeKey, values, resolve)
}

function issueOf(
  { instance: { type, rowKey, id: instanceId }, deployId }: KeyedRow,
  {
    count,
    shadowingInstanceIds,
    keyPropertyIds,
  }: {
    /** Rows that share the id. */
    readonly count: number
    readonly shadowingInstanceIds: readonly DomainTypeInstanceId[]
    readonly keyPropertyIds: readonly PropertyId[]
  },
): DeployIdentityIssue | undefined {
  if (deployId.kind === 'failure') {
    return { kind: 'compositeKeyValueInvalid', rowKey, instanceId, type, failure: deployId.error }
  }
  const ofDeployId = { rowKey, instanceId, deployId: deployId.value, keyPropertyIds }
  if (count > 1) return { kind: 'deployIdCollision', ...ofDeployId, count }
  return shadowingInstanceIds.length > 0 ? { kind: 'storedIdShadowed', ...ofDeployId, shadowingInstanceIds } : undefined
}

function deployRow(
  { instance, inputIndex, deployId }: KeyedRow,
  aliasIds: readonly DomainTypeInstanceId[],
): DeployIdentityRow {
  const originalInstance = MountedRow.of(instance)
  const isIdProvisional = deployId.kind === 'failure'
  const deployed = isIdProvisional ? originalInstance : withDeployId(originalInstance, deployId.value)
  return { instance: deployed, originalInstance, inputIndex, aliasIds, isIdProvisional }
}

const lastDeployed = new WeakMap<AuthoredRow, AuthoredRow>()

/** The same object for the same id, by which others recognise the row. */
function withDeployId(row: AuthoredRow, id: DomainTypeInstanceId): AuthoredRow {
  if (row.id === id) return row
  const last = lastDeployed.get(row)
  if (last?.id === id) return last
  const deployed = MountedRow.of(AuthoredDomainInstance.withId(row.record, id))
  lastDeployed.set(row, deployed)
  return deployed
}
