/*
 * Collects what the master data of a package names, in actions and in plain fields, and warns
 * about names for which the project deploys nothing. Control starts at missingNamesOf, which reads
 * the sent rows of the package's parentless resources and turns them into NamedTarget records for
 * faultsOf. There a record is looked up among the namespaces of the project, dropped if its cell
 * already explains it, and merged with others of the same place before faultOf builds the warning.
 * The caches are keyed by object identity, so unchanged inputs give back the same lists.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { rowsReachedByMasterData } from '#core/deploy/rows/mapping/reached-rows.ts'
import { placeInResource } from '#core/deploy/template/preflight/report-places.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { lostResourcesOf } from '#core/model/bound-resources/lost-parents.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { FieldPlace } from '#core/rows/checks/finding-place.ts'
import { CellFindings } from '#core/validation/deployment/cell-findings.ts'
import { anyOf } from '#core/validation/deployment/warning-places.ts'
import { type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import {
  cachedCompute,
  cachedComputeWeakChain,
  cachedComputeWeakPair,
  entryOf,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { DeployedNamespaces, rootsOfService } from './deployed-namespaces.ts'
import { EffectTargets, type MissingEntry, type MisspeltNamespace } from './effect-targets.ts'
import { type ActionEffect, classifyInvocation } from './effects.ts'
import { entryNameKey } from './entries.ts'
import { entriesNamedBy } from './named-models.ts'
import type { TargetModel } from './named-targets.ts'
import { keysOfSentRow, type SentNamespace, type SentRow, sentNamespaceOf } from './sent-rows.ts'

type MissingFault = Fault<'masterData'>

/**
 * The lists stay apart because missingActionTargets hands out the first one alone, while
 * missingTargetFaults joins both.
 */
type MissingNames = {
  readonly ofActions: readonly MissingFault[]
  /** Such as the role that new members of a guild get. */
  readonly ofFields: readonly MissingFault[]
}

/**
 * One shared object, so that packages that name nothing also share one entry in faultsOfPackages.
 */
const NOTHING_MISSING: MissingNames = { ofActions: NO_FAULTS, ofFields: NO_FAULTS }

const namesOfPackages = new WeakChainCache<MissingNames>()
/**
 * Keyed by the MissingNames object and not by the package: as long as missingNamesOf gives back
 * the same object, callers get the same joined list.
 */
const faultsOfPackages = new WeakMap<MissingNames, readonly MissingFault[]>()

/**
 * Where a package names things that the project should deploy and does not have: the backend takes any name. Of other
 * packages it looks at the master data of the namespaces that are named.
 */
export const missingTargetFaults = (deployed: DeployedPackage): readonly MissingFault[] =>
  cachedCompute(faultsOfPackages, missingNamesOf(deployed), ({ ofActions, ofFields }) =>
    ofFields.length === 0 ? ofActions : [...ofActions, ...ofFields],
  )

/** The same for what is given and taken. */
export const missingActionTargets = (deployed: DeployedPackage): readonly MissingFault[] =>
  missingNamesOf(deployed).ofActions

function missingNamesOf({ catalog, ...deployed }: DeployedPackage): MissingNames {
  const bound = requirePackageRevision(deployed.project, deployed.pkg)
  const { project, pkg } = bound
  const built = { project, pkg, catalog }
  // Only resources without a parent are asked, since the build of such a resource brings its rows
  // along. One that is not deployed adds no names.
  const named = pkg.masterDataResources.toArray().flatMap((root) => {
    const sent = root.parent.kind === 'root' ? sentNamespaceOf(root, built) : undefined
    return sent?.kind === 'deployed' ? [namedBy(sent, catalog)] : []
  })
  const services = new Set(named.flatMap((ofRoot) => [...ofRoot.services]))
  if (services.size === 0) return NOTHING_MISSING
  // Packages whose namespaces can answer a lookup. If the rows name services A and B, a package
  // with roots of C alone is left out, so that edits to its rows do not discard the result below.
  const holders = Array.from(project).filter((holder) =>
    Array.from(services).some((service) => rootsOfService(holder, service).length > 0),
  )
  const rows = [pkg, ...holders].map((holder) => rowsReachedByMasterData(bound.withPackage(holder)))
  // The rows of the holders belong to the key because an entry added or renamed there changes what
  // is missing here. An input that the computation reads but the chain lacks would leave stale
  // warnings.
  return cachedComputeWeakChain(namesOfPackages, [project.structure, catalog, ...rows], pkg.id, () => {
    const targets = Map.groupBy(
      named.flatMap((ofRoot) => ofRoot.targets),
      ({ actionName }) => (actionName === undefined ? 'ofFields' : 'ofActions'),
    )
    const faults = (of: keyof MissingNames) => {
      // Grouping makes no entry for a kind without targets, hence the empty list.
      const found = faultsOf(targets.get(of) ?? [], built)
      return found.length === 0 ? NO_FAULTS : found
    }
    return { ofActions: faults('ofActions'), ofFields: faults('ofFields') }
  })
}

