import type { ReactNode } from 'react'

type FactBoxProps = {
  readonly title: string
  readonly description: string
  /** The one thing that is done here. */
  readonly action: ReactNode
  readonly children: ReactNode
  readonly testId?: string
}

/** What there is to know before something is done, with the button that does it. */
export const FactBox = ({ title, description, action, children, testId }: FactBoxProps) => (
  <section
    aria-label={title}
    data-testid={testId}
    className="@container/box w-full max-w-160 rounded-lg border border-border bg-surface"
  >
    <div className="flex items-center gap-3 border-border border-b px-4 py-3">
      <div className="min-w-0 flex-1">
        <h2 className="font-semibold">{title}</h2>
        <p className="text-muted">{description}</p>
      </div>
      {action}
    </div>
    <dl className="flex flex-col py-2">{children}</dl>
  </section>
)

type FactLineProps = {
  readonly label: string
  /** Several values stand below each other, each with its own action. */
  readonly values: readonly { readonly key: string; readonly value: ReactNode; readonly action?: ReactNode }[]
  readonly testId?: string
}

/** The same lines stand there always, so that nothing moves. */
export const FactLine = ({ label, values, testId }: FactLineProps) => (
  <div data-testid={testId} className="flex gap-3 px-4">
    <dt className="w-32 shrink-0 py-1.5 text-muted @min-[512px]/box:w-44">{label}</dt>
    <dd className="min-w-0 flex-1">
      {values.map(({ key, value, action }) => (
        <div key={key} className="flex min-h-8 items-center gap-3">
          <div className="min-w-0 flex-1 py-1">{value}</div>
          {action !== undefined && <div className="shrink-0">{action}</div>}
        </div>
      ))}
    </dd>
  </div>
)
