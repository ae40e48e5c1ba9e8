import { useEffect, useState } from 'react'
import type { DeployTemplate } from '#core/deploy/template/template-yaml.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { LongText, piecesOfText, type TextPiece } from '#ui/kit/long-text.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'

const pieces = new WeakMap<DeployTemplate, readonly TextPiece[]>()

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
  return <LongText pieces={written} label={t('pages:deploy.templateLabel')} testId="template-text" />
}
