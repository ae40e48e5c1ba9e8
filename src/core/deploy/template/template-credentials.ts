import { type Document, isAlias, isNode, isScalar, parseDocument, type Scalar, visit } from 'yaml'
import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import { namesSecret, redactText, writtenForms } from '#core/catalog/values/without-secrets.ts'
import type { StackEvent } from '#core/contract/backend.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'

/** Shorter ones occur in ordinary words. */
const MIN_LENGTH = 4

/** How a template says that a field has no value; the word also stands in many messages. */
const ABSENT = 'null'

/** Reading a template takes a second for each four megabytes, and most have no such member. */
const MEMBER = new RegExp(`(?<![a-z])(?:${[...CREDENTIAL_FIELDS].join('|')})["'\\\\]*\\s*:`, 'i')

/** Whatever is no text to YAML, such as a password of digits, is taken as it is written. */
const AS_WRITTEN = { schema: 'failsafe', uniqueKeys: false, logLevel: 'silent' } as const

/**
 * The credentials in a deploy template, longest first, each line of a long one by itself. People write templates too,
 * in all forms that YAML has, also as JSON.
 */
export function credentialsIn(template: string): readonly string[] {
  if (!MEMBER.test(template)) return []
  const document = parseDocument(template, AS_WRITTEN)
  const texts = document.errors.length > 0 ? wordsOf(template) : textsOfCredentials(document, template)
  const found = new Set(texts.map((text) => text.trim()).filter((text) => text.length >= MIN_LENGTH && text !== ABSENT))
  return [...found].sort((a, b) => b.length - a.length)
}

/** Any of them may belong to a credential when nobody can tell where one begins. */
const wordsOf = (template: string): readonly string[] => template.split(/[\s"',:{}[\]]+/)

function textsOfCredentials(document: Document, template: string): readonly string[] {
  const texts: string[] = []
  const seen = new Set<unknown>()
  const collect = (value: unknown): void => {
    if (!isNode(value) || seen.has(value)) return
    seen.add(value)
    if (isAlias(value)) collect(value.resolve(document))
    else if (isScalar(value)) texts.push(...formsOf(value, template))
    else {
      visit(value, {
        Node(key, held) {
          if (key !== 'key') collect(held)
        },
      })
    }
  }
  visit(document, {
    Pair(_, { key, value }) {
      if (isScalar(key) && namesSecret(lowerFirst(String(key.value)))) collect(value)
    },
    // Requests of actions stand in templates as JSON texts.
    Scalar(_, { value }) {
      if (typeof value === 'string' && isJsonContainer(value)) texts.push(...credentialsIn(value))
    },
  })
  return texts
}

const isJsonContainer = (text: string): boolean => /^\s*[[{]/.test(text) && parseJson(text) !== undefined

/** As it is meant, and as it is written: messages quote either. */
function formsOf({ value, range }: Scalar, template: string): readonly string[] {
  const written = range ? template.slice(range[0], range[1]).replace(/^(["'])(.*)\1$/s, '$2') : ''
  return `${value}\n${written}`.split('\n')
}

/** What the backend tells of a stack, as people may read it: it may quote the template that it was given. */
export function eventsWithoutCredentials(events: readonly StackEvent[], template: string): readonly StackEvent[] {
  if (events.length === 0) return events
  const credentials = writtenForms(credentialsIn(template))
  return events.map(({ type, resourceName, message }) => ({
    type,
    resourceName: shownForeignText(resourceName),
    message: shownForeignText(redactText(message, credentials)),
  }))
}
