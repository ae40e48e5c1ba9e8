import { type ReactNode, useSyncExternalStore } from 'react'

type ListAndPageProps = {
  /** Accessible name of the list. */
  listLabel: string
  /** Stands above the list, as high as the header of the page. */
  listHeader: ReactNode
  /** Scrolls by itself, below the header. */
  list: ReactNode
  listFooter?: ReactNode
  /** The page: usually a `PageHeader` and what scrolls below it. */
  children: ReactNode
}

/**
 * What there is at the left, and the page of one thing beside it. A narrow window shows the page alone, whose way back
 * leads to what the list holds. What depends on the page's own width asks for that of `@container/page`.
 */
export function ListAndPage({ listLabel, listHeader, list, listFooter, children }: ListAndPageProps) {
  const hasList = useHasListColumn()
  return (
    <div className="flex h-full">
      {hasList && (
        <section
          aria-label={listLabel}
          data-region="list"
          // Names are long; a wide window has room for them.
          className="flex w-[clamp(16rem,22vw,20rem)] shrink-0 flex-col border-border border-r bg-surface"
        >
          <div className="flex h-11 shrink-0 items-center gap-2 border-border border-b px-3">{listHeader}</div>
          <div className="min-h-0 flex-1">{list}</div>
          {listFooter !== undefined && <div className="shrink-0 border-border border-t px-3 py-2">{listFooter}</div>}
        </section>
      )}
      <div data-region="page" className="@container/page flex min-w-0 flex-1 flex-col">
        {children}
      </div>
    </div>
  )
}

/** False in a narrow window, where the page that the way back leads to shows what the list holds. */
export const useHasListColumn = (): boolean => useSyncExternalStore(onWidthChange, () => wideWindow().matches)

const wideWindow = () => matchMedia('(width >= 820px)')

function onWidthChange(listener: () => void): () => void {
  const query = wideWindow()
  query.addEventListener('change', listener)
  return () => query.removeEventListener('change', listener)
}
