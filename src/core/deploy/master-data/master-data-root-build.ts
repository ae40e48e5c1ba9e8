/*
 * Builds the master data of a root resource, at once or in steps, and caches it by what it follows
 * from. Both ways first reduce the request to its sent revision, take the cache key from that, and
 * run the same generator. The generator resolves the rows, prepares the graph, evaluates the
 * bindings and finalizes the result, each stage needing the one before. Rows that cannot be read
 * are a failure, whereas a refused build is a success value of its own kind, so callers have to
 * look at both. Faults in single rows stay in the trace until the build is completed.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataFormat } from '#core/catalog/models/master-data-format.ts'
import type { ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import { prepareMasterDataBuildGraph } from '#core/deploy/master-data/graph/build-graph.ts'
import { type MasterDataRoot, prepareMasterDataBuildInputs } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { UnreadableRows } from '#core/deploy/master-data/namespaces/build-refusals.ts'
import type { RefusedRootBuild } from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import { sentRevision } from '#core/deploy/reads/sent-values.ts'
import { deployInstanceResolverFor } from '#core/deploy/rows/deploy-instance-resolver.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { rowsReachedByMasterData } from '#core/deploy/rows/mapping/reached-rows.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeWeakChain, peekWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { Result, type Success } from '#core/values/result.ts'
import { atOnce, type Steps } from '#core/values/steps.ts'
import type { BuildRefusalError, MasterDataBuildError } from './build-errors.ts'
import { evaluateMasterDataBindings, writeConflictWarnings } from './evaluate-bindings.ts'
import { type FinishedMasterData, finalizeMasterDataBuild } from './finalize-master-data.ts'

export type TracedRootBuild = FinishedMasterData & { readonly kind: 'traced' }

/** The master data of a root with all that is known of its rows, or why there is none. */
type RootBuild = TracedRootBuild | RefusedRootBuild

/** The resources of a package from which master data is built, each with all that stands below it. */
export const masterDataRootsOf = (pkg: Package, catalog: Catalog): readonly MasterDataResource[] =>
  pkg.masterDataResources
    .toArray()
    .filter(
      ({ parent, location }) =>
        parent.kind === 'root' && catalog.getService(location.service)?.masterData !== undefined,
    )

/**
 * Failures for unreadable rows are stored as well, so they are not worked out again for the same
 * inputs.
 */
const rootBuilds = new WeakChainCache<Success<RootBuild> | UnreadableRows>()

/** The same object as long as neither types and resources change nor the rows that the master data can be made from. */
export function masterDataRootBuild(asked: MasterDataRoot): Success<RootBuild> | UnreadableRows {
  const { root, inputs, variant } = sentRootOf(asked)
  // The build runs to its end without a pause, and only when nothing is stored for these inputs.
  return cachedComputeWeakChain(rootBuilds, inputs, variant, () => atOnce(buildRoot(root)))
}

/** The same with pauses, in which a window can draw. */
export function* masterDataRootBuildInSteps(asked: MasterDataRoot): Steps<Success<RootBuild> | UnreadableRows> {
  const { root, inputs, variant } = sentRootOf(asked)
  // A stored build is returned before the first pause, so the caller gets it with the first step.
  const known = peekWeakChain(rootBuilds, inputs, variant)
  if (known !== undefined) return known
  const build = yield* buildRoot(root)
  // Somebody else may have stored a build during the pauses. The cache is asked again, so that one
  // wins and this one is dropped, and all callers share one object.
  return cachedComputeWeakChain(rootBuilds, inputs, variant, () => build)
}

type SentRoot = {
  readonly root: MasterDataRoot
  /** All that its master data follows from. */
  readonly inputs: readonly object[]
  /**
   * Tells apart roots whose inputs are the same objects, as those of one package can be:
   * 'core/md_Guilds' for the root md_Guilds in the package core.
   */
  readonly variant: string
}

function sentRootOf({ catalog, rootResourceId, ...asked }: MasterDataRoot): SentRoot {
  // From here on the project and package of the sent revision stand in for those asked with. Key
  // and build must both use them, or a stored build would not fit its key.
  const bound = sentRevision(asked.project, asked.pkg)
  const { project, pkg } = bound
  // The inputs name the structure and the reached rows, not the project itself. An edit of rows
  // that are not reached thus leaves the key as it was.
  return {
    root: { project, catalog, pkg, rootResourceId },
    inputs: [project.structure, catalog, rowsReachedByMasterData(bound)],
    variant: `${pkg.id}/${rootResourceId}`,
  }
}

