import { useState } from 'react'
import type { DialogFormOptions, FormValues } from '#ui/kit/dialogs/use-dialog-form.ts'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import type { Addition, AdditionOptions, AdditionOutcome, AdditionProgress } from './run-addition.ts'
import type { OwnPackage } from './target-package.ts'

/** What all dialogs take that add a package for one of the user's own. */
export type AdditionDialogProps<Wanted> = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly ownPackages: readonly OwnPackage[]
  readonly add: (wanted: Wanted, options: AdditionOptions) => Promise<AdditionOutcome>
  readonly onAdded: (addition: Addition) => void
}

type SubmitContext<Values extends FormValues> = Parameters<DialogFormOptions<Values, unknown, unknown>['onSubmit']>[1]

/** Runs an addition as the submit of a form, which shows how far it is and keeps what was entered when it is refused. */
export function useAdditionForm() {
  const [progress, setProgress] = useState<AdditionProgress | null>(null)
  return {
    progress,
    async submit<Values extends FormValues>(
      { signal, stay, refuse }: SubmitContext<Values>,
      add: (options: AdditionOptions) => Promise<AdditionOutcome>,
    ) {
      const outcome = await add({ signal, onProgress: (next) => signal.aborted || setProgress(next) })
      if (!signal.aborted) setProgress(null)
      if (outcome === null) return stay()
      return outcome.kind === 'success' ? outcome.value : refuse(outcome.error)
    },
  }
}

/** Has its place from the start, so that the form does not move when it comes. */
export function AdditionProgressLine({ progress }: { progress: AdditionProgress | null }) {
  const t = useTranslate()
  const { kind, ...params } = progress ?? { kind: null }
  return (
    <div className="min-h-5">
      {kind !== null && (
        <LoadingSpinner
          variant="inline"
          label={t(`dialogs:addPackage.progress.${kind}`, params)}
          testId="addition-progress"
        />
      )}
    </div>
  )
}
