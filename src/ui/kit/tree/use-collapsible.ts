import { useId, useState } from 'react'

type CollapsibleOptions = {
  /** Given when the caller keeps the state. */
  expanded?: boolean | undefined
  onToggle?: ((expanded: boolean) => void) | undefined
  defaultCollapsed?: boolean
}

type Collapsible = { isExpanded: boolean; toggle: () => void; contentId: string }

/** A change of hands or of the default sets an uncontrolled state back to its default. */
export function useCollapsible({ expanded, onToggle, defaultCollapsed = false }: CollapsibleOptions): Collapsible {
  const controlled = expanded !== undefined
  const appliedKey = controlled ? 'controlled' : String(defaultCollapsed)
  const [stored, setStored] = useState({ collapsed: defaultCollapsed, appliedKey })
  const isCurrent = stored.appliedKey === appliedKey
  const collapsed = isCurrent || controlled ? stored.collapsed : defaultCollapsed
  if (!isCurrent) setStored({ collapsed, appliedKey })

  const isExpanded = controlled ? expanded : !collapsed
  return {
    isExpanded,
    toggle: () => {
      if (controlled) onToggle?.(!expanded)
      else setStored((state) => ({ ...state, collapsed: !state.collapsed }))
    },
    contentId: `collapsible-content-${useId()}`,
  }
}
