/*
 * Words application errors with the help of FindingNames, which supplies both the translator and
 * the display names of packages, types and transforms. applicationErrorParts asks wordedParts for
 * a text and falls back to the error's code and carried values when it gets undefined. Errors that
 * contain other errors come back through the same functions, each inner error being flattened to
 * one line by lineOf. wordError serves sentences that name an error as their cause: it prefers a
 * finding text and otherwise takes the headline without its final full stop, so that it fits
 * inside another sentence.
 */
import { BINDING_ERRORS, wordBindingError } from '#core/messages/bindings/binding-errors.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedText } from '#core/messages/findings/finding-places.ts'
import {
  type FindingText,
  isWordedIn,
  textLine,
  type WordingTable,
  wordedBy,
} from '#core/messages/findings/wording-table.ts'
import { formatUnresolvedId, notFound } from '#core/messages/labels.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import { contentErrorParts } from '#core/messages/packages/content-refusal.ts'
import { installErrorParts } from '#core/messages/packages/install-refusal.ts'
import { registryFailureLines } from '#core/messages/packages/registry-failure.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import type { ApplicationError, BindingValidationFailed, TypeLabel } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { catalogErrorParts } from './catalog-error.ts'
import { localDependencyErrorParts } from './local-dependency.ts'
import { formatRestoreFailures } from './restore-failure.ts'
import { saveErrorParts } from './save-reason.ts'
import { unlocalizedErrorParts } from './unlocalized-error.ts'
import { validationRefusalText } from './validation-texts.ts'

export type ErrorParts = { readonly headline: string; readonly details: readonly string[] }

/** An error of the domain core; one without a text of its own is shown by its code and what it carries. */
export function applicationErrorParts(error: ApplicationError, names: FindingNames): ErrorParts {
  const worded = wordedParts(error, names)
  if (worded !== undefined) return worded
  const { code, carried } = unlocalizedErrorParts(error)
  return { headline: names.t('validation:errorWithoutText', { code }), details: carried }
}

/** An error that something else names as its cause. */
export const wordError = (error: ApplicationError, names: FindingNames): FindingText =>
  ownText(error, names) ?? { fact: applicationErrorParts(error, names).headline.replace(/[.。]$/, '') }

export const lineOf = ({ headline, details }: ErrorParts, { t }: FindingNames): string =>
  joinSentences(t, [headline, ...details])

/**
 * A finding text becomes a single headline through textLine, so nothing is left over for the
 * details.
 */
const asParts = (text: FindingText, { t }: FindingNames): ErrorParts => ({ headline: textLine(text, t), details: [] })

/** Nothing for errors that have no text, or whose cause is not known here. */
function wordedParts(error: ApplicationError, names: FindingNames): ErrorParts | undefined {
  const { t } = names
  switch (error.kind) {
    case 'notFound':
      return { headline: notFound(t, error), details: [] }
    case 'restoreFailed': {
      const { restores = [], unchained = { files: [], unnamed: 0 } } = error
      // Recurses without the fallback, so the formatter is told by undefined that a refusal has no
      // text and can treat it differently from a worded one.
      const { headline, causes } = formatRestoreFailures(t, restores, unchained, (refusal) => {
        const parts = wordedParts(refusal, names)
        return parts && [parts.headline, ...parts.details]
      })
      return { headline, details: causes }
    }
    case 'structuralProblems':
      // Uses the variant with the fallback, so a problem without a text is listed by its code and
      // not dropped from the count.
      return severalParts(
        error.errors.map((problem) => lineOf(applicationErrorParts(problem, names), names)),
        names,
      )
    case 'bindingValidationFailed':
      return bindingParts(error, names)
    case 'serializationError':
    case 'storageError':
      return { headline: t(`validation:applicationError.${error.kind}`), details: [error.message] }
    // Kept apart from the storage and serialization cases because its details come from
    // registryFailureLines and not from the bare message.
    case 'registryError':
      return { headline: t('validation:applicationError.registryError'), details: registryFailureLines(t, error) }
    case 'validationError': {
      const refusal = validationRefusalText(error, names)
      // The refusal tables are asked first, then the readers of single areas, and the first
      // defined answer wins. A reader must return undefined for errors of other areas, or it would
      // hide those after it. If none answers, the caller shows the code.
      return refusal === undefined
        ? (saveErrorParts(t, error) ??
            localDependencyErrorParts(t, error) ??
            installErrorParts(t, error) ??
            catalogErrorParts(t, error) ??
            contentErrorParts(t, error))
        : asParts(refusal, names)
    }
    case 'packageNotEditable':
      return { headline: t('validation:packageContent.notEditable', { packageId: error.packageId }), details: [] }
    // Borrows the adapter text for an internal error and passes on nothing that the refusal
    // carries.
    case 'hostRefusal':
      return { headline: t('validation:adapters.ipc.internalError'), details: [] }
    case 'ambiguousTypeName':
    case 'dependencyResolutionFailed':
    case 'instanceReferenceRewriteBlocked':
    case 'invalidActionTransforms':
    case 'unresolvedImport':
      return asParts(wordTypeError(error, names), names)
    case 'projectGenerationFailed':
      // Each failure holds an application error of its own, which is worded recursively and then
      // handed to placedText with the name of its package.
      return severalParts(
        error.packageFailures.map((failure) =>
          placedText(failure.packageName, lineOf(applicationErrorParts(failure.error, names), names), names.t),
        ),
        names,
      )
    // Compiles only while the cases above cover the whole union, so a new kind of error has to be
    // given a case here.
    default:
      return assertNever(error)
  }
}

