import type { LinkedUnityProject } from '#core/contract/unity-channels.ts'
import type { PublicationRecord } from '#core/editing/simple-mode/publication.ts'
import type { UnityFact } from '#core/editing/simple-mode/simple-steps.ts'

type UnityFolder = {
  /** Nothing until the host has told it. */
  readonly unityProject: LinkedUnityProject['kind'] | undefined
  /** Of the last update. */
  readonly record: PublicationRecord | undefined
  /** The files of the present project cannot be made. */
  readonly isRefused: boolean
  /** Of the files as they would be written now; nothing as long as they are being made. */
  readonly revision: string | undefined
  readonly canSignIn: boolean
}

/** What is known of the Unity project, from what keeps it from being updated to whether it has all there is. */
export function unityFactOf({ unityProject, record, isRefused, revision, canSignIn }: UnityFolder): UnityFact {
  if (unityProject === undefined) return { kind: 'checking' }
  if (unityProject === 'unlinked') return { kind: 'noUnityProject' }
  if (unityProject === 'unusable') return { kind: 'codeRefused' }
  if (record === undefined) return { kind: 'neverUpdated' }
  if (isRefused) return { kind: 'codeRefused' }
  if (revision === undefined) return { kind: 'checking' }
  const { at } = record
  if (record.revision !== revision) return { kind: 'unityChangedSince', at }
  return canSignIn ? { kind: 'updated', at } : { kind: 'cannotSignIn' }
}
