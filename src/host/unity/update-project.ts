/**
 * How a generated file reaches Unity. `GeneratedFileLayout` gives each file its place and a GUID that follows from
 * what it is for, because scenes know files by their GUIDs. The window sends names, GUIDs and hashes; the host asks
 * only for texts that the folder lacks. `planManagedFiles` looks and changes nothing, `writeManagedFiles` carries the
 * plan out under a lock. A window may write several projects at once: the host knows each write by its files, and
 * keeps texts as long as one of them needs them.
 */

import { join } from 'node:path'
import type { GeneratedFileEntry, GeneratedFilesReply, VerificationRequest } from '#core/contract/unity-channels.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import type { OfferedTexts } from './managed-files.ts'
import { type ManifestPlan, type PackageVersions, planManifest, writeManifest } from './manifest-plan.ts'
import { isWriteProtected } from './plan-files.ts'
import { REQUIRED_UNITY_PACKAGES, type RequiredUnityPackage } from './required-packages.ts'
import { UNITY_MANIFEST_FILE } from './unity-manifest.ts'
import { inspectUnityProject } from './unity-project.ts'
import { misplacedFolder, type UpdateConsequences, updateGeneratedFolder } from './update-folder.ts'
import { VERIFICATION_REQUEST_FILE, writeVerificationRequest } from './verification-record.ts'

type UnityProjectUpdate = {
  readonly folder: string
  readonly files: readonly GeneratedFileEntry[]
  readonly textOf: OfferedTexts
  readonly verificationRequest?: VerificationRequest | undefined
  readonly versions?: PackageVersions | undefined
  readonly required?: readonly RequiredUnityPackage[]
  /** Asked when files go, when packages of the project change, and the first time. False when the user turns back. */
  confirm(
    question: UpdateConsequences & { readonly project: string; readonly manifest: ManifestPlan },
  ): Promise<boolean>
  /** Throws when nothing must be written any more. */
  assertCurrent(): void
}

/** Brings the generated files into a Unity project, and the packages that they need into its list. */
export async function updateUnityProjectInDirectory({
  folder,
  files,
  textOf,
  verificationRequest,
  versions,
  required = REQUIRED_UNITY_PACKAGES,
  confirm,
  assertCurrent,
}: UnityProjectUpdate): Promise<GeneratedFilesReply> {
  // Whoever has picked a folder inside a Unity project reads more than that it is none.
  const misplaced = await misplacedFolder(folder)
  if (misplaced) return { kind: 'refused', refusal: misplaced }
  const inspected = await inspectUnityProject(folder)
  if (inspected.kind === 'failure') return { kind: 'refused', refusal: inspected.error }
  const { project, manifest: present } = inspected.value
  const manifest = await planManifest(folder, present, required, versions)
  if (manifest.text !== undefined && isWriteProtected(join(folder, UNITY_MANIFEST_FILE))) {
    return { kind: 'refused', refusal: { kind: 'writeProtected', files: [UNITY_MANIFEST_FILE] } }
  }
  assertCurrent()
  const reply = await updateGeneratedFolder({
    folder,
    files,
    textOf,
    assertCurrent,
    questions: {
      isNeeded: manifest.text !== undefined,
      agreesTo: (consequences) => confirm({ ...consequences, project: project.displayName, manifest }),
    },
  })
  if (reply.kind !== 'success' && reply.kind !== 'partialSuccess') return reply
  const failedFiles = reply.kind === 'partialSuccess' ? [...reply.failedFiles] : []
  const attempt = async (fileName: string, step: () => Promise<void>): Promise<void> => {
    try {
      await step()
    } catch (error) {
      failedFiles.push({ fileName, reason: fileFailureKindOf(error) })
    }
  }
  // Last, so that Unity fetches packages for code that is there.
  if (manifest.text !== undefined) await attempt(UNITY_MANIFEST_FILE, () => writeManifest(folder, manifest))
  if (verificationRequest && failedFiles.length === 0) {
    await attempt(VERIFICATION_REQUEST_FILE, () => writeVerificationRequest(folder, verificationRequest))
  }
  const done = { ...reply, packagesToAdd: manifest.packagesToAdd }
  return failedFiles.length === 0 ? { ...done, kind: 'success' } : { ...done, kind: 'partialSuccess', failedFiles }
}
