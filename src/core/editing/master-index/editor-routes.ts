/**
 * How a table is opened. An address names a package and a type, also one that the package does not declare.
 * `resolveMasterDataEditorRouteContext` finds the declaration that decides over the columns. Rows of a package that
 * cannot be edited are changed in another one, the host: `openTable` gives that package as it will be once it depends
 * on all that it needs, so that the grid shows its rows before anything is edited. The first edit adds these
 * dependencies in the same write. Whatever the way, the grid stands in the same place of the page, so that it outlives
 * an edit that changes the way.
 */

import type { EditingTargetResolution } from '#core/editing/hosting/editing-targets.ts'
import { resolveEditingTargetCandidates } from '#core/editing/hosting/editing-targets.ts'
import { resolveStoredSourceDeclaration, type SourceRoute } from '#core/editing/hosting/hosting-route.ts'
import type { EditorBlockReason } from '#core/messages/rows/hosting.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'

/** How a request to show the rows of a type in a package is served. */
type MasterDataEditorRoute =
  | {
      readonly kind: 'resolved'
      /**
       * The package writes rows of its own type, or those of a type that another one defines; "ensure-redirect" when it
       * cannot be edited, so that others have to keep the changes.
       */
      readonly mode: 'single-edit' | 'host-edit' | 'ensure-redirect'
      readonly pkg: Package
      /** The declaration that decides over the columns. */
      readonly type: PackageTypeKey
      readonly sourceRoute: SourceRoute
    }
  | { readonly kind: 'blocked'; readonly reason: EditorBlockReason }

export type MasterDataEditorRequest = {
  readonly project: Project
  readonly packageId: PackageId
  readonly domainTypeId: DomainTypeId
  /** The package that defines the type, when the one that writes the rows declares nothing of it. */
  readonly rowOwnerPackageId?: PackageId | undefined
}

const UNKNOWN_TYPE: MasterDataEditorRoute = {
  kind: 'blocked',
  reason: { kind: 'typeUnresolved', failure: 'canonicalOwnerMissing' },
}

function resolveDomainTypeSourceRoute({
  project,
  packageId,
  domainTypeId,
  rowOwnerPackageId,
}: MasterDataEditorRequest): MasterDataEditorRoute {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return { kind: 'blocked', reason: { kind: 'packageMissing' } }
  if (rowOwnerPackageId !== undefined) {
    return resolveUndeclaredRoute(pkg, { packageId: rowOwnerPackageId, domainTypeId }, project)
  }
  const declared = pkg.domainTypes.get(domainTypeId)
  if (declared !== undefined) return resolveDeclaredRoute(pkg, declared, project)
  const canonical = project.typeIndex.canonicalType(pkg, domainTypeId)
  if (canonical !== undefined) return resolveUndeclaredRoute(pkg, canonical, project)
  const isGone = project.typeIndex.localDefinitionsOf(domainTypeId).length === 0
  return isGone ? { kind: 'blocked', reason: { kind: 'typeMissing' } } : UNKNOWN_TYPE
}

function resolveDeclaredRoute(pkg: Package, { id }: DomainType, project: Project): MasterDataEditorRoute {
  const snapshot = projectSnapshotReaderFor(project).getCompiledSnapshotById(pkg, id)
  const canonical = snapshot?.canonicalType
  if (snapshot === undefined || canonical === undefined) return UNKNOWN_TYPE
  const type = { packageId: pkg.id, domainTypeId: id }
  const source = pkg.isEditable ? snapshot.overlay?.declaration.source : undefined
  if (source === undefined) {
    const mode = pkg.isEditable ? 'single-edit' : 'ensure-redirect'
    return { kind: 'resolved', mode, pkg, type, sourceRoute: { direct: type, canonical } }
  }
  if (resolveStoredSourceDeclaration({ project, reader: pkg }, source) === undefined) {
    const [extension, built] = [type, source].map(PackageTypeKey.toKeyString)
    return invariantViolation(`Invariant violation: the extension ${extension} does not reach ${built}`)
  }
  return { kind: 'resolved', mode: 'host-edit', pkg, type, sourceRoute: { direct: source, canonical } }
}

/** For rows of a type that their package does not declare. */
function resolveUndeclaredRoute(pkg: Package, rowType: PackageTypeKey, project: Project): MasterDataEditorRoute {
  const resolution = InstanceTypeResolution.resolve({ project, rowPackage: pkg, type: rowType })
  if (resolution.kind !== 'resolved') {
    return { kind: 'blocked', reason: { kind: 'typeUnresolved', failure: resolution.kind } }
  }
  const { definitionPackage, definitionDomainType, canonicalRef } = resolution.context
  if (definitionPackage.id === pkg.id) return resolveDeclaredRoute(pkg, definitionDomainType, project)
  const direct = { packageId: definitionPackage.id, domainTypeId: definitionDomainType.id }
  const canonical = { packageId: canonicalRef.packageId, domainTypeId: canonicalRef.domainTypeId }
  const mode = pkg.isEditable ? 'host-edit' : 'ensure-redirect'
  return { kind: 'resolved', mode, pkg, type: direct, sourceRoute: { direct, canonical } }
}

type ResolvedRoute = Extract<MasterDataEditorRoute, { readonly kind: 'resolved' }>

/** What a page shows: the rows, the packages that could keep their changes, or why there is nothing. */
export type MasterDataEditorRouteContext =
  | Extract<MasterDataEditorRoute, { readonly kind: 'blocked' }>
  | (ResolvedRoute & { readonly mode: 'single-edit' | 'host-edit' })
  | (ResolvedRoute & {
      readonly mode: 'ensure-redirect'
      readonly editingTargetResolution: EditingTargetResolution
    })

export function resolveMasterDataEditorRouteContext(request: MasterDataEditorRequest): MasterDataEditorRouteContext {
  const route = resolveDomainTypeSourceRoute(request)
  if (route.kind === 'blocked') return route
  const { mode, pkg, sourceRoute } = route
  if (mode !== 'ensure-redirect') return { ...route, mode }
  const { project } = request
  const editingTargetResolution = resolveEditingTargetCandidates({ project, sourceRoute, rowPackageId: pkg.id })
  return { ...route, mode, editingTargetResolution }
}
