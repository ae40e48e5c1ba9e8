import type { ComponentType } from 'react'

type Sheets = Readonly<Record<string, ComponentType>>

/** By the first word of a sheet's name. Each file is a script of its own: a page loads little more than it shows. */
const FILES: Readonly<Record<string, () => Promise<Sheets>>> = {
  computations: async () => ({ computations: (await import('./computations.tsx')).Computations }),
  deletions: async () => ({ deletions: (await import('./deletions.tsx')).Deletions }),
  findings: async () => (await import('./findings.tsx')).FINDINGS_SHEETS,
  tabs: async () => (await import('./frame.tsx')).FRAME_SHEETS,
  line: async () => (await import('./frame.tsx')).FRAME_SHEETS,
  graphs: async () => (await import('./graph-pages.tsx')).GRAPH_SHEETS,
  grid: async () => (await import('./grid.tsx')).GRID_SHEETS,
  package: async () => (await import('./packages-page.tsx')).PACKAGES_SHEETS,
  packages: async () => (await import('./packages-page.tsx')).PACKAGES_SHEETS,
  resources: async () => (await import('./resource-pages.tsx')).RESOURCE_SHEETS,
  rows: async () => (await import('./rows-page.tsx')).ROWS_SHEETS,
  value: async () => (await import('./rows-page.tsx')).ROWS_SHEETS,
  start: async () => (await import('./start-page.tsx')).START_SHEETS,
  transform: async () => (await import('./transform-page.tsx')).TRANSFORM_SHEETS,
  component: async () => (await import('./component-page.tsx')).COMPONENT_SHEETS,
  type: async () => ({ 'type-page': (await import('./type-page.tsx')).TypePage }),
  unsaved: async () => ({ unsaved: (await import('./unsaved-changes.tsx')).UnsavedChanges }),
}

const widgetSheets = async (): Promise<Sheets> => (await import('./widgets.tsx')).WIDGET_SHEETS

export async function loadSheet(name: string): Promise<ComponentType | undefined> {
  const [word = ''] = name.split('-')
  return (await (FILES[word] ?? widgetSheets)())[name]
}

export async function allSheets(): Promise<readonly string[]> {
  const files = await Promise.all([widgetSheets, ...Object.values(FILES)].map((load) => load()))
  return [...new Set(files.flatMap(Object.keys))]
}
