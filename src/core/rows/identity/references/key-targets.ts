import { type DiagnosticTypeLabel, diagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetIdentity, RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { canonicalIdentityOf } from '#core/model/project/types/canonical-identity.ts'
import { coordinateOf } from '#core/model/project/types/closure-lookups.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import { type TypeResolution, typeResolutionsOf } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { stronglyConnectedComponents } from '#core/values/collections/strongly-connected-components.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** Whose rows count: those that a package sees by itself and its dependencies, or those that the project deploys. */
export type RowView = 'package' | 'deploy'

/** A member of a key that takes the id of another row; without a target until one is chosen. */
export type KeyReferenceMember = {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  readonly declaration: PackageTypeKey
  readonly targetTypeId?: DomainTypeId | undefined
}

const membersOfType = new WeakMap<ResolvedType, readonly KeyReferenceMember[]>()

/** In the order of the id. */
export const keyReferenceMembers = (type: ResolvedType): readonly KeyReferenceMember[] =>
  cachedCompute(membersOfType, type, () =>
    sortedCompositeKeyOrder(type.identity.compositeKey ?? []).flatMap((propertyId) => {
      const property = type.effectiveProperties.byId.get(propertyId)
      if (property?.type.kind !== 'ref') return []
      const declaration = type.properties.requireDeclaringType(propertyId)
      const { targetTypeId } = property.type
      return [{ propertyId, propertyName: property.name, declaration, targetTypeId }]
    }),
  )

export const keyReferencesOf = (type: ResolvedType): readonly RefTargetRequest[] =>
  keyReferenceMembers(type).flatMap(({ declaration, targetTypeId }) =>
    targetTypeId === undefined ? [] : [{ declaringPackageId: declaration.packageId, targetTypeId }],
  )

/** Names the type of a reference as the package does that declares it. */
export function targetLabelOf(
  project: Project,
  { declaringPackageId, targetTypeId }: RefTargetRequest,
): DiagnosticTypeLabel {
  const declaring = project.getPackage(declaringPackageId)
  return declaring === undefined
    ? { kind: 'unresolved', typeId: targetTypeId }
    : diagnosticTypeLabel(declaring, targetTypeId, project)
}

/** With the declaration that decides over the ids of the rows. */
type ResolvedTarget = RefTargetIdentity & { readonly kind: 'resolved' }

/** What a type id names. */
export type KeyTarget =
  | ResolvedTarget
  /** A local type of a package that cannot be read. */
  | { readonly kind: 'outsideDependencies'; readonly definer: PackageTypeKey }
  | { readonly kind: 'unresolved' }

const UNRESOLVED: KeyTarget = { kind: 'unresolved' }

/** The types that references name, and how the ids of their rows are made. No answer depends on a row. */
class KeyTargets {
  readonly #structure: ProjectStructure
  readonly #viewerId: PackageId
  readonly #view: RowView
  readonly #targets = new Map<string, KeyTarget>()
  /** For each type those that its key leads to and back from; null when there are none. */
  readonly #circles = new Map<string, ReadonlySet<string> | null>()

  /** Use `keyTargetsOf`, which gives the same object for the same package. */
  constructor(structure: ProjectStructure, viewerId: PackageId, view: RowView) {
    this.#structure = structure
    this.#viewerId = viewerId
    this.#view = view
  }

  targetOf({ declaringPackageId, targetTypeId }: RefTargetRequest): KeyTarget {
    return cachedCompute(this.#targets, `${declaringPackageId}/${targetTypeId}`, () => {
      const declaring = this.#structure.get(declaringPackageId)
      if (declaring === undefined) return UNRESOLVED
      const found = structureTypeIndexOf(this.#structure).resolveReferencedTypeDefinerForPackage(
        declaring,
        targetTypeId,
      )
      if (found.kind === 'resolved') return this.#readType(found.type)
      return found.outsideDefiner === undefined
        ? UNRESOLVED
        : { kind: 'outsideDependencies', definer: { packageId: found.outsideDefiner, domainTypeId: targetTypeId } }
    })
  }

  /** The types over which the key of this one leads back to it, which stands first; nothing when it does not. */
  keyCycleOf(type: PackageTypeKey): readonly TypeResolution[] | undefined {
    const circle = this.#circleOf(type)
    const target = this.#readType(type)
    return circle && target.kind === 'resolved' ? this.#shortestWayBack(target, circle) : undefined
  }

  #circleOf(type: PackageTypeKey): ReadonlySet<string> | undefined {
    const target = this.#circles.has(textOf(type)) ? undefined : this.#readType(type)
    if (target?.kind === 'resolved') this.#findCircles(target.resolution)
    return this.#circles.get(textOf(type)) ?? undefined
  }

  /** A deployment gives all rows of a type the ids of the one key that the project elects. */
  #readType(type: PackageTypeKey): KeyTarget {
    const resolution = this.#view === 'deploy' ? electedResolution(this.#structure, type) : this.#viewedResolution(type)
    if (resolution !== undefined) return { kind: 'resolved', type, resolution }
    const isReached = this.#structure.dependencies.closureIncludes(this.#viewerId, type.packageId)
    return this.#view === 'deploy' || isReached ? UNRESOLVED : { kind: 'outsideDependencies', definer: type }
  }

  /** Competing overlays leave the declaration that introduces the type. */
  #viewedResolution(type: PackageTypeKey): TypeResolution | undefined {
    const viewer = this.#structure.require(this.#viewerId)
    const selection = structureTypeIndexOf(this.#structure).selectInstanceTypeDefinition(viewer, type)
    if (selection.kind === 'canonicalOwnerMissing') return undefined
    const declaration =
      selection.kind === 'selected'
        ? coordinateOf({ pkg: selection.definitionPackage, domainType: selection.definitionDomainType })
        : type
    return typeResolutionsOf(this.#structure).at(declaration)
  }

  #targetsOfKey({ resolved }: TypeResolution): readonly ResolvedTarget[] {
    return keyReferencesOf(resolved)
      .map((reference) => this.targetOf(reference))
      .filter((target) => target.kind === 'resolved')
  }

  /** Types that are known already are left out: whatever they reach is known too, so no new circle leads over them. */
  #findCircles(first: TypeResolution): void {
    const successors = new Map<string, readonly string[]>()
    const waiting = [first]
    for (const next of waiting) {
      const typeKey = keyOf(next)
      if (successors.has(typeKey)) continue
      const targets = this.#targetsOfKey(next).filter(({ type }) => !this.#circles.has(textOf(type)))
      successors.set(
        typeKey,
        targets.map(({ type }) => textOf(type)),
      )
      waiting.push(...targets.map(({ resolution }) => resolution))
    }
    for (const typeKeys of stronglyConnectedComponents(successors).components) {
      const [typeKey = ''] = typeKeys
      const isCircle = typeKeys.length > 1 || successors.get(typeKey)?.includes(typeKey)
      const circle = isCircle ? new Set(typeKeys) : null
      for (const member of typeKeys) this.#circles.set(member, circle)
    }
  }

  #shortestWayBack(first: ResolvedTarget, circle: ReadonlySet<string>): readonly TypeResolution[] | undefined {
    const reached = new Set<string>()
    const steps: CircleStep[] = [{ target: first }]
    for (const step of steps) {
      for (const target of this.#targetsOfKey(step.target.resolution)) {
        const typeKey = textOf(target.type)
        if (typeKey === textOf(first.type)) return resolutionsUpTo(step)
        if (!circle.has(typeKey) || reached.has(typeKey)) continue
        reached.add(typeKey)
        steps.push({ target, from: step })
      }
    }
    return undefined
  }
}

