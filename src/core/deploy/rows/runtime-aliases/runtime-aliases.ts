/*
 * Works out by which keys each built row of one resource will be found, and ties it to the id
 * under which the project deploys it. Trace rows of the resource are looked up twice: by their
 * observed keys among all built rows, to be sure they are unique, and by package and identity
 * among the source rows, to get the deploy id and aliases. Rows that fail either lookup are left
 * out and set the unresolved flag, so a caller has to read that flag along with the rows.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployRow, ResourceDeployRows } from '#core/deploy/rows/deploy-row-types.ts'
import { bindUserDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import {
  type BuiltRowTrace,
  type BuiltTraceRow,
  type ObservedKeyTuple,
  observedKeyTupleOf,
  rowPathOf,
} from './built-row-trace.ts'
import { ExpectedSdkRowIndex } from './sdk-row-index.ts'
import { type SelectedRowValidation, validateSelected } from './selected-row-validation.ts'

type AvailableRows = Extract<ResourceDeployRows, { readonly kind: 'available' }>

/** How the game finds a row, and which row of the project that is. */
type RuntimeAliasRow = {
  readonly scopes: ObservedKeyTuple
  readonly deployId: MountedRowId
  /** Other ids by which references may name the row; none unless they are certain. */
  readonly aliasIds: readonly MountedRowId[]
  /** JSON text that names the row whatever its ids are. */
  readonly backingIdentity: string
}

export type ExpectedRuntimeAliases =
  | {
      readonly kind: 'available'
      readonly rows: readonly RuntimeAliasRow[]
      /** Some row, or some other id of one, could not be tied to what the game finds. */
      readonly unresolved: boolean
    }
  | { readonly kind: 'unavailable' }

type RuntimeAliasQuestion = {
  readonly source: AvailableRows
  readonly trace: BuiltRowTrace
  readonly catalog: Catalog
  readonly resource: ExternalResourceRef
}

/** The rows of a resource as the game will find them in the master data that was built. */
export function deriveExpectedRuntimeAliases(question: RuntimeAliasQuestion): ExpectedRuntimeAliases {
  const { source, trace, catalog, resource } = question
  // Built from the whole trace, not just the rows of this resource.
  const sdkRows = new ExpectedSdkRowIndex(trace)
  const authoredRows = new AuthoredRowIndex(source)
  const sameResource = new Map<string, boolean>()
  // Many trace rows share a resource ref, so the answers are kept by ref for the length of this
  // call.
  const isAsked = (resourceRef: string) =>
    cachedCompute(sameResource, resourceRef, () =>
      sameBuildResource({ resource, project: source.project }, resourceRef, catalog),
    )
  const rows: RuntimeAliasRow[] = []
  const aliasIds = new Set<MountedRowId>()
  let unresolved = false
  for (const traceRow of trace.rows) {
    // Rows of other resources or without a mounted origin are passed over and leave the unresolved
    // flag alone.
    if (traceRow.scope.origin.kind !== 'mounted' || !isAsked(traceRow.scope.resourceRef)) continue
    const derived = deriveRuntimeAliasRow(traceRow, source, sdkRows, authoredRows)
    if (derived === undefined || derived.unresolved) unresolved = true
    if (derived === undefined) continue
    rows.push(derived.row)
    for (const alias of derived.row.aliasIds) aliasIds.add(alias)
  }
  // Catches source rows that the loop did not cover: with expected aliases a and b and only a
  // collected, the result is unresolved. A source row without aliases passes, even if no built row
  // belongs to it.
  const isProduced = ({ aliasIds: expected }: DeployRow) => expected.every((alias) => aliasIds.has(alias))
  return { kind: 'available', rows, unresolved: unresolved || !source.source.rows.every(isProduced) }
}

