import { HIDDEN, namesSecret, textWithoutSecrets } from '#core/catalog/values/without-secrets.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import type { DeployTemplateWarning } from './deploy-warnings.ts'

/** What the template says about one resource of the backend. */
export type GeneratedResource = {
  readonly type: string
  readonly properties: ReadonlyMap<string, StaticValue>
  /** Names of resources that must exist first. */
  readonly dependsOn?: readonly string[]
  /** The resource of the package that says so. */
  readonly declaredBy: MasterDataResourceId
}

/** What a package sends to the backend. */
export type DeployTemplate = {
  /** Made on the first read: a check needs only the warnings. */
  readonly yaml: string
  /** The same for people who look at it: without the credentials that the template holds. */
  readonly shownYaml: string
  readonly resourceCount: number
  readonly warnings: readonly DeployTemplateWarning[]
  /** The resource of the package behind a name of the template, such as "Guild__Namespace__guilds". */
  resourceOf(resourceName: string): MasterDataResourceId | undefined
}

/** A value of the document; maps keep the order of their members whatever their names are. */
export type YamlNode = StaticValue | YamlMap | readonly YamlNode[]
type YamlMap = ReadonlyMap<string, YamlNode>

export const TEMPLATE_VERSION_KEY = 'KVXTemplateFormatVersion'
const TEMPLATE_VERSION = '2019-05-01'

export function serializeDeployTemplate(
  resources: ReadonlyMap<string, { readonly resource: GeneratedResource }>,
  warnings: readonly DeployTemplateWarning[],
): DeployTemplate {
  let yaml: string | undefined
  let shownYaml: string | undefined
  return {
    get yaml() {
      yaml ??= writeYaml(documentOf(resources))
      return yaml
    },
    get shownYaml() {
      shownYaml ??= writeYaml(membersWithoutSecrets(documentOf(resources)))
      return shownYaml
    },
    resourceCount: resources.size,
    warnings,
    resourceOf: (resourceName) => resources.get(resourceName)?.resource.declaredBy,
  }
}

/** Types of the resources in the text of a template, by their names. Reading a large one as YAML takes seconds. */
export const resourceTypesIn = (yaml: string): ReadonlyMap<string, string> =>
  new Map(Array.from(yaml.matchAll(RESOURCE_HEAD), ([, name = '', type = '']) => [name, type]))

/** What a template says about each of its resources, by their names, as far as Varn has written it. */
export function resourceTextsIn(yaml: string): ReadonlyMap<string, string> {
  const heads = [...yaml.matchAll(RESOURCE_HEAD)]
  return new Map(heads.map((head, at) => [head[1] ?? '', yaml.slice(head.index, heads[at + 1]?.index)]))
}

/** A long name stands behind a question mark. All else in a resource is indented deeper. */
const RESOURCE_HEAD = /^ {2}(?:\? )?(\w+)(?:\n {2})?:\n {4}Type: "([^"\n]+)"$/gm

/** Members of properties begin with a capital letter, those of master data do not. One without a value is no secret. */
const membersWithoutSecrets = (members: Iterable<readonly [string, YamlNode | undefined]>): YamlMap =>
  new Map(
    Array.from(members, ([name, value = null]): [string, YamlNode] => [
      name,
      value !== null && value !== '' && namesSecret(lowerFirst(name)) ? HIDDEN : withoutSecrets(value),
    ]),
  )

function withoutSecrets(value: YamlNode): YamlNode {
  if (typeof value === 'string') {
    const text = textWithoutSecrets(value)
    return text.includes(HIDDEN) ? text : value
  }
  if (value === null || typeof value !== 'object') return value
  if (isList(value)) return value.map(withoutSecrets)
  return membersWithoutSecrets(value instanceof Map ? value : Object.entries(value))
}

function documentOf(resources: ReadonlyMap<string, { readonly resource: GeneratedResource }>): YamlMap {
  const sorted = [...resources].sort(([a], [b]) => compareIdentifierOrdinal(a, b))
  return new Map<string, YamlNode>([
    [TEMPLATE_VERSION_KEY, TEMPLATE_VERSION],
    ['Resources', new Map(sorted.map(([name, { resource }]) => [name, resourceNode(resource)]))],
  ])
}

