import type { Catalog } from '#core/catalog/catalog.ts'
import { rowsReachedByMasterData } from '#core/deploy/rows/mapping/reached-rows.ts'
import { placeInResource } from '#core/deploy/template/preflight/report-places.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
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
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { DeployedNamespaces, rootsOfService } from './deployed-namespaces.ts'
import { EffectTargets, type MissingEntry, type MisspeltNamespace } from './effect-targets.ts'
import { type ActionEffect, classifyInvocation } from './effects.ts'
import type { TargetModel } from './named-targets.ts'
import { type SentNamespace, type SentRow, sentNamespaceOf } from './sent-rows.ts'

type MissingFault = Fault<'masterData'>

const faultsOfPackages = new WeakChainCache<readonly MissingFault[]>()

/**
 * Where actions of a package name things that the project should deploy and does not have: the backend takes any name.
 * Of other packages it looks at the master data of the namespaces that the actions name.
 */
export function missingTargetFaults({ catalog, ...deployed }: DeployedPackage): readonly MissingFault[] {
  const bound = requirePackageRevision(deployed.project, deployed.pkg)
  const { project, pkg } = bound
  const built = { project, pkg, catalog }
  const named = pkg.masterDataResources.toArray().flatMap((root) => {
    const sent = root.parent.kind === 'root' ? sentNamespaceOf(root, built) : undefined
    return sent?.kind === 'deployed' ? [namedBy(sent, catalog)] : []
  })
  const services = new Set(named.flatMap((ofRoot) => [...ofRoot.services]))
  if (services.size === 0) return NO_FAULTS
  const holders = Array.from(project).filter((holder) =>
    Array.from(services).some((service) => rootsOfService(holder, service).length > 0),
  )
  const rows = [pkg, ...holders].map((holder) => rowsReachedByMasterData(bound.withPackage(holder)))
  return cachedComputeWeakChain(faultsOfPackages, [project.structure, catalog, ...rows], pkg.id, () => {
    const found = named.flatMap(({ targets }) => faultsOf(targets, built))
    return found.length === 0 ? NO_FAULTS : found
  })
}

type NamespaceTargets = { readonly namespaces: DeployedNamespaces; readonly targets: EffectTargets<true> }

const targetsOfProjects = new WeakMap<Project, WeakMap<Catalog, NamespaceTargets>>()

const targetsIn = ({ project, catalog }: DeployedPackage): NamespaceTargets =>
  cachedComputeWeakPair(targetsOfProjects, project, catalog, () => {
    const namespaces = new DeployedNamespaces(project, catalog)
    return { namespaces, targets: new EffectTargets(namespaces, namespaces.leftOut, catalog) }
  })

function faultsOf(targets: readonly NamedTarget[], built: DeployedPackage): readonly MissingFault[] {
  const { namespaces, targets: known } = targetsIn(built)
  const cells = new CellFindings(built)
  const missing = new Map<string, NamedMissing>()
  for (const named of targets) {
    const { model, effect } = named
    if (!namespaces.isNamedOrMeant(model.service, effect.keyOf)) continue
    const target = known.find(model, effect.keyOf)
    if (target.kind !== 'targetMissing' || target.missing === undefined) continue
    const told = toldOf(target.missing, namespaces)
    if (told === undefined) continue
    const { keyName, name } = target.missing
    const path = effect.pathOf(keyName)
    if (isToldInRow(named, path, cells, built)) continue
    const key = JSON.stringify([named.resourceId, named.field, path, told])
    entryOf(missing, key, () => ({ ...named, path, told, names: new Set<string>() })).names.add(name)
  }
  return Array.from(missing.values(), (one) => faultOf(one, built))
}

function toldOf(missing: MissingEntry | MisspeltNamespace, namespaces: DeployedNamespaces): ToldMissing | undefined {
  const { location, name } = missing
  if (missing.kind === 'namespace') {
    const { meant } = missing
    return namespaces.areAllDeployed(location.service) ? { code: 'misspeltNamespace', name, meant } : undefined
  }
  const holder = namespaces.holderOf(missing.holderId)
  return holder && { code: 'missingTargets', location, holder }
}

const REFERENCE_FINDINGS = anyOf('refIdInvalid', 'missingRef', 'refTargetNotSent', 'ambiguousRef')

/** A name may come from a reference that leads nowhere, which is mended in its cell. */
function isToldInRow(
  { resourceId, rowId, actionName, field: holder }: NamedTarget,
  path: ValuePath,
  cells: CellFindings,
  built: DeployedPackage,
): boolean {
  if (rowId === undefined) return false
  const { row } = placeInResource({ resourceId, rowId, request: { path, actionName, holder } }, built)
  return row !== undefined && cells.explaining(row, ({ cause }) => REFERENCE_FINDINGS(cause)).length > 0
}

type NamedTarget = {
  readonly resourceId: MasterDataResourceId
  /** As the resource sends it; absent for what no row fills. */
  readonly rowId?: string | undefined
  readonly actionName: string
  /** The field of the row in which the action stands. */
  readonly field: string
  readonly model: TargetModel
  readonly effect: ActionEffect
}

type ToldMissing =
  | ({ readonly code: 'missingTargets' } & Pick<MissingTargets, 'location' | 'holder'>)
  | ({ readonly code: 'misspeltNamespace' } & Pick<MisspeltNamespace, 'name' | 'meant'>)

type NamedMissing = NamedTarget & {
  readonly path: ValuePath
  readonly told: ToldMissing
  readonly names: Set<string>
}

type NamedByNamespace = { readonly targets: readonly NamedTarget[]; readonly services: ReadonlySet<KvxServiceName> }

const namedByBuilds = new WeakMap<object, NamedByNamespace>()

/** What the actions of a namespace are about; once for each build, since requests are judged for it. */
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

const namedByRow = ({ scope, invocations }: SentRow, catalog: Catalog): readonly NamedTarget[] =>
  invocations.flatMap((invocation) => {
    const classified = classifyInvocation(invocation, catalog)
    if (classified.kind !== 'resolved') return []
    const { actionName, target: model, effects } = classified
    const field = String(invocation.path[0] ?? '')
    const rowId = scope.origin.kind === 'mounted' ? scope.origin.instanceId : undefined
    return effects.map((effect) => ({ resourceId: scope.resourceId, rowId, actionName, field, model, effect }))
  })

function faultOf(
  { resourceId, actionName, field, path, told, names }: NamedMissing,
  built: DeployedPackage,
): MissingFault {
  const request = { path, actionName, holder: field }
  const { inside } = placeInResource({ resourceId, request }, built).field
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
