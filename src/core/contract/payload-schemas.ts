import { z } from 'zod'
import { MAX_TEMPLATE_LENGTH } from './backend.ts'
import { hostLockEntry, remoteLocator } from './remote-package.ts'
import { generatedFileEntry, verificationRequest } from './unity-channels.ts'

/** Measured over the JSON text of the whole request. */
const SHORT_REQUEST_BYTES = 4096
const MEBIBYTE = 1024 * 1024

const withoutPayload = { maxBytes: SHORT_REQUEST_BYTES, schema: z.undefined() }
const language = { maxBytes: SHORT_REQUEST_BYTES, schema: z.strictObject({ language: z.string() }) }
const ofProject = { maxBytes: SHORT_REQUEST_BYTES, schema: z.strictObject({ projectCapabilityId: z.string() }) }
const generatedFiles = z.array(generatedFileEntry).readonly()
const lockEntries = z.array(hostLockEntry).readonly()
const ofStack = z.strictObject({ sessionId: z.string(), stackName: z.string() })
const stackTemplate = {
  /** A character takes up to three bytes, and a line feed or a quote two. */
  maxBytes: 3 * MAX_TEMPLATE_LENGTH + SHORT_REQUEST_BYTES,
  schema: ofStack.extend({ yaml: z.string() }),
}
/** Each request of one registry operation names it. */
const operationId = z.string()

/** The channels on which a window can ask the host, with what each request carries; unknown fields are refused. */
export const PAYLOAD_FORMS = {
  listRecentProjects: withoutPayload,
  removeRecentProject: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ recentProjectId: z.string() }),
  },
  respondToAppClose: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ requestId: z.string(), decision: z.enum(['discard', 'cancel']) }),
  },
  setAppLanguage: language,
  installPathCommand: withoutPayload,
  openDownloadPage: language,

  selectDirectory: withoutPayload,
  createProjectDirectory: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ parentCapabilityId: z.string(), dirName: z.string() }),
  },
  openProject: withoutPayload,
  openRecentProject: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ recentProjectId: z.string() }),
  },
  loadProject: {
    maxBytes: 4 * MEBIBYTE,
    schema: z.strictObject({
      projectCapabilityId: z.string(),
      /**
       * Of a project that is open already: nobody is asked for folders then, and nothing is fetched. Its pins count where
       * the lock file has none.
       */
      reread: z.strictObject({ lockEntries }).optional(),
    }),
  },
  fetchMissingPackages: ofProject,
  saveProject: {
    maxBytes: 256 * MEBIBYTE,
    schema: z.strictObject({
      /** Only the outer record is checked here: restoring the packages checks them, and once is enough. */
      projectDto: z.strictObject({ packages: z.array(z.unknown()).readonly(), namespacePrefix: z.string() }),
      projectCapabilityId: z.string(),
      lockEntries,
    }),
  },
  watchProjectChanges: ofProject,
  unwatchProjectChanges: ofProject,

  selectPackageDirectory: withoutPayload,
  cancelPackageSelection: withoutPayload,
  loadPackageFromDirectory: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ packageCapabilityId: z.string(), selectedPackageDirectoryName: z.string() }),
  },
  loadBundledFeaturePackage: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ featureId: z.string() }),
  },
  selectLocalDependencyProject: withoutPayload,
  fetchFeatureCatalog: withoutPayload,
  registryResolveVersion: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ source: remoteLocator, range: z.string().optional(), operationId }),
  },
  registryResolveDeclared: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({
      source: remoteLocator,
      packageId: z.string(),
      range: z.string().optional(),
      operationId,
    }),
  },
  registryResolveLocked: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ lockEntry: hostLockEntry, operationId }),
  },
  registryFetchPackage: {
    maxBytes: 4 * MEBIBYTE,
    schema: z.strictObject({
      resolutionId: z.string(),
      /** Pins whose packages must stay in the cache as they are. */
      keepPinned: lockEntries.optional(),
    }),
  },
  registryCancelOperation: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ operationId }),
  },

  accountSignIn: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({
      email: z.string(),
      password: z.string(),
      /** One-time code. */
      otp: z.string().optional(),
      region: z.string().optional(),
    }),
  },
  accountSignOut: withoutPayload,
  backendSetAddress: { maxBytes: SHORT_REQUEST_BYTES, schema: z.strictObject({ address: z.string() }) },
  accountListProjects: withoutPayload,
  deployAcquireSession: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ projectName: z.string(), region: z.string() }),
  },
  deployReleaseSession: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ sessionId: z.string() }),
  },
  deployPreviewChangeSet: stackTemplate,
  deploySendTemplate: stackTemplate,
  deployGetStackStatus: { maxBytes: SHORT_REQUEST_BYTES, schema: ofStack },
  deployListStackEvents: { maxBytes: SHORT_REQUEST_BYTES, schema: ofStack },
  exportDeployTemplates: {
    maxBytes: 256 * MEBIBYTE,
    schema: z.strictObject({
      files: z.array(z.strictObject({ fileName: z.string(), content: z.string() })).readonly(),
    }),
  },

  /** Before they are needed, or after the host has asked for them; at best some 2 MB in a request. */
  offerGeneratedTexts: {
    maxBytes: 64 * MEBIBYTE,
    schema: z.strictObject({ texts: z.array(z.string()).readonly() }),
  },
  exportGeneratedFiles: { maxBytes: 64 * MEBIBYTE, schema: z.strictObject({ files: generatedFiles }) },
  updateUnityProjectWithGeneratedFiles: {
    maxBytes: 64 * MEBIBYTE,
    schema: z.strictObject({
      projectCapabilityId: z.string(),
      files: generatedFiles,
      options: z
        .strictObject({
          /** Asks for the Unity project also when there is one. */
          chooseDestination: z.boolean().optional(),
          verificationRequest: verificationRequest.optional(),
        })
        .optional(),
    }),
  },
  getLinkedUnityProject: ofProject,
  getUnityVerificationReceipt: ofProject,
  /** Needs the right to deploy: the game signs in with what the backend tells. */
  writeUnityEnvironment: {
    maxBytes: SHORT_REQUEST_BYTES,
    schema: z.strictObject({ projectCapabilityId: z.string(), sessionId: z.string() }),
  },
} as const
