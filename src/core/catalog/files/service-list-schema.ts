import { z } from 'zod'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { namedEntriesSchema } from './field-schema.ts'

export type ServiceEntry = {
  /** Name in the window. */
  readonly name: string
  readonly rootModelName: KvxModelName | null
  /** Whether the models of the service are offered as master data, and its root for selection. */
  readonly selectorVisibility: boolean
}

const storedEntrySchema = z.strictObject({
  name: z.string().min(1),
  root: z.string().nullable(),
  selectorVisibility: z.boolean(),
})

/** The services in the order that they have everywhere in the catalog. */
export const serviceListSchema: z.ZodType<ReadonlyMap<KvxServiceName, ServiceEntry>> = namedEntriesSchema(
  KvxServiceName,
  storedEntrySchema,
).transform((entries, context) => {
  const services = new Map<KvxServiceName, ServiceEntry>()
  for (const [service, { root, ...entry }] of entries) {
    const rootModelName = root === null ? null : rootModelOf(root, service)
    if (rootModelName === undefined) {
      const message = `root must be "${service}:" and a model name, got "${root}"`
      context.addIssue({ code: 'custom', path: [service, 'root'], input: root, message })
    } else {
      services.set(service, { ...entry, rootModelName })
    }
  }
  return services
})

/** The root is written with its own service, as in `guild:Namespace`. */
function rootModelOf(root: string, service: KvxServiceName): KvxModelName | undefined {
  const prefix = `${service}:`
  const name = root.startsWith(prefix) ? KvxModelName.create(root.slice(prefix.length)) : undefined
  return name?.kind === 'success' ? name.value : undefined
}
