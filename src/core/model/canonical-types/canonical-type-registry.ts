import type { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { identityOfDeclaration } from './canonical-structure.ts'
import { type CanonicalTypeNameKey, PackageLocalNameKey } from './canonical-type-name.ts'
import type { CanonicalEmitter, CanonicalTypes } from './canonical-types.ts'
import type { CompositionSource } from './composition-source.ts'

/** A declaration that adds to a generated class, be it members or resources. */
type ContributorSource = { readonly pkg: Package; readonly snapshot: CompiledSnapshot }

type CanonicalComposition =
  | { readonly kind: 'composed'; readonly snapshot: CompiledSnapshot }
  | { readonly kind: 'disabled'; readonly source: CompositionSource }

/** Why nothing can be planned for a type. */
export type UnavailableType = {
  readonly kind: 'unavailable'
  readonly type: PackageTypeKey
  readonly reason:
    | { readonly kind: 'compositionDisabled'; readonly source: CompositionSource }
    /** Its source is broken, or the types are those of a forecast, which leaves disabled ones out. */
    | { readonly kind: 'notInScope' }
}

/** A class that a package generates. */
export type ModelEmission = { readonly snapshot: CompiledSnapshot; readonly emitTypeName: DomainTypeName }

type EmissionDecision = ({ readonly kind: 'emit' } & ModelEmission) | { readonly kind: 'skip' }

/** Tells which class each type of one project gets, and which package generates it. Nothing for unknown types. */
export class CanonicalTypeRegistry {
  readonly types: CanonicalTypes
  readonly #project: Project

  constructor(project: Project, types: CanonicalTypes) {
    this.#project = project
    this.types = types
  }

  identityForType(type: PackageTypeKey): CanonicalTypeNameKey | undefined {
    return identityOfDeclaration(this.types, type)
  }

  identityForPackageLocalName(packageId: PackageId, typeName: DomainTypeName): CanonicalTypeNameKey | undefined {
    return this.types.identityByPackageLocalName.get(PackageLocalNameKey.fromParts(packageId, typeName))
  }

  canonicalNameForIdentity(identity: CanonicalTypeNameKey): DomainTypeName | undefined {
    return this.types.nameByIdentity.get(identity)
  }

  canonicalNameForType(type: PackageTypeKey): DomainTypeName | undefined {
    return this.#ofIdentity(type, this.types.nameByIdentity)
  }

  /** What the package that declares a reference means by its target. */
  canonicalTypeForReference(targetTypeId: DomainTypeId, declaringPackageId: PackageId): PackageTypeKey | undefined {
    const declaring = this.#project.getPackage(declaringPackageId)
    if (declaring === undefined) return undefined
    const definer = this.#project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, targetTypeId)
    return definer.kind === 'resolved' ? definer.type : undefined
  }

  canonicalNameForReference(targetTypeId: DomainTypeId, declaringPackageId: PackageId): DomainTypeName | undefined {
    const type = this.canonicalTypeForReference(targetTypeId, declaringPackageId)
    return type && this.canonicalNameForType(type)
  }

  compositionForIdentity(identity: CanonicalTypeNameKey): CompiledSnapshot | undefined {
    return this.types.composedSnapshotByIdentity.get(identity)
  }

  compositionForType(type: PackageTypeKey): CanonicalComposition | undefined {
    const source = this.#ofIdentity(type, this.types.disabledIdentities)
    if (source !== undefined) return { kind: 'disabled', source }
    const snapshot = this.#ofIdentity(type, this.types.composedSnapshotByIdentity)
    return snapshot && { kind: 'composed', snapshot }
  }

  /** The type of a declaration as its class shows it. */
  composedEmitSnapshot({ resolved }: CompiledSnapshot): CompiledSnapshot | undefined {
    return this.#ofIdentity(resolved.host, this.types.composedSnapshotByIdentity)
  }

  emitterForIdentity(identity: CanonicalTypeNameKey): CanonicalEmitter | undefined {
    return this.types.emitterByIdentity.get(identity)
  }

  lookupCanonicalEmitter(packageId: PackageId, typeName: DomainTypeName): CanonicalEmitter | undefined {
    const identity = this.identityForPackageLocalName(packageId, typeName)
    return identity && this.emitterForIdentity(identity)
  }

  disabledCompositionOf(identity: CanonicalTypeNameKey): CompositionSource | undefined {
    return this.types.disabledIdentities.get(identity)
  }

  /** Nothing when the type can be planned. */
  unavailableTypeForPlanning(type: PackageTypeKey): UnavailableType | undefined {
    const composition = this.compositionForType(type)
    if (composition?.kind === 'composed') return undefined
    const reason =
      composition === undefined
        ? ({ kind: 'notInScope' } as const)
        : ({ kind: 'compositionDisabled', source: composition.source } as const)
    return { kind: 'unavailable', type, reason }
  }

  /** Of several declarations of one type only the elected one becomes a class. */
  decideSnapshotEmission({ resolved }: CompiledSnapshot, pkg: Pick<Package, 'id'>): EmissionDecision {
    const identity = this.identityForType(resolved.host)
    const emitter = identity && this.emitterForIdentity(identity)
    const snapshot = identity && this.compositionForIdentity(identity)
    const emitTypeName = identity && this.canonicalNameForIdentity(identity)
    const isEmitted = emitter?.emitterPackageId === pkg.id && PackageTypeKey.equals(emitter.declaration, resolved.host)
    return isEmitted && snapshot !== undefined && emitTypeName !== undefined
      ? { kind: 'emit', snapshot, emitTypeName }
      : { kind: 'skip' }
  }

  /** A type without a class of its own keeps the name that the package gives it. */
  resolveCanonicalEmitName({ host, name }: Pick<ResolvedType, 'host' | 'name'>): DomainTypeName {
    return this.canonicalNameForType(host) ?? name
  }

  /** In the order of the snapshots. */
  selectModelEmissions(pkg: Pick<Package, 'id'>, snapshots: Iterable<CompiledSnapshot>): readonly ModelEmission[] {
    return Array.from(snapshots).flatMap((declared) => {
      const decision = this.decideSnapshotEmission(declared, pkg)
      return decision.kind === 'emit' ? [{ snapshot: decision.snapshot, emitTypeName: decision.emitTypeName }] : []
    })
  }

  /** The declarations that add properties or actions to the class of a type. */
  contributorSourcesForType(type: PackageTypeKey): readonly ContributorSource[] | undefined {
    return this.#sourcesOf(this.#ofIdentity(type, this.types.contributorSourcesByIdentity))
  }

  /** Further declarations of the type on which their packages mount resources. */
  resourceSourcesForType(type: PackageTypeKey): readonly ContributorSource[] | undefined {
    return this.#sourcesOf(this.#ofIdentity(type, this.types.resourceSourcesByIdentity))
  }

  #ofIdentity<T>(type: PackageTypeKey, answers: ReadonlyMap<CanonicalTypeNameKey, T>): T | undefined {
    const identity = this.identityForType(type)
    return identity && answers.get(identity)
  }

  #sourcesOf(snapshots: readonly CompiledSnapshot[] | undefined): readonly ContributorSource[] | undefined {
    return snapshots?.map((snapshot) => ({
      pkg:
        this.#project.getPackage(snapshot.packageId) ??
        invariantViolation(`Invariant violation: the project holds no package ${snapshot.packageId}`),
      snapshot,
    }))
  }
}
