import { z } from 'zod'
import type { Translate } from '#core/messages/translator.ts'
import { normalizeVersion } from '#core/model/packages/package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'

/** What people type about a package, checked before a command sees it. */
export const PackageFields = {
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