/** Nothing for a row that the game could take for another one. */
function deriveRuntimeAliasRow(
  traceRow: BuiltTraceRow,
  { root }: { readonly root: PackageTypeKey },
  sdkRows: ExpectedSdkRowIndex,
  authoredRows: AuthoredRowIndex,
): { readonly row: RuntimeAliasRow; readonly unresolved: boolean } | undefined {
  const scopes = observedKeyTupleOf(rowPathOf(traceRow))
  const found = scopes && sdkRows.match(scopes)
  // Two built rows with equal keys come back as ambiguous, so neither of them gets an entry.
  if (scopes === undefined || found?.kind !== 'unique' || found.row !== traceRow) return undefined
  // The first match leaves aliases that several rows share out of account, because the deploy id
  // alone is enough to keep the row.
  const authored = authoredRows.match(traceRow, false)
  if (authored.kind !== 'matched' || authored.row.deployId === undefined) return undefined
  const { deployId, identity, aliasIds } = authored.row
  // The second match also asks that each alias name exactly one row. If it fails, the row stays
  // with its deploy id but loses all its aliases, and counts as unresolved.
  const isConfirmed = authoredRows.match(found.row, true).kind === 'matched'
  const key = MountedRow.identityKey(identity)
  return {
    row: {
      scopes,
      deployId,
      aliasIds: isConfirmed ? aliasIds : [],
      backingIdentity: JSON.stringify([root.packageId, root.domainTypeId, identity.owner, key]),
    },
    unresolved: !isConfirmed && aliasIds.length > 0,
  }
}

const UNKNOWN_ROW: SelectedRowValidation = { kind: 'unavailable', reason: 'identityMismatch' }

/** Finds the rows of a source behind built rows. */
class AuthoredRowIndex {
  readonly #source: AvailableRows['source']
  /** By the package that wrote them and their identity. */
  readonly #rows: ReadonlyMap<string, DeployRow>

  constructor({ source }: Pick<AvailableRows, 'source'>) {
    this.#source = source
    // The owner is part of the key, so equal identity keys from two packages stay apart. Of two
    // rows with the same owner and key the later one wins.
    this.#rows = new Map(
      source.rows.map((row) => [`${row.identity.owner}/${MountedRow.identityKey(row.identity)}`, row]),
    )
  }

  match({ scope: { origin } }: BuiltTraceRow, requireUniqueAliases: boolean): SelectedRowValidation {
    const sourceRow = origin.kind === 'mounted' ? origin.sourceRow : undefined
    const owner = sourceRow?.origin?.authorPackageId
    if (origin.kind !== 'mounted' || sourceRow === undefined || owner === undefined) return UNKNOWN_ROW
    // The original instance goes first, the same choice that isExpected makes when it compares
    // identity keys.
    const row = this.#rows.get(`${owner}/${MountedRow.keyOf(sourceRow.originalInstance ?? sourceRow.instance)}`)
    if (row === undefined) return UNKNOWN_ROW
    // Here the instance as it stands now is looked up, not the original. When the selection lists
    // nothing, the aliases are empty, and a row that does have aliases then ends as an identity
    // mismatch.
    const listed = this.#source.selection.rowWithIdentityOf(sourceRow.instance, sourceRow.origin)
    const aliases = listed?.aliasIds ?? []
    return validateSelected({ row, source: this.#source, owner, origin, aliases, requireUniqueAliases })
  }
}

/** Data of players is found by the keys of the master data that it belongs to. */
function sameBuildResource(
  { resource, project }: { readonly resource: ExternalResourceRef; readonly project: Project },
  resourceKey: string,
  catalog: Catalog,
): boolean {
  if (ExternalResourceRef.keyOf(resource) === resourceKey) return true
  // For any other kind of resource the package stays undefined, so a ref that differs is a plain
  // no.
  const pkg = resource.resourceKind === 'userData' ? project.getPackage(resource.sourcePackageId)?.structure : undefined
  const userData = resource.resourceKind === 'userData' && pkg?.userDataResources.get(resource.resourceId)
  // User data is followed to its master data only if its chain of parents ends at the root.
  if (pkg === undefined || !userData || ancestorsOf(pkg.userDataResources, userData).end.kind !== 'root') return false
  // The ref alone is not enough: the service must agree, and the catalog must name that master
  // model for the user data model.
  const master = bindUserDataResource(pkg, userData).ownLinkedMaster
  return (
    master?.refKey === resourceKey &&
    master.location.service === userData.location.service &&
    catalog.getModelFor(userData.location)?.masterModelName === master.location.modelName
  )
}
