import { z } from 'zod'
import { backendFailureReply } from './deploy-channels.ts'
import { HOST_FILE_FAILURE_KINDS } from './failure-kinds.ts'
import { messageLocalization } from './project-channels.ts'

// What crosses on the channels that write generated files into Unity projects.

const fileFailureKind = z.enum(HOST_FILE_FAILURE_KINDS)
const names = z.array(z.string()).readonly()

/** A generated file without its text, which follows only when the folder lacks it. */
export const generatedFileEntry = z.strictObject({
  /** Below the chosen folder, with "/" between folders. */
  fileName: z.string(),
  guid: z.string(),
  /** The SHA-256 of the text. */
  hash: z.string(),
  /** The package from the internet whose author wrote it. */
  foreignPackage: z.string().optional(),
})

export type GeneratedFileEntry = Readonly<z.output<typeof generatedFileEntry>>

/** The revisions of what was generated and deployed. The Unity project tells by them what it has tried. */
export const verificationRequest = z.strictObject({
  unityArtifactRevision: z.string(),
  deploymentArtifactRevision: z.string(),
})

export type VerificationRequest = Readonly<z.output<typeof verificationRequest>>

const manifestProblem = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.enum(['notJson', 'notObject', 'dependenciesNotObject', 'scopedRegistriesNotArray']) }),
  z.strictObject({ kind: z.literal('dependencySourceInvalid'), packageName: z.string() }),
  z.strictObject({ kind: z.literal('scopedRegistryInvalid'), index: z.int() }),
])

/** What is wrong with the list of a Unity project's packages. */
export type UnityManifestProblem = Readonly<z.output<typeof manifestProblem>>

const replacedGuid = z.strictObject({
  /** A generated file beside which Unity had made a ".meta" file of its own. */
  file: z.string(),
  from: z.string(),
  to: z.string(),
  /** Scenes, prefabs and assets that know the file by the former GUID, and lose it. */
  referencedBy: names,
})

export type ReplacedGuid = Readonly<z.output<typeof replacedGuid>>

const unityRefusal = z.discriminatedUnion('kind', [
  // The folder
  z.strictObject({ kind: z.literal('filesMissing'), path: z.string(), files: names }),
  z.strictObject({ kind: z.literal('folderMissing'), path: z.string() }),
  /** A file stands there, or in the place of a folder above. */
  z.strictObject({ kind: z.literal('folderIsFile'), path: z.string() }),
  z.strictObject({ kind: z.literal('folderUnreadable'), path: z.string() }),
  /** The user has picked a folder inside a Unity project. */
  z.strictObject({ kind: z.literal('insideUnityProject'), path: z.string(), projectFolder: z.string() }),
  /** Among its packages a project takes nothing else, and would not open again. */
  z.strictObject({ kind: z.literal('insidePackages'), path: z.string(), projectFolder: z.string() }),
  z.strictObject({ kind: z.literal('folderBusy'), message: z.string(), localization: messageLocalization }),
  // The Unity project
  z.strictObject({ kind: z.literal('versionMissing'), file: z.string() }),
  z.strictObject({ kind: z.literal('versionTooOld'), version: z.string(), lowest: z.string() }),
  z.strictObject({ kind: z.literal('manifestInvalid'), file: z.string(), problem: manifestProblem }),
  /** Unity has not fetched the packages of the project yet. */
  z.strictObject({ kind: z.literal('neverOpened'), path: z.string() }),
  /** The backend tells nothing with which a game could sign in. */
  z.strictObject({ kind: z.literal('credentialsMissing'), stackName: z.string() }),
  // Its files
  /** Files that people may have written or changed stand where generated ones belong. */
  z.strictObject({
    kind: z.literal('filesInTheWay'),
    files: names,
    /** Those that were generated once, and have lost the ".meta" file that would show it. */
    generated: names,
    replacedGuids: z.array(replacedGuid).readonly(),
  }),
  /** Generated files lie outside of their folder. Unity would find each of them twice. */
  z.strictObject({ kind: z.literal('movedOut'), folder: z.string(), files: names }),
  z.strictObject({ kind: z.literal('writeProtected'), files: names }),
  /** An asset that Unity has stored as bytes. */
  z.strictObject({ kind: z.literal('notText'), file: z.string() }),
  /** No file of this name can be written. */
  z.strictObject({ kind: z.literal('nameUnusable'), file: z.string() }),
  z.strictObject({ kind: z.literal('fileUnreadable'), file: z.string(), reason: fileFailureKind }),
  z.strictObject({ kind: z.literal('fileNotWritten'), file: z.string(), reason: fileFailureKind }),
])

/** Why nothing was written. All files are as they were. */
export type UnityRefusal = Readonly<z.output<typeof unityRefusal>>

