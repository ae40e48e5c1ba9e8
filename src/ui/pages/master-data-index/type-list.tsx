import { memo, useRef } from 'react'
import {
  type MasterDataIndexEntry,
  resolveMasterDataIndexEditorTarget,
} from '#core/editing/master-index/index-entries.ts'
import { tableUrl } from '#core/editing/master-index/table-target.ts'
import { languageOf } from '#core/messages/language.ts'
import { Tree } from '#ui/kit/tree/tree.tsx'
import { TreeNote } from '#ui/kit/tree/tree-note.tsx'
import { TreeRow } from '#ui/kit/tree/tree-row.tsx'
import { TreeCategorySection } from '#ui/kit/tree/tree-section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePageScroll } from '#ui/shell/workspace/page-state.ts'
import { masterDataIndexRowKey, tableLabel, tableName } from './listed-groups.ts'
import { TypeSearch } from './type-search.tsx'
import { useListedGroups } from './use-listed-groups.ts'

/** All tables of the project beside the one that is shown. */
export function TypeList() {
  const t = useTranslate()
  const { groups, search, setSearch, nameOf } = useListedGroups()
  const list = useRef<HTMLDivElement>(null)
  return (
    <div ref={list} className="flex h-full flex-col">
      <div className="px-3 py-2">
        <TypeSearch
          search={search}
          setSearch={setSearch}
          onEnter={() => list.current?.querySelector<HTMLElement>('[role=treeitem]:has(a)')?.focus()}
        />
      </div>
      <Tree
        ref={usePageScroll('masterData.list.scroll')}
        label={t('pages:masterDataIndex.title')}
        // Else each frame of the scrolled grid beside it would look at all lines.
        className="flex-1 px-1.5 pb-1.5 contain-strict"
        testId="type-list"
      >
        {groups?.length === 0 && <TreeNote text={t('pages:masterDataIndex.noHits')} />}
        {groups?.map(({ packageId, entries }) => (
          <TreeCategorySection key={packageId} collapsible label={nameOf(packageId)}>
            {entries.map((entry) => (
              <TypeLine
                key={masterDataIndexRowKey(entry)}
                entry={entry}
                writer={entry.packageId === packageId ? undefined : nameOf(entry.packageId)}
              />
            ))}
          </TreeCategorySection>
        ))}
      </Tree>
    </div>
  )
}

type TypeLineProps = {
  readonly entry: MasterDataIndexEntry
  /** The package whose rows these are, where it is another one than that of the type. */
  readonly writer: string | undefined
}

const TypeLine = memo(function TypeLine({ entry, writer }: TypeLineProps) {
  const t = useTranslate()
  const target = resolveMasterDataIndexEditorTarget(entry)
  const name = tableName(entry)
  const label = tableLabel(entry, languageOf(useLanguage()))
  return (
    <TreeRow
      level={1}
      to={target && tableUrl(target)}
      testId={`type-${entry.packageId}-${entry.rowType.domainTypeId}`}
      content={
        <>
          <span title={name} className="min-w-0 truncate">
            {name}
          </span>
          {label !== undefined && (
            <span title={label} className="min-w-0 cut-first truncate text-muted text-sm">
              {label}
            </span>
          )}
          {writer !== undefined && (
            <span title={writer} className="min-w-0 cut-first truncate text-muted text-sm">
              {writer}
            </span>
          )}
          <span className="ml-auto shrink-0 pr-1 pl-1 text-muted text-sm tabular-nums">
            {t('pages:masterDataIndex.rowNumber', { count: entry.instanceCount })}
          </span>
        </>
      }
    />
  )
})
