import type { Catalog } from '#core/catalog/catalog.ts'
import {
  type MasterDataEditorRouteContext,
  resolveMasterDataEditorRouteContext,
} from '#core/editing/master-index/editor-routes.ts'
import { isMasterDataEditorEligible } from '#core/editing/master-index/select-tables.ts'
import { cycleIssue } from '#core/editing/master-index/table-editing.ts'
import { type TableTarget, undeclaredTarget } from '#core/editing/master-index/table-target.ts'
import type { HostUnavailable, TableIssue } from '#core/messages/rows/hosting.ts'
import { requireCompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { storesRowsOf } from './editing-targets.ts'
import { type EnsureCommand, ensureMasterDataEditing } from './ensure-editing.ts'
import { resolveHostingRedirectAction } from './redirect-action.ts'

/** What stands between somebody and an edit of the rows, which are shown all the same. */
export type HostingNotice =
  /** Several packages can keep the changes. */
  | { readonly kind: 'chooseHost'; readonly options: readonly PackageId[] }
  | { readonly kind: 'unavailable'; readonly reason: HostUnavailable }
  | { readonly kind: 'refused'; readonly error: ApplicationError }

/** The rows that a page shows, or why there are none. */
type OpenedTable =
  | { readonly kind: 'blocked'; readonly reason: TableIssue }
  | {
      readonly kind: 'rows'
      /** With the dependencies that its first edit will add. */
      readonly editPkg: Package
      readonly domainTypeId: DomainTypeId
      /** Declares the type, where the edited package only builds on it. */
      readonly definitionPackageId?: PackageId | undefined
      /** Has to come before the first edit. */
      readonly ensure?: EnsureCommand
      readonly notice?: HostingNotice
      /** Where the same rows stand as the host declares them. */
      readonly movedTo?: TableTarget
    }

type Opening = {
  readonly project: Project
  readonly catalog: Catalog
  readonly context: MasterDataEditorRouteContext
  /** Chosen to keep the changes. */
  readonly hostPackageId?: PackageId | undefined
}

export function openTable({ project, catalog, context, hostPackageId }: Opening): OpenedTable {
  if (context.kind === 'blocked') return context
  const { pkg, type, sourceRoute } = context
  const declaring = requirePackage(project, type.packageId).pkg
  const snapshot = requireCompiledSnapshot(projectSnapshotReaderFor(project), declaring, type.domainTypeId)
  if (!isMasterDataEditorEligible({ project, catalog }, snapshot)) {
    return { kind: 'blocked', reason: { kind: 'rowsUnused' } }
  }
  const { direct, canonical } = sourceRoute
  const { packageId: directId, domainTypeId: directTypeId } = direct
  const rows = {
    kind: 'rows',
    editPkg: pkg,
    domainTypeId: type.domainTypeId,
    definitionPackageId: directId === pkg.id ? undefined : directId,
  } as const
  if (context.mode !== 'ensure-redirect') return rows
  const action = resolveHostingRedirectAction(context.editingTargetResolution, hostPackageId)
  switch (action.kind) {
    case 'navigate':
      return moved({ project, catalog }, { packageId: action.host, domainTypeId: action.ownTypeId })
    case 'lazy-edit': {
      const ensure = { hostPackageId: action.host, sourceRoute, rowPackageId: pkg.id }
      const host = ensureMasterDataEditing({ project, command: ensure })
      if (host.kind === 'failure') return { ...rows, notice: { kind: 'refused', error: host.error } }
      // From the first change on, the list of tables has the rows as the host sees them.
      const isHostOfRows = host.value === project.getPackage(action.host) && storesRowsOf(host.value, canonical)
      if (isHostOfRows) return moved({ project, catalog }, undeclaredTarget(action.host, canonical))
      return { kind: 'rows', editPkg: host.value, domainTypeId: directTypeId, definitionPackageId: directId, ensure }
    }
    case 'choose-host':
      return { ...rows, notice: { kind: 'chooseHost', options: action.options } }
    case 'blocked':
      return { ...rows, notice: { kind: 'unavailable', reason: { kind: action.reason } } }
    case 'create-local-package':
      return { ...rows, notice: { kind: 'unavailable', reason: cycleIssue(action.refusals) } }
  }
}

function moved(opening: Pick<Opening, 'project' | 'catalog'>, movedTo: TableTarget): OpenedTable {
  const context = resolveMasterDataEditorRouteContext({ project: opening.project, ...movedTo })
  const table = openTable({ ...opening, context })
  return table.kind === 'rows' ? { ...table, movedTo } : table
}
