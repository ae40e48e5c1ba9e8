/*
 * Goes through the common texts and then each service, and collects two sorts of problems: texts
 * still to write, which carry their kind in `missing` so that they can be counted, and texts that
 * break a rule of style. A text that several places use is judged for style where it is written,
 * not where it is looked up, so one bad wording is reported once. The lookups in found-texts.ts
 * decide which text a model, field or value ends up with.
 */
import type { CatalogSource } from './catalog-source.ts'
import type { CommonTexts } from './common-texts.ts'
import { type FieldText, findFieldTexts, findModelText, findValueLabel, MODEL_TITLE, wordsOf } from './found-texts.ts'
import type { Problem, TextKind } from './problem.ts'
import type { SourceAction, SourceField, SourceModel } from './service-source.ts'
import {
  type Described,
  inEveryLanguage,
  LANGUAGES,
  type Language,
  type SharedText,
  type WrittenText,
} from './source-lines.ts'

/**
 * English must consist of printable ASCII from end to end. Japanese and Korean need a single
 * character of their script, so Latin names and digits may stand among it.
 */
const WRITTEN_IN: Readonly<Record<Language, RegExp>> = {
  en: /^[\x20-\x7e]+$/,
  ja: /[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Han}]/u,
  ko: /\p{Script=Hangul}/u,
}

