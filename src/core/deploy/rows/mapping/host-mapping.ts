import type {
  ComposedRowSource,
  HostMapping,
  HostMappingEntry,
  HostMappingRequest,
  HostMappingResult,
  OrdinaryHostEntry,
  RowSourceMapping,
} from '#core/deploy/rows/deploy-row-types.ts'
import { resolveHostMappingTypeView } from '#core/deploy/rows/views/deploy-type-view.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { typeResolutionsOf } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { DeclarationSite } from '#core/rows/composition/writer-views.ts'
import { unmappedOwnerTypesReadByAggregates } from '#core/rows/identity/aggregate-row-types.ts'
import { resolveCompositeKeyRefTargets } from '#core/rows/identity/deploy/deploy-entry-sites.ts'
import { type ErrorRecord, typedValidationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import {
  ambiguousName,
  canonicalIdentityFailure,
  composeConflictFreeRows,
  electedIdentitySite,
  type HostMappingFailure,
  type HostMappingOutcome,
  hostMappingFailure,
  readOnlyNameCheckFor,
} from './host-mapping-checks.ts'
import { readOwnedInlineMapping } from './owned-inline-mapping.ts'
import { hostMappingEntryKey, hostMappingEntryOf, rowReadPlanOf } from './row-read-plan.ts'

const WHOLE_PACKAGE: HostMappingRequest = { kind: 'package' }

/**
 * Where the rows come from that the master data of a package reads. The first thing that leaves open which rows are
 * sent, or what they hold, refuses the whole mapping.
 */
export function buildHostMapping(
  scope: PackageReadScope,
  request: HostMappingRequest = WHOLE_PACKAGE,
): HostMappingOutcome<HostMappingResult> {
  const build = new HostMappingBuild(scope)
  const failure = build.drain(initialHostMappingQueue(scope, request))
  if (failure !== undefined) return failure
  if (request.kind !== 'package') return Result.success({ mapping: build.mapping })
  const readOwnerTypeKeys = unmappedOwnerTypesReadByAggregates(scope)
  const ownerTypes = unmappedOwnerTypes(scope, build.mapping, readOwnerTypeKeys)
  const disagreement = checkUnmappedOwnerTypeCompositions(scope, ownerTypes)
  if (disagreement !== undefined) return disagreement
  const targets = unmappedOwnerCompositeKeyRefTargets(scope, ownerTypes, build.mapping)
  if (targets.kind === 'failure') return targets
  return build.drain(targets.value) ?? Result.success({ mapping: build.mapping, readOwnerTypeKeys })
}

function initialHostMappingQueue(
  { bound }: Pick<PackageReadScope, 'bound'>,
  request: HostMappingRequest,
): readonly HostMappingEntry[] {
  if (request.kind === 'ownedMount') return [{ kind: 'inlineElement', mount: request.mount }]
  const { roots, ofResource } = rowReadPlanOf(bound)
  switch (request.kind) {
    case 'package':
      return roots
    case 'resource':
      return (
        ofResource.get(request.resourceId) ??
        invariantViolation(`Invariant violation: package ${bound.pkg.id} holds no resource ${request.resourceId}`)
      )
  }
}

/** Each entry is read once, and the first failure ends the work. */
class HostMappingBuild {
  readonly #scope: PackageReadScope
  readonly #processed = new Set<string>()
  readonly #byName = new Map<DomainTypeName, ComposedRowSource>()
  readonly #byCoordinate = new Map<string, RowSourceMapping>()
  readonly #byMount = new Map<string, string>()
  readonly mapping: HostMapping = {
    byName: this.#byName,
    byCoordinate: this.#byCoordinate,
    byMount: this.#byMount,
  }

  constructor(scope: PackageReadScope) {
    this.#scope = scope
  }

  drain(entries: readonly HostMappingEntry[]): HostMappingFailure | undefined {
    const waiting = [...entries]
    for (const entry of waiting) {
      const key = hostMappingEntryKey(entry)
      if (this.#processed.has(key)) continue
      this.#processed.add(key)
      const found = entry.kind === 'ordinary' ? this.#mapType(entry) : this.#mapInlineList(entry.mount)
      if (found.kind === 'failure') return found
      waiting.push(...found.value)
    }
    return undefined
  }

  /** Gives what the key of the type refers to. */
  #mapType(entry: OrdinaryHostEntry): HostMappingOutcome<readonly HostMappingEntry[]> {
    const { project, pkg } = this.#scope
    const { typeName, isKeyTarget = false } = entry
    const nameCheck = isKeyTarget ? Result.success() : readOnlyNameCheckFor(entry, project, pkg)
    if (nameCheck.kind === 'failure') return nameCheck
    const view = resolveHostMappingTypeView(entry, this.#scope)
    if (view.kind === 'failure') return view
    if (view.value === undefined) return Result.success([])
    const { canonicalType, composition, viewSite, outsideViewRefusal } = view.value
    // Half a row must not be sent.
    if (outsideViewRefusal !== undefined) return Result.failure(outsideViewRefusal.error)
    const identitySite = electedIdentitySite(project, typeName, viewSite)
    if (identitySite.kind === 'failure') return identitySite
    const source: ComposedRowSource = { kind: 'composed', identitySite: identitySite.value, viewSite, composition }
    if (!isKeyTarget) {
      const namesake = this.#byName.get(typeName)?.composition.type
      if (namesake !== undefined && !PackageTypeKey.equals(namesake, canonicalType)) {
        return ambiguousName(entry, namesake.domainTypeId)
      }
      this.#byName.set(typeName, source)
    }
    this.#byCoordinate.set(ordinaryKeyOf(canonicalType), source)
    return compositeKeyTargetsOf(this.#scope, identitySite.value, this.mapping)
  }

  #mapInlineList(mount: InlineElementMountPath): HostMappingOutcome<readonly HostMappingEntry[]> {
    const host = hostMappingEntryOf(this.#scope.bound, mount.host)
    // The list or its host is gone: whoever reads the mount finds that it is not mapped.
    if (host === undefined || this.#scope.bound.resolveMountPathToSite(mount) === undefined) return Result.success([])
    // First, since a fault of the host rows is better told of them than of their lists.
    const hostFailure = this.drain([host])
    if (hostFailure !== undefined) return hostFailure
    const owned = readOwnedInlineMapping(this.#scope, mount)
    const mountKey = MountPath.toResolutionKey(mount)
    if (owned.kind === 'failure') {
      const { reason } = owned.error
      return Result.failure(
        typedValidationError({
          field: 'mountPath',
          code: 'hostMapping.rowSourceUnresolved',
          context: { mount: mountKey, reason: reason.kind },
          detail: { ...reason },
        }),
      )
    }
    const coordinateKey = RowSourceCoordinate.key(owned.value.coordinate)
    this.#byCoordinate.set(coordinateKey, owned.value)
    this.#byMount.set(mountKey, coordinateKey)
    return Result.success([])
  }
}

/** The types whose rows references in the key of a declaration name, without those that are mapped. */
function compositeKeyTargetsOf(
  { project }: Pick<PackageReadScope, 'project'>,
  { pkg, domainTypeId }: DeclarationSite,
  { byCoordinate }: HostMapping,
): HostMappingOutcome<readonly HostMappingEntry[]> {
  const { resolved } = requirePackage(project, pkg.id).requireTypeResolution(pkg, domainTypeId)
  const refused = (cause: ErrorRecord): HostMappingFailure =>
    hostMappingFailure({
      code: 'hostMapping.compositeRefTarget',
      cause: { ...cause, domainTypeName: resolved.name },
    })
  const targets = resolveCompositeKeyRefTargets(resolved, (reference): HostMappingOutcome<OrdinaryHostEntry> => {
    const { declaringPackageId, targetTypeId } = reference
    const declaring = project.getPackage(declaringPackageId)
    if (declaring === undefined) {
      return refused({ code: 'hostMapping.compositeRefDeclarationPackageMissing', ...reference })
    }
    const definer = project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, targetTypeId)
    const target = definer.kind === 'resolved' ? typeResolutionsOf(project.structure).at(definer.type) : undefined
    if (target === undefined) return refused({ kind: 'refTargetTypeUnresolved', ...reference })
    const { declaration: readOnlySite } = target
    const { domainTypeId: mountedTypeId } = readOnlySite
    const { name: typeName } = target.resolved
    return Result.success({ kind: 'ordinary', typeName, mountedTypeId, readOnlySite, isKeyTarget: true })
  })
  return Result.map(targets, (entries) =>
    entries.filter(({ readOnlySite: type }) => !(type && byCoordinate.has(ordinaryKeyOf(type)))),
  )
}

/**
 * Types that no resource of the package reads but its expressions do, each by its first declaration. Those that only
 * keys refer to are among them.
 */
export function unmappedOwnerTypes(
  { project, pkg }: Pick<PackageReadScope, 'project' | 'pkg'>,
  { byName }: HostMapping,
  readOwnerTypeKeys?: ReadonlySet<string>,
): readonly OwnerType[] {
  const seen = new Set(Array.from(byName.values(), ({ composition }) => PackageTypeKey.toKeyString(composition.type)))
  const found: OwnerType[] = []
  for (const { canonicalType, resolved, declaration } of project.typeIndex.resolvedTypesInPackage(pkg).values()) {
    if (canonicalType === undefined) continue
    const typeKey = PackageTypeKey.toKeyString(canonicalType)
    if (seen.has(typeKey) || readOwnerTypeKeys?.has(typeKey) === false) continue
    seen.add(typeKey)
    found.push({ canonicalType, typeName: resolved.name, site: { pkg, domainTypeId: declaration.domainTypeId } })
  }
  return found
}

type OwnerType = {
  readonly canonicalType: PackageTypeKey
  readonly typeName: DomainTypeName
  readonly site: DeclarationSite
}

/** A type that cannot be put together is refused even without rows. */
function checkUnmappedOwnerTypeCompositions(
  { project }: Pick<PackageReadScope, 'project'>,
  ownerTypes: readonly OwnerType[],
): HostMappingFailure | undefined {
  for (const { canonicalType, typeName } of ownerTypes) {
    const disabled = canonicalIdentityFailure(project, canonicalType, typeName)
    if (disabled !== undefined) return disabled
    if (!hasStoredRows(project, canonicalType)) continue
    const rows = composeConflictFreeRows(project, canonicalType, typeName)
    if (rows.kind === 'failure') return rows
  }
  return undefined
}

function unmappedOwnerCompositeKeyRefTargets(
  scope: Pick<PackageReadScope, 'project'>,
  ownerTypes: readonly OwnerType[],
  mapping: HostMapping,
): HostMappingOutcome<readonly HostMappingEntry[]> {
  const withRows = ownerTypes.filter(({ canonicalType }) => hasStoredRows(scope.project, canonicalType))
  const targets = Result.traverse(withRows, ({ typeName, site }): HostMappingOutcome<readonly HostMappingEntry[]> => {
    const identitySite = electedIdentitySite(scope.project, typeName, site)
    return identitySite.kind === 'failure' ? identitySite : compositeKeyTargetsOf(scope, identitySite.value, mapping)
  })
  return Result.map(targets, (entries) => entries.flat())
}

function hasStoredRows(project: Project, type: PackageTypeKey): boolean {
  const rows = composeProjectRows(project, type)
  return rows.kind === 'composed' && rows.composition.participants.length > 0
}

const ordinaryKeyOf = (type: PackageTypeKey): string => RowSourceCoordinate.key({ kind: 'ordinary', type })
