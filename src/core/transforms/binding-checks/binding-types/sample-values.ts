/*
 * Picks one row to stand for all rows of a resource and checks bindings against the values it
 * holds. The row is looked up once per project package and mount path, then handed to the options,
 * whose functions answer for one binding source at a time. Values pass through `getDomainValue`,
 * and whatever the sample cannot answer comes back as unknown and gives no warning. Property types
 * are resolved without the sample, so they are also told for resources that have none.
 */
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { lowerTimestamps } from '#core/catalog/values/model-timestamps.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { DomainPropertyBinding, RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { AuthoredRow } from '#core/model/instances/mounted-row.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  type DetachedSourceReason,
  detachedSourceReason,
} from '#core/rows/binding-analysis/sources/detached-sources.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import type { BindingSourceIssue } from '#core/rows/binding-analysis/sources/source-issues.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { canonicalDeployIdentities } from '#core/rows/identity/deploy/deploy-row-selection.ts'
import type { SourceStateWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** A row whose values stand for those of all rows of a resource. */
export type SampleRow = {
  /** As it is sent. */
  readonly row: AuthoredRow
  /** Under which packages store it. */
  readonly storedId: DomainTypeInstanceId
}

/** Whether a binding fills a member of an entry that each row makes, so that its values are judged with the rows. */
export type ModelRowMemberCheck = (
  question: ResourceQuestion,
  binding: RuntimeValueBinding,
  parameterNames: readonly string[],
) => boolean

/**
 * A known value may still be `undefined`: the sample was read and holds nothing there, which can
 * lead to a warning, while `unknown` cannot.
 */
type SampleValue =
  | { readonly kind: 'unknown' }
  | { readonly kind: 'known'; readonly value: StaticValue | undefined; readonly row: DomainTypeInstanceId }

type SourceType =
  | { readonly kind: 'resolved'; readonly propertyType: DomainTypeProperty['type']; readonly isId: boolean }
  | { readonly kind: 'unresolved'; readonly issue: BindingSourceIssue | DetachedSourceReason }

/** What the checks of bindings ask of the resource that holds them. */
export type BindingValidationOptions = {
  readonly isDomainInstanceAvailable: boolean
  /** `parameterNames` are those of all bindings beside it. */
  readonly checksModelRowMember: (binding: RuntimeValueBinding, parameterNames: readonly string[]) => boolean
  readonly getDomainValue: (source: BindingSource) => SampleValue
  readonly resolveSourcePropertyType: (source: BindingSource) => SourceType
}

/**
 * Keyed by identity, so a new package revision or mount path object starts a new search. `null`
 * records a search that found no row, and `sampleRowOf` turns it back into `undefined`.
 */
const samples = new WeakMap<ProjectPackage, WeakMap<MountPath, SampleRow | null>>()

/** The first row that the deployment sends for a resource with rows of its own; other mounts have no sample. */
export const sampleRowOf = ({ ownMountPath }: MasterDataResource, bound: ProjectPackage): SampleRow | undefined =>
  ownMountPath?.kind === 'local'
    ? (cachedComputeWeakPair(samples, bound, ownMountPath, () => firstRowSent(ownMountPath, bound) ?? null) ??
      undefined)
    : undefined

function firstRowSent(ownMountPath: MountPath, bound: ProjectPackage): SampleRow | undefined {
  const { project, pkg } = bound
  const type = bound.resolveMountPathToTypeResolution(ownMountPath)?.resolution.canonicalType
  // Without a type, or with a contested deploy key, no row is picked, and the resource counts as
  // having no sample.
  if (type === undefined || project.typeIndex.typeIdentity(type).deployKey.kind === 'contested') return undefined
  const rows = composeProjectRows(project, type)
  // One conflict anywhere in the composition is enough to give up the sample, even if the first
  // row has no part in it.
  if (rows.kind === 'unresolved' || rows.composition.conflicts.length > 0) return undefined
  // Takes the first of the rows selected for sending, not the first one composed, since a composed
  // row may not be among them.
  const [sent] = canonicalDeployIdentities(project, pkg, type, rows.composition.rows).identities.sentRows
  // The two ids can differ: values are read from the row as sent, while warnings name the row by
  // its stored id.
  return sent && { row: sent.instance, storedId: sent.originalInstance.id }
}

export function resolveMasterDataBindingValidationOptions(
  question: ResourceQuestion,
  checksModelRowMember: ModelRowMemberCheck,
  sample: SampleRow | undefined,
): BindingValidationOptions {
  const { resource, project, pkg } = question
  const bound = requirePackageRevision(project, pkg)
  const { ownMountPath } = resource
  // Stays undefined when the resource has no mount path of its own or the path leads to no site;
  // every value is then unknown, even if a sample was passed.
  const site = ownMountPath && bound.resolveMountPathToSite(ownMountPath)
  return {
    isDomainInstanceAvailable: sample !== undefined && site !== undefined,
    checksModelRowMember: (binding, parameterNames) => checksModelRowMember(question, binding, parameterNames),
    getDomainValue(source) {
      // A source with scopes is not answered from the sample either.
      if (sample === undefined || site === undefined || ownMountPath === undefined || source.scopes.length > 0) {
        return UNKNOWN
      }
      const read = inspectBindingSourceProperty({ source, resource, bound })
      if (read.kind === 'failure') return UNKNOWN
      const { coordinate, departureCoordinate = coordinate } = read.value
      // What counts is where the source departs, not where it ends. A source that leaves the
      // sample row through a reference ends elsewhere, yet its first hop is a property of this
      // row; one that departs from another mount must not be read from it.
      const readsSample = RowSourceCoordinate.key(departureCoordinate) === bound.mountRootKey(ownMountPath)
      return readsSample ? sampleValueOf(source, sample, site) : UNKNOWN
    },
    resolveSourcePropertyType(source) {
      const read = inspectBindingSourceProperty({ source, resource, bound })
      if (read.kind === 'failure') return { kind: 'unresolved', issue: read.error.issue }
      const mountPath = bound.resolveEffectiveMountPath(resource)
      // Uses the effective mount path, so a resource without a path of its own is checked too.
      // With no effective path this check is skipped and the type still resolves.
      const detached = mountPath && detachedSourceReason(source, mountPath, bound)
      if (detached !== undefined) return { kind: 'unresolved', issue: detached }
      const { property } = read.value
      return { kind: 'resolved', propertyType: property.type, isId: DomainTypeProperty.isIdProperty(property) }
    },
  }
}

const UNKNOWN: SampleValue = { kind: 'unknown' }

/** References are not followed: only that the first one is empty tells something. */
function sampleValueOf({ terminal }: BindingSource, { row, storedId }: SampleRow, site: MountedSite): SampleValue {
  // With a reference chain, the property read is the first hop's; with an empty chain or another
  // terminal it is the terminal's own.
  const firstHop = terminal.kind === 'idRef' ? terminal.refChain[0] : undefined
  const propertyId = firstHop?.refPropertyId ?? terminal.propertyId
  const value = PropertyValueRead.effectiveValue(row, propertyId, mountedSiteEffectiveProperties(site))
  // For a chain `a`, `b`, a row with `a` filled gives unknown, since the value lies in another
  // row. With `a` null the result is a known null, because nothing can be reached through it.
  if (terminal.kind === 'idRef' && value !== null && value !== undefined) return UNKNOWN
  return { kind: 'known', value, row: storedId }
}

/** What the value of the sample row has to show for one binding. */
export type SampleValueCheck = {
  readonly binding: DomainPropertyBinding
  readonly type: CatalogSchemaType
  /** The field takes no null. */
  readonly checkNull: boolean
  /** The field is a time, and the property a text. */
  readonly checkTimestamp: boolean
}

export const validateSampleRowValues = (
  checks: readonly SampleValueCheck[],
  { getDomainValue }: BindingValidationOptions,
): readonly SourceStateWarning[] =>
  checks.flatMap(({ binding: { parameterName, source }, type, checkNull, checkTimestamp }): SourceStateWarning[] => {
    const sample = getDomainValue(source)
    if (sample.kind === 'unknown') return []
    const { value, row } = sample
    const warning = { kind: 'sourceStateWarning', parameterName, row } as const
    // Empty values are settled before the timestamp check, so a check gives at most one warning,
    // and an empty value is never tried as a time.
    if (value === null || value === undefined) {
      return checkNull ? [{ ...warning, code: 'requiredValueNullInSampleRow' }] : []
    }
    // The depth tells how many lists wrap the times; for a field that is a list of times it is 1.
    const isTime = !checkTimestamp || lowerTimestamps(value, arrayDepthOf(type)).isConverted
    return isTime ? [] : [{ ...warning, code: 'timestampValueIncompatible' }]
  })

/**
 * Counts nested arrays from the outside in: an array of arrays of texts gives 2, a plain text 0.
 * Counting stops at the first type that is not an array.
 */
const arrayDepthOf = (type: CatalogSchemaType): number =>
  type.kind === 'array' ? 1 + arrayDepthOf(type.elementType) : 0
