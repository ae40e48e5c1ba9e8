import { useRef } from 'react'
import { Link } from 'react-router'
import { ADVANCED_HOME_ROUTE } from '#core/contract/app-routes.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { CenteredState } from '#ui/kit/layout/centered-state.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useRowFocus } from '#ui/kit/tables/use-row-focus.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { MasterDataIndexGroupCard } from './group-card.tsx'
import { masterDataIndexRowKey } from './listed-groups.ts'
import { TypeSearch } from './type-search.tsx'
import { useListedGroups } from './use-listed-groups.ts'

/** All tables of master data of the project, with who has written their rows. */
export function MasterDataIndexPage() {
  const t = useTranslate()
  const { groups, search, setSearch, nameOf } = useListedGroups()
  const list = useRef<HTMLDivElement>(null)
  const { onKeyDown, rowProps } = useRowFocus(
    (groups ?? []).flatMap(({ entries }) => entries.map(masterDataIndexRowKey)),
  )
  const isEmpty = groups?.length === 0
  return (
    <div data-testid="master-data-index" className="flex h-full flex-col">
      <PageHeader
        title={t('pages:masterDataIndex.title')}
        actions={
          isEmpty && search === '' ? undefined : (
            <div className="w-52 max-w-[45vw]">
              <TypeSearch
                search={search}
                setSearch={setSearch}
                onEnter={() => list.current?.querySelector<HTMLElement>('[data-row]')?.focus()}
              />
            </div>
          )
        }
      />
      <main ref={usePageScroll('masterData.scroll')} className="min-h-0 flex-1 overflow-y-auto">
        {isEmpty && search === '' && (
          <CenteredStateCard
            title={t('pages:masterDataIndex.empty.title')}
            description={t('pages:masterDataIndex.empty.hint')}
            actions={
              <Link to={ADVANCED_HOME_ROUTE} className={buttonClassName('primary')}>
                {t('pages:masterDataIndex.empty.action')}
              </Link>
            }
          />
        )}
        {isEmpty && search !== '' && <CenteredState>{t('pages:masterDataIndex.noHits')}</CenteredState>}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the links inside */}
        <div ref={list} onKeyDown={onKeyDown} className="max-w-4xl pb-6">
          {groups?.map((group) => (
            <MasterDataIndexGroupCard key={group.packageId} group={group} nameOf={nameOf} rowProps={rowProps} />
          ))}
        </div>
      </main>
    </div>
  )
}
