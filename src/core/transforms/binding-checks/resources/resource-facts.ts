import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import {
  type ProjectPackage,
  type ResourceTarget,
  requirePackageRevision,
} from '#core/model/project/project-package.ts'
import {
  collectStructuralOccurrences,
  type ResourceStructureOccurrence,
} from '#core/model/resources/master-data/resource-structure.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import { hasActiveResourceKeyBinding } from '#core/rows/binding-analysis/resource-key-bindings.ts'
import type { GlobalBindingError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { ResourceDiagnostic } from '#core/transforms/binding-checks/binding-warnings.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { ResourceRefJudgementRules } from './reference-judgement.ts'

/** A master data resource of a package revision, or a draft that would stand among its resources. */
export type ResourceQuestion = {
  readonly catalog: Catalog
  readonly pkg: Package
  readonly project: Project
  readonly resource: MasterDataResource
}

/** An action is chosen for a model that is none. */
export type ProgramPlacementRefusal = {
  readonly kind: 'programPlacement'
  readonly issue: Extract<GlobalBindingError, { readonly code: 'targetNotBindable' }>
  readonly scope: 'unavailableRootProgram'
}

/** The rows that the resource reads are gone. */
export type ResourceMountOccurrence = {
  readonly kind: 'mountPathUnresolved'
  readonly diagnostic: Extract<ResourceDiagnostic, { readonly code: 'mountPathUnresolved' }>
}

export type ResourceBuildAnalysis = {
  /** All that is wrong with the resource by itself. */
  readonly structural: readonly ResourceStructureOccurrence[]
  /** What of it keeps its rows from being built. */
  readonly causes: readonly (ProgramPlacementRefusal | ResourceStructureOccurrence)[]
}

/** A resource among those of its package. */
type FoundResource<Kind extends ResourceTarget['kind'] = ResourceTarget['kind']> = {
  [K in Kind]: { readonly kind: K; readonly pkg: PackageStructure } & Pick<
    Extract<ResourceTarget, { readonly kind: K }>,
    'resource'
  >
}[Kind]

/** Why the resource gets no keys of another one. */
export type ResourceReferenceRefusal = {
  readonly kind: 'resourceRefUnresolved' | 'resourceRefRequiredForResourceKey'
}

type ResourceReferenceFact = {
  /** Where the reference leads. */
  readonly lookup?: FoundResource
  readonly cause?: ResourceReferenceRefusal
}

type ZuqTarget = {
  readonly mountedResourceId: MasterDataResourceId
  readonly mountIndex: number
  readonly parameterName: string
}

/** Why a field that is mounted on a resource gets no name of it. */
export type ZuqTargetRefusal =
  | (ZuqTarget & { readonly kind: 'zuqMountTargetUnresolved' })
  | (ZuqTarget & { readonly kind: 'zuqMountTargetAmbiguous'; readonly ownerPackageIds: readonly PackageId[] })

type ResourceZuqTargetFact = { readonly kind: 'found'; readonly target: FoundResource<'masterData'> } | ZuqTargetRefusal

/** The same with its package as part of its project. */
export type BoundResourceQuestion = Pick<ResourceQuestion, 'catalog' | 'resource'> & { readonly bound: ProjectPackage }

/** Gives the same object for the same resource as long as nothing but rows changes. */
export function rememberedFact<Fact>(
  factOf: (question: BoundResourceQuestion) => Fact,
): (question: ResourceQuestion) => Fact {
  const facts = new WeakMap<object, { readonly fact: Fact }>()
  return ({ catalog, pkg, project, resource }) => {
    const bound = requirePackageRevision(project, pkg)
    const place = placeOfFacts({ catalog, resource, bound })
    return cachedCompute(facts, place, () => ({ fact: factOf({ catalog, resource, bound }) })).fact
  }
}

const places = new WeakChainCache<object>()

/** Stands for a resource with all that its facts follow from. They share it, since a draft has others at every letter. */
const placeOfFacts = ({ catalog, resource, bound }: BoundResourceQuestion): object =>
  cachedComputeWeakChain(places, [bound.project.structure, catalog, resource], bound.pkg.id, () => ({}))

export const resourceProgramPlacement = rememberedFact(
  ({ resource: { actionProgram, location } }): ProgramPlacementRefusal | undefined =>
    actionProgram === undefined ||
    TransactionActionCategory.forTransactionModel(location.service, location.modelName) !== undefined
      ? undefined
      : {
          kind: 'programPlacement',
          issue: { kind: 'global', code: 'targetNotBindable', reason: 'actionProgramTargetNotAction' },
          scope: 'unavailableRootProgram',
        },
)

export const resourceMountOccurrence = rememberedFact(({ resource, bound }): ResourceMountOccurrence | undefined => {
  const owner = bound.pkg.masterDataResources.effectiveMountOwner(resource)
  const isResolved = owner?.ownMountPath === undefined || bound.resolveMountPathToSite(owner.ownMountPath) !== undefined
  if (isResolved) return undefined
  const mountOwner = owner.id === resource.id ? {} : { mountOwner: owner.id }
  return { kind: 'mountPathUnresolved', diagnostic: { code: 'mountPathUnresolved', ...mountOwner } }
})

/** Whether the resource by itself allows its rows to be built. A misplaced action hides all other causes. */
export const resourceBuildAnalysis = rememberedFact(({ catalog, resource, bound }): ResourceBuildAnalysis => {
  const structural = collectStructuralOccurrences(resource)
  const placement = resourceProgramPlacement({ catalog, resource, pkg: bound.pkg, project: bound.project })
  if (placement !== undefined) return { structural, causes: [placement] }
  const { location, declaredBindings, resourceLinks } = resource
  const { zuqMounts } = resourceLinks
  const hidden = staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
  const blocksBuild = (occurrence: ResourceStructureOccurrence): boolean => {
    if (occurrence.owner === 'binding') return true
    const { error } = occurrence
    if (!ResourceStructuralError.blocksBuild(error)) return false
    if (error.code !== 'actionProgramIssue') return true
    if (error.scope.kind === 'actionProperty') return !hidden.has(error.scope.propertyName)
    return error.cause.code !== 'actionProgramMissing' || catalog.getModelFor(location) !== undefined
  }
  return { structural, causes: structural.filter(blocksBuild) }
})

export const resourceReferenceFact = rememberedFact(({ catalog, resource, bound }): ResourceReferenceFact => {
  const { resourceRef } = resource.resourceLinks
  const target = resourceRef && bound.resolveResourceRef(resourceRef)
  const needsKeys = hasActiveResourceKeyBinding(resource, catalog)
  const presence = ResourceRefJudgementRules.presence(resourceRef, target !== undefined, needsKeys)
  if (presence === undefined) return target === undefined ? {} : { lookup: foundResource(target) }
  const { code } = presence
  switch (code) {
    case 'resourceRefUnresolved':
      return { cause: { kind: code } }
    case 'resourceRefRequired':
      return { cause: { kind: 'resourceRefRequiredForResourceKey' } }
    default:
      return assertNever(code)
  }
})

/** For each field that is mounted on a resource; one for which none is chosen yet is left out. */
export const resourceZuqTargetFacts = rememberedFact(({ resource, bound }): readonly ResourceZuqTargetFact[] =>
  resource.resourceLinks.zuqMounts.flatMap(
    ({ mountedResourceId, parameterName }, mountIndex): ResourceZuqTargetFact[] => {
      if (mountedResourceId === undefined) return []
      const found = bound.resolveMasterDataResourceId(mountedResourceId)
      const place = { mountedResourceId, mountIndex, parameterName }
      switch (found.kind) {
        case 'masterData':
          return [{ kind: 'found', target: { ...found, pkg: found.pkg.structure } }]
        case 'ambiguous':
          return [{ kind: 'zuqMountTargetAmbiguous', ...place, ownerPackageIds: found.ownerPackageIds }]
        case 'notFound':
          return [{ kind: 'zuqMountTargetUnresolved', ...place }]
        default:
          return assertNever(found)
      }
    },
  ),
)

/** Without the rows of the package, which may change while the fact stands. */
const foundResource = (target: ResourceTarget): FoundResource => ({ ...target, pkg: target.pkg.structure })
