import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { BindingSourcePropertyTouch } from '#core/model/bindings/source-touches.ts'
import type { DecoderBinding } from '#core/model/bindings/user-data/user-data-binding.ts'
import type {
  ArrayMembershipProjection,
  UserDataProjection,
} from '#core/model/bindings/user-data/user-data-projection.ts'
import type { ZuqKeyMapping, ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { Package } from '#core/model/packages/package.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { SourceProperty, SourcePropertyFailure } from '#core/rows/binding-analysis/sources/source-property.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { Result } from '#core/values/result.ts'

/** A binding takes its value from a property of a row. */
export type ResourceBindingRead = {
  readonly kind: 'read'
  /** The program itself where it leaves the request to others. */
  readonly owner: ValueBinding | ActionProgram
  readonly parameterName: BindingParameterPath
  readonly source: BindingSource
  /** Whose program holds the binding; `index` counts the groups of the resource. */
  readonly actionProperty?: { readonly name: KvxPropertyName; readonly index: number }
  readonly rootProgram?: true
  /** Computed when it is first asked for, as all below: most readers want the owner alone. */
  readonly sourcePackage: Package | undefined
  readonly touches: readonly BindingSourcePropertyTouch[]
  readonly sourceProperty: Result<SourceProperty, SourcePropertyFailure>
}

/** Which part of the generated client writes. */
export type BindingWriter =
  | { readonly kind: 'fieldAssignment'; readonly binding: ValueBinding }
  | { readonly kind: 'existence' }
  | { readonly kind: 'zuqRef'; readonly binding: ZuqRefBinding; readonly mapping: ZuqKeyMapping }
  | { readonly kind: 'projection'; readonly binding: UserDataProjection }
  | { readonly kind: 'decoder'; readonly binding: DecoderBinding }

export type WriteLocation =
  | { readonly kind: 'noMount' }
  | { readonly kind: 'mount'; readonly mountPath: MountPath }
  /** The declaration of the elements of a list. */
  | { readonly kind: 'listElement'; readonly element: PackageTypeKey }

/** Whether the generated client really writes. Without a catalog nobody can tell. */
export type ResourceBindingWriteOutcome = 'written' | 'refused' | 'unchecked'

export const ResourceBindingWriteOutcome = {
  isWritten: (outcome: ResourceBindingWriteOutcome): boolean => outcome === 'written',
}

type WriteTarget = {
  readonly writer: BindingWriter
  readonly location: WriteLocation
  readonly propertyId: PropertyId
  /** As the binding names it, when it names one. */
  readonly storedTarget?: { readonly mountPath: MountPath; readonly propertyId: PropertyId }
}

/** A value of the backend goes into a property of a row, or of an element of its lists. */
export type ResourceBindingWrite = WriteTarget & {
  readonly kind: 'write'
  readonly verdict: ResourceBindingWriteOutcome
  /** Whose property it is; a refused write reaches none. */
  readonly site?: MountedSite
}

export type ResourceBindingAccess = ResourceBindingRead | ResourceBindingWrite

export const ResourceBindingWrite = {
  writeOf: (target: WriteTarget, verdict: ResourceBindingWriteOutcome, site: MountedSite): ResourceBindingWrite =>
    verdict === 'refused' ? ResourceBindingWrite.refusedWrite(target) : { kind: 'write', ...target, verdict, site },

  refusedWrite: (target: WriteTarget): ResourceBindingWrite => ({ kind: 'write', ...target, verdict: 'refused' }),

  /** Settled when more than the writer is asked for: who looks for other writers needs no source inspected. */
  deferred: (writer: BindingWriter, settle: (writer: BindingWriter) => ResourceBindingWrite): ResourceBindingWrite =>
    new DeferredWrite(writer, settle),

  /** The written property, by the key that all its mounts share; nothing when the write does not happen. */
  writtenTargetKey(
    { verdict, site, propertyId }: ResourceBindingWrite,
    bound: ProjectPackage,
  ): { readonly targetKey: string; readonly propertyName: PropertyName } | undefined {
    if (site === undefined || !ResourceBindingWriteOutcome.isWritten(verdict)) return undefined
    const targetKey = bound.sitePropertyKey(site, propertyId)
    const property = mountedSiteEffectiveProperties(site).byId.get(propertyId)
    return targetKey === undefined || property === undefined ? undefined : { targetKey, propertyName: property.name }
  },
}

class DeferredWrite implements ResourceBindingWrite {
  readonly kind = 'write'
  readonly writer: BindingWriter
  readonly #settle: (writer: BindingWriter) => ResourceBindingWrite
  #settled?: ResourceBindingWrite

  constructor(writer: BindingWriter, settle: (writer: BindingWriter) => ResourceBindingWrite) {
    this.writer = writer
    this.#settle = settle
  }

  get location(): WriteLocation {
    return this.#write().location
  }

  get propertyId(): PropertyId {
    return this.#write().propertyId
  }

  get verdict(): ResourceBindingWriteOutcome {
    return this.#write().verdict
  }

  get site(): MountedSite | undefined {
    return this.#write().site
  }

  #write(): ResourceBindingWrite {
    this.#settled ??= this.#settle(this.writer)
    return this.#settled
  }
}

/** What judges writes; without a catalog all verdicts that need one are "unchecked". */
export type ResourceBindingWriteChecks =
  'withoutCatalog' | { readonly arrayMembership: (binding: ArrayMembershipProjection) => ResourceBindingWriteOutcome }
