import { z } from 'zod'
import { varnRequirement } from '#core/model/package-sources/version-requirement.ts'
import { APP_VERSION } from '#core/values/app-identity.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { ownKeyRecord } from '#core/values/grammars/own-key-record.ts'

// Forms of the files in a package folder, as far as a reader must know them before it restores what they hold. The
// restores of the model check the rest, and name what is wrong by its path.

const storedSource = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('bundled') }),
  z.strictObject({ kind: z.literal('npm'), packageName: z.string() }),
  z.strictObject({ kind: z.literal('localFile'), path: z.string() }),
  z.strictObject({ kind: z.literal('github'), owner: z.string(), repo: z.string() }),
])

const requirement = z.string().superRefine((text, context) => {
  const parsed = varnRequirement.parse(text)
  if (parsed.kind === 'failure') context.addIssue({ code: 'custom', message: parsed.error.message })
})

const manifestMembers = {
  id: z.string(),
  name: z.string(),
  version: z.string(),
  /** Specs by package id. */
  dependencies: ownKeyRecord(z.string()).optional(),
  varn2: z.strictObject({ source: storedSource.optional() }).optional(),
  display: z.unknown().optional(),
}

/** A package that needs a newer application still tells its name and what it needs, whatever else it holds. */
function readableMembers(json: unknown): unknown {
  const { id, name, version, engines, varn2 } = RestoreError.fieldsOf(json)
  const { kvxvarn } = RestoreError.fieldsOf(engines)
  if (varnRequirement.unmetBy(kvxvarn, APP_VERSION) === undefined) return json
  const source = storedSource.safeParse(RestoreError.fieldsOf(varn2).source)
  return { id, name, version, engines: { kvxvarn }, ...(source.success && { varn2: { source: source.data } }) }
}

/** The content of a "package.json" that was read. */
export type StoredManifest = {
  readonly id: string
  readonly name: string
  readonly version: string
  readonly engines?: { readonly kvxvarn?: string | undefined } | undefined
  readonly dependencies?: Readonly<Record<string, string>> | undefined
  readonly varn2?: { readonly source?: z.output<typeof storedSource> | undefined } | undefined
  readonly display?: unknown
}

/**
 * The next save writes the manifests of a project anew, so that a member which it does not know would be lost. Elsewhere
 * a manifest also serves registries and their tools, whose members are none of our business.
 */
export const PACKAGE_MANIFEST_SCHEMAS: Readonly<Record<'project' | 'published', z.ZodType<StoredManifest>>> = {
  project: z.preprocess(
    readableMembers,
    z.strictObject({ ...manifestMembers, engines: z.strictObject({ kvxvarn: requirement }).optional() }),
  ),
  published: z.preprocess(
    readableMembers,
    z.object({ ...manifestMembers, engines: z.object({ kvxvarn: requirement.optional() }).optional() }),
  ),
}

/** All members of a record. The library leaves out one that is called "__proto__", and the next save would lose it. */
function openRecord<Shape extends z.ZodRawShape>(shape: Shape) {
  const named = z.object(shape)
  return z.unknown().transform((json, context) => {
    const read = named.safeParse(json)
    if (read.success) return { ...RestoreError.fieldsOf(json), ...read.data }
    for (const issue of read.error.issues) context.addIssue({ ...issue })
    return z.NEVER
  })
}

export const domainTypeFile = openRecord({ id: z.string(), name: z.string() })

/** Action transforms, UI components and resources for player data: a file each, named after the id. */
export const identifiedFile = openRecord({ id: z.string() })

/** Its restore reports a missing id too, and names the model of the resource. */
export const masterDataFile = openRecord({})

export const authoredRowFile = z.strictObject({ id: z.string(), rowKey: z.string(), values: z.unknown() })

export const overlayRowFile = z.strictObject({
  sourceInstanceId: z.string(),
  overrides: z.unknown(),
  suppressed: z.boolean(),
})
