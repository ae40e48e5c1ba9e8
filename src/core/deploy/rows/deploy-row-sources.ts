import type { InlineElementRow, InlineRowIssue } from '#core/model/instances/inline-element-rows.ts'
import { enumerateInlineElementRows } from '#core/model/instances/inline-element-rows.ts'
import type { InlineElementSlot } from '#core/model/instances/inline-element-slot.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import {
  type CellProvenance,
  compositionCellProvenance,
  type RowOrigin,
} from '#core/rows/composition/row-provenance.ts'
import { inlineElementDeployIssues } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import type { DeployIdentities, DeployIdentityRow } from '#core/rows/identity/deploy/deploy-identities.ts'
import type { InlineElementDeployIssue } from '#core/rows/identity/deploy/deploy-identity-issue.ts'
import {
  type InstanceResolverRow,
  type MountedRowId,
  RowSelection,
  selectionWithOrigins,
} from '#core/rows/identity/row-selection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { InlineElementId, type PackageId } from '#core/values/names/identifiers.ts'
import type {
  DeployRow,
  DeploySource,
  OrdinaryDeploySource,
  OwnedDeploySource,
  OwnedIdentityIssue,
  OwnedInlineMapping,
  ScopedDeployRowSource,
  UnresolvedDeploySource,
  UnresolvedRowSourceReason,
} from './deploy-row-types.ts'

/** Composed rows with the ids under which they are sent. */
export type IdentifiedComposition = {
  readonly composition: RowComposition
  readonly identities: DeployIdentities
}

type ListedParts = Pick<InstanceResolverRow, 'instance' | 'originalInstance'> & {
  readonly aliasIds: readonly MountedRowId[]
  readonly isIdProvisional: boolean
  /** Of the composed row that it is, or that holds it. */
  readonly inputIndex: number
}

/** A row of a composition. Only warnings ask who wrote its cells. */
class ListedRow implements InstanceResolverRow {
  readonly instance: MountedRow
  readonly originalInstance: MountedRow | undefined
  readonly aliasIds: readonly MountedRowId[]
  readonly isIdProvisional: boolean
  readonly inputIndex: number
  readonly origin: RowOrigin | undefined
  readonly #composition: RowComposition
  #cellProvenance?: CellProvenance | undefined

  constructor(parts: ListedParts, composition: RowComposition, origin: RowOrigin | undefined) {
    this.instance = parts.instance
    this.originalInstance = parts.originalInstance
    this.aliasIds = parts.aliasIds
    this.isIdProvisional = parts.isIdProvisional
    this.inputIndex = parts.inputIndex
    this.origin = origin
    this.#composition = composition
  }

  get cellProvenance(): CellProvenance | undefined {
    this.#cellProvenance ??= compositionCellProvenance({
      composition: this.#composition,
      inputIndex: this.inputIndex,
      row: this.originalInstance ?? this.instance,
      hostType: this.#composition.type,
    })
    return this.#cellProvenance
  }
}

/** Rows of one author share their origin. */
function listedRowsOf(composition: RowComposition, rows: readonly ListedParts[]): readonly ListedRow[] {
  const { type: root } = composition
  const origins = new Map<PackageId, RowOrigin>()
  const originOf = (authorPackageId: PackageId): RowOrigin => ({ authorPackageId, root })
  return rows.map((row) => {
    const authorPackageId = composition.rows[row.inputIndex]?.authorPackageId
    const origin = authorPackageId && cachedCompute(origins, authorPackageId, originOf)
    return new ListedRow(row, composition, origin)
  })
}

type SourceParts<Source> = IdentifiedComposition & {
  readonly source: Source
  readonly rows: readonly ListedRow[]
  readonly inlineIssues: readonly InlineElementDeployIssue[]
}

/** Most readers want a selection alone, so that rows and issues are made when they are first read. */
class ComposedDeployRowSource<Source extends DeploySource> implements ScopedDeployRowSource<Source> {
  readonly source: Source
  readonly selection: RowSelection
  readonly inlineIssues: readonly InlineElementDeployIssue[]
  readonly #parts: SourceParts<Source>
  #rows?: readonly DeployRow[]
  #identityIssues?: readonly OwnedIdentityIssue[]

  constructor(parts: SourceParts<Source>) {
    this.source = parts.source
    this.selection = selectionWithOrigins(parts.rows)
    this.inlineIssues = parts.inlineIssues
    this.#parts = parts
  }

  get rows(): readonly DeployRow[] {
    this.#rows ??= this.#deployRows()
    return this.#rows
  }

