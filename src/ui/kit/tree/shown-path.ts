import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'

type PathStore = StoreApi<{ readonly pathname: string }>

/** Asked by the lines of a tree. Of hundreds, only the two that change are drawn again when another page is shown. */
export const ShownPath = createContext<PathStore>(createStore(() => ({ pathname: '' })))

export const useIsShown = (url: string | undefined): boolean => {
  const path = url?.replace(/[?].*/, '')
  return useStore(useContext(ShownPath), ({ pathname }) => pathname === path)
}
