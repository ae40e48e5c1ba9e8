import { isMac } from '#ui/kit/is-mac.ts'

export type TextPiece = { readonly text: string; readonly lineCount: number }

const LINES_PER_PIECE = 200
const LINE_HEIGHT_PX = 20

/** Parts of a text that are drawn one by one. */
export function piecesOfText(text: string): readonly TextPiece[] {
  const found: TextPiece[] = []
  for (let start = 0; start < text.length; ) {
    let end = start
    let lineCount = 0
    while (lineCount < LINES_PER_PIECE && end < text.length) {
      const lineEnd = text.indexOf('\n', end)
      end = lineEnd === -1 ? text.length : lineEnd + 1
      lineCount += 1
    }
    found.push({ text: text.slice(start, end), lineCount })
    start = end
  }
  return found
}

type LongTextProps = { readonly pieces: readonly TextPiece[]; readonly label: string; readonly testId: string }

/** A file to read. Only the pieces in sight are laid out; the browser's search finds what stands in the others, too. */
export function LongText({ pieces, label, testId }: LongTextProps) {
  return (
    <section
      aria-label={label}
      data-testid={testId}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll what has the focus
      tabIndex={0}
      // Nothing else on the page can be selected, so that the browser would select nothing at all.
      onKeyDown={(event) => {
        if (event.key !== 'a' || !(isMac() ? event.metaKey : event.ctrlKey)) return
        event.preventDefault()
        getSelection()?.selectAllChildren(event.currentTarget)
      }}
      className="select-text -outline-offset-2"
    >
      {pieces.map(({ text, lineCount }, position) => (
        <pre
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
          key={position}
          className="wrap-normal w-max min-w-full font-mono text-sm"
          style={{
            lineHeight: `${LINE_HEIGHT_PX}px`,
            contentVisibility: 'auto',
            containIntrinsicBlockSize: `${lineCount * LINE_HEIGHT_PX}px`,
          }}
        >
          {text}
        </pre>
      ))}
    </section>
  )
}
