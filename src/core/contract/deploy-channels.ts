import { z } from 'zod'
import type { BackendFailureReason, FlatBackendFailure, StackEvent, StackUpsertOutcome } from './backend.ts'
import { HOST_FILE_FAILURE_KINDS } from './failure-kinds.ts'

// What the host answers on the channels that deploy.

const reason = z.strictObject({
  component: z.string(),
  message: z.string(),
}) satisfies z.ZodType<BackendFailureReason>

export const backendFailureReply = z.strictObject({
  code: z.string(),
  message: z.string(),
  params: z.record(z.string(), z.string()).optional(),
  reasons: z.array(reason).readonly().optional(),
  retryAfterSeconds: z.number().optional(),
}) satisfies z.ZodType<FlatBackendFailure>

/** A `FlatBackendReply` of the data. */
const replyWith = <Data extends z.ZodType>(data: Data) =>
  z.discriminatedUnion('success', [
    z.strictObject({ success: z.literal(true), data }),
    z.strictObject({ success: z.literal(false), error: backendFailureReply }),
  ])

export const doneReply = replyWith(z.null())

const accountProjects = z.strictObject({
  /** Of the account that is signed in. */
  email: z.string(),
  projects: z
    .array(
      z.strictObject({
        name: z.string(),
        /** The region of the sign-in where the backend names none. */
        regions: z.array(z.string()).readonly(),
      }),
    )
    .readonly(),
})

export type AccountProjects = Readonly<z.output<typeof accountProjects>>

export const accountProjectsReply = replyWith(accountProjects)

/** The session ends with the page that asked for it. */
export const deploySessionReply = replyWith(z.strictObject({ sessionId: z.string() }))

export const STACK_OPERATIONS = ['create', 'update', 'delete'] as const

const changedRow = z.strictObject({
  operation: z.enum(STACK_OPERATIONS),
  /** Its name, behind those of the rows in which it stands. */
  path: z.array(z.string()).readonly(),
  /** The same with the lists between them: two may have rows of one name. */
  place: z.string(),
})

/** A row inside the master data of a resource. */
export type ChangedRow = Readonly<z.output<typeof changedRow>>

const changeSetItem = z.strictObject({
  operation: z.enum(STACK_OPERATIONS),
  /** Key in the template. */
  resourceName: z.string(),
  resourceType: z.string(),
  /** Another stack that declares what this one is to create. The creation fails as long as it does. */
  heldBy: z.string().optional(),
  /** What becomes of the rows of master data whose namespace stays; absent where that cannot be told. */
  rows: z.array(changedRow).readonly().optional(),
})

/** What a template would change in a stack. */
export type ChangeSetItem = Readonly<z.output<typeof changeSetItem>>

const stackChangeSet = z.strictObject({
  /** The stack does not exist yet. */
  isNewStack: z.boolean(),
  items: z.array(changeSetItem).readonly(),
})

export type StackChangeSet = Readonly<z.output<typeof stackChangeSet>>

export const changeSetReply = replyWith(stackChangeSet)

export const sentTemplateReply = replyWith(
  z.strictObject({
    action: z.enum(['updated', 'created']),
    stackName: z.string(),
  }) satisfies z.ZodType<StackUpsertOutcome>,
)

export const stackStatusReply = replyWith(z.strictObject({ status: z.string() }))

const stackEvent = z.strictObject({
  type: z.string(),
  resourceName: z.string(),
  message: z.string(),
}) satisfies z.ZodType<StackEvent>

export const stackEventsReply = replyWith(
  z.strictObject({ events: z.array(stackEvent).readonly(), truncated: z.boolean() }),
)

const writtenFiles = { targetDir: z.string(), writtenFiles: z.array(z.string()).readonly() }
/** "unsafeName" would lead out of the folder; "occupied" is the name of a folder. */
const writeFailure = z.enum([...HOST_FILE_FAILURE_KINDS, 'unsafeName', 'occupied'])

export type ExportWriteFailure = z.output<typeof writeFailure>
const failedFiles = z.array(z.strictObject({ fileName: z.string(), reason: writeFailure })).readonly()

export const exportReply = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('cancelled') }),
  z.strictObject({ kind: z.literal('success'), ...writtenFiles }),
  z.strictObject({ kind: z.literal('partialSuccess'), ...writtenFiles, failedFiles }),
  /** No file was written. */
  z.strictObject({ kind: z.literal('failure'), targetDir: z.string(), failedFiles }),
  /** Among its packages a project takes nothing else, and would not open again. */
  z.strictObject({ kind: z.literal('insidePackages'), targetDir: z.string(), projectFolder: z.string() }),
])

export type ExportReply = Readonly<z.output<typeof exportReply>>
