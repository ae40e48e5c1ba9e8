import { type ReactNode, useMemo } from 'react'
import { resolveGridEditingContext } from '#core/editing/grid/planning/editing-context.ts'
import type { EnsureCommand } from '#core/editing/hosting/ensure-editing.ts'
import type { GridDefinitionSource } from '#core/editing/master-index/grid-declaration.ts'
import type { Package } from '#core/model/packages/package.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { CenteredState } from '#ui/kit/layout/centered-state.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import type { SimpleHeader } from './rows/rows-header.tsx'
import { RowsPage } from './rows-page.tsx'

type MasterDataGridProps = {
  /** The package whose rows are edited, with the dependencies that its first edit adds. */
  readonly editPkg: Package
  readonly domainTypeId: DomainTypeId
  /** The same object until it means something else. */
  readonly definitionSource: GridDefinitionSource
  /** Has to come before the first edit. */
  readonly ensure?: EnsureCommand | undefined
  /** Stands above the grid, such as why nothing can be written. */
  readonly banner?: ReactNode
  readonly header?: SimpleHeader | undefined
}

/** The rows of a type as one package sees and edits them. */
export function MasterDataGrid({
  editPkg,
  domainTypeId,
  definitionSource,
  ensure,
  banner,
  header,
}: MasterDataGridProps) {
  const t = useTranslate()
  const page = useProjectPage()
  const { project } = requirePackageRevision(page.project, editPkg)
  const context = useMemo(
    () => resolveGridEditingContext({ project, editPkg, definitionSource, urlDomainTypeId: domainTypeId }),
    [project, editPkg, definitionSource, domainTypeId],
  )
  if (context.kind === 'unresolved') {
    return <CenteredState testId="rows-unavailable">{t('pages:masterDataEditor.unavailable')}</CenteredState>
  }
  // Two tabs can show the same address, and one grid outlives a change of address.
  const key = `${page.tabId}/${editPkg.id}/${PackageTypeKey.toKeyString(context.type)}`
  return <RowsPage key={key} editPkg={editPkg} context={context} ensure={ensure} banner={banner} header={header} />
}
