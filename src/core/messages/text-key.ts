import type common from './locales/en/common.json'
import type dialogs from './locales/en/dialogs.json'
import type findings from './locales/en/findings.json'
import type pages from './locales/en/pages.json'
import type validation from './locales/en/validation.json'

type Texts = {
  common: typeof common
  dialogs: typeof dialogs
  findings: typeof findings
  pages: typeof pages
  validation: typeof validation
}

type PluralForm = 'zero' | 'one' | 'two' | 'few' | 'many' | 'other'

/** Names inside a part of a message file; the plural forms of a text share one. */
type NamesIn<Part> = {
  [Name in keyof Part & string]: Part[Name] extends string
    ? Name extends `${infer Stem}_${PluralForm}`
      ? Stem
      : Name
    : `${Name}.${NamesIn<Part[Name]>}`
}[keyof Part & string]

/** Every text there is, by namespace and name, such as "pages:welcome.version". */
export type TextKey = { [Namespace in keyof Texts]: `${Namespace}:${NamesIn<Texts[Namespace]>}` }[keyof Texts]

export type TextParams = Readonly<Record<string, unknown>>

/** What may follow a stem and its dot: the kinds, codes or names that have a text there. */
export type TextBelow<Stem extends string, Key = TextKey> = Key extends `${Stem}.${infer Name}` ? Name : never

/** Variants of a text that `context` selects. */
export type TextContext<Stem extends TextKey, Key = TextKey> = Key extends `${Stem}_${infer Context}` ? Context : never

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: Texts
  }
}