  get identityIssues(): readonly OwnedIdentityIssue[] {
    this.#identityIssues ??= this.#parts.identities.issueOrigins.map(({ inputIndex, issue }) => ({
      owner: this.#ownerAt(inputIndex),
      issue,
    }))
    return this.#identityIssues
  }

  #deployRows(): readonly DeployRow[] {
    const { rows, identities } = this.#parts
    const nameless = new Set(
      identities.issueOrigins.flatMap(({ inputIndex, issue }) =>
        issue.kind === 'compositeKeyValueInvalid' ? [inputIndex] : [],
      ),
    )
    return rows.map(({ instance, originalInstance = instance, aliasIds, inputIndex }) => {
      const identity = { ...MountedRow.identityOf(originalInstance), owner: this.#ownerAt(inputIndex) }
      return { instance, aliasIds, identity, ...(nameless.has(inputIndex) ? {} : { deployId: instance.id }) }
    })
  }

  #ownerAt(inputIndex: number) {
    const row =
      this.#parts.composition.rows[inputIndex] ??
      invariantViolation(`Invariant violation: no row ${inputIndex} was composed`)
    return row.authorPackageId
  }
}

const sourcesOfIdentities = new WeakMap<DeployIdentities, ScopedDeployRowSource<OrdinaryDeploySource>>()

/** The rows of a type. The same object for all packages that read it, until its rows or their ids change. */
export const authoredScopedRows = ({
  composition,
  identities,
}: IdentifiedComposition): ScopedDeployRowSource<OrdinaryDeploySource> =>
  cachedCompute(sourcesOfIdentities, identities, () => {
    const { type: root } = composition
    const rows = listedRowsOf(composition, identities.rows)
    const source = { kind: 'resolved', root, coordinate: { kind: 'ordinary', type: root } } as const
    return new ComposedDeployRowSource({ composition, identities, source, rows, inlineIssues: [] })
  })

type DeployElementRow = {
  readonly element: InlineElementRow
  readonly aliasIds: readonly MountedRowId[]
  /** The row that holds it. */
  readonly host: DeployIdentityRow
}

type DeployElementRows = {
  readonly rows: readonly DeployElementRow[]
  readonly issues: readonly { readonly inputIndex: number; readonly issue: InlineRowIssue }[]
}

/** The elements of a list in the rows that hold it; each answers to the other ids of its host row too. */
function deployElementRows(hostRows: readonly DeployIdentityRow[], slot: InlineElementSlot): DeployElementRows {
  const found = hostRows.map((host) => ({ host, ...enumerateInlineElementRows(host.instance.record, slot) }))
  return {
    rows: found.flatMap(({ host, rows }) =>
      rows.map((element) => ({ element, aliasIds: elementAliases(element, host), host })),
    ),
    issues: found.flatMap(({ host: { inputIndex }, issues }) => issues.map((issue) => ({ inputIndex, issue }))),
  }
}

function elementAliases(element: InlineElementRow, host: DeployIdentityRow): readonly InlineElementId[] {
  const { id: hostId } = host.instance
  return host.aliasIds.flatMap((aliasId) => {
    const alias =
      aliasId === hostId ? undefined : InlineElementId.create(`${aliasId}${element.id.slice(hostId.length)}`)
    return alias?.kind === 'success' && alias.value !== element.id ? [alias.value] : []
  })
}

type OwnedRows = IdentifiedComposition & {
  readonly mapping: OwnedInlineMapping
}

/** The elements of an inline list, in the order of the rows that hold them. */
export function inlineScopedRows(owned: OwnedRows): ScopedDeployRowSource<OwnedDeploySource> {
  const { composition, identities, mapping } = owned
  const { coordinate, mount, result } = mapping
  const { schema, host } = result.projection
  const elements = deployElementRows(identities.rows, result.slot)
  return new ComposedDeployRowSource({
    composition,
    identities,
    source: {
      kind: 'resolved',
      root: coordinate.hostType,
      coordinate,
      mount,
      schema,
      schemaName: schema.name,
      view: host,
    },
    rows: listedRowsOf(
      composition,
      elements.rows.map(({ element, aliasIds, host: { inputIndex, isIdProvisional } }) => ({
        instance: element,
        aliasIds,
        isIdProvisional,
        inputIndex,
      })),
    ),
    inlineIssues: inlineElementDeployIssues(result, elements.issues),
  })
}

const EMPTY_SELECTION = new RowSelection([])

const emptySource = (reason: UnresolvedRowSourceReason): ScopedDeployRowSource<UnresolvedDeploySource> => ({
  source: { kind: 'unresolved', reason },
  selection: EMPTY_SELECTION,
  rows: [],
  identityIssues: [],
  inlineIssues: [],
})

/** Sources without rows, by what is wrong with them. */
export const EMPTY_ROW_SOURCES: Readonly<
  Record<UnresolvedRowSourceReason, ScopedDeployRowSource<UnresolvedDeploySource>>
> = {
  missingSource: emptySource('missingSource'),
  missingRoot: emptySource('missingRoot'),
  siteRootMismatch: emptySource('siteRootMismatch'),
  rowSourceUnavailable: emptySource('rowSourceUnavailable'),
}

export const isResolvedRowSource = (
  scoped: ScopedDeployRowSource,
): scoped is ScopedDeployRowSource<OrdinaryDeploySource | OwnedDeploySource> => scoped.source.kind === 'resolved'
