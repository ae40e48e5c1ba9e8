import type { Catalog } from '#core/catalog/catalog.ts'
import { type CanonicalContext, getProjectCanonicalContext } from '#core/model/canonical-types/canonical-context.ts'
import type { ModelEmission } from '#core/model/canonical-types/canonical-type-registry.ts'
import { type DomainTypeProperty, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import { enumerateInlineElementRows } from '#core/model/instances/inline-element-rows.ts'
import {
  type InlineElementSlot,
  inlineElementPathsOf,
  resolveInlineElementSlot,
} from '#core/model/instances/inline-element-slot.ts'
import type { AuthoredRow } from '#core/model/instances/mounted-row.ts'
import { toSafeFileName } from '#core/model/persistence/persistence-naming.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { canonicalDeployIdentities, composeDeployRows } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { validateFileName } from '#core/values/names/file-name.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { textHash } from '#core/values/names/text-hash.ts'

/** Rows or elements whose assets would be written into one file. */
type AssetFileNameGroup = {
  readonly fileName: string
  readonly rows: readonly {
    readonly rowId: string
    readonly authorPackageId: PackageId
    /** The id that packages store for the row, or for that with the elements. */
    readonly storedId: DomainTypeInstanceId
  }[]
}

export type AssetFileNameRefusal = {
  /** The declaration that decides what the class of the assets looks like. */
  readonly type: PackageTypeKey
  readonly typeName: string
  /** Down to the list whose elements are written; empty for the rows themselves. */
  readonly propertyIds: readonly PropertyId[]
  readonly propertyNames: readonly PropertyName[]
  readonly groups: readonly AssetFileNameGroup[]
}

/** File systems take 255, also of the name with all endings. */
const LONGEST_NAME_BYTES = 200

/** Ids that differ only in letter case, in how accents are typed, or in signs that no file name holds, give one name. */
export function assetFileNameOf(rowId: string): string {
  const name = toSafeFileName(rowId.normalize('NFC'))
  // No letter takes more than three bytes for each of its code units.
  if (name.length * 3 > LONGEST_NAME_BYTES && new TextEncoder().encode(name).length > LONGEST_NAME_BYTES) {
    return `${Array.from(name).slice(0, 40).join('')}-${textHash(name).slice(0, 16)}`
  }
  // Rows may be called like the devices of Windows, files may not.
  return validateFileName(name).kind === 'success' ? name : `${name}_`
}

/** In the order of packages and types. Rows that nobody sends get no asset and conflict with nothing. */
export const collectAssetFileNameRefusals = (project: Project, catalog: Catalog): readonly AssetFileNameRefusal[] =>
  Array.from(assetFileNameRefusalsByType(project, catalog)).flat()

/** The same with a step for each type. */
export function* assetFileNameRefusalsByType(
  project: Project,
  catalog: Catalog,
): Generator<readonly AssetFileNameRefusal[], void, void> {
  const types = cachedComputeWeakChain(assetTypes, [project.structure, catalog], '', () =>
    assetTypesOf(getProjectCanonicalContext(project.withoutRows(), catalog)),
  )
  for (const type of types) yield refusalsOfType(project, type)
}

/** A type whose rows, or elements in the lists of its rows, are written into assets. */
type AssetType = {
  readonly emission: ModelEmission
  readonly canonicalType: PackageTypeKey
  readonly ofRows: boolean
  readonly slots: readonly InlineElementSlot[]
}

const assetTypes = new WeakChainCache<readonly AssetType[]>()

const assetTypesOf = ({ index, registry }: CanonicalContext): readonly AssetType[] =>
  index.entries.flatMap(({ pkg, snapshots }) =>
    registry.selectModelEmissions(pkg, snapshots.values()).flatMap((emission) => assetTypeOf(emission) ?? []),
  )

function assetTypeOf(emission: ModelEmission): AssetType | undefined {
  const { canonicalType, resolved } = emission.snapshot
  if (canonicalType === undefined) return undefined
  const { ordered } = resolved.effectiveProperties
  const slots = inlineElementPathsOf(ordered).flatMap((path) => {
    const slot = resolveInlineElementSlot(resolved, canonicalType, path)
    const hasAssets =
      slot.kind === 'success' &&
      InlineElementSchema.effectiveProperties(slot.value.schema).ordered.some(isWrittenToAsset)
    return hasAssets ? [slot.value] : []
  })
  const ofRows = ordered.some(isWrittenToAsset)
  return ofRows || slots.length > 0 ? { emission, canonicalType, ofRows, slots } : undefined
}

const refusalsOfRows = new WeakChainCache<readonly AssetFileNameRefusal[]>()
const groupsOfRows = new WeakChainCache<readonly AssetFileNameGroup[]>()

/** The same objects as long as the rows and their ids stay. */
function refusalsOfType(project: Project, type: AssetType): readonly AssetFileNameRefusal[] {
  const { emission, canonicalType, ofRows, slots } = type
  const { packageId } = emission.snapshot.resolved
  if (project.typeIndex.typeIdentity(canonicalType).deployKey.kind === 'contested') return []
  const selection = composeDeployRows(project, canonicalType)
  if (selection.kind !== 'selected') return []
  const { rows } = selection.composition
  const { identities } = canonicalDeployIdentities(project, requirePackage(project, packageId).pkg, canonicalType, rows)
  const sentRows = (): readonly SentRow[] =>
    identities.sentRows.flatMap(({ instance, originalInstance, inputIndex }) => {
      const authorPackageId = rows[inputIndex]?.authorPackageId
      return authorPackageId === undefined ? [] : [{ instance, storedId: originalInstance.id, authorPackageId }]
    })
  // An edit of types gives new ones for all, and leaves their rows.
  const groups = ofRows
    ? cachedComputeWeakChain(groupsOfRows, [identities, rows], '', () =>
        groupsOf(sentRows(), fileNameOfRow, ({ instance, ...row }) => ({ ...row, rowId: instance.id })),
      )
    : []
  if (groups.length === 0 && slots.length === 0) return []
  return cachedComputeWeakChain(refusalsOfRows, [type, identities, rows], '', () =>
    refusalsAmong(slots.length === 0 ? [] : sentRows(), groups, type),
  )
}

type SentRow = {
  readonly instance: AuthoredRow
  readonly storedId: DomainTypeInstanceId
  readonly authorPackageId: PackageId
}

function refusalsAmong(
  sent: readonly SentRow[],
  ofRows: readonly AssetFileNameGroup[],
  { emission, slots }: AssetType,
): readonly AssetFileNameRefusal[] {
  const { snapshot, emitTypeName: typeName } = emission
  const { host } = snapshot.resolved
  const refusals = [
    { type: host, typeName, propertyIds: [], propertyNames: [], groups: ofRows },
    ...slots.map((slot) => ({
      type: host,
      typeName,
      propertyIds: slot.propertyPath,
      propertyNames: slot.steps.map(({ propertyName }) => propertyName),
      groups: groupsOf(
        sent.flatMap(({ instance: { record }, ...row }) =>
          enumerateInlineElementRows(record, slot).rows.map(({ id }) => ({ ...row, rowId: id })),
        ),
        ({ rowId }) => assetFileNameOf(rowId),
        (row) => row,
      ),
    })),
  ]
  return refusals.filter(({ groups }) => groups.length > 0)
}

/** Assets hold no lists and no actions. */
const isWrittenToAsset = ({ bindingHint, type: { kind } }: DomainTypeProperty): boolean =>
  bindingHint === 'assetDelivery' && kind !== 'list' && !kind.endsWith('Action')

const fileNames = new WeakMap<AuthoredRow, string>()

/** Remembered, because an edit of one row asks for those of all. */
const fileNameOfRow = ({ instance }: SentRow): string =>
  cachedCompute(fileNames, instance, ({ id }) => assetFileNameOf(id))

const groupsOf = <Row>(
  rows: readonly Row[],
  fileNameOf: (row: Row) => string,
  shown: (row: Row) => AssetFileNameGroup['rows'][number],
): readonly AssetFileNameGroup[] =>
  Array.from(Map.groupBy(rows, fileNameOf))
    .filter(([, sharing]) => sharing.length > 1)
    .map(([fileName, sharing]) => ({ fileName, rows: sharing.map(shown) }))
