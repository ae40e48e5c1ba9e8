import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** A single value of a catalog type, without its array levels. */
export type CatalogTypeTerminal =
  | { readonly kind: 'primitive'; readonly primitiveType: PrimitiveType }
  | KeyRefTerminal
  | ZuqRefTerminal
  | ModelTerminal

/** The key of a model of the holder's own service. */
type KeyRefTerminal = { readonly kind: 'keyRef'; readonly targetModel: KvxModelName }

/** The resource name of a model, also of a service that the catalog does not describe. */
type ZuqRefTerminal = { readonly kind: 'zuqRef'; readonly service: KvxServiceName; readonly model: KvxModelName }

/** An object shaped by that model. */
export type ModelTerminal = { readonly kind: 'model'; readonly service: KvxServiceName; readonly model: KvxModelName }

/** A catalog type string, read. Equal texts give the same object. */
export type ParsedCatalogType = {
  readonly typeString: string
  /** Number of array levels. */
  readonly depth: number
  readonly terminal: CatalogTypeTerminal
}

const PREFIXES = { keyRef: 'key::', zuqRef: 'zuq::', modelSeparator: '::' } as const

const ARRAY_MARKER = '[]'

const parsedTypes = new Map<string, ParsedCatalogType>()

export const CatalogTypeParser = {
  /** Nothing when the text is no catalog type. */
  parse(typeString: string): ParsedCatalogType | undefined {
    const known = parsedTypes.get(typeString)
    if (known !== undefined) return known
    let depth = 0
    while (typeString.startsWith(ARRAY_MARKER, depth * ARRAY_MARKER.length)) depth += 1
    const terminal = parseTerminal(typeString.slice(depth * ARRAY_MARKER.length))
    return terminal === undefined ? undefined : remember({ typeString, depth, terminal })
  },

  /** The type with the same terminal and the given number of array levels. */
  atDepth(type: ParsedCatalogType, depth: number): ParsedCatalogType {
    if (depth === type.depth) return type
    const terminalText = type.typeString.slice(type.depth * ARRAY_MARKER.length)
    const typeString = ARRAY_MARKER.repeat(depth) + terminalText
    return parsedTypes.get(typeString) ?? remember({ typeString, depth, terminal: type.terminal })
  },

  /** The primitive type of a single primitive value. */
  scalarPrimitive: ({ depth, terminal }: ParsedCatalogType): PrimitiveType | undefined =>
    depth === 0 && terminal.kind === 'primitive' ? terminal.primitiveType : undefined,

  /** As `scalarPrimitive`; a single key or resource name is a string. */
  scalarOrRefPrimitive({ depth, terminal }: ParsedCatalogType): PrimitiveType | undefined {
    if (depth > 0 || terminal.kind === 'model') return undefined
    return terminal.kind === 'primitive' ? terminal.primitiveType : 'string'
  },
}

function remember(type: ParsedCatalogType): ParsedCatalogType {
  parsedTypes.set(type.typeString, type)
  return type
}

function parseTerminal(text: string): CatalogTypeTerminal | undefined {
  if (PrimitiveType.is(text)) return { kind: 'primitive', primitiveType: text }
  return parseKeyRef(text) ?? parseZuqRef(text) ?? parseModelTerminal(text) ?? undefined
}

function parseKeyRef(text: string): KeyRefTerminal | undefined {
  if (!text.startsWith(PREFIXES.keyRef)) return undefined
  const targetModel = Result.valueOrUndefined(KvxModelName.create(text.slice(PREFIXES.keyRef.length)))
  return targetModel && { kind: 'keyRef', targetModel }
}

function parseZuqRef(text: string): ZuqRefTerminal | null {
  if (!text.startsWith(PREFIXES.zuqRef)) return null
  const [segment, name, ...rest] = text.slice(PREFIXES.zuqRef.length).split(PREFIXES.modelSeparator)
  if (segment === undefined || name === undefined || rest.length > 0) return null
  const service = Result.valueOrUndefined(KvxServiceName.create(zuqServiceName(segment)))
  const model = Result.valueOrUndefined(KvxModelName.create(name))
  return service && model ? { kind: 'zuqRef', service, model } : null
}

export function parseModelTerminal(text: string): ModelTerminal | null {
  if (text.startsWith(PREFIXES.keyRef) || text.startsWith(PREFIXES.zuqRef)) return null
  const separator = text.indexOf(PREFIXES.modelSeparator)
  if (separator <= 0) return null
  const service = Result.valueOrUndefined(KvxServiceName.create(text.slice(0, separator)))
  const model = Result.valueOrUndefined(KvxModelName.create(text.slice(separator + PREFIXES.modelSeparator.length)))
  return service && model ? { kind: 'model', service, model } : null
}

/** Resource names write a service of several words in snake case: `season_rating` is the service `seasonRating`. */
function zuqServiceName(segment: string): string {
  return segment.replace(/_([a-z0-9])/g, (_, letter: string) => letter.toUpperCase())
}
