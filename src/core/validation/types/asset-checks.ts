import { type DomainTypeProperty, elementSchemaOf } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { type AssetFileNameRefusal, collectAssetFileNameRefusals } from '#core/rows/checks/asset-file-names.ts'
import { anchorInlineAssetStorageRefusal } from '#core/rows/checks/asset-storage.ts'
import { type AssetInlineProperty, collectAssetInlineProperties } from '#core/rows/checks/asset-values.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import {
  cachedCompute,
  cachedComputeWeakChain,
  cachedComputeWeakPair,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** Properties whose values no asset can hold. */
export const assetTypeFaults = ({ bound: { pkg, project }, catalog }: CheckedPackage): readonly Fault[] =>
  cachedComputeWeakChain(faultsOfPackages, [project.structure, catalog], pkg.id, () => {
    const faults = Array.from(pkg.domainTypes).flatMap(({ id: domainTypeId, declared }) => {
      const declaration = { packageId: pkg.id, domainTypeId }
      return propertiesWithSteps(declared.toArray(), []).flatMap(({ steps, properties }) =>
        collectAssetInlineProperties(properties, () => declaration, { project, catalog }).flatMap(
          (entry) => faultOf(entry, steps, declaration) ?? [],
        ),
      )
    })
    return faults.length === 0 ? NO_FAULTS : faults
  })

type Site = { readonly steps: readonly NamedProperty[]; readonly properties: readonly DomainTypeProperty[] }

/** Of the type itself, then of the elements in its lists. */
const propertiesWithSteps = (
  properties: readonly DomainTypeProperty[],
  steps: readonly NamedProperty[],
): readonly Site[] => [
  { steps, properties },
  ...properties.flatMap(({ id: propertyId, name: propertyName, type }) => {
    const declared = elementSchemaOf(type)?.declared.toArray() ?? []
    return declared.length === 0 ? [] : propertiesWithSteps(declared, [...steps, { propertyId, propertyName }])
  }),
]

function faultOf(
  entry: AssetInlineProperty,
  steps: readonly NamedProperty[],
  declaration: { readonly packageId: CheckedPackage['bound']['pkg']['id']; readonly domainTypeId: DomainTypeId },
): Fault | undefined {
  const { id: propertyId, name: propertyName } = entry.property
  const subject = { kind: 'domainType', ...declaration } as const
  if (entry.kind === 'compositionDisabled') {
    if (entry.failure.kind !== 'identityDisabled') return undefined
    const { source, causes } = entry.failure
    const packages = causes.map((cause) => cause.package)
    const [anchor = { propertyId, propertyName }] = steps
    return {
      family: 'typeIssue',
      subject,
      // The declarations that contradict each other have the error.
      tier: 'notice',
      source: {
        kind: 'assetDeliveryInlineUnrepresentable',
        ...anchor,
        refusal: { kind: 'compositionDisabled', source, packages },
      },
    }
  }
  if (entry.kind !== 'unrepresentable' || entry.refusal === undefined) return undefined
  const refusal = anchorInlineAssetStorageRefusal(steps, { propertyId, propertyName }, entry.refusal)
  return { family: 'typeIssue', subject, tier: 'error', source: { kind: 'assetDeliveryInlineRefused', ...refusal } }
}

const refusalsOfProjects = new WeakMap<Project, WeakMap<CheckedPackage['catalog'], readonly AssetFileNameRefusal[]>>()
const faultOfGroups = new WeakMap<AssetFileNameRefusal, readonly Fault[]>()
const faultsOfRefusals = new WeakChainCache<readonly Fault[]>()

/** Rows whose assets would get one file, told in the package that generates their class. */
export function assetRowFaults({ bound: { pkg, project }, catalog }: CheckedPackage): readonly Fault[] {
  const refusals = cachedComputeWeakPair(refusalsOfProjects, project, catalog, collectAssetFileNameRefusals).filter(
    ({ type }) => type.packageId === pkg.id,
  )
  if (refusals.length === 0) return NO_FAULTS
  return cachedComputeWeakChain(faultsOfRefusals, refusals, '', () =>
    refusals.flatMap((refusal) => cachedCompute(faultOfGroups, refusal, faultsOfGroups)),
  )
}

const faultsOfGroups = ({ type, groups }: AssetFileNameRefusal): readonly Fault[] =>
  groups.map(({ fileName, rows }) => ({
    family: 'package',
    subject: { kind: 'domainType', ...type },
    tier: 'error',
    source: {
      kind: 'assetFileNameConflict',
      counted: true,
      fileName: `${fileName}.asset`,
      type,
      rowIds: rows.map(({ rowId }) => rowId),
      row: rows.at(-1)?.storedId,
    },
  }))
