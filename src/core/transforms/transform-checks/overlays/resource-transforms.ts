import type { DomainPropertyProgram } from '#core/model/bindings/action-program.ts'
import { BindingSource, isDependencyResource } from '#core/model/bindings/binding-source.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { VisibleTransformLookup } from '#core/model/project/visible-transforms.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import {
  type OverlayTransform,
  type OverlayTransformSelection,
  selectOverlayActionTransforms,
} from './overlay-transform-selection.ts'

/** An action property that a program of a resource sends, and that overlays can fill. */
type ResourceTransformTarget = {
  readonly scope: ProgramScope
  /** Position of the action property group; the root program has none. */
  readonly actionPropertyIndex?: number
  readonly program: DomainPropertyProgram
  readonly propertyId: PropertyId
  /** The type as the package of the resource declares it. */
  readonly mountedTypeId: DomainTypeId
  /** The parent whose row has the property; absent for the resource's own row. */
  readonly parentResourceId?: MasterDataResourceId
}

/** A target with the transforms that packages lay over it. */
export type TransformResolution = {
  readonly target: ResourceTransformTarget
  readonly selection: Exclude<OverlayTransformSelection<OverlayTransform>, { readonly kind: 'none' }>
}

const resolutions = new WeakChainCache<readonly TransformResolution[]>()

/** Where transforms of overlays act on what a resource sends, in the order of its programs. */
export const materializeResolutions = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly TransformResolution[] =>
  cachedComputeWeakChain(resolutions, [bound.project.structure, resource], bound.pkg.id, () =>
    resourceTransformTargets(resource, bound).flatMap((target) => {
      const selection = selectOverlayActionTransforms(target, bound)
      return selection.kind === 'none' ? [] : [{ target, selection }]
    }),
  )

/** The transforms that run, the replacing one first. */
export const materializeContextsOf = ({ selection }: TransformResolution): readonly OverlayTransform[] =>
  selection.kind === 'conflicted'
    ? []
    : [...(selection.replace === undefined ? [] : [selection.replace]), ...selection.appends]

/** Only properties of the rows that the resource or one of its parents reads: no transform runs behind a reference. */
export const resourceTransformTargets = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly ResourceTransformTarget[] =>
  MasterDataResource.programScopes(resource).flatMap(({ scope, program, actionPropertyIndex }) => {
    if (program?.kind !== 'domainProperty' || program.source === undefined) return []
    const { terminal, scopes } = program.source
    if (terminal.kind !== 'direct' || terminal.mountPath.kind !== 'local' || scopes.some(isDependencyResource)) {
      return []
    }
    const parentResourceId = BindingSource.localParentResourceIds(program.source).at(-1)
    const holder = parentResourceId === undefined ? resource : bound.pkg.masterDataResources.get(parentResourceId)
    const rows = holder && bound.resolveEffectiveMountPath(holder)
    if (rows === undefined || bound.mountRootKey(rows) !== bound.mountRootKey(terminal.mountPath)) return []
    return [
      {
        scope,
        ...(actionPropertyIndex === undefined ? {} : { actionPropertyIndex }),
        program,
        propertyId: terminal.propertyId,
        mountedTypeId: terminal.mountPath.typeId,
        ...(parentResourceId === undefined ? {} : { parentResourceId }),
      },
    ]
  })

/** A call that an overlay makes for each row of a type. */
type ActionPropertyTransformInvocation = {
  readonly rowType: PackageTypeKey
  readonly transformPackageId: PackageId
  readonly transformId: ActionTransformId
  readonly transformArguments: OverlayTransform['transform']['invocation']['arguments']
  /** Finds transforms as the package of the overlay sees them. */
  readonly lookup: VisibleTransformLookup
}

/** All calls that overlays make for what a resource sends. */
export const collectActionPropertyTransformInvocations = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly ActionPropertyTransformInvocation[] =>
  materializeResolutions(resource, bound).flatMap((resolution) =>
    materializeContextsOf(resolution).flatMap(({ transform: { invocation }, hostPackageId, hostResolution }) => {
      const { canonicalType: rowType } = hostResolution
      if (rowType === undefined || invocation.target.kind === 'unselected') return []
      const { transformPackageId, transformId } = invocation.target
      const lookup = requirePackage(bound.project, hostPackageId).visibleTransformLookup()
      return [{ rowType, transformPackageId, transformId, transformArguments: invocation.arguments, lookup }]
    }),
  )

type OverlayTransformConflict = {
  readonly propertyId: PropertyId
  readonly hostPackageIds: readonly PackageId[]
}

type ConflictedTarget = { readonly propertyId: PropertyId; readonly declarations: readonly PackageTypeKey[] }

const conflictedTargets = new WeakMap<ProjectStructure, readonly ConflictedTarget[]>()

const conflictedTargetsOf = (project: Project): readonly ConflictedTarget[] =>
  cachedCompute(conflictedTargets, project.structure, () =>
    Array.from(project, ({ id }) => requirePackage(project, id)).flatMap((bound) =>
      bound.pkg.masterDataResources
        .toArray()
        .flatMap((resource) =>
          materializeResolutions(resource, bound).flatMap(({ target: { propertyId }, selection }) =>
            selection.kind === 'conflicted' ? [{ propertyId, declarations: selection.declarations }] : [],
          ),
        ),
    ),
  )

/** The properties that a declaration replaces while others do so too, each set of packages once. */
export function collectOverlayTransformConflicts({
  declaration,
  propertyIds,
  project,
}: {
  readonly declaration: PackageTypeKey
  readonly propertyIds: readonly PropertyId[]
  readonly project: Project
}): readonly OverlayTransformConflict[] {
  const concerning = conflictedTargetsOf(project).filter(({ declarations }) =>
    declarations.some((other) => PackageTypeKey.equals(other, declaration)),
  )
  return propertyIds.flatMap((propertyId) => {
    const conflicts = concerning
      .filter((conflict) => conflict.propertyId === propertyId)
      .map(({ declarations }) => declarations.map(({ packageId }) => packageId))
    const distinct = new Map(conflicts.map((hostPackageIds) => [hostPackageIds.join('\0'), hostPackageIds]))
    return Array.from(distinct.values(), (hostPackageIds) => ({ propertyId, hostPackageIds }))
  })
}
