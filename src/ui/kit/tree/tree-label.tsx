import { classNames } from '#ui/kit/class-names.ts'

export type TreeLabelProps = {
  label: string
  /** How much of the label others beside it begin with as well: it is cut off before the rest. */
  sharedStart?: number | undefined
  /** All that the line says, for who points at a part that is cut off. */
  tip?: string
  className?: string
}

export function TreeLabel({ label, sharedStart = 0, tip = label, className }: TreeLabelProps) {
  if (sharedStart === 0) {
    return (
      <span title={tip} className={classNames('min-w-0 truncate', className)}>
        {label}
      </span>
    )
  }
  return (
    // Holds the hidden text, which would otherwise make the whole window scroll.
    <span title={tip} className={classNames('relative flex min-w-0', className)}>
      <span className="sr-only">{label}</span>
      <span aria-hidden="true" className="min-w-8 cut-first truncate whitespace-pre">
        {label.slice(0, sharedStart)}
      </span>
      <span aria-hidden="true" className="min-w-0 truncate whitespace-pre">
        {label.slice(sharedStart)}
      </span>
    </span>
  )
}