function* buildRoot(root: MasterDataRoot): Steps<Success<RootBuild> | UnreadableRows> {
  const { pkg, project } = root
  const resolver = deployInstanceResolverFor(pkg, project)
  if (resolver.kind === 'failure') return resolver
  // A first pause after the rows are resolved and before the longer work begins.
  yield
  const build = yield* traceMasterDataRoot(root, resolver.value)
  return Result.success(build)
}

function* traceMasterDataRoot(root: MasterDataRoot, instanceResolver: DeployInstanceResolver): Steps<RootBuild> {
  const { validRoot, filteredResources: subtree, scope } = prepareMasterDataBuildInputs(root)
  const { service, masterData } = resolveMasterDataBuildService(validRoot.location, scope.catalog)
  const graph = prepareMasterDataBuildGraph(scope, subtree)
  // A refusal is returned as a value, and buildRoot wraps it as a success like a traced build.
  if (graph.kind === 'failure') return { kind: 'refused', error: refusalErrorOf(graph.error) }
  const { expandableResources } = graph.value
  const evaluated = yield* evaluateMasterDataBindings(expandableResources, { scope, instanceResolver, subtree })
  if (evaluated.kind === 'failure') return { kind: 'refused', error: evaluated.error }

  // When the root has the root model of its service, it is the parent of the top level elements
  // and not a row of them. Otherwise no parent is passed on.
  const isNamespace = validRoot.location.modelName === service.rootModelName
  const { result, trace } = yield* finalizeMasterDataBuild(
    { validRoot, scope },
    evaluated.value,
    {
      scope,
      targetService: service.serviceName,
      resources: subtree,
      expandedBindings: evaluated.value.expandedBindings,
      ...(isNamespace ? { topLevelParentId: validRoot.id } : {}),
      instanceResolver,
      effectiveMountPaths: new Map(
        expandableResources.flatMap(({ id, effectiveMountPath: mount }) => (mount === undefined ? [] : [[id, mount]])),
      ),
    },
    masterData,
  )
  // A root that is only the parent is left out of the conflict warnings. It is recognised by
  // identity, so the subtree has to hold the same object as validRoot.
  const ofRows = subtree.toArray().filter((resource) => !isNamespace || resource !== validRoot)
  // Conflicts of the resources come first, then the warnings that arose while the rows were
  // written.
  const warnings = [...ofRows.flatMap(writeConflictWarnings), ...result.warnings]
  return { kind: 'traced', result: { ...result, warnings }, trace }
}

type BuildService = { readonly service: ServiceCatalog; readonly masterData: MasterDataFormat }

function resolveMasterDataBuildService({ service: name }: KvxResourceLocation, catalog: Catalog): BuildService {
  const service = catalog.getService(name)
  // Covers both an unknown service and one without master data. The message then says which of the
  // two it was.
  if (service?.masterData === undefined) {
    return invariantViolation(
      `Invariant violation: master data is built for '${name}', which ${service ? 'takes none' : 'the catalog lacks'}`,
    )
  }
  return { service, masterData: service.masterData }
}

type GraphRefusal = Extract<ReturnType<typeof prepareMasterDataBuildGraph>, { readonly kind: 'failure' }>['error']

/**
 * Only some refusals carry a code, and these are turned into a validation error. The template id
 * is spread last, so it wins over a field of that name in the cause. The others pass unchanged.
 */
const refusalErrorOf = (error: GraphRefusal): BuildRefusalError | ApplicationError =>
  'code' in error
    ? typedValidationError({
        field: 'elementSource',
        code: error.code,
        context: { ...error.cause, templateId: error.templateId },
      })
    : error

/** Only master data without a fault may be sent; the first one is told. */
export function completedMasterDataBuild(
  build: RootBuild,
): Result<TracedRootBuild, MasterDataBuildError | ApplicationError> {
  if (build.kind === 'refused') return Result.failure(build.error)
  // An empty list of failures gives undefined here, which means success. With several failures
  // only the first is reported.
  const [failure] = build.trace.failures
  return failure === undefined ? Result.success(build) : Result.failure(failure)
}
