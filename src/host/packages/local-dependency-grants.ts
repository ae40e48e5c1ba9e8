import { basename, dirname, resolve } from 'node:path'
import type { LocalDependencySelectionCode } from '#core/contract/failure-kinds.ts'
import type { LocalDependencyRefusal, MessageTexts } from '#core/contract/project-channels.ts'
import { createGrantStore, type GrantDirectory, type GrantStore, type ReadGrant } from '#host/app-data/grant-store.ts'
import type { JsonDocumentPlace } from '#host/app-data/json-document.ts'
import { isSameDirectory, isSamePath, readDirectoryIdentity } from '#host/files/directory-identity.ts'
import type { LocalFileLocator } from './local-file-locators.ts'
import { LocalPackageManifestError, readLocalPackageManifest } from './local-package-manifest.ts'

/** The user chose a folder that is not the package which the project needs. */
export class LocalDependencySelectionError extends Error {
  readonly code: LocalDependencySelectionCode
  readonly params: MessageTexts

  constructor(code: LocalDependencySelectionCode, message: string, params: MessageTexts) {
    super(message)
    this.code = code
    this.params = params
  }
}

/** What the window is told when the folder chosen for a package was refused; nothing for any other error. */
export function localDependencyRefusalOf(packageId: string, error: unknown): LocalDependencyRefusal | undefined {
  if (error instanceof LocalDependencySelectionError) return { code: error.code, params: error.params }
  if (!(error instanceof LocalPackageManifestError)) return undefined
  const { problem, packageJsonPath } = error
  return { code: CODE_OF_MANIFEST_PROBLEM[problem], params: { packageId, packageJsonPath } }
}

const CODE_OF_MANIFEST_PROBLEM: Readonly<Record<LocalPackageManifestError['problem'], LocalDependencySelectionCode>> = {
  missing: 'localDependencyManifestMissing',
  invalid: 'localDependencyManifestInvalid',
  unreadable: 'localDependencyManifestUnreadable',
}

/** A package that the project may not read yet. */
export type MissingGrant = LocalFileLocator & {
  /** "exact" when there is a folder at the path; otherwise the user must say where the package is now. */
  readonly selection: 'exact' | 'moved'
}

export type LocalDependencyAuthorization = {
  readonly missing: readonly MissingGrant[]
  /** Packages that may be read, each with its folder. */
  readonly authorizedPackages: readonly { readonly packageId: string; readonly root: string }[]
}

/** `assertCurrent` throws when nothing must be granted any more. */
type GrantRequest = { assertCurrent(): void }

type OwnerRequest = GrantRequest & {
  /** The window for which packages were imported. */
  readonly owner: object
}

export type AuthorizationRequest = OwnerRequest & {
  readonly projectRoot: string
  readonly locators: readonly LocalFileLocator[]
  /** Gives the project for good what its owner has imported from folders. */
  readonly bindPending?: boolean
}

export type PackageSelection = GrantRequest & {
  readonly projectRoot: string
  readonly packageId: string
  readonly selectedPath: string
  /** Only this folder will do. */
  readonly expectedPath?: string
}

type ImportedPackages = OwnerRequest & {
  /** Folders by package id. */
  readonly sourcePaths: MessageTexts
}

type PendingGrant = { readonly owner: object; readonly packageId: string; readonly folder: GrantDirectory }

/**
 * Which packages a project may read from folders outside its own. A grant holds for the very folders for which it was
 * given: when another project or package has taken their place, the user is asked again.
 */
export class LocalDependencyGrants {
  private readonly store: GrantStore
  private readonly inspectDirectory: (path: string) => GrantDirectory
  private pending: readonly PendingGrant[] = []

  constructor(place: JsonDocumentPlace, inspectDirectory = inspectGrantDirectory) {
    this.store = createGrantStore(place)
    this.inspectDirectory = inspectDirectory
  }

  /** One answer for each package, however many places name it. */
  async authorize(request: AuthorizationRequest): Promise<LocalDependencyAuthorization> {
    const { owner, locators, bindPending = false, assertCurrent } = request
    // Most projects need no other folder, and a damaged list of grants must not keep them from being saved.
    if (locators.length === 0) return { missing: [], authorizedPackages: [] }
    const projectRoot = this.inspectDirectory(request.projectRoot)
    const grants = (await this.store.read()).filter((grant) => isSameFolder(grant.projectRoot, projectRoot))
    const pending = bindPending ? this.pending.filter((grant) => grant.owner === owner) : []
    const missing: MissingGrant[] = []
    const authorizedPackages: { packageId: string; root: string }[] = []

    for (const places of Map.groupBy(locators, ({ packageId }) => packageId).values()) {
      const place = places.find(({ path }) => this.isFolderAt(path)) ?? places[0]
      if (place === undefined) continue
      const { packageId, path } = place
      const selection = this.isFolderAt(path) ? 'exact' : 'moved'
      const isNamed = (folder: GrantDirectory) => places.some((named) => isSamePath(named.path, folder.canonicalPath))

      // Of a package that is not where the project names it, the user has said where it is now.
      const granted = grants
        .filter((grant) => grant.packageId === packageId && this.isUnchanged(grant.selectedPackageRoot))
        .find((grant) => selection === 'moved' || isNamed(grant.selectedPackageRoot))
      const imported = pending
        .filter((grant) => grant.packageId === packageId && this.isUnchanged(grant.folder))
        .find((grant) => isNamed(grant.folder))

      const folder = granted?.authorizedPackageRoot ?? imported?.folder
      if (folder === undefined) {
        missing.push({ packageId, path, selection })
        continue
      }
      if (granted === undefined) await this.store.upsert(grantFor(projectRoot, packageId, folder), assertCurrent)
      authorizedPackages.push({ packageId, root: folder.canonicalPath })
    }
    return { missing, authorizedPackages }
  }

