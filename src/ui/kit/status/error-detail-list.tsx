/*
 * Draws plain lines of text as a bulleted list, in the order given. Lines may be equal, so rows
 * are keyed by position; an empty array still draws the empty list element.
 */
import { classNames } from '#ui/kit/class-names.ts'

type ErrorDetailListProps = { details: readonly string[]; className?: string; testId?: string }

export function ErrorDetailList({ details, className, testId }: ErrorDetailListProps) {
  return (
    <ul data-testid={testId} className={classNames('flex list-disc flex-col gap-0.5 pl-5 text-left', className)}>
      {details.map((detail, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: plain lines, which may repeat
        <li key={index} className="break-words">
          {detail}
        </li>
      ))}
    </ul>
  )
}
