import { z } from 'zod'
import type { Translate } from '#core/messages/translator.ts'
import { normalizeVersion } from '#core/model/packages/package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { NAME_MAX_LENGTH } from '#core/values/names/names.ts'

/** What people type about a package, checked before a command sees it. */
export const PackageFields = {
  name: (t: Translate) =>
    z
      .string()
      .trim()
      .min(1, t('dialogs:nameField.missing'))
      .max(NAME_MAX_LENGTH, t('dialogs:nameField.tooLong', { limit: NAME_MAX_LENGTH })),

  id: (t: Translate, takenIds: readonly string[]) =>
    z
      .string()
      .trim()
      .min(1, t('dialogs:packageIdField.missing'))
      .refine((id) => id === '' || PackageId.create(id).kind === 'success', t('dialogs:packageIdField.invalid'))
      .refine((id) => !takenIds.includes(id), t('dialogs:packageIdField.taken')),

  version: (t: Translate) =>
    z.string().refine((version) => normalizeVersion(version).kind === 'success', t('dialogs:versionField.invalid')),
}
