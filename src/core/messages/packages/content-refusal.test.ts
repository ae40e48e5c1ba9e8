/*
 * Builds a list of errors about what a package cannot hold and checks, in each language, that no
 * two of them read alike and that none falls back to the general text that merely shows a code.
 * Much of the list is generated from tables and constants that follow the error types, so it grows
 * along with them. The errors go through the general wording entry point, which means that the
 * choice of wording is tested together with the texts.
 */
import { expect, test } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { LANGUAGES } from '#core/messages/language.ts'
import type { DomainTypeStructuralError } from '#core/model/domain-types/domain-type-error.ts'
import { PackageError } from '#core/model/package-sources/package-error.ts'
import type { KeptByReadOnlyPackages } from '#core/model/project/edits/project-package-edits.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { CoreError, DUPLICATE_ENTITIES, type IdentifierFormatReason } from '#core/values/errors/core-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'

const quests = PackageId.trusted('quests')
const bonus = { propertyName: 'bonus' }
const p1 = { propertyId: 'p1' }

/**
 * Keyed by each structural code, so a new code does not compile until it has an entry. The values
 * are typed only as object: the compiler checks the codes here, but not the fields that are merged
 * into the cause.
 */
const TYPE_FAULTS: Readonly<Record<DomainTypeStructuralError['code'], object>> = {
  compositeKeyMemberHintUnsupported: bonus,
  duplicatePropertyId: p1,
  duplicatePropertyName: bonus,
  elementKeyMemberHintNotMasterData: bonus,
  elementPropertyHintUnsupported: bonus,
  identityKeyDuplicateMember: p1,
  identityKeyMemberTypeUnsupported: bonus,
  identityKeyReservedIdMember: {},
  identityKeyUnknownMember: p1,
  identityModeConflict: { typeName: 'Role' },
  inlineElementHintUnsupported: bonus,
  inlineListHintUnsupported: bonus,
  inlineMasterDataScalarUnsupported: bonus,
  inlineNamedMasterDataUnsupported: bonus,
  localizedStringRequiresAssetDelivery: bonus,
  reservedPropertyName: bonus,
}

const NAME_REASONS: Readonly<Record<IdentifierFormatReason, true>> = {
  containsWhitespace: true,
  empty: true,
  invalidFormat: true,
  notCamelCase: true,
  notPascalCase: true,
  tooLong: true,
}

/**
 * Object.keys returns plain strings, so the cast restores the key type; it holds because the
 * records passed in are literals without surplus keys.
 */
const keysOf = <Key extends string>(record: Readonly<Record<Key, unknown>>) => Object.keys(record) as Key[]

const keptByOthers: KeptByReadOnlyPackages = { kind: 'keptByReadOnlyPackages', packageIds: [quests] }

/**
 * The duplicates all carry the value 'x', so their lines can differ only through the wording of
 * the entity.
 */
const errors: readonly ApplicationError[] = [
  ...keysOf(TYPE_FAULTS).map((code) => typedValidationError({ code, cause: { code, ...TYPE_FAULTS[code] } })),
  ...DUPLICATE_ENTITIES.map((entity) => toApplicationError(CoreError.duplicate(entity, 'x'))),
  ...keysOf(NAME_REASONS).map((reason) => toApplicationError(CoreError.identifierFormat('PropertyName', reason))),
  toApplicationError(CoreError.identifierFormat('LocalizedDisplay', 'invalidFormat')),
  toApplicationError(PackageError.invalidSourceField('localFilePath', 'x')),
  toApplicationError(PackageError.invalidSourceField('gitHubOwner', 'x')),
  toApplicationError(PackageError.invalidOutputFileName('a?', 'reserved_chars')),
  toApplicationError(PackageError.invalidVersion('1.x')),
  toApplicationError(PackageError.dependsOnItself(quests)),
  toApplicationError({ kind: 'packageNotEditable', packageId: quests }),
  toApplicationError(keptByOthers),
]

test.each(LANGUAGES)('whatever a package cannot hold is told in its own words (%s)', async (language) => {
  const t = await strictTranslator(language)
  const { errorLine } = errorWordingIn({ translations: t })
  const lines = errors.map(errorLine)
  // A set drops equal lines, so two errors with the same wording make it smaller than the list.
  expect(new Set(lines).size).toBe(errors.length)
  // Rendering the general text with "|" as its code and cutting there leaves the words that come
  // before a code. A line that starts with them has no wording of its own. If a language put the
  // code first, the prefix would be empty and match each line, so the test would fail rather than
  // pass unnoticed.
  const [withoutCode = ''] = t('validation:errorWithoutText', { code: '|' }).split('|')
  expect(lines.filter((line) => line.startsWith(withoutCode))).toEqual([])
})