type NamespaceTargets = { readonly namespaces: DeployedNamespaces; readonly targets: EffectTargets<true> }

/**
 * Shared by the packages of a project, so that its namespaces are indexed once for a catalog and
 * not again for each package that is checked.
 */
const targetsOfProjects = new WeakMap<Project, WeakMap<Catalog, NamespaceTargets>>()

const targetsIn = ({ project, catalog }: DeployedPackage): NamespaceTargets =>
  cachedComputeWeakPair(targetsOfProjects, project, catalog, () => {
    const namespaces = new DeployedNamespaces(project, catalog)
    return { namespaces, targets: new EffectTargets(namespaces, namespaces.leftOut, catalog) }
  })

/**
 * Merges by resource, field, path and what is told, but not by row. Two rows of one resource that
 * name the missing entries "a" and "b" at the same path give one fault with both names; naming "a"
 * twice adds nothing.
 */
function faultsOf(targets: readonly NamedTarget[], built: DeployedPackage): readonly MissingFault[] {
  const cells = new CellFindings(built)
  const missing = new Map<string, NamedMissing>()
  for (const named of targets) {
    const found = missingNameOf(named, built)
    if (found === undefined) continue
    const { name, path, told } = found
    if (isToldInRow(named, path, cells, built)) continue
    // For a misspelt namespace the name is part of what is told, so two different misspellings at
    // one path remain two faults.
    const key = JSON.stringify([named.resourceId, named.field, path, told])
    entryOf(missing, key, () => ({ ...named, path, told, names: new Set<string>() })).names.add(name)
  }
  return Array.from(missing.values(), (one) => faultOf(one, built))
}

type MissingName = { readonly name: string; readonly path: ValuePath; readonly told: ToldMissing }

/**
 * The namespace is judged before the entry. If the project knows no such namespace, this is told
 * only for targets marked isOfProject; for others it counts as lying outside the project and gives
 * nothing.
 */
function missingNameOf(
  { model, effect: { keyOf, pathOf }, isOfProject }: NamedTarget,
  built: DeployedPackage,
): MissingName | undefined {
  const { namespaces, targets } = targetsIn(built)
  if (!namespaces.isNamedOrMeant(model.service, keyOf)) {
    const name = isOfProject ? namespaces.lostNameIn(model.service, keyOf) : undefined
    // Only namedByFields sets isOfProject, and its pathOf ignores the key name, so the argument
    // here has no effect on the path.
    return name === undefined ? undefined : { name, path: pathOf(''), told: { code: 'misspeltNamespace', name } }
  }
  const target = targets.find(model, keyOf)
  const missing = target.kind === 'targetMissing' ? target.missing : undefined
  const told = missing && toldOf(missing, namespaces, built.project)
  return missing && told && { name: missing.name, path: pathOf(missing.keyName), told }
}

function toldOf(
  missing: MissingEntry | MisspeltNamespace,
  namespaces: DeployedNamespaces,
  project: Project,
): ToldMissing | undefined {
  const { location, name } = missing
  if (missing.kind === 'namespace') {
    const { meant } = missing
    // A namespace that is not deployed could be the one that the name stands for, so a misspelling
    // is told only when those of the service are all deployed.
    return namespaces.areAllDeployed(location.service) ? { code: 'misspeltNamespace', name, meant } : undefined
  }
  // It is there again as soon as its resource stands below another one.
  if (Array.from(project).some((pkg) => lostResourcesOf(pkg, location).length > 0)) return undefined
  const holder = namespaces.holderOf(missing.holderId)
  // Without a holder there is no namespace to point to, and nothing is told.
  return holder && { code: 'missingTargets', location, holder }
}

const REFERENCE_FINDINGS = anyOf('refIdInvalid', 'missingRef', 'refTargetNotSent', 'ambiguousRef')

/** A name may come from a reference that leads nowhere, which is mended in its cell. */
function isToldInRow(named: NamedTarget, path: ValuePath, cells: CellFindings, built: DeployedPackage): boolean {
  const { resourceId, rowId } = named
  // Without a row there is no cell that could explain the name, so the fault is kept.
  if (rowId === undefined) return false
  const { row } = placeInResource({ resourceId, rowId, ...placeOf(named, path) }, built)
  return row !== undefined && cells.explaining(row, ({ cause }) => REFERENCE_FINDINGS(cause)).length > 0
}

/**
 * Gives the two forms of place that placeInResource takes: a field is found by its formatted path,
 * an action by the path inside its request together with its name and the field that holds it.
 */
const placeOf = ({ actionName, field: holder }: NamedTarget, path: ValuePath) =>
  actionName === undefined
    ? { field: { parameterName: ValuePath.format(path) } }
    : { request: { path, actionName, holder } }

