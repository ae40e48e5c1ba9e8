import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'

/** Nothing once the user has left the project. */
export type UpdateOutcome = Result<{ readonly isNewer: boolean }, DisplayError> | null

type Updating = {
  readonly nameOf: (featureId: PackageId) => string
  readonly update: (featureId: PackageId) => Promise<UpdateOutcome>
}

/** Updates one feature after the other, and gives what is to be said of them. */
export async function updateInTurn(
  featureIds: readonly PackageId[],
  { nameOf, update }: Updating,
): Promise<{ readonly hasFailed: boolean; readonly text: LateText } | undefined> {
  const lines: LateText[] = []
  let hasFailed = false
  for (const [position, featureId] of featureIds.entries()) {
    const name = nameOf(featureId)
    const outcome = await update(featureId)
    if (outcome === null) {
      // Whoever leaves during the first one knows that nothing was updated.
      if (position === 0) return undefined
      hasFailed = true
      const left = featureIds.slice(position).map(nameOf)
      lines.push(
        ...left.map(
          (one): LateText =>
            (t) =>
              t('pages:simple.catalog.updateStopped', { name: one }),
        ),
      )
      break
    }
    if (outcome.kind === 'success') {
      if (outcome.value.isNewer) lines.push((t) => t('pages:simple.catalog.updated', { name }))
    } else {
      const { error } = outcome
      hasFailed = true
      lines.push((t, words) =>
        t('pages:simple.catalog.updateFailed', { name, reason: words.errorParts(error).headline }),
      )
    }
  }
  if (lines.length === 0) return { hasFailed, text: (t) => t('pages:simple.catalog.upToDate') }
  return { hasFailed, text: (t, words) => lines.map((line) => line(t, words)).join('\n') }
}
