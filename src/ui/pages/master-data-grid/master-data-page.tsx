import { useMemo } from 'react'
import { useParams } from 'react-router'
import type { GridDefinitionSource } from '#core/editing/master-index/grid-declaration.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { MasterDataGrid } from './master-data-grid.tsx'

/** The rows of the type that the address names. */
export function MasterDataPage() {
  const { project, pkg } = usePackagePage()
  const domainTypeId = DomainTypeId.trusted(useParams().domainTypeId ?? '')
  const declaration = pkg.domainTypes.get(domainTypeId)
  const definitionPkg = declaration?.kind === 'overlay' ? project.getPackage(declaration.source.packageId) : undefined
  const definitionSource = useMemo(
    (): GridDefinitionSource =>
      definitionPkg === undefined ? { kind: 'editPackage' } : { kind: 'dependency', definitionPkg },
    [definitionPkg],
  )
  return <MasterDataGrid editPkg={pkg} domainTypeId={domainTypeId} definitionSource={definitionSource} />
}