const severalParts = (lines: readonly string[], { t }: FindingNames): ErrorParts => ({
  headline: t('validation:applicationError.severalProblems', { count: lines.length }),
  details: lines,
})

/** Equal faults of several fields are told once. */
function bindingParts({ errors }: BindingValidationFailed, names: FindingNames): ErrorParts | undefined {
  // An error whose code is not in BINDING_ERRORS leaves undefined in the list, which the check
  // below relies on.
  const worded = errors.map((error) =>
    isWordedIn<BindingValidationError>(BINDING_ERRORS, 'code', error)
      ? asParts(wordBindingError(error, names), names).headline
      : undefined,
  )
  // Lines are compared by their finished wording: A, A, B becomes A, B with a count of 2, while A,
  // A becomes the single headline A without a list.
  const lines = [...new Set(worded)].filter((line) => line !== undefined)
  const [headline, ...others] = lines
  // One error without a text discards the lines of the others too, so the reader sees the code and
  // carried values instead of an incomplete list. An empty list of errors takes the same way out.
  if (headline === undefined || worded.includes(undefined)) return undefined
  return others.length === 0 ? { headline, details: [] } : severalParts(lines, names)
}

/**
 * Within this module the name hides JavaScript's built-in TypeError. It covers the application
 * errors whose text comes from TYPE_ERRORS.
 */
type TypeError = Extract<
  ApplicationError,
  {
    readonly kind:
      | 'ambiguousTypeName'
      | 'dependencyResolutionFailed'
      | 'instanceReferenceRewriteBlocked'
      | 'invalidActionTransforms'
      | 'unresolvedImport'
  }
>

/**
 * A row names the remedy and then draws the values for the text from the error. The keys also
 * decide at run time, through isTypeError, which errors ownText hands to wordTypeError.
 */
const TYPE_ERRORS: WordingTable<'validation:applicationError', TypeError, 'kind'> = {
  ambiguousTypeName: ['renameOne', ({ typeLabel }, names) => ({ type: typeText(typeLabel, names) })],
  dependencyResolutionFailed: [
    'checkDependencies',
    ({ typeLabel, firstHopPackageId }, names) => ({
      type: typeText(typeLabel, names),
      package: names.package({ packageId: firstHopPackageId }),
    }),
  ],
  instanceReferenceRewriteBlocked: ['correctType', ({ typeLabel }, names) => ({ type: typeText(typeLabel, names) })],
  invalidActionTransforms: [
    'finishTransforms',
    ({ transforms }, names) => ({
      transforms: transforms.map(({ packageId, transformId }) =>
        names.transform(PackageId.trusted(packageId), ActionTransformId.trusted(transformId)),
      ),
    }),
  ],
  unresolvedImport: ['checkDependencies', ({ typeLabel }, names) => ({ type: typeText(typeLabel, names) })],
}

const wordTypeError = wordedBy('validation:applicationError', TYPE_ERRORS, ({ kind }: TypeError) => kind)

/**
 * Object.hasOwn looks at the table's own rows only, so an inherited name such as toString does not
 * count as a kind.
 */
const isTypeError = (error: ApplicationError): error is TypeError => Object.hasOwn(TYPE_ERRORS, error.kind)

/**
 * Gives the finding text itself, not yet joined into a line, which wordError needs. Other kinds,
 * such as notFound, yield undefined.
 */
function ownText(error: ApplicationError, names: FindingNames): FindingText | undefined {
  if (error.kind === 'validationError') return validationRefusalText(error, names)
  return isTypeError(error) ? wordTypeError(error, names) : undefined
}

/**
 * A type whose name is not a string is shown by its id, in the wording for unresolved ids.
 */
const typeText = ({ name, typeId }: TypeLabel, { t }: FindingNames): string =>
  typeof name === 'string' ? name : formatUnresolvedId(t, String(typeId))