type NamedTarget = {
  readonly resourceId: MasterDataResourceId
  /** As the resource sends it; absent for what no row fills. */
  readonly rowId?: string | undefined
  /** Absent for what a field of the row names by itself. */
  readonly actionName?: string
  /** The field of the row, or the one in which the action stands. */
  readonly field: string
  readonly model: TargetModel
  /**
   * Its keyOf reads the keys of the target, and its pathOf tells where a key stands in the request
   * or row.
   */
  readonly effect: ActionEffect
  /** What master data names in another namespace should come from the project, as the namespace should. */
  readonly isOfProject?: boolean
}

/**
 * Serialized as part of the merging key in faultsOf and later spread into the source of the fault,
 * so a property added here affects both.
 */
type ToldMissing =
  | ({ readonly code: 'missingTargets' } & Pick<MissingTargets, 'location' | 'holder'>)
  | ({ readonly code: 'misspeltNamespace' } & Pick<MisspeltNamespace, 'name'> &
      Partial<Pick<MisspeltNamespace, 'meant'>>)

type NamedMissing = NamedTarget & {
  readonly path: ValuePath
  readonly told: ToldMissing
  /**
   * Filled while faultsOf goes through the targets, and read by faultOf only after that loop has
   * ended.
   */
  readonly names: Set<string>
}

type NamedByNamespace = { readonly targets: readonly NamedTarget[]; readonly services: ReadonlySet<KvxServiceName> }

const namedByBuilds = new WeakMap<object, NamedByNamespace>()

/** What a namespace names; once for each build, since requests are judged for it. */
const namedBy = (
  { rows, build }: Extract<SentNamespace, { readonly kind: 'deployed' }>,
  catalog: Catalog,
): NamedByNamespace =>
  build === undefined
    ? NAMES_NOTHING
    : cachedCompute(namedByBuilds, build, () => {
        const targets = rows.flatMap((row) => namedByRow(row, catalog))
        return { targets, services: new Set(targets.map(({ model }) => model.service)) }
      })

const NAMES_NOTHING: NamedByNamespace = { targets: [], services: new Set() }

function namedByRow(row: SentRow, catalog: Catalog): readonly NamedTarget[] {
  const { scope, invocations } = row
  const { resourceId, origin } = scope
  // Only mounted rows have an instance to look up; for others isToldInRow returns false.
  const rowId = origin.kind === 'mounted' ? origin.instanceId : undefined
  const byActions = invocations.flatMap((invocation) => {
    const classified = classifyInvocation(invocation, catalog)
    // An invocation that cannot be resolved has no known model or effects, so there is nothing to
    // look up.
    if (classified.kind !== 'resolved') return []
    const { actionName, target: model, effects } = classified
    // The path of an invocation begins with the field of the row: one at ["rewards", 0] is
    // reported under "rewards".
    const field = String(invocation.path[0] ?? '')
    return effects.map((effect) => ({ resourceId, rowId, actionName, field, model, effect }))
  })
  // What fields name gets no actionName, and by this missingNamesOf sorts it into ofFields.
  return [...byActions, ...namedByFields(row, catalog).map((named) => ({ resourceId, rowId, ...named }))]
}

/** Such entries stand in the namespace of the row, or in the row itself. */
function namedByFields(
  row: SentRow,
  catalog: Catalog,
): readonly Pick<NamedTarget, 'field' | 'model' | 'effect' | 'isOfProject'>[] {
  const model = row.json && catalog.getModelFor(row.scope.location)
  // Namespaces stand among the rows without json, and they name nothing by fields.
  if (row.json === undefined || model === undefined) return []
  return entriesNamedBy(row.json, model, catalog).map(({ path, model: { service, modelName }, name }) => {
    const nameKey = entryNameKey(catalog.getModel(service, modelName))
    const keyOf = keysOfSentRow(row)
    return {
      field: String(path[0] ?? ''),
      model: { service, modelName, countedTo: modelName },
      isOfProject: typeof name !== 'string',
      effect: {
        // A resource name brings its own keys, and the row is not asked for those it lacks. A
        // plain name answers for the key of the entry alone: with "gold" in the field and nameKey
        // "rateName", "rateName" gives "gold", while other keys, such as that of the namespace,
        // are read from the row and its ancestors.
        keyOf: (key) => (typeof name !== 'string' ? name.get(key) : key === nameKey ? name : keyOf(key)),
        pathOf: () => path,
      },
    }
  })
}

function faultOf(named: NamedMissing, built: DeployedPackage): MissingFault {
  const { resourceId, field, path, told, names } = named
  // No rowId is passed, unlike in isToldInRow: the fault may stand for several rows, so it points
  // to a field of the resource.
  const { inside } = placeInResource({ resourceId, ...placeOf(named, path) }, built).field
  // Falls back to the top field of the row when the exact place is not a field of the resource.
  const place: FieldPlace = inside?.kind === 'field' ? inside : { kind: 'field', parameterName: field }
  return {
    family: 'masterData',
    subject: { kind: 'masterDataResource', packageId: built.pkg.id, resourceId },
    tier: 'warning',
    source: {
      kind: 'deployProblem',
      field: place,
      ...(told.code === 'missingTargets' ? { ...told, names: [...names] } : told),
    },
  }
}
