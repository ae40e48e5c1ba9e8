import type { ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'

type BoxedListProps = { readonly label: string; readonly children: ReactNode; readonly testId?: string }

/** A few lines in one frame, for people who look at all of them. */
export const BoxedList = ({ label, children, testId }: BoxedListProps) => (
  <ul
    aria-label={label}
    data-testid={testId}
    className="@container/box w-full max-w-160 divide-y divide-border overflow-clip rounded-lg border border-border bg-surface"
  >
    {children}
  </ul>
)

type BoxedLineProps = {
  readonly name: ReactNode
  /** Below the name. */
  readonly description?: ReactNode
  /** At the right. */
  readonly end?: ReactNode
  readonly testId?: string
}

export const BoxedLine = ({ name, description, end, testId }: BoxedLineProps) => (
  <li data-testid={testId} className="relative flex min-h-12 flex-wrap items-center gap-x-3 px-4 py-1.5">
    {/* What does not fit beside it stands below. */}
    <div className="min-w-28 flex-1">
      <div className="flex min-w-0 items-center gap-2">{name}</div>
      {description !== undefined && <div className="text-muted">{description}</div>}
    </div>
    {end !== undefined && <div className="ml-auto flex shrink-0 items-center gap-2">{end}</div>}
  </li>
)

type BoxedPageProps = { readonly children: ReactNode; readonly className?: string }

/** Below the header of a page whose lists stand in frames. */
export const BoxedPage = ({ children, className }: BoxedPageProps) => (
  <div className={classNames('flex flex-col gap-6 break-words p-4 @min-[560px]/page:p-8', className)}>{children}</div>
)