/** Placeholders, identifiers, links and stray blanks. */
const NOT_PROSE = /TODO|\?\?|[{}`_]|\b[a-z]+[A-Z]|\s\s|https?:/

/**
 * Takes the ASCII full stop and the ideographic one.
 */
const CLOSING_STOP = /[.。]$/

/** Every text that is still to write, and every one that breaks a rule of style. */
export function findTextProblems(source: CatalogSource): Problem[] {
  const { common, services } = source
  return [
    ...commonTextProblems(common),
    ...[...services].flatMap(([service, { models, actions, sharedTexts }]) => [
      ...[...models.values()].flatMap((model) => [
        ...modelProblems(common, model),
        ...fieldProblems(source, service, model),
      ]),
      ...[...actions.values()].flatMap((action) => [
        ...missingTitle('action titles', action, `the action ${action.name} needs a title`),
        ...styleProblems(common, action),
        ...fieldProblems(source, service, action),
      ]),
      ...[...sharedTexts.values()].flatMap((shared) => [
        ...missingTitle('shared texts', shared, `.${shared.name} needs a text`),
        ...styleProblems(common, shared),
        ...repetition(shared),
      ]),
    ]),
  ]
}

const missing = (kind: TextKind, at: string, message: string): Problem => ({ at, message, missing: kind })
const missingTitle = (kind: TextKind, { at, title }: Described, message: string): Problem[] =>
  title === undefined ? [missing(kind, at, message)] : []
const badStyle = (at: string, message: string): Problem => ({ at, message })

function commonTextProblems(common: CommonTexts): Problem[] {
  // `names` is a list for the wording check and no section of texts, so it is taken out before the
  // rest are walked through.
  const { names: _, ...sections } = common
  return Object.values(sections)
    .flatMap((section) => [...section.values()])
    .flatMap((text) => {
      const { at, name, title } = text
      if (title === undefined) return [badStyle(at, `${name} needs its texts`)]
      // What MODEL_TITLE matches is removed before the style check, so that it is not judged as
      // wording. The trim takes away the blank it leaves at either end.
      const withoutModel = inEveryLanguage((language) => title[language].replace(MODEL_TITLE, '').trim())
      return styleProblems(common, { ...text, title: withoutModel })
    })
}

function modelProblems(common: CommonTexts, model: SourceModel): Problem[] {
  const { at, name, dataKind } = model
  // Whether a title is missing depends on the text that was found, while style is checked on the
  // model's own. Common texts have been through commonTextProblems already.
  const { title, explanation } = findModelText(common, model)
  const problems = styleProblems(common, model)
  if (title === undefined) problems.push(missing('model titles', at, `the model ${name} needs a title`))
  if (dataKind === 'master' && explanation.length === 0) {
    problems.push(missing('model explanations', at, `the master data model ${name} needs an explanation`))
  }
  return problems
}

function fieldProblems(source: CatalogSource, service: string, owner: SourceModel | SourceAction): Problem[] {
  const kind = owner.kind === 'model' ? 'property texts' : 'parameter texts'
  const texts = findFieldTexts(source, service, owner)
  return texts.flatMap((text) => {
    const { field, title, owedBy } = text
    const name = `${owner.name}.${field.name}`
    // Looks at the fields on both sides of this one, so both members of a pair find each other.
    const twin = texts.find((other) => other !== text && readAlike(text, other))?.field
    const problems = [
      ...styleProblems(source.common, field),
      ...repetition(field),
      ...labelProblems(source.common, name, field),
    ]
    // A field with its own title is at fault only if its twin has one too. If the twin's text
    // comes from elsewhere, the twin is the one asked for a text of its own. A field without any
    // title is passed over when `owedBy` is set, unless a twin waits for the same text.
    if (field.title !== undefined) {
      if (twin?.title !== undefined) problems.push(badStyle(field.at, `${name} reads like ${twin.name}`))
    } else if (twin !== undefined) {
      const message = `${name} needs a text of its own, it would read like ${twin.name}`
      problems.push(missing(kind, field.at, message))
    } else if (title === undefined && owedBy === undefined) {
      problems.push(missing(kind, field.at, `${name} needs a text`))
    }
    return problems
  })
}

function readAlike(a: FieldText, b: FieldText): boolean {
  // Without two titles there is no wording to compare, so two fields are alike when the same text
  // is owed to both. Two undefined `owedBy` do not count as the same.
  if (a.title === undefined || b.title === undefined) return a.owedBy !== undefined && a.owedBy === b.owedBy
  return sharesWording(a.title, b.title)
}

/**
 * One language in common is enough, as its readers could not tell the two apart.
 */
const sharesWording = (a: WrittenText, b: WrittenText): boolean =>
  LANGUAGES.some((language) => a[language] === b[language])

function labelProblems(common: CommonTexts, name: string, { values }: SourceField): Problem[] {
  const labels = Array.from(values, ([value, { at, label }]) => ({
    value,
    at,
    own: label,
    label: findValueLabel(common, value, label),
  }))
  return labels.flatMap(({ value, at, own, label }, index) => {
    if (label === undefined) return [missing('value labels', at, `the value ${value} of ${name} needs a label`)]
    // Compares with earlier values only, so a pair is reported once, at the later value.
    const twin = labels.slice(0, index).find((other) => other.label && sharesWording(other.label, label))
    return [
      ...(twin ? [badStyle(at, `the values ${twin.value} and ${value} of ${name} have the same label`)] : []),
      ...styleProblems(common, { at, title: own, explanation: [] }),
    ]
  })
}

/** "Recover interval minutes" for recoverIntervalMinutes tells nothing; of two words, the split-up name may do. */
function repetition({ at, name, title }: SharedText): Problem[] {
  if (title === undefined) return []
  const words = wordsOf(name)
  // Case, blanks and punctuation are dropped first, so "Recover interval minutes" becomes
  // recoverintervalminutes and equals the joined words of the name.
  const repeats = title.en.toLowerCase().replace(/[\W_]/g, '') === words.join('')
  // For userId, "User ID" passes as a name of two words, while "userId" itself is refused.
  return repeats && (words.length > 2 || title.en === name)
    ? [badStyle(at, `en: "${title.en}" only repeats the name ${name}`)]
    : []
}

function styleProblems({ names }: CommonTexts, { at, title, explanation }: Described): Problem[] {
  return LANGUAGES.flatMap((language) => {
    const faults: string[] = []
    if (title !== undefined) {
      faults.push(...wordingFaults(title[language], language, names))
      if (CLOSING_STOP.test(title[language])) faults.push('a title or label has no closing full stop')
    }
    for (const { [language]: paragraph } of explanation) {
      // Text to copy is no prose: its braces and missing full stop would otherwise be faults.
      if (isExample(paragraph)) continue
      faults.push(...wordingFaults(paragraph, language, names))
      if (!CLOSING_STOP.test(paragraph)) faults.push('an explanation is a full sentence with a full stop')
    }
    return faults.map((fault) => badStyle(at, `${language}: ${fault}`))
  })
}

/** A value to copy, the same in every language. */
function isExample(paragraph: string): boolean {
  // JSON.parse also accepts bare numbers and quoted strings, so the brace is asked for first. A
  // paragraph that opens with a brace but does not parse is judged as prose.
  if (!paragraph.startsWith('{')) return false
  try {
    JSON.parse(paragraph)
    return true
  } catch {
    return false
  }
}

function wordingFaults(text: string, language: Language, names: CommonTexts['names']): string[] {
  const faults: string[] = []
  // A listed name may stay in its own script in any language, but it must be the whole text.
  const isInLanguage = WRITTEN_IN[language].test(text) || names.has(text)
  if (text === '') faults.push('the text is empty')
  else if (!isInLanguage) faults.push(`"${text}" is not written in that language`)
  // Applies to listed names as well. The pattern refuses words like userId, which begin in lower
  // case and go on with a capital; "JavaScript" passes.
  if (NOT_PROSE.test(text)) faults.push(`placeholder, identifier, link or stray blank in "${text}"`)
  // Composed and decomposed characters look the same but are unequal as strings, which would hide
  // equal wording from sharesWording.
  if (text !== text.normalize('NFC')) faults.push(`"${text}" is not in Unicode form NFC`)
  return faults
}
