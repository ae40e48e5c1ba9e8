/*
 * Reads the JSON description of a service's SDK loaders and methods into a bind surface, or
 * refuses it with every problem that could be found. Reading has two stages: the zod schemas check
 * the shape, fill in defaults and drop descriptive fields, and only a file that passes them goes
 * on to the checks between entries, such as an action that names an undeclared loader. Both stages
 * report to the same sink, with paths that start at the root of the file.
 */
import { z } from 'zod'
import { type IssueSink, namedEntriesSchema, nameSchema } from '#core/catalog/files/field-schema.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'
import {
  KvxActionName,
  KvxActionParameterName,
  KvxModelName,
  type KvxServiceName,
} from '#core/values/names/catalog-names.ts'
import { patternedIdType } from '#core/values/names/identifiers.ts'
import {
  BIND_ELEMENT_KEY_KINDS,
  type BindAction,
  type BindEzTypeName,
  type BindLoader,
  type BindLoaderClassName,
  BindLoaderKey,
  type BindMethodName,
  BindSurfaceCatalog,
  type LoaderDefaultValue,
  type LoaderSurface,
} from './bind-surface.ts'

const CSHARP_NAME = /^[A-Za-z_][A-Za-z0-9_]*$/
/**
 * Accepts dotted names such as "Sdk.EzBox" but no generics, so "List<int>" is refused.
 */
const CSHARP_TYPE = /^[A-Za-z_]\w*(\.[A-Za-z_]\w*)*$/

/** Any name of the SDK that is checked for its form and not kept. */
const sdkNameSchema = nameSchema(patternedIdType<BrandedText<'SdkName'>>('SdkName', CSHARP_NAME))
const classNameSchema = nameSchema(patternedIdType<BindLoaderClassName>('BindLoaderClassName', CSHARP_NAME))
const methodNameSchema = nameSchema(patternedIdType<BindMethodName>('BindMethodName', CSHARP_NAME))
const ezTypeSchema = nameSchema(patternedIdType<BindEzTypeName>('BindEzTypeName', CSHARP_TYPE))
const parameterNameSchema = nameSchema(KvxActionParameterName)
const loaderKeySchema = nameSchema(BindLoaderKey)

/**
 * Null is a default value in its own right; a parameter without a default has no entry at all.
 */
const defaultValueSchema: z.ZodType<LoaderDefaultValue> = z.union([z.string(), z.number(), z.boolean(), z.null()])

/**
 * Empty defaults become undefined, so later code meets only one form of "no defaults".
 */
const surfaceSchema = z.object({
  className: classNameSchema,
  ctor: z.array(parameterNameSchema),
  defaults: namedEntriesSchema(KvxActionParameterName, defaultValueSchema)
    .transform((defaults) => (defaults.size === 0 ? undefined : defaults))
    .optional(),
  ezType: ezTypeSchema,
})

const elementKeySchema = z.object({
  kind: z.enum(BIND_ELEMENT_KEY_KINDS, `must be one of ${BIND_ELEMENT_KEY_KINDS.join('|')}`),
  name: parameterNameSchema,
})

/**
 * Parent, element and elementKey are each optional here because whether they are needed depends on
 * the other fields; readBindLoader checks that. The iterator is checked for its form and then
 * removed.
 */
const loaderSchema = z.object({
  parent: loaderKeySchema.optional(),
  element: nameSchema(KvxModelName).optional(),
  standalone: surfaceSchema
    .extend({ elementKey: elementKeySchema.optional() })
    .superRefine(checkCtorDefaults)
    .optional(),
  arrays: z
    .array(
      surfaceSchema
        .extend({ iterator: sdkNameSchema.optional(), limit: z.boolean().default(false) })
        .superRefine(checkCtorDefaults)
        .transform(({ iterator: _, ...surface }) => surface),
    )
    .default([]),
})

/**
 * The loader may be null or left out, and both mean that the action has none. The fields
 * stampSheet, domainModel and varnModel are checked but not carried into the bind surface.
 */
const actionSchema = z.object({
  ezName: methodNameSchema,
  methodName: methodNameSchema.optional(),
  stampSheet: z.boolean(),
  domainModel: sdkNameSchema.nullish(),
  varnModel: sdkNameSchema.optional(),
  loader: loaderKeySchema.nullish(),
  params: z.array(parameterNameSchema).default([]),
  iapVariant: z
    .object({
      methodName: methodNameSchema,
      extraParameters: z
        .array(
          z.object({
            name: parameterNameSchema,
            csharpType: z.string().regex(CSHARP_TYPE, 'must be a C# SDK type name'),
          }),
        )
        .default([]),
    })
    .optional(),
})

/**
 * These are the types after defaults and transforms, so arrays and params are present even if the
 * file omits them.
 */
type LoaderEntry = z.output<typeof loaderSchema>
type ActionEntry = z.output<typeof actionSchema>

const fileSchema = z.object({
  service: z.string(),
  loaders: namedEntriesSchema(BindLoaderKey, loaderSchema),
  actions: namedEntriesSchema(KvxActionName, actionSchema),
  unhostedActions: z.array(sdkNameSchema),
})

