import { z } from 'zod'
import type { Translate } from '#core/messages/translator.ts'
import { NAME_MAX_LENGTH } from '#core/values/names/names.ts'

/** A name as people type it for a project or a package. */
export const nameSchema = (t: Translate) =>
  z
    .string()
    .trim()
    .min(1, t('dialogs:nameField.missing'))
    .max(NAME_MAX_LENGTH, t('dialogs:nameField.tooLong', { limit: NAME_MAX_LENGTH }))
