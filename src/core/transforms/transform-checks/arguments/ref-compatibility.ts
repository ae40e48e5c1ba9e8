import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import { classifyParameterBinding, type RefCompatibility } from '#core/values/types/property-type-binding.ts'

/** What a reference points to, in the words of the package that declares it. */
type RefTarget = { readonly packageId: PackageId; readonly targetTypeId?: DomainTypeId | undefined }

/** Tells whether references of two packages name rows of the same type. */
export class ProjectRefTargetCompatibility {
  readonly #project: Pick<Project, 'getPackage' | 'typeIndex'>

  constructor(project: Pick<Project, 'getPackage' | 'typeIndex'>) {
    this.#project = project
  }

  isCompatible(first: RefTarget, second: RefTarget): boolean {
    if (first.targetTypeId === undefined || second.targetTypeId === undefined) return false
    if (first.packageId === second.packageId && first.targetTypeId === second.targetTypeId) return true
    const [type, other] = [this.#typeOf(first), this.#typeOf(second)]
    return type !== undefined && other !== undefined && PackageTypeKey.equals(type, other)
  }

  #typeOf({ packageId, targetTypeId }: RefTarget): PackageTypeKey | undefined {
    const pkg = this.#project.getPackage(packageId)
    if (pkg === undefined || targetTypeId === undefined) return undefined
    const definer = this.#project.typeIndex.resolveReferencedTypeDefinerForPackage(pkg, targetTypeId)
    return definer.kind === 'resolved' ? definer.type : undefined
  }
}

/** Tells what fits the parameters of a transform. */
export class ActionTransformArgumentMatcher {
  readonly #compatibility: ProjectRefTargetCompatibility
  readonly #consumerPackageId: PackageId

  /** The consumer is the package of the transform. */
  constructor(compatibility: ProjectRefTargetCompatibility, consumerPackageId: PackageId) {
    this.#compatibility = compatibility
    this.#consumerPackageId = consumerPackageId
  }

  /** For a property that the provider's package declares. */
  property(propertyType: PropertyType, parameterType: ParameterType, providerPackageId: PackageId): boolean {
    const refCompatibility = this.#refCompatibilityOf(providerPackageId)
    return (
      PropertyType.isOrdinary(propertyType) &&
      classifyParameterBinding({ parameterType, propertyType, refCompatibility }) !== 'incompatible'
    )
  }

  /** For parameters of transforms of the provider's package, which call the transform. */
  delegation(providerPackageId: PackageId): (source: ParameterType, target: ParameterType) => boolean {
    const refCompatibility = this.#refCompatibilityOf(providerPackageId)
    return (propertyType, parameterType) =>
      classifyParameterBinding({ parameterType, propertyType, refCompatibility }) !== 'incompatible'
  }

  #refCompatibilityOf(providerPackageId: PackageId): RefCompatibility {
    return ({ from, to }) =>
      this.#compatibility.isCompatible(
        { packageId: providerPackageId, targetTypeId: from },
        { packageId: this.#consumerPackageId, targetTypeId: to },
      )
  }
}
