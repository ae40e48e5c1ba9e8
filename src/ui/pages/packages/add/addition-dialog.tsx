import { type ReactNode, useState } from 'react'
import { type ZodType, z } from 'zod'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import type { DialogForm, FormValues } from '#ui/kit/dialogs/use-dialog-form.ts'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { Addition, AdditionOptions, AdditionOutcome, AdditionProgress } from './run-addition.ts'
import {
  firstTargetValues,
  type OwnPackage,
  type TargetPackage,
  type TargetValues,
  targetOf,
  targetShape,
} from './target-package.ts'
import { TargetPackageField } from './target-package-field.tsx'

/** What all dialogs take that add a package for one of the user's own. */
export type AdditionDialogProps<Wanted> = {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  /** The first one is offered first. */
  readonly ownPackages: readonly OwnPackage[]
  readonly add: (wanted: Wanted, options: AdditionOptions) => Promise<AdditionOutcome>
  readonly onAdded: (addition: Addition, target: TargetPackage) => void
}

type AdditionDialogFrameProps<Values extends FormValues, Output, Wanted> = AdditionDialogProps<Wanted> & {
  readonly title: string
  readonly description?: string
  readonly submitLabel?: string
  /** Begins the test ids of the dialog, its button and its error. */
  readonly testId: string
  /** Of the fields that say what is wanted. */
  readonly schema: ZodType<Output, Values>
  readonly defaultValues: Values
  readonly wantedFor: (output: Output, target: TargetPackage) => Wanted
  readonly fields?: (form: DialogForm<Values & TargetValues>) => ReactNode
}

/** Asks what to add and for which package, shows how far it is, and keeps what was entered when it is refused. */
export function AdditionDialog<Values extends FormValues, Output extends object, Wanted>({
  open,
  onOpenChange,
  ownPackages,
  add,
  onAdded,
  title,
  description,
  submitLabel,
  testId,
  schema,
  defaultValues,
  wantedFor,
  fields,
}: AdditionDialogFrameProps<Values, Output, Wanted>) {
  const t = useTranslate()
  const [progress, setProgress] = useState<AdditionProgress | null>(null)
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={title}
      description={description}
      testId={`${testId}-dialog`}
      schema={z.intersection(schema, z.object(targetShape(t, ownPackages)))}
      defaultValues={{ ...defaultValues, ...firstTargetValues(ownPackages) }}
      submitLabel={submitLabel ?? t('dialogs:addPackage.submit')}
      submittingLabel={t('common:button.adding')}
      submitTestId={`${testId}-submit`}
      errorTestId={`${testId}-error`}
      canCancelSubmit
      onSubmit={async (output, { signal, stay, refuse }) => {
        const target = targetOf(output)
        const onProgress = (next: AdditionProgress) => signal.aborted || setProgress(next)
        const outcome = await add(wantedFor(output, target), { signal, onProgress })
        if (!signal.aborted) setProgress(null)
        if (outcome === null) return stay()
        return outcome.kind === 'success' ? { addition: outcome.value, target } : refuse(outcome.error)
      }}
      onSuccess={({ addition, target }) => onAdded(addition, target)}
      fields={(form) => (
        <>
          {fields?.(form)}
          <TargetPackageField form={form} ownPackages={ownPackages} />
          <AdditionProgressLine progress={progress} />
        </>
      )}
    />
  )
}

/** Has its place from the start, so that the form does not move when it comes. */
function AdditionProgressLine({ progress }: { progress: AdditionProgress | null }) {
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