/** Another folder helps. Whoever tries again is asked for one. */
export const FOLDER_REFUSALS: ReadonlySet<UnityRefusal['kind']> = new Set([
  'filesMissing',
  'folderMissing',
  'folderIsFile',
  'folderUnreadable',
  'insideUnityProject',
  'insidePackages',
])

const unityProject = z.strictObject({ displayName: z.string(), displayPath: z.string(), unityVersion: z.string() })

export type UnityProjectDescription = Readonly<z.output<typeof unityProject>>

/** The Unity project that receives the code of a project. */
export const linkedUnityProject = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('unlinked') }),
  z.strictObject({
    kind: z.literal('linked'),
    project: unityProject,
    /** With which the game signs in, below the Unity project; null as long as there is none. */
    environmentFile: z.string().nullable(),
  }),
  /** It is not what it was when it was chosen. */
  z.strictObject({ kind: z.literal('unusable'), displayPath: z.string(), refusal: unityRefusal }),
])

export type LinkedUnityProject = Readonly<z.output<typeof linkedUnityProject>>

const removedScriptReferences = z.strictObject({
  /** Scripts that are gone, each with the scenes, prefabs and assets that use it. */
  scripts: z.array(z.strictObject({ className: z.string(), referencedBy: names })).readonly(),
  /** Files that could not be searched. */
  unread: names,
})

export type RemovedScriptReferences = Readonly<z.output<typeof removedScriptReferences>>

/** What scenes, prefabs and assets still hold of a field or a row that is gone or called otherwise now. */
const lostSceneValue = z.strictObject({
  asset: z.string(),
  className: z.string(),
  /** As Unity shows it. */
  field: z.string(),
  value: z.string(),
})

export type LostSceneValue = Readonly<z.output<typeof lostSceneValue>>

const renewedMetas = z.strictObject({ count: z.int(), replacedGuids: z.array(replacedGuid).readonly() })

/** Generated files that were there without their ".meta" files, or with others. They have their own again. */
export type RenewedMetas = Readonly<z.output<typeof renewedMetas>>

const foreignCode = z.strictObject({ packageName: z.string(), files: names })

/** C# of strangers that is new in the folder, or has another text there. */
export type ForeignCode = Readonly<z.output<typeof foreignCode>>

const written = {
  targetDir: z.string(),
  /** Nothing was ever generated there before. */
  isFirst: z.boolean(),
  /** Of the run, changed or not. */
  fileCount: z.int(),
  changedFiles: names,
  removedFiles: names,
  removedScriptReferences: removedScriptReferences.optional(),
  lostSceneValues: z.array(lostSceneValue).readonly().optional(),
  renewedMetas: renewedMetas.optional(),
  /** Absent where the user was asked before. */
  foreignCode: z.array(foreignCode).readonly().optional(),
  /** Packages that the code needs, and that the user has to add in Unity. */
  packagesToAdd: names,
}

export const generatedFilesReply = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('cancelled') }),
  /** The folder lacks these texts, by their hashes. Offer them, then ask again. */
  z.strictObject({ kind: z.literal('textsNeeded'), hashes: names }),
  z.strictObject({ kind: z.literal('refused'), refusal: unityRefusal }),
  z.strictObject({ kind: z.literal('success'), ...written }),
  /** Some files are as they were. The next run writes them. */
  z.strictObject({
    kind: z.literal('partialSuccess'),
    ...written,
    failedFiles: z.array(z.strictObject({ fileName: z.string(), reason: fileFailureKind })).readonly(),
  }),
])

export type GeneratedFilesReply = Readonly<z.output<typeof generatedFilesReply>>

const verified = { unityArtifactRevision: z.string(), deploymentArtifactRevision: z.string(), verifiedAt: z.string() }

/** How far the Unity project has tried what was generated. */
export const unityVerification = z.discriminatedUnion('phase', [
  z.strictObject({
    ...verified,
    phase: z.enum(['resolvingPackages', 'compiling', 'awaitingPlayMode', 'runningPlayMode', 'completed']),
  }),
  z.strictObject({
    ...verified,
    phase: z.literal('failed'),
    failedStage: z.enum(['compile', 'playMode']),
    message: z.string(),
  }),
])

export type UnityVerification = Readonly<z.output<typeof unityVerification>>

export const unityEnvironmentReply = z.discriminatedUnion('kind', [
  /** The project has no Unity project yet. */
  z.strictObject({ kind: z.literal('unlinked') }),
  z.strictObject({ kind: z.literal('success'), file: z.string() }),
  z.strictObject({ kind: z.literal('refused'), refusal: unityRefusal }),
  z.strictObject({ kind: z.literal('backendFailed'), error: backendFailureReply }),
])

export type UnityEnvironmentReply = Readonly<z.output<typeof unityEnvironmentReply>>
