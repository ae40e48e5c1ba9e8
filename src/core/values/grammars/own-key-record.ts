import { z } from 'zod'
import { isPlainObject } from '#core/values/json/json-kind.ts'

/** The shape of the members of each record shape. */
const valueSchemaByRecord = new WeakMap<z.ZodType, z.ZodType>()

/** Accepts a plain object whose own members all pass the value schema, and keeps their order. */
export function ownKeyRecord<Value>(valueSchema: z.ZodType<Value>): z.ZodType<Readonly<Record<string, Value>>> {
  const record = z.unknown().transform((input, context) => {
    if (!isPlainObject(input)) {
      context.addIssue({ code: 'custom', message: 'Expected a record' })
      return z.NEVER
    }
    const members: [string, Value][] = []
    for (const [key, member] of Object.entries(input)) {
      const parsed = valueSchema.safeParse(member)
      if (parsed.success) members.push([key, parsed.data])
      else for (const issue of parsed.error.issues) context.addIssue({ ...issue, path: [key, ...issue.path] })
    }
    return Object.fromEntries(members)
  })
  valueSchemaByRecord.set(record, valueSchema)
  return record
}