type CircleStep = { readonly target: ResolvedTarget; readonly from?: CircleStep }

function resolutionsUpTo(last: CircleStep): readonly TypeResolution[] {
  const resolutions: TypeResolution[] = []
  for (let step: CircleStep | undefined = last; step !== undefined; step = step.from) {
    resolutions.push(step.target.resolution)
  }
  return resolutions.reverse()
}

const textOf = PackageTypeKey.toKeyString
const keyOf = ({ canonicalType, declaration }: TypeResolution): string => textOf(canonicalType ?? declaration)

/** The declaration whose key the project gives to all rows of a type; nothing while several keys compete. */
export function electedResolution(structure: ProjectStructure, type: PackageTypeKey): TypeResolution | undefined {
  const { deployKey } = canonicalIdentityOf(structure, type)
  if (deployKey.kind === 'contested') return undefined
  return typeResolutionsOf(structure).at(deployKey.kind === 'elected' ? coordinateOf(deployKey.claim) : type)
}

const targetsOfStructure = new WeakMap<ProjectStructure, Map<string, KeyTargets>>()

export const keyTargetsOf = (structure: ProjectStructure, viewerId: PackageId, view: RowView): KeyTargets =>
  cachedComputeTwoLevel(
    targetsOfStructure,
    structure,
    view === 'deploy' ? view : `${view}/${viewerId}`,
    () => new KeyTargets(structure, viewerId, view),
  )
