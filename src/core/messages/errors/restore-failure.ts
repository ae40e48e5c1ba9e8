/*
 * Words what kept JSON from being restored, as a headline with a list of causes.
 * formatRestoreFailures brings together failures with a place in the data and unchained ones,
 * known by a file or merely by their number, and decides whether one stands alone or several are
 * counted under a common headline. A failure with a place gets its line from frameLine, followed
 * by the lines for its cause. Refusals inside a failure are put to the caller's classify first,
 * and an unlocalized text steps in where that returns undefined.
 */
import { shortened, shownValue } from '#core/messages/shown-value.ts'
import type { TextBelow, TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type {
  ApplicationError,
  RestoreFailure,
  UnchainedRestoreFailures,
} from '#core/values/errors/application-error.ts'
import type { IdentifierFormatReason } from '#core/values/errors/core-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { unlocalizedApplicationErrorText } from './unlocalized-error.ts'

/** Lines for the refusal inside a restore failure; nothing when the caller has no wording for it. */
type ClassifyRefusal = (refusal: ApplicationError) => readonly string[] | undefined

type RestoreFailureText = { readonly headline: string; readonly causes: readonly string[] }

/**
 * Stays a literal type, so keys composed from it keep their exact type as well.
 */
const KEY = 'validation:restoreFailure'

/** Words everything that kept untrusted JSON from being restored. */
export function formatRestoreFailures(
  t: Translate,
  failures: readonly RestoreFailure[],
  unchained: UnchainedRestoreFailures,
  classify: ClassifyRefusal,
): RestoreFailureText {
  const { files, unnamed } = unchained
  // Each file gets a line of its own, while the unnamed failures share one that tells their
  // number.
  const unchainedLines = [
    ...files.map((file) => t(`${KEY}.unchained.file`, { file })),
    ...(unnamed > 0 ? [t(`${KEY}.unchained.unnamed`, { count: unnamed })] : []),
  ]
  const worded = failures.map((failure) => formatRestoreFailure(t, failure, classify))
  const [only] = worded
  // A single failure with nothing beside it keeps its own headline, which names the file or
  // package.
  if (only !== undefined && worded.length === 1 && unchainedLines.length === 0) return only
  // Counts faults, not lines: one failure, one file and two unnamed ones make 4, although the
  // unnamed ones share a line.
  const count = failures.length + files.length + unnamed
  // A count of 1 with one file means that there is nothing else. Its line becomes the headline,
  // and the causes stay empty so that it is not said twice.
  if (count === 1 && files.length === 1) {
    return { headline: unchainedLines[0] ?? t(`${KEY}.headline.unidentified`), causes: [] }
  }
  return {
    headline: t(`${KEY}.headline.several`, { count }),
    causes: [...worded.flatMap(({ headline, causes }) => [headline, ...causes]), ...unchainedLines],
  }
}

export function formatRestoreFailure(
  t: Translate,
  failure: RestoreFailure,
  classify: ClassifyRefusal,
): RestoreFailureText {
  const headline = headlineOf(t, failure)
  const lines = [frameLine(t, failure.frame), ...causeLines(t, failure, classify)]
  // Drops a line that repeats the headline word for word, as the caller's words for a refusal may
  // do.
  return { headline, causes: lines.filter((line) => line !== headline) }
}

/** Where the failure lies and what is wrong there. */
export function frameLine(t: Translate, { path, problem }: RestoreFailure['frame']): string {
  // Written as JSON, the path keeps names and indexes apart: the index 1 has no quotes, the name
  // "1" has them. The root is [].
  const at = { path: JSON.stringify(path) }
  // Only undefined counts as missing. null is a value that JSON can hold, so it is shown as found.
  const isValueFound = 'value' in problem && problem.value !== undefined
  const value = isValueFound ? shortened(shownValue(problem.value, path)) : undefined
  switch (problem.kind) {
    case 'invalidField': {
      // Compared before the phrase is worded as a type, because otherwise the line would say that
      // "no such field" was expected.
      if (problem.expected === UNKNOWN_FIELD) return t(`${KEY}.frame.unknownField`, at)
      const expected = expectedText(t, problem.expected)
      return t(`${KEY}.frame.${isValueFound ? 'invalidField' : 'missingField'}`, { ...at, expected, value })
    }
    // Indexes start at 0, but people count from 1: the indexes 0 and 3 are shown as entries 1 and
    // 4.
    case 'duplicateKey':
      return t(`${KEY}.frame.duplicateKey`, {
        ...at,
        key: shortened(problem.key),
        firstIndex: problem.firstIndex + 1,
        duplicateIndex: problem.duplicateIndex + 1,
      })
    case 'invalidValue': {
      const reason = valueReason(t, problem.reason)
      return t(`${KEY}.frame.${isValueFound ? 'invalidValue' : 'unrestorableValue'}`, { ...at, reason, value })
    }
    case 'invalidComposition':
      return t(`${KEY}.frame.${isValueFound ? 'rejectedValue' : 'invalidComposition'}`, { ...at, value })
    default:
      // A new kind of problem without a case above fails to compile here.
      return assertNever(problem)
  }
}

/**
 * Names the place as far as it is known, from file and package down to neither. The four texts are
 * separate, so no sentence is left with a gap.
 */
function headlineOf(t: Translate, { file, package: owner }: RestoreFailure): string {
  const packageName = owner?.packageName
  if (file === undefined) {
    return owner === undefined ? t(`${KEY}.headline.unidentified`) : t(`${KEY}.headline.package`, { packageName })
  }
  return owner === undefined
    ? t(`${KEY}.headline.file`, { file })
    : t(`${KEY}.headline.fileOfPackage`, { file, packageName })
}

/**
 * An empty list from classify counts as an answer and adds no line; the fallback is used only when
 * there is no answer at all.
 */
function causeLines(t: Translate, { cause }: RestoreFailure, classify: ClassifyRefusal): readonly string[] {
  if (cause === undefined) return []
  if (cause.kind === 'unrecognized') return [t(`${KEY}.cause.unrecognized`, { kind: cause.causeKind })]
  return (
    classify(cause.error) ?? [t(`${KEY}.cause.unclassified`, { cause: unlocalizedApplicationErrorText(cause.error) })]
  )
}

/** What a restore expects where a field stands that it does not know. */
const UNKNOWN_FIELD = 'no such field'

/**
 * The keys are the phrases by which a restore names what it expected, and they must match letter
 * for letter to be translated.
 */
const EXPECTED_TEXTS: Readonly<Record<string, TextKey>> = {
  list: 'common:jsonValueType.array',
  number: 'common:jsonValueType.number',
  text: 'common:jsonValueType.string',
  'true or false': 'common:jsonValueType.boolean',
}

/** Names of stored records are the same in every language. */
function expectedText(t: Translate, expected: string): string {
  // A phrase without an entry is shown as reported, cut if it is long.
  const key = EXPECTED_TEXTS[expected]
  return key === undefined ? shortened(expected) : t(key)
}

type WordedReason = TextBelow<'validation:restoreFailure.valueReason'>

/**
 * Only the keys matter. As a Record the table has to name each reason of both types, so one that
 * is added there does not compile until it stands here, which a plain list would not ensure.
 */
const WORDED_REASONS: Readonly<Record<WordedReason | IdentifierFormatReason, true>> = {
  circularReference: true,
  containsWhitespace: true,
  depthLimitExceeded: true,
  empty: true,
  identifierFormat: true,
  invalidFormat: true,
  notCamelCase: true,
  notPascalCase: true,
  reservedId: true,
  tooLong: true,
  unsupportedType: true,
}

/**
 * circularReference has an entry and reads "it contains itself" in English; tooOld has none, so
 * valueReason returns it unchanged.
 */
const isWordedReason = (reason: string): reason is WordedReason => Object.hasOwn(WORDED_REASONS, reason)

/** A reason without a text is shown as it is. */
export const valueReason = (t: Translate, reason: string): string =>
  isWordedReason(reason) ? t(`${KEY}.valueReason.${reason}`) : reason
