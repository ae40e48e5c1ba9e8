import { AsyncLocalStorage } from 'node:async_hooks'
import { type BigIntStats, lstatSync, realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { invariantViolation } from '#core/values/invariant.ts'
import { isSameEntry } from './directory-identity.ts'
import { isInside } from './guarded-file.ts'

/** A folder whose files may be read. An "exact" one may not itself be a link. */
export type ReadRoot = { readonly kind: 'exact' | 'followLink'; readonly path: string }

type Scope = {
  /** Canonical. */
  readonly roots: readonly string[]
  /** Folders judged so far, by the path under which their files are read. */
  readonly folders: Map<string, JudgedFolder>
}

type JudgedFolder = { readonly realPath: string; readonly status: BigIntStats; readonly isInside: boolean }

const scopes = new AsyncLocalStorage<Scope>()

/**
 * Where the running operation may read. It goes along through every await, so that projects read at the same time keep
 * to their own folders.
 */
export const ReadBoundary = {
  enter: <T>(projectDir: string, extraRoots: readonly ReadRoot[], action: () => T): T =>
    scopes.run(scopeOf(realRoots([{ kind: 'followLink', path: projectDir }, ...extraRoots])), action),

  /** Whether the opened file is the one at its path, and that path leads into one of the roots. */
  admits(path: string, opened: BigIntStats): boolean {
    const folder = judgedFolder(currentScope(), dirname(path))
    if (!folder?.isInside) return false
    const current = statusAt(join(folder.realPath, basename(path)))
    return current !== undefined && isSameEntry(current, opened)
  },
}

const currentScope = (): Scope =>
  scopes.getStore() ?? invariantViolation('Invariant violation: a project file is read outside of every read boundary')

const scopeOf = (roots: readonly string[]): Scope => ({ roots, folders: new Map() })

/** A root that is missing or cannot be reached admits nothing. */
function realRoots(roots: readonly ReadRoot[]): string[] {
  return roots.flatMap(({ kind, path }) => {
    if (kind === 'exact' && !statusAt(path)?.isDirectory()) return []
    return realPathOf(path) ?? []
  })
}

/** A canonical path costs more than reading a small file, so each folder gets one, for as long as it stays the same. */
function judgedFolder({ roots, folders }: Scope, path: string): JudgedFolder | undefined {
  const known = folders.get(path)
  const current = known && statusAt(known.realPath)
  if (known && current && isSameEntry(current, known.status)) return known

  const realPath = realPathOf(path)
  const status = realPath === undefined ? undefined : statusAt(realPath)
  if (realPath === undefined || status === undefined) return undefined
  const folder = { realPath, status, isInside: roots.some((root) => isInside(root, realPath)) }
  folders.set(path, folder)
  return folder
}

function realPathOf(path: string): string | undefined {
  try {
    return realpathSync.native(path)
  } catch {
    return undefined
  }
}

function statusAt(path: string): BigIntStats | undefined {
  try {
    return lstatSync(path, { bigint: true })
  } catch {
    return undefined
  }
}
