import { classNames } from '#ui/kit/class-names.ts'
import { STATUS_TOKENS, type Status } from './status-tokens.ts'

/** Only repeats what stands beside it. */
export function StatusDot({ status }: { status: Status }) {
  return (
    <span
      aria-hidden="true"
      className={classNames('inline-block size-2 shrink-0 rounded-full', STATUS_TOKENS[status].dot)}
    />
  )
}
