import { z } from 'zod'
import { createJsonDocument, type JsonDocumentPlace } from './json-document.ts'

export const LOCAL_DEPENDENCY_GRANTS_FILE = 'local-dependency-grants.json'
export const GRANT_CAPACITY = 1000

/** Device and inode are texts: the numbers of Windows are longer than JSON can carry. */
const grantDirectory = z.strictObject({ canonicalPath: z.string(), device: z.string(), inode: z.string() })

const grant = z.strictObject({
  projectRoot: grantDirectory,
  packageId: z.string(),
  /** The folder that the user chose. */
  selectedPackageRoot: grantDirectory,
  /** The folder whose content may be read. */
  authorizedPackageRoot: grantDirectory,
})

const grantFile = z.strictObject({ schemaVersion: z.literal(1), grants: z.array(grant) })

export type GrantDirectory = Readonly<z.output<typeof grantDirectory>>

/** The user has allowed a project to read one package from another folder. */
export type ReadGrant = Readonly<z.output<typeof grant>>

/** Newest first; a project has at most one grant for a package. */
export type GrantStore = {
  read(): Promise<readonly ReadGrant[]>
  /** Rejects when the store is full. `assertCurrent` throws when the grant must not be given any more. */
  upsert(grant: ReadGrant, assertCurrent: () => void): Promise<void>
}

export function createGrantStore(place: JsonDocumentPlace): GrantStore {
  const document = createJsonDocument<z.output<typeof grantFile>>(place, {
    label: 'Local dependency grants file',
    tempPrefix: 'local-dependency-grants',
    maxBytes: 16 * 1024 * 1024,
    schema: grantFile,
    empty: { schemaVersion: 1, grants: [] },
  })

  return {
    read: async () => (await document.read()).grants,

    upsert: (added, assertCurrent) =>
      document.change(({ schemaVersion, grants }) => {
        const others = grants.filter((known) => !isForSamePackage(known, added))
        // Dropping one would take a project's packages away, long after and without a word.
        if (others.length >= GRANT_CAPACITY) throw new Error('Local dependency grant store is full')
        return { schemaVersion, grants: [added, ...others] }
      }, assertCurrent),
  }
}

const isForSamePackage = (a: ReadGrant, b: ReadGrant): boolean =>
  a.packageId === b.packageId && a.projectRoot.canonicalPath === b.projectRoot.canonicalPath
