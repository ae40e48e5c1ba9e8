/*
 * Turns a validation error about the content of a package into a headline, or into undefined where
 * it has no words for it. The choice rests on the kind of the error's cause, not on the error's
 * code: the cause is narrowed by a run-time guard, then a switch picks the text key and its
 * parameters. Tables typed over the unions keep the guard and the keys in step with the types. The
 * details are left empty, since the headline says it all.
 */
import { duplicateParams } from '#core/messages/labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageError, PackageSourceField } from '#core/model/package-sources/package-error.ts'
import type { KeptByReadOnlyPackages } from '#core/model/project/edits/project-package-edits.ts'
import type { DuplicateCanonicalOverlay } from '#core/model/project/types/declaration-roots.ts'
import type { ErrorRecord, TypedValidationError } from '#core/values/errors/application-error.ts'
import type { InvalidNameCause } from '#core/values/errors/application-error-mapping.ts'
import {
  DUPLICATE_ENTITIES,
  type DuplicateEntity,
  type DuplicateError,
  type IdentifierFormatReason,
} from '#core/values/errors/core-error.ts'

/**
 * The constant keeps its literal type, which lets the templates built from it be checked against
 * TextKey. Annotated as string, it would lose that check.
 */
const KEY = 'validation:packageContent'

/** Codes of errors that this file words. */
export type ContentCode =
  | 'duplicate'
  | 'duplicateCanonicalOverlay'
  | 'invalidName'
  | 'invalidOutputFileName'
  | 'invalidPackageSourceField'
  | 'invalidPackageVersion'
  | 'keptByReadOnlyPackages'
  | 'packageDependsOnItself'

/** What a package cannot hold or be, whether somebody entered it or it stands in a file; nothing for other errors. */
export function contentErrorParts(
  t: Translate,
  { cause }: TypedValidationError,
): { readonly headline: string; readonly details: readonly string[] } | undefined {
  const headline = refusalText(t, cause)
  return headline === undefined ? undefined : { headline, details: [] }
}

type WordedCause =
  | DuplicateCanonicalOverlay
  | DuplicateError
  | InvalidNameCause
  | KeptByReadOnlyPackages
  | Extract<
      PackageError,
      {
        readonly kind:
          | 'invalidOutputFileName'
          | 'invalidPackageVersion'
          | 'invalidSourceField'
          | 'packageDependsOnItself'
      }
    >

/**
 * A union does not exist at run time, so the guard needs this list. The Record type makes a
 * missing or surplus kind a compile error.
 */
const WORDED_CAUSES: Readonly<Record<WordedCause['kind'], true>> = {
  duplicate: true,
  duplicateCanonicalOverlay: true,
  invalidName: true,
  invalidOutputFileName: true,
  invalidPackageVersion: true,
  invalidSourceField: true,
  keptByReadOnlyPackages: true,
  packageDependsOnItself: true,
}

/**
 * Looks at the kind alone; the entity of a duplicate is checked separately in refusalText.
 * Object.hasOwn keeps inherited names such as "toString" from passing as a kind, which the "in"
 * operator would let through.
 */
const isWordedCause = (cause: ErrorRecord | undefined): cause is WordedCause =>
  cause !== undefined && 'kind' in cause && typeof cause.kind === 'string' && Object.hasOwn(WORDED_CAUSES, cause.kind)

function refusalText(t: Translate, cause: ErrorRecord | undefined): string | undefined {
  if (!isWordedCause(cause)) return undefined
  switch (cause.kind) {
    case 'duplicate':
      // An entity outside the known list has no key of its own, so the result is undefined instead
      // of a lookup under a key that was never written.
      return isDuplicateEntity(cause.entity)
        ? t(`${KEY}.duplicate.${cause.entity}`, duplicateParams(t, cause))
        : undefined
    case 'invalidName':
      return invalidNameText(t, cause)
    case 'invalidSourceField':
      // The table stands further down as a constant; that works because it is read when an error
      // is worded, after the module has loaded.
      return t(SOURCE_FIELD_TEXTS[cause.field], { value: cause.value })
    case 'keptByReadOnlyPackages':
      // Refused installations use this same key for a detail line, so a change to its parameters
      // concerns both places.
      return t('validation:packageRelease.keptByReadOnlyPackages', { keptBy: NameList.format(t, cause.packageIds) })
    case 'duplicateCanonicalOverlay':
    case 'invalidOutputFileName':
    case 'invalidPackageVersion':
    case 'packageDependsOnItself':
      // These kinds double as the last part of their key: packageDependsOnItself leads to
      // "validation:packageContent.packageDependsOnItself". Renaming a kind therefore means
      // renaming its text. The spread hands the fields of the cause to the text as parameters.
      return t(`${KEY}.${cause.kind}`, { ...cause })
  }
}

/** Errors also come from the other process. */
const isDuplicateEntity = (entity: string): entity is DuplicateEntity =>
  DUPLICATE_ENTITIES.some((known) => known === entity)

const NAME_TEXTS: Readonly<Record<IdentifierFormatReason, TextKey>> = {
  containsWhitespace: `${KEY}.invalidName.containsWhitespace`,
  empty: `${KEY}.invalidName.empty`,
  invalidFormat: `${KEY}.invalidName.invalidFormat`,
  notCamelCase: `${KEY}.invalidName.notCamelCase`,
  notPascalCase: `${KEY}.invalidName.notPascalCase`,
  tooLong: `${KEY}.invalidName.tooLong`,
}

/** Names by language are refused as a whole. */
const invalidNameText = (t: Translate, { subject, reason, maxLength }: InvalidNameCause): string =>
  subject === 'LocalizedDisplay' ? t(`${KEY}.invalidDisplay`) : t(NAME_TEXTS[reason], { maxLength })

/**
 * The remote fields borrow the texts for invalid input to a registry, while the local path has its
 * own under KEY. Whichever is chosen receives the refused value as "value".
 */
const SOURCE_FIELD_TEXTS: Readonly<Record<PackageSourceField, TextKey>> = {
  gitHubCommitSha: 'validation:registryFailure.cause.invalidInput.commitSha',
  gitHubOwner: 'validation:registryFailure.cause.invalidInput.owner',
  gitHubRepository: 'validation:registryFailure.cause.invalidInput.repo',
  gitHubSubdirectory: 'validation:registryFailure.cause.invalidInput.subdirectory',
  localFilePath: `${KEY}.invalidLocalPath`,
  npmPackageName: 'validation:registryFailure.cause.invalidInput.packageName',
}
