import { Check, Minus } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SimpleStep, SimpleStepState } from '#core/editing/simple-mode/simple-steps.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { type SimpleWords, stepNumber } from './simple-words.ts'

const MARK_CLASSES: Readonly<Record<SimpleStepState, string>> = {
  done: 'border border-success/40 bg-success/8 text-success',
  next: 'bg-accent text-on-accent font-semibold',
  later: 'border border-border text-muted',
  others: 'text-muted',
}

function StepMark({ state, number }: { readonly state: SimpleStepState; readonly number: number }) {
  const t = useTranslate()
  return (
    <span className={classNames('flex size-6 shrink-0 items-center justify-center rounded-full', MARK_CLASSES[state])}>
      <span className="sr-only">{t(`pages:simple.stepState.${state}`)}</span>
      {state === 'done' && <Check aria-hidden="true" className="size-4" />}
      {state === 'others' && <Minus aria-hidden="true" className="size-4" />}
      {(state === 'next' || state === 'later') && <span aria-hidden="true">{number}</span>}
    </span>
  )
}

type StepLineProps = {
  readonly step: SimpleStep
  readonly words: SimpleWords
  /** False while it is worked out anew. */
  readonly isCurrent: boolean
  readonly action: ReactNode
}

/** One step: whether it is done, what there is to say of it, and what somebody can do now. */
export function StepLine({ step: { id, state, fact }, words, isCurrent, action }: StepLineProps) {
  const { t } = words
  const isNext = state === 'next'
  return (
    <li
      data-testid={`step-${id}`}
      data-state={state}
      className={classNames('flex items-center gap-3 px-4 py-1.5', isNext ? 'min-h-16' : 'min-h-12')}
    >
      <span className={classNames('transition-opacity', !isCurrent && 'opacity-50')}>
        <StepMark state={state} number={stepNumber(id)} />
      </span>
      <div className="flex min-w-0 flex-1 flex-col @min-[512px]/box:flex-row @min-[512px]/box:items-center @min-[512px]/box:gap-3">
        <span
          className={classNames(
            'shrink-0 @min-[512px]/box:w-46',
            isNext && 'font-semibold',
            (state === 'later' || state === 'others') && 'text-muted',
          )}
        >
          {t(`pages:simple.step.${id}`)}
        </span>
        {fact !== undefined && (
          <span data-testid={`step-${id}-fact`} className={classNames('min-w-0', !isNext && 'text-muted')}>
            {words.fact(fact)}
          </span>
        )}
      </div>
      <div className="flex shrink-0 items-center">{action}</div>
    </li>
  )
}
