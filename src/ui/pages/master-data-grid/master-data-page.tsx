import { useParams } from 'react-router'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { ListAndPage } from '#ui/kit/layout/list-and-page.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TypeList } from '#ui/pages/master-data-index/type-list.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useRowOwnerParam } from '#ui/shell/selectors/row-owner-param.ts'
import { ResolvedMasterDataEditor } from './entry/resolved-editor.tsx'

/** The rows of the type that the address names, beside all other types. */
export function MasterDataPage() {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const domainTypeId = DomainTypeId.trusted(useParams().domainTypeId ?? '')
  const title = t('pages:masterDataIndex.title')
  return (
    <ListAndPage
      listLabel={title}
      listHeader={<span className="truncate font-semibold">{title}</span>}
      list={<TypeList />}
    >
      <ResolvedMasterDataEditor packageId={pkg.id} domainTypeId={domainTypeId} rowOwnerPackageId={useRowOwnerParam()} />
    </ListAndPage>
  )
}
