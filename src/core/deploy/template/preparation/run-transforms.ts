import type { Catalog } from '#core/catalog/catalog.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import {
  type ActionTransformCompilationSource,
  compilePackageActionTransforms,
} from '#core/transforms/transform-checks/transform-compilation.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'

type RunTransform = { readonly packageId: PackageId; readonly transformId: ActionTransformId }

/**
 * Wrong and unfinished transforms among those that make actions for a package's template, whichever packages hold
 * them. Such a transform gives no action, so that an exchange would take no price.
 */
export function refusedTransformsOf({
  project,
  catalog,
  pkg,
}: {
  readonly project: Project
  readonly catalog: Catalog
  readonly pkg: Package
}): readonly ActionTransformCompilationSource[] {
  const revision = requirePackageRevision(project, pkg)
  return transformsRunFor(revision).flatMap(({ packageId, transformId }) => {
    const holder = requirePackage(revision.project, packageId)
    const { generationBlockers } = compilePackageActionTransforms({ ...holder, catalog })
    return generationBlockers.get(transformId) ?? []
  })
}

/** Those that make actions for a package's template, whichever packages hold them. */
export const transformsRunFor = (revision: Revision): readonly RunTransform[] =>
  runTransforms(revision.project, [
    ...revision.pkg.masterDataResources.toArray().flatMap((resource) => calledByResource(resource, revision)),
    ...calledByTypes(revision.pkg),
  ])

/** Those that make actions for the rows of one resource. */
export const transformsRunForResource = (resource: MasterDataResource, revision: Revision): readonly RunTransform[] =>
  runTransforms(revision.project, calledByResource(resource, revision))

type Revision = ReturnType<typeof requirePackageRevision>

/** By the resource itself, and by overlays of any package for what the resource sends. */
const calledByResource = (resource: MasterDataResource, bound: Revision): readonly RunTransform[] => [
  ...MasterDataResource.programScopes(resource).flatMap(({ program }) =>
    program === undefined ? [] : ActionProgram.transformInvocations(program).flatMap(targetsOf),
  ),
  ...materializeResolutions(resource, bound).flatMap((resolution) =>
    materializeContextsOf(resolution).flatMap(({ transform }) => targetsOf(transform.invocation)),
  ),
]

const calledByTypes = (pkg: Package): readonly RunTransform[] =>
  Array.from(pkg.domainTypes).flatMap((type) =>
    type.kind === 'overlay'
      ? type.actionPropertyTransforms.toArray().flatMap(({ invocation }) => targetsOf(invocation))
      : [],
  )

type AnyInvocation = {
  readonly target: TransformInvocation['target']
  readonly arguments: readonly { readonly source: { readonly kind: string; readonly invocation?: AnyInvocation } }[]
}

/** The transform that is called, then those whose actions it takes as arguments. */
const targetsOf = ({ target, arguments: args }: AnyInvocation): readonly RunTransform[] => [
  ...(target.kind === 'selected' ? [{ packageId: target.transformPackageId, transformId: target.transformId }] : []),
  ...args.flatMap(({ source }) => (source.invocation === undefined ? [] : targetsOf(source.invocation))),
]

/** With those that they hand their work on to, each once. The project may lack a package that they name. */
function runTransforms(project: Project, called: readonly RunTransform[]): readonly RunTransform[] {
  const found = new Map<string, RunTransform>()
  const waiting = [...called]
  for (const each of waiting) {
    const key = `${each.packageId}/${each.transformId}`
    const holder = project.getPackage(each.packageId)
    if (holder === undefined || found.has(key)) continue
    found.set(key, each)
    for (const output of holder.actionTransforms.get(each.transformId)?.outputs ?? []) {
      if (output.kind === 'delegation') waiting.push(...targetsOf(output.invocation))
    }
  }
  return [...found.values()]
}
