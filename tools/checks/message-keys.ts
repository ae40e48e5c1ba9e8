import type { Finding } from './finding.ts'

/** Message files by language, then by namespace. */
type MessageFiles = Readonly<Record<string, Readonly<Record<string, unknown>>>>

const PLURAL_FORM = /_(zero|one|two|few|many|other)$/
const PARAMETER = /\{\{-?\s*([\w.]+)/g

/** A key that one language lacks, and a text whose parameters differ from those of the other languages. */
export function findMessageFaults(files: MessageFiles): readonly Finding[] {
  const languages = Object.keys(files).sort()
  const texts = new Map(languages.map((language) => [language, flatten(files[language] ?? {})]))
  const keys = new Set([...texts.values()].flatMap((entries) => [...entries.keys()]))
  const findings: Finding[] = []
  for (const key of [...keys].sort()) {
    const holders = languages.filter((language) => texts.get(language)?.has(key))
    const [namespace = '', name = ''] = key.split(':')
    const fileOf = (language: string): string => `src/core/messages/locales/${language}/${namespace}.json`
    for (const language of languages) {
      if (holders.includes(language)) continue
      findings.push({
        file: fileOf(language),
        rule: `the text "${name}" is missing (${holders.join(', ')} have it)`,
        wayOut: 'Write it in this language too, or remove it from the others.',
      })
    }
    const expected = texts.get(holders[0] ?? '')?.get(key) ?? ''
    for (const language of holders.slice(1)) {
      const actual = texts.get(language)?.get(key)
      if (actual === expected) continue
      findings.push({
        file: fileOf(language),
        rule: `the text "${name}" takes the parameters [${actual}], in "${holders[0]}" it takes [${expected}]`,
        wayOut: 'Use the same parameters in every language.',
      })
    }
  }
  return findings
}

/** The parameters of each text by `namespace:key`; the plural forms of a text count as one. */
function flatten(namespaces: Readonly<Record<string, unknown>>): ReadonlyMap<string, string> {
  const parameters = new Map<string, Set<string>>()
  const visit = (key: string, value: unknown): void => {
    if (typeof value === 'string') {
      const name = key.replace(PLURAL_FORM, '')
      const known = parameters.get(name) ?? new Set<string>()
      for (const match of value.matchAll(PARAMETER)) known.add(match[1] ?? '')
      // English says "one package" where the other languages write the number.
      if (PLURAL_FORM.test(key)) known.add('count')
      parameters.set(name, known)
    } else if (typeof value === 'object' && value !== null) {
      for (const [name, inner] of Object.entries(value)) visit(key.endsWith(':') ? key + name : `${key}.${name}`, inner)
    }
  }
  for (const [namespace, content] of Object.entries(namespaces)) visit(`${namespace}:`, content)
  return new Map([...parameters].map(([key, names]) => [key, [...names].sort().join(', ')]))
}
