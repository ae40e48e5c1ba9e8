import type { ResourceSaveError } from '#core/transforms/saving/save-error.ts'
import { addedTexts } from '#core/values/collections/occurrence-matching.ts'

/** The mistakes that an edit adds: each that was there before excuses one that is the same. */
export const addedErrors = <Fault extends object>(
  stored: readonly ResourceSaveError<Fault>[],
  edited: readonly ResourceSaveError<Fault>[],
): readonly ResourceSaveError<Fault>[] =>
  addedTexts(
    stored.map(({ about }) => about),
    edited.map(({ about }) => about),
  ).flatMap(({ index }) => edited.slice(index, index + 1))
