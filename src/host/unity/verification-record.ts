/** What Varn asks the Unity project to try, and what that answers. Git passes over both files. */
import { join } from 'node:path'
import { z } from 'zod'
import type { UnityVerification, VerificationRequest } from '#core/contract/unity-channels.ts'
import { readBoundedJsonFile, writeJsonAtomically } from '#host/files/json-file.ts'
import { temporaryId } from '#host/files/replace-file.ts'

const FOLDER = 'Library/KvxVarn'
const SCHEMA_VERSION = 1
const MAX_RECORD_BYTES = 64 * 1024
const MAX_MESSAGE_LENGTH = 2000

const revision = z.string().regex(/^[\da-f]{64}$/)

const storedRecord = z.object({
  schemaVersion: z.literal(SCHEMA_VERSION),
  unityArtifactRevision: revision,
  deploymentArtifactRevision: revision,
  verifiedAt: z.string().refine((text) => !Number.isNaN(Date.parse(text))),
  compilationPassed: z.boolean(),
  playModePassed: z.boolean(),
  phase: z.string(),
  message: z.string().max(MAX_MESSAGE_LENGTH),
})

type StoredRecord = z.output<typeof storedRecord>

/** Nothing for what is no record, or contradicts itself. */
export function parseUnityVerificationRecord(value: unknown): UnityVerification | undefined {
  const { data: record } = storedRecord.safeParse(value)
  if (record === undefined) return undefined
  const phase = verificationPhaseOf(record)
  if (phase === undefined) return undefined
  const { unityArtifactRevision, deploymentArtifactRevision, verifiedAt } = record
  return { unityArtifactRevision, deploymentArtifactRevision, verifiedAt, ...phase }
}

type Phase = UnityVerification extends infer One
  ? One extends UnityVerification
    ? Omit<One, keyof VerificationRequest | 'verifiedAt'>
    : never
  : never

function verificationPhaseOf({ phase, compilationPassed, playModePassed, message }: StoredRecord): Phase | undefined {
  switch (phase) {
    case 'resolvingPackages':
    case 'compiling':
      return compilationPassed || playModePassed ? undefined : { phase }
    case 'awaitingPlayMode':
    case 'runningPlayMode':
      return compilationPassed && !playModePassed ? { phase } : undefined
    case 'completed':
      return compilationPassed && playModePassed ? { phase } : undefined
    case 'failed':
      return playModePassed ? undefined : { phase, failedStage: compilationPassed ? 'playMode' : 'compile', message }
    default:
      return undefined
  }
}

/** null where the Unity project has tried nothing, or tells nothing that can be read. */
export async function readUnityVerification(unityProject: string): Promise<UnityVerification | null> {
  const form = { label: 'Verification record', maxBytes: MAX_RECORD_BYTES, schema: z.unknown() }
  const record = await readBoundedJsonFile(join(unityProject, FOLDER, 'record.json'), form).catch(() => null)
  return parseUnityVerificationRecord(record) ?? null
}

export const VERIFICATION_REQUEST_FILE = `${FOLDER}/request.json`

export const writeVerificationRequest = (
  unityProject: string,
  { unityArtifactRevision, deploymentArtifactRevision }: VerificationRequest,
): Promise<void> =>
  writeJsonAtomically({
    path: join(unityProject, VERIFICATION_REQUEST_FILE),
    label: 'Verification request',
    tempPrefix: 'request',
    value: { schemaVersion: SCHEMA_VERSION, unityArtifactRevision, deploymentArtifactRevision },
    randomId: temporaryId,
    assertCurrent: () => {},
  })
