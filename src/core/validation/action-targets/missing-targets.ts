import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import { placeInResource } from '#core/deploy/template/preflight/report-places.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import type { Project } from '#core/model/project/project.ts'
import type { FieldPlace } from '#core/rows/checks/finding-place.ts'
import { CellFindings } from '#core/validation/deployment/cell-findings.ts'
import { anyOf } from '#core/validation/deployment/warning-places.ts'
import { type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import {
  cachedCompute,
  cachedComputeWeakChain,
  entryOf,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { EffectTargets, type MissingEntry, type MisspeltNamespace } from './effect-targets.ts'
import { type ActionEffect, classifyInvocation } from './effects.ts'
import { keyText, type LeftOutRow, LeftOutRows, ResourceEntries } from './entries.ts'
import type { TargetModel } from './named-targets.ts'
import { keysOfSentRow, type SentNamespace, type SentRow, sentNamespaceOf } from './sent-rows.ts'

type MissingFault = Fault<'masterData'>

const faultsOfProjects = new WeakChainCache<ReadonlyMap<PackageId, readonly MissingFault[]>>()

/**
 * Where actions of a package name things that the project should deploy and does not have: the backend takes any name. It
 * looks at the master data of all packages.
 */
export function missingTargetFaults({ project, pkg, catalog }: DeployedPackage): readonly MissingFault[] {
  const builds = Array.from(project).flatMap((holder) =>
    holder.masterDataResources
      .toArray()
      .filter(({ parent, location }) => parent.kind === 'root' && catalog.getService(location.service)?.masterData)
      .map(({ id: rootResourceId }) => masterDataRootBuild({ project, catalog, pkg: holder, rootResourceId })),
  )
  const found = cachedComputeWeakChain(faultsOfProjects, [project.structure, catalog, ...builds], '', () =>
    faultsByPackage(project, catalog),
  )
  return found.get(pkg.id) ?? NO_FAULTS
}

function faultsByPackage(project: Project, catalog: Catalog): ReadonlyMap<PackageId, readonly MissingFault[]> {
  const entries = new ResourceEntries(catalog)
  const holders = new Map<string, MissingTargets['holder']>()
  const leftOut: LeftOutRow<true>[] = []
  /** Nobody knows how their namespaces are called that are not deployed as they are. */
  const unread = new Set<KvxServiceName>()
  const deployed = Array.from(project).flatMap((pkg) =>
    pkg.masterDataResources.toArray().flatMap((root) => {
      const sent = root.parent.kind === 'root' ? sentNamespaceOf(root, { project, catalog, pkg }) : undefined
      if (sent?.kind === 'notDeployed') unread.add(root.location.service)
      return sent?.kind === 'deployed' ? { pkg, sent } : []
    }),
  )
  for (const { pkg, sent } of deployed) {
    for (const row of sent.rows) {
      const { location, resourceRef: nodeId, resourceId } = row.scope
      entries.add(location, { nodeId, keyOf: keysOfSentRow(row) })
      holders.set(nodeId, { packageId: pkg.id, resourceId })
    }
    for (const { resourceId, reason, keys } of sent.build?.trace.unplaced ?? []) {
      const location = pkg.masterDataResources.get(resourceId)?.location
      if (location === undefined || reason.kind === 'noAction') continue
      leftOut.push({ row: true, location, keys: keyTexts(keys) })
    }
  }
  const cells = new CellFindings({ project, catalog })
  const targets = new EffectTargets(entries, new LeftOutRows(leftOut), catalog)
  const faults = new Map<PackageId, readonly MissingFault[]>()
  for (const { pkg, sent } of deployed) {
    const missing = new Map<string, NamedMissing>()
    for (const named of namedBy(sent, catalog)) {
      const target = targets.find(named.model, named.effect.keyOf)
      if (target.kind !== 'targetMissing' || target.missing === undefined) continue
      const told = toldOf(target.missing)
      if (told === undefined) continue
      const { keyName, name } = target.missing
      const path = named.effect.pathOf(keyName)
      if (isToldInRow(named, path, cells, { project, catalog, pkg })) continue
      const key = JSON.stringify([named.resourceId, named.field, path, told])
      entryOf(missing, key, () => ({ ...named, path, told, names: new Set<string>() })).names.add(name)
    }
    const found = Array.from(missing.values(), (one) => faultOf(one, { project, catalog, pkg }))
    if (found.length > 0) faults.set(pkg.id, [...(faults.get(pkg.id) ?? []), ...found])
  }
  return faults

  function toldOf(missing: MissingEntry | MisspeltNamespace): ToldMissing | undefined {
    const { location, name } = missing
    if (missing.kind === 'namespace') {
      return unread.has(location.service) ? undefined : { code: 'misspeltNamespace', name, meant: missing.meant }
    }
    const holder = holders.get(missing.holderId)
    return holder && { code: 'missingTargets', location, holder }
  }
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

/** The keys as requests write them. */
export const keyTexts = (keys: Iterable<readonly [PropertyKey, Parameters<typeof keyText>[0]]>) =>
  new Map(Array.from(keys, ([name, value]) => [String(name), keyText(value) ?? '']))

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

const namedByBuilds = new WeakMap<object, readonly NamedTarget[]>()

/** What the actions of a namespace are about; once for each build, since requests are judged for it. */
const namedBy = ({ rows, build }: Extract<SentNamespace, { readonly kind: 'deployed' }>, catalog: Catalog) =>
  build === undefined ? [] : cachedCompute(namedByBuilds, build, () => rows.flatMap((row) => namedByRow(row, catalog)))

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
