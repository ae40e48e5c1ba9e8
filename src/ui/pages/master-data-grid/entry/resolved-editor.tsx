import { useEffect, useMemo } from 'react'
import { useNavigate } from 'react-router'
import { openTable } from '#core/editing/hosting/opened-table.ts'
import {
  type MasterDataEditorRequest,
  resolveMasterDataEditorRouteContext,
} from '#core/editing/master-index/editor-routes.ts'
import type { GridDefinitionSource } from '#core/editing/master-index/grid-declaration.ts'
import { tableUrl } from '#core/editing/master-index/table-target.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { MasterDataGrid } from '#ui/pages/master-data-grid/master-data-grid.tsx'
import type { SimpleHeader } from '#ui/pages/master-data-grid/rows/rows-header.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { EditorBlocked, HostingBanner } from './hosting-banners.tsx'

type ResolvedEditorProps = Omit<MasterDataEditorRequest, 'project'> & {
  /** Keeps the changes, so that nobody is asked for a package. */
  readonly host?: PackageId | undefined
  /** In place of the usual header. */
  readonly header?: SimpleHeader | undefined
}

/**
 * The rows of a type, wherever changes of them are kept. All ways lead to one grid in one place, so that it outlives the
 * first edit, which can change the way.
 */
export function ResolvedMasterDataEditor({
  packageId,
  domainTypeId,
  rowOwnerPackageId,
  host,
  header,
}: ResolvedEditorProps) {
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  const [chosenHost, chooseHost] = usePageState<PackageId | undefined>(
    `rows.host.${packageId}/${domainTypeId}`,
    undefined,
  )
  const hostPackageId = host ?? chosenHost
  const opened = useMemo(() => {
    const context = resolveMasterDataEditorRouteContext({ project, packageId, domainTypeId, rowOwnerPackageId })
    return openTable({ project, catalog, context, hostPackageId })
  }, [project, catalog, packageId, domainTypeId, rowOwnerPackageId, hostPackageId])
  const rows = opened.kind === 'rows' ? opened : undefined
  useMovedAddress(rows?.movedTo && tableUrl(rows.movedTo))
  const definitionId = rows?.definitionPackageId
  const definitionPkg = definitionId && project.getPackage(definitionId)
  const definitionSource = useMemo((): GridDefinitionSource => {
    if (definitionId === undefined) return { kind: 'editPackage' }
    return definitionPkg === undefined ? { kind: 'dependencyMissing' } : { kind: 'dependency', definitionPkg }
  }, [definitionId, definitionPkg])
  if (opened.kind === 'blocked') return <EditorBlocked reason={opened.reason} header={header} />
  const { editPkg, ensure, notice } = opened
  return (
    <MasterDataGrid
      editPkg={editPkg}
      domainTypeId={opened.domainTypeId}
      definitionSource={definitionSource}
      ensure={ensure}
      header={header}
      banner={notice && <HostingBanner notice={notice} onChooseHost={chooseHost} />}
    />
  )
}

/** The same rows stand under another address, which takes the place of this one. */
function useMovedAddress(url: string | undefined): void {
  const navigate = useNavigate()
  useEffect(() => {
    if (url !== undefined) navigate(url, { replace: true })
  }, [url, navigate])
}
