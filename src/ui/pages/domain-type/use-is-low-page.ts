import { useSyncExternalStore } from 'react'

/** Below 480 px of page height: the frame above the page takes 64. */
const lowWindow = () => matchMedia('(height < 544px)')

function onHeightChange(listener: () => void): () => void {
  const query = lowWindow()
  query.addEventListener('change', listener)
  return () => query.removeEventListener('change', listener)
}

/** Whether two panes would leave too little room for either. */
export const useIsLowPage = (): boolean => useSyncExternalStore(onHeightChange, () => lowWindow().matches)
