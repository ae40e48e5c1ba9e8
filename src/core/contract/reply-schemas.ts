import { z } from 'zod'
import {
  accountProjectsReply,
  changeSetReply,
  deploySessionReply,
  doneReply,
  exportReply,
  sentTemplateReply,
  stackEventsReply,
  stackStatusReply,
} from './deploy-channels.ts'
import {
  featureCatalogReply,
  fetchReply,
  packageLoadReply,
  resolutionReply,
  selectedPackageDirectory,
} from './package-channels.ts'
import type { PAYLOAD_FORMS } from './payload-schemas.ts'
import {
  createDirectoryReply,
  directoryCapability,
  fetchMissingReply,
  loadReply,
  openOutcome,
  saveReply,
} from './project-channels.ts'
import { generatedFilesReply, linkedUnityProject, unityEnvironmentReply, unityVerification } from './unity-channels.ts'

const recentProject = z.strictObject({
  /** Names the project in requests; the path is only shown. */
  id: z.string(),
  name: z.string(),
  displayPath: z.string(),
  /** ISO 8601 in UTC. */
  openedAt: z.string(),
})

export type RecentProject = Readonly<z.output<typeof recentProject>>

/** What the host answers on each channel. The bridge checks it once, so that readers only translate. */
export const REPLY_SCHEMAS = {
  /** Newest first. */
  listRecentProjects: z.array(recentProject).readonly(),
  removeRecentProject: z.literal(true),
  /** False when the close request was no longer pending. */
  respondToAppClose: z.boolean(),
  setAppLanguage: z.null(),
  /** False when the user declined or the command could not be installed; the host has shown why. */
  installPathCommand: z.boolean(),
  openDownloadPage: z.boolean(),

  /** null when the user cancelled, here and below. */
  selectDirectory: directoryCapability.nullable(),
  createProjectDirectory: createDirectoryReply,
  openProject: openOutcome.nullable(),
  /** null when the project is no longer listed. */
  openRecentProject: openOutcome.nullable(),
  loadProject: loadReply,
  fetchMissingPackages: fetchMissingReply,
  saveProject: saveReply,
  watchProjectChanges: z.literal(true),
  /** False when nothing was watched. */
  unwatchProjectChanges: z.boolean(),

  /** null also when the user did not allow the folder to be read. */
  selectPackageDirectory: selectedPackageDirectory.nullable(),
  /** False when the window was asking for no package. */
  cancelPackageSelection: z.boolean(),
  loadPackageFromDirectory: packageLoadReply,
  loadBundledFeaturePackage: packageLoadReply,
  selectLocalDependencyProject: directoryCapability.nullable(),
  fetchFeatureCatalog: featureCatalogReply,
  registryResolveVersion: resolutionReply,
  registryResolveDeclared: resolutionReply,
  registryResolveLocked: resolutionReply,
  registryFetchPackage: fetchReply,
  /** False when the window has no such operation. */
  registryCancelOperation: z.boolean(),

  accountSignIn: doneReply,
  accountSignOut: doneReply,
  backendSetAddress: doneReply,
  accountListProjects: accountProjectsReply,
  deployAcquireSession: deploySessionReply,
  deployReleaseSession: doneReply,
  deployPreviewChangeSet: changeSetReply,
  deploySendTemplate: sentTemplateReply,
  deployGetStackStatus: stackStatusReply,
  deployListStackEvents: stackEventsReply,
  exportDeployTemplates: exportReply,

  offerGeneratedTexts: z.null(),
  exportGeneratedFiles: generatedFilesReply,
  updateUnityProjectWithGeneratedFiles: generatedFilesReply,
  getLinkedUnityProject: linkedUnityProject,
  /** null when nothing was tried yet. */
  getUnityVerificationReceipt: unityVerification.nullable(),
  writeUnityEnvironment: unityEnvironmentReply,
} as const satisfies Readonly<Record<keyof typeof PAYLOAD_FORMS, z.ZodType>>