const resourceNode = ({ type, properties, dependsOn }: GeneratedResource): YamlMap =>
  new Map<string, YamlNode>([
    ['Type', type],
    ['Properties', properties],
    ...(dependsOn === undefined ? [] : [['DependsOn', dependsOn] as const]),
  ])

/** Readers look for the colon behind a key only so far. */
const LONGEST_KEY = 1024

const PLAIN_KEY = /^[A-Za-z_][\w.$/-]*$/
/** Read as a truth value or as nothing by old and new readers. */
const WORD_OF_ITS_OWN = /^(?:true|false|yes|no|on|off|y|n|null)$/i

/** JSON escapes all else that a quoted text must not hold. */
const UNQUOTABLE = /[\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/g
const escaped = (character: string): string => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`

/** A block takes tabs and line feeds, and what can be printed. */
const UNPRINTABLE = /[^\t\n\u0020-\u007e\u00a0-\u2027\u202a-\ud7ff\ue000-\ufefe\uff00-\ufffd\u{10000}-\u{10ffff}]/u
const NOT_BLANK = /[^ \t\n]/
/** Old readers take a tab there for a part of the indentation. */
const STARTS_INDENTED = /^\n*[ \t]/
/** Readers take a last line without anything but blanks for no line at all. */
const ENDS_BLANK = /\n[ \t]+\n*$/

/**
 * Texts of several lines as blocks, others in quotes, each value written out where it stands: readers of templates
 * know no anchors.
 */
export function writeYaml(document: Exclude<YamlNode, string>): string {
  const keys = new Map<string, string>()
  const keyText = (key: string): string => {
    let text = keys.get(key)
    if (text === undefined) {
      text = PLAIN_KEY.test(key) && !WORD_OF_ITS_OWN.test(key) ? key : quoted(key)
      keys.set(key, text)
    }
    return text
  }

  const entry = (key: string, value: YamlNode, indent: string): string => {
    const text = keyText(key)
    return text.length > LONGEST_KEY
      ? `? ${text}\n${indent}:${member(value, indent)}`
      : `${text}:${member(value, indent)}`
  }

  /** What stands behind the colon. */
  const member = (value: YamlNode, indent: string): string => {
    const inner = `${indent}  `
    return isFilledContainer(value) ? `\n${inner}${node(value, inner)}` : ` ${node(value, inner)}`
  }

  /** The first line without its indentation. */
  const node = (value: YamlNode, indent: string): string => {
    if (typeof value === 'string') return value.includes('\n') ? textOfLines(value, indent) : quoted(value)
    if (typeof value === 'number') return numberText(value)
    if (value === null || typeof value !== 'object') return String(value)
    let text = ''
    if (isList(value)) {
      for (const item of value) text += `${text && `\n${indent}`}- ${node(item, `${indent}  `)}`
      return text || '[]'
    }
    for (const [key, held] of value instanceof Map ? value : Object.entries(value)) {
      if (held !== undefined) text += `${text && `\n${indent}`}${entry(key, held, indent)}`
    }
    return text || '{}'
  }

  return `${node(document, '')}\n`
}

const isList = (value: object): value is readonly YamlNode[] => Array.isArray(value)

function isFilledContainer(value: YamlNode): boolean {
  if (value === null || typeof value !== 'object') return false
  if (value instanceof Map) return value.size > 0
  return isList(value) ? value.length > 0 : Object.values(value).some((held) => held !== undefined)
}

const quoted = (text: string): string => JSON.stringify(text).replace(UNQUOTABLE, escaped)

/** Without a point old readers take "1e-7" for a text. */
const numberText = (value: number): string => String(value).replace(/^(-?\d+)e/, '$1.0e')

function textOfLines(text: string, indent: string): string {
  if (UNPRINTABLE.test(text) || !NOT_BLANK.test(text) || ENDS_BLANK.test(text)) return quoted(text)
  const lines = text.split('\n')
  const isEnded = lines.at(-1) === ''
  if (isEnded) lines.pop()
  // "-" drops the last line feed, "+" keeps several.
  const ending = isEnded ? (lines.at(-1) === '' ? '+' : '') : '-'
  const indentation = STARTS_INDENTED.test(text) ? '2' : ''
  return `|${indentation}${ending}${lines.map((line) => (line === '' ? '\n' : `\n${indent}${line}`)).join('')}`
}
