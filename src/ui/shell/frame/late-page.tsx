import { type ComponentType, useCallback, useEffect, useState } from 'react'
import { RouteErrorPage } from './route-error-page.tsx'

type Page = { readonly Component: ComponentType }

type LatePageProps = { readonly fetchPage: () => Promise<Page> }

/** Stands for a page that could not be fetched: each visit tries again, and so does its button. */
export function LatePage({ fetchPage }: LatePageProps) {
  const [page, setPage] = useState<Page | 'failed'>()
  const load = useCallback(() => {
    fetchPage().then(setPage, () => setPage('failed'))
  }, [fetchPage])
  useEffect(load, [load])
  if (page === undefined) return null
  return page === 'failed' ? <RouteErrorPage onRetry={load} /> : <page.Component />
}
