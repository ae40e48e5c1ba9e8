/*
 * Stores pairs of project folder and Unity project in one JSON document, with the folder's path as
 * the key. Lookups compare that path as an exact string, without normalising it. Both changes
 * build on `withoutLinkOf`, which keeps a folder from having two links.
 */
import { z } from 'zod'
import { createJsonDocument, type JsonDocumentPlace } from './json-document.ts'

export const UNITY_PROJECT_LINKS_FILE = 'unity-project-links.json'
/**
 * Counts links, not bytes. When a link for a new folder joins 100 others, the list grows to 101
 * and the last one is cut, the one remembered longest ago.
 */
const UNITY_PROJECT_LINKS_CAPACITY = 100

const unityProjectLinksFile = z.strictObject({
  version: z.literal(1),
  links: z.array(z.strictObject({ varnProjectPath: z.string(), unityProjectPath: z.string() })),
})

type UnityProjectLinksFile = z.output<typeof unityProjectLinksFile>
type UnityProjectLink = UnityProjectLinksFile['links'][number]

/** Which Unity project receives the code of a project folder. One store serves all windows. */
type UnityProjectLinks = {
  find(varnProjectPath: string): Promise<UnityProjectLink | null>
  /** Takes the place of an earlier link of the same project folder. */
  remember(link: UnityProjectLink, assertCurrent?: () => void): Promise<void>
  remove(varnProjectPath: string, assertCurrent?: () => void): Promise<void>
}

export function createUnityProjectLinks(place: JsonDocumentPlace): UnityProjectLinks {
  const document = createJsonDocument<UnityProjectLinksFile>(place, {
    label: 'Unity project links file',
    tempPrefix: 'unity-project-links',
    maxBytes: 1024 * 1024,
    schema: unityProjectLinksFile,
    empty: { version: 1, links: [] },
  })

  // Returns a new array and leaves the stored one untouched. A path without a link gives a list
  // with the same members.
  const withoutLinkOf = (links: readonly UnityProjectLink[], varnProjectPath: string): UnityProjectLink[] =>
    links.filter((link) => link.varnProjectPath !== varnProjectPath)

  return {
    async find(varnProjectPath) {
      const { links } = await document.read()
      return links.find((link) => link.varnProjectPath === varnProjectPath) ?? null
    },

    // The new link goes to the front after the old one of its folder is filtered out, so
    // remembering a link again also protects it longest from the cut. Looking it up with `find`
    // does not move it.
    remember: (link, assertCurrent) =>
      document.change(
        ({ version, links }) => ({
          version,
          links: [link, ...withoutLinkOf(links, link.varnProjectPath)].slice(0, UNITY_PROJECT_LINKS_CAPACITY),
        }),
        assertCurrent,
      ),

    remove: (varnProjectPath, assertCurrent) =>
      document.change(
        ({ version, links }) => ({ version, links: withoutLinkOf(links, varnProjectPath) }),
        assertCurrent,
      ),
  }
}