/** The file of the client SDK's loaders and methods for the service whose folder it stands in. */
export const createBindJsonSchema = (serviceName: KvxServiceName): z.ZodType<BindSurfaceCatalog> =>
  // All services share one schema of the file's shape, because making one costs more than a small file's check.
  z.transform((json: unknown, sink) => {
    const file = fileSchema.safeParse(json)
    // Issues of the inner parse do not reach the outer one by themselves, so each is added again
    // with its path and message.
    for (const { path, message } of file.error?.issues ?? []) {
      sink.addIssue({ code: 'custom', path: [...path], input: json, message })
    }
    // This reads the raw JSON, so a wrong service is reported even when the shape is also wrong. A
    // service that is not a string has already been reported by the schema, hence the type check.
    if (isPlainObject(json) && typeof json.service === 'string' && json.service !== serviceName) {
      const message = `service must match the catalog directory "${serviceName}"`
      sink.addIssue({ code: 'custom', path: ['service'], input: json.service, message })
    }
    // A file whose only problem so far is its service is still built, so that problems between its
    // entries are reported too. The issue already added makes the result a failure all the same.
    return file.success ? buildBindSurfaceCatalog(file.data, sink) : z.NEVER
  })

/** Parameters with a default must be the last of a constructor, or a call could not leave them out. */
function checkCtorDefaults({ ctor, defaults }: Pick<LoaderSurface, 'ctor' | 'defaults'>, sink: IssueSink): void {
  if (defaults === undefined) return
  for (const name of defaults.keys()) {
    if (ctor.includes(name)) continue
    const message = `defaults key "${name}" is not a ctor parameter of this loader`
    sink.addIssue({ code: 'custom', path: ['defaults', name], input: name, message })
  }
  // With the constructor (isOpen, boxName) and a default for isOpen, the index is 0 and boxName is
  // reported, since it follows without a default.
  const firstDefaulted = ctor.findIndex((name) => defaults.has(name))
  // Without this return, slice(-1) would take the last parameter and report it although no
  // parameter has a default.
  if (firstDefaulted === -1) return
  for (const name of ctor.slice(firstDefaulted)) {
    if (defaults.has(name)) continue
    const message = `ctor parameter "${name}" has no default but follows a defaulted parameter`
    sink.addIssue({ code: 'custom', path: ['ctor'], input: ctor, message })
  }
}

function buildBindSurfaceCatalog(
  file: {
    readonly loaders: ReadonlyMap<BindLoaderKey, LoaderEntry>
    readonly actions: ReadonlyMap<KvxActionName, ActionEntry>
  },
  sink: IssueSink,
): BindSurfaceCatalog {
  // Every loader and action is read before giving up, so one refused entry does not hide the
  // problems of the others.
  const loaders = Array.from(file.loaders, ([key, entry]) => readBindLoader(key, entry, sink))
  const actions = Array.from(file.actions, ([action, entry]): BindAction | undefined => {
    const { loader, methodName, ezName, params, iapVariant } = entry
    // The check is against the declared loaders, not those read successfully, so an action whose
    // loader was refused gets no second issue.
    if (loader === undefined || loader === null || file.loaders.has(loader)) {
      return { action, methodName: methodName ?? ezName, loader: loader ?? undefined, params, iapVariant }
    }
    const message = `loader "${loader}" is not declared in loaders`
    sink.addIssue({ code: 'custom', path: ['actions', action, 'loader'], input: loader, message })
    return undefined
  })
  const isRead = <T>(entry: T | undefined): entry is T => entry !== undefined
  // An undefined entry has already added its issue, so nothing more is reported here. The type
  // guard also narrows both arrays for the constructor.
  if (!loaders.every(isRead) || !actions.every(isRead)) return z.NEVER
  return new BindSurfaceCatalog(loaders, actions)
}

/** The parent is not kept: the key holds the path. */
function readBindLoader(key: BindLoaderKey, entry: LoaderEntry, sink: IssueSink): BindLoader | undefined {
  const { parent, element, standalone, arrays } = entry
  // Reports the problem under the loader's key and returns undefined, which the caller takes as a
  // refused loader.
  const refuse = (message: string, ...path: string[]) => {
    sink.addIssue({ code: 'custom', path: ['loaders', key, ...path], input: entry, message })
    return undefined
  }
  if (standalone === undefined && arrays.length === 0) {
    return refuse('loader must declare standalone, at least one array loader, or both')
  }
  // True when exactly one of the two is given. Both absent means a top-level loader, both present
  // an embedded one.
  if ((parent === undefined) !== (element === undefined)) {
    return refuse('parent and element must be declared together: an embedded loader needs both')
  }
  if (element === undefined) return { key, standalone, arrays }
  // An embedded loader that has only array loaders passes without an elementKey.
  if (standalone !== undefined && standalone.elementKey === undefined) {
    return refuse('an element loader must declare elementKey', 'standalone')
  }
  return { key, standalone, embedded: { element }, arrays }
}
