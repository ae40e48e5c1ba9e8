/*
 * Makes a sheet of every set in WORDED_SAMPLES. Findings words the samples of its set with the
 * current translation and gives each a line of its own. The list gets just the fact, put behind
 * the place where it was found, while the field and the tip get the fact together with its remedy.
 */
import type { ComponentType } from 'react'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import { WORDED_SAMPLES } from '#fixtures/findings/worded-samples.ts'
import { Input } from '#ui/kit/fields/input.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslateFindings } from '#ui/kit/use-translate.ts'

/** Every kind of finding as people meet it: in the narrow list of a page, below its field, and as a tip. */
function Findings({ set }: { set: string }) {
  const t = useTranslateFindings()
  // Without a translation function there are no names to word the samples with, so nothing is
  // drawn.
  if (t === undefined) return null
  const samples = WORDED_SAMPLES[set]?.(createFindingNames(t)) ?? []
  return (
    <ul className="flex flex-col gap-3 p-6">
      {samples.map(({ kind, text: { fact, remedy } }) => {
        // A finding without a remedy shows its fact alone.
        const line = remedy === undefined ? fact : joinSentences(t, [fact, remedy])
        const message = t('findings:placed', { place: 'friends › maxMembers', text: fact })
        return (
          <li key={kind} className="grid grid-cols-[19rem_24rem_1fr] items-start gap-8">
            <DiagnosticList findings={[kind]} lineOf={() => ({ key: kind, severity: 'error', message })} label={kind} />
            <div className="flex flex-col gap-1">
              <Input aria-label={kind} aria-invalid={true} />
              <DiagnosticText severity="error">{line}</DiagnosticText>
            </div>
            <Tooltip content={line}>
              <button type="button" data-testid={`tip-${kind}`} className="justify-self-start text-muted">
                {kind}
              </button>
            </Tooltip>
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Built once, when the module loads; a set called "a" would become the sheet "findings-a". Sets
 * added to the samples need no change here.
 */
export const FINDINGS_SHEETS: Readonly<Record<string, ComponentType>> = Object.fromEntries(
  Object.keys(WORDED_SAMPLES).map((set) => [`findings-${set}`, () => <Findings set={set} />]),
)
