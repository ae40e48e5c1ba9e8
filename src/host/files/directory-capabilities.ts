import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import type { HostFileFailureKind } from '#core/contract/failure-kinds.ts'
import type { DirectoryCapability } from '#core/contract/project-channels.ts'
import type { DirectoryCapabilityKind, DirectoryRefusal } from '#core/values/errors/ipc-rejection.ts'
import { DirectoryCapabilityError } from './directory-capability-error.ts'
import { type DirectoryIdentity, isSameDirectory, readDirectoryIdentity } from './directory-identity.ts'
import { fileFailureKindOf } from './file-failure-kind.ts'

/** A window or a run of the command line; only the object itself counts. */
export type CapabilityOwner = object

type CapabilityRequest = {
  readonly owner: CapabilityOwner
  readonly capabilityId: string
  readonly kind: DirectoryCapabilityKind
}

/** A picked directory while one operation uses it, and nobody else. */
export type DirectoryReservation = Omit<DirectoryIdentity, 'canonicalPath'> & {
  readonly path: string
  /** Throws when another directory has taken its place, or its owner has gone. */
  revalidate(): void
  /** Uses the capability up. */
  commit(): void
  /** Gives it back unused. Does nothing after `commit`, so that it can stand in a `finally`. */
  release(): void
}

type IssuedCapability = Omit<CapabilityRequest, 'capabilityId'> & {
  readonly directory: DirectoryIdentity
  isReserved: boolean
}

const issued = new Map<string, IssuedCapability>()

/**
 * The directories that the user picked. A request names one by its identifier and never by a path, and reaches only
 * what was issued to its own window for the same purpose.
 */
export const filesystemCapabilities = {
  issueDirectory(owner: CapabilityOwner, kind: DirectoryCapabilityKind, path: string): DirectoryCapability {
    const directory = checkCapabilityDirectory(path)
    const capabilityId = randomUUID()
    issued.set(capabilityId, { owner, kind, directory, isReserved: false })
    const { canonicalPath } = directory
    return { capabilityId, path: canonicalPath, name: basename(canonicalPath) || canonicalPath }
  },

  reserveDirectory(request: CapabilityRequest): DirectoryReservation {
    const capability = requireCapability(request)
    if (capability.isReserved) throw new Error('The directory capability is in use')
    requireSameDirectory(capability)
    capability.isReserved = true
    const { canonicalPath, device, inode } = capability.directory
    return {
      path: canonicalPath,
      device,
      inode,
      revalidate: () => requireSameDirectory(requireCapability(request)),
      commit: () => filesystemCapabilities.revoke(request.capabilityId),
      release() {
        capability.isReserved = false
      },
    }
  },

  /** Path of the directory, for operations that may run beside others. */
  resolveDirectory(request: CapabilityRequest): string {
    const capability = requireCapability(request)
    requireSameDirectory(capability)
    return capability.directory.canonicalPath
  },

  revoke(capabilityId: string): void {
    issued.delete(capabilityId)
  },

  /** For an owner that has gone. */
  revokeOwner(owner: CapabilityOwner): void {
    for (const [capabilityId, capability] of issued) {
      if (capability.owner === owner) issued.delete(capabilityId)
    }
  },
}

function requireCapability({ owner, capabilityId, kind }: CapabilityRequest): IssuedCapability {
  const capability = issued.get(capabilityId)
  if (capability === undefined || capability.owner !== owner || capability.kind !== kind) {
    throw new Error(`No directory capability of the kind "${kind}" was issued for this request`)
  }
  return capability
}

function requireSameDirectory({ directory }: IssuedCapability): void {
  const present = checkCapabilityDirectory(directory.canonicalPath)
  if (!isSameDirectory(present, directory)) throw new DirectoryCapabilityError('moved')
}

/** Throws a `DirectoryCapabilityError` for whatever is no plain directory. */
export function checkCapabilityDirectory(path: string): DirectoryIdentity {
  const identity = identify(path)
  if (identity.kind === 'failure') throw new DirectoryCapabilityError('moved')
  return identity.value
}

function identify(path: string): ReturnType<typeof readDirectoryIdentity> {
  try {
    return readDirectoryIdentity(path)
  } catch (error) {
    throw new DirectoryCapabilityError(REFUSAL_OF_FAILURE[fileFailureKindOf(error)], { cause: error })
  }
}

const REFUSAL_OF_FAILURE: Readonly<Record<HostFileFailureKind, DirectoryRefusal>> = {
  accessDenied: 'unreadable',
  missing: 'missing',
  readOnly: 'failed',
  diskFull: 'failed',
  nameTooLong: 'failed',
  inUse: 'failed',
  tooManyOpenFiles: 'failed',
  other: 'failed',
}