  /** Throws what is wrong with the folder: a `LocalDependencySelectionError` or a `LocalPackageManifestError`. */
  async grantSelectedPackage(selection: PackageSelection): Promise<void> {
    const { packageId, assertCurrent } = selection
    const projectRoot = this.inspectDirectory(selection.projectRoot)
    const folder = this.inspectDirectory(selection.selectedPath)
    requireWantedPackage(selection, folder.canonicalPath)
    assertCurrent()
    await this.store.upsert(grantFor(projectRoot, packageId, folder), assertCurrent)
  }

  /** For packages that were imported into a project whose folder may not exist yet. Takes all of them or none. */
  rememberPending({ owner, sourcePaths, assertCurrent }: ImportedPackages): void {
    const imported = Object.entries(sourcePaths).map(([packageId, path]): PendingGrant => {
      const folder = this.inspectDirectory(path)
      if (!isInPackagesFolder(folder.canonicalPath)) {
        throw new Error('Imported local dependency must be inside a packages directory')
      }
      return { owner, packageId, folder }
    })
    assertCurrent()
    const isReplaced = (known: PendingGrant) => imported.some((grant) => isSameImport(known, grant))
    this.pending = [...this.pending.filter((known) => !isReplaced(known)), ...imported]
  }

  revokeOwner(owner: object): void {
    this.pending = this.pending.filter((grant) => grant.owner !== owner)
  }

  private isFolderAt(path: string): boolean {
    const folder = this.tryInspecting(path)
    return folder !== undefined && isSamePath(folder.canonicalPath, path)
  }

  private isUnchanged(folder: GrantDirectory): boolean {
    const present = this.tryInspecting(folder.canonicalPath)
    return present !== undefined && isSameFolder(present, folder)
  }

  private tryInspecting(path: string): GrantDirectory | undefined {
    try {
      return this.inspectDirectory(path)
    } catch {
      return undefined
    }
  }
}

function requireWantedPackage({ packageId, expectedPath }: PackageSelection, selectedPath: string): void {
  const params = { packageId, selectedPath }
  if (!isInPackagesFolder(selectedPath)) {
    const message = `The selected directory ${selectedPath} is not inside a packages directory`
    throw new LocalDependencySelectionError('localDependencySelectionOutsidePackages', message, params)
  }
  const { id: selectedPackageId } = readLocalPackageManifest(selectedPath)
  if (selectedPackageId !== packageId) {
    const message = `The selected directory ${selectedPath} holds the package "${selectedPackageId}", not "${packageId}"`
    throw new LocalDependencySelectionError('localDependencySelectionPackageMismatch', message, {
      ...params,
      selectedPackageId,
    })
  }
  if (expectedPath === undefined) return
  if (resolve(expectedPath) !== expectedPath || !isSamePath(expectedPath, selectedPath)) {
    const message = `The selected directory ${selectedPath} is not where the project expects the package "${packageId}": ${expectedPath}`
    throw new LocalDependencySelectionError('localDependencySelectionLocatorMismatch', message, {
      ...params,
      expectedPath,
    })
  }
}

/** Throws unless the path is a folder itself, and the same one to the end. */
function inspectGrantDirectory(path: string): GrantDirectory {
  const identity = readDirectoryIdentity(path)
  if (identity.kind === 'success') {
    const { canonicalPath, device, inode } = identity.value
    return { canonicalPath, device: String(device), inode: String(inode) }
  }
  throw new Error(
    identity.error === 'notDirectory'
      ? 'Local dependency grant must target a regular directory'
      : 'Local dependency grant changed during authorization',
  )
}

const isInPackagesFolder = (path: string): boolean => basename(dirname(path)) === 'packages'

const isSameFolder = (a: GrantDirectory, b: GrantDirectory): boolean =>
  isSamePath(a.canonicalPath, b.canonicalPath) && isSameDirectory(a, b)

const isSameImport = (a: PendingGrant, b: PendingGrant): boolean =>
  a.owner === b.owner && a.packageId === b.packageId && a.folder.canonicalPath === b.folder.canonicalPath

const grantFor = (projectRoot: GrantDirectory, packageId: string, folder: GrantDirectory): ReadGrant => ({
  projectRoot,
  packageId,
  selectedPackageRoot: folder,
  authorizedPackageRoot: folder,
})
