/*
 * Keeps a bounded list of opened projects in a single JSON document with a strict schema. Reads go
 * through `document.read`, while `remember` and `remove` hand `document.change` a function that
 * derives the next contents from the current ones. Recency lives in the order of the array: new
 * entries go to the front, and nothing here sorts by `openedAt`.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { RecentProject } from '#core/contract/reply-schemas.ts'
import { createJsonDocument, type JsonDocumentPlace } from './json-document.ts'

export const RECENT_PROJECTS_FILE = 'recent-projects.json'
export const RECENT_PROJECTS_CAPACITY = 20

const recentProjectsFile = z.strictObject({
  version: z.literal(1),
  projects: z.array(
    z.strictObject({
      /** By this a project is recognised again. */
      canonicalPath: z.string(),
      displayPath: z.string(),
      id: z.string(),
      name: z.string(),
      openedAt: z.string(),
    }),
  ),
})

type RecentProjectsFile = z.output<typeof recentProjectsFile>
type RecentProjectEntry = RecentProjectsFile['projects'][number]

/** The projects that the user opened last, newest first. One store serves all windows. */
export type RecentProjectsStore = {
  list(): Promise<readonly RecentProject[]>
  find(id: string): Promise<RecentProjectEntry | null>
  /** The project was opened now. */
  remember(project: { canonicalPath: string; name: string }, assertCurrent?: () => void): Promise<void>
  remove(id: string, assertCurrent?: () => void): Promise<void>
}

export function createRecentProjectsStore(place: JsonDocumentPlace & { now?(): Date }): RecentProjectsStore {
  const { randomId = randomUUID, now = () => new Date() } = place
  const document = createJsonDocument<RecentProjectsFile>(place, {
    label: 'Recent projects file',
    tempPrefix: 'recent-projects',
    maxBytes: 1024 * 1024,
    schema: recentProjectsFile,
    empty: { version: 1, projects: [] },
  })

  return {
    async list() {
      const { projects } = await document.read()
      // Picks the members one by one so that `canonicalPath` stays out of the list; `find` returns
      // it with the whole entry.
      return projects.map(({ id, name, displayPath, openedAt }) => ({ id, name, displayPath, openedAt }))
    },

    async find(id) {
      const { projects } = await document.read()
      return projects.find((project) => project.id === id) ?? null
    },

    remember: ({ canonicalPath, name }, assertCurrent) =>
      document.change(({ version, projects }) => {
        // A path that is already stored keeps its id, so an id handed out earlier still finds the
        // project after it is opened again.
        const id = projects.find((project) => project.canonicalPath === canonicalPath)?.id ?? randomId()
        const opened = { canonicalPath, displayPath: canonicalPath, id, name, openedAt: now().toISOString() }
        // Drops the earlier entry of the same project; for a new id nothing matches and all
        // entries stay.
        const others = projects.filter((project) => project.id !== id)
        // With 20 entries stored, a new project makes 21 and the slice drops the last, opened
        // longest ago. Opening one of the 20 again leaves 20.
        return { version, projects: [opened, ...others].slice(0, RECENT_PROJECTS_CAPACITY) }
      }, assertCurrent),

    remove: (id, assertCurrent) =>
      document.change(
        ({ version, projects }) => ({ version, projects: projects.filter((project) => project.id !== id) }),
        assertCurrent,
      ),
  }
}
