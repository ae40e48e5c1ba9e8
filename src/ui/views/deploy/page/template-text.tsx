import { useEffect, useState } from 'react'
import type { DeployTemplate } from '#core/deploy/template/template-yaml.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isMac } from '#ui/kit/is-mac.ts'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'

type TextPiece = { readonly text: string; readonly lineCount: number }

const pieces = new WeakMap<DeployTemplate, readonly TextPiece[]>()

const LINES_PER_PIECE = 200
const LINE_HEIGHT_PX = 20

/** The text of a template without its credentials, written outside drawing; nothing until it is there. */
export function useTemplatePieces(
  template: DeployTemplate | undefined,
  { priority = false }: { readonly priority?: boolean } = {},
): readonly TextPiece[] | undefined {
  const computation = useScheduledComputation(template, piecesOf, { peek: writtenPieces, priority })
  return computation?.status === 'done' ? computation.value : undefined
}

const writtenPieces = (template: DeployTemplate) => pieces.get(template)

const piecesOf = (template: DeployTemplate): readonly TextPiece[] =>
  cachedCompute(pieces, template, () => piecesOfText(template.shownYaml))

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

/** Only the pieces in sight are laid out; the browser's search finds what stands in the others, too. */
export function TemplateText({ template }: { template: DeployTemplate }) {
  const t = useTranslate()
  // Right after the template itself was built, its text would double the time in which the window stands still.
  const [isPainted, setIsPainted] = useState(false)
  useEffect(() => {
    const frame = requestAnimationFrame(() => setIsPainted(true))
    return () => cancelAnimationFrame(frame)
  }, [])
  const isWritten = writtenPieces(template) !== undefined
  const written = useTemplatePieces(isPainted || isWritten ? template : undefined, { priority: true })
  if (written === undefined) return <LoadingSpinner variant="inline" label={t('pages:deploy.generatingBadge')} />
  return (
    <section
      aria-label={t('pages:deploy.templateLabel')}
      data-testid="template-text"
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
      {written.map(({ text, lineCount }, position) => (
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
