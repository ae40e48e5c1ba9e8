import { z } from 'zod'

/** Measured over the JSON text of the whole request. */
const SHORT_REQUEST_BYTES = 4096

const withoutPayload = { maxBytes: SHORT_REQUEST_BYTES, schema: z.undefined() }
const language = { maxBytes: SHORT_REQUEST_BYTES, schema: z.strictObject({ language: z.string() }) }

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
} as const
