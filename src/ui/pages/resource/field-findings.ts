import { createContext, useContext, useEffect, useMemo, useState } from 'react'
import type { FieldTarget } from '#core/contract/app-routes.ts'
import { fieldOfFinding, namesakesUrl } from '#core/messages/findings/finding-fields.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { type FieldGuide, fieldKey, isWithinField } from './field-guide.ts'

/** A finding in words, at the field where it is mended. */
export type FieldFinding = {
  readonly key: string
  readonly severity: Severity
  readonly message: string
  readonly field: FieldTarget
}

/** The same object until what is found changes. */
export const FieldFindingsContext = createContext<readonly FieldFinding[]>([])

/** Without those that would say the same of the same field once more, such as each fault of a called transform. */
export function withoutRepetitions(
  findings: readonly Finding[],
  findingLine: (finding: Finding) => string,
): readonly Finding[] {
  const told = new Map<string, Finding>()
  for (const finding of findings) {
    const field = fieldOfFinding(finding)
    const key = `${field && fieldKey(field)}|${findingLine(finding)}`
    if (!told.has(key)) told.set(key, finding)
  }
  return told.size === findings.length ? findings : [...told.values()]
}

/** In words, for the rows that hold their fields. */
export const findingsOfFields = (
  findings: readonly Finding[],
  findingLine: (finding: Finding) => string,
): readonly FieldFinding[] =>
  findings.flatMap((finding): readonly FieldFinding[] => {
    const field = fieldOfFinding(finding)
    if (field === undefined || finding.tier === 'notice') return []
    return [{ key: finding.key, severity: finding.tier, message: findingLine(finding), field }]
  })

type Leading = {
  readonly guide: FieldGuide
  /** The way to mend what no field of the page mends. */
  readonly mend?: ((finding: Finding) => (() => void) | undefined) | undefined
}

/** The line of a finding, which leads to its field on the page that is shown. */
export function lineToField(line: DiagnosticLine, finding: Finding, { guide, mend }: Leading): DiagnosticLine {
  if (namesakesUrl(finding) !== undefined) return line
  const field = fieldOfFinding(finding)
  const onSelect = mend?.(finding) ?? (field && (() => guide.show(field)))
  return onSelect === undefined ? { ...line, to: undefined } : { ...line, to: undefined, onSelect }
}

const TYPING_PAUSE_MS = 500

type FieldFindings = {
  readonly findings: readonly FieldFinding[]
  /** Told by the row when the focus comes into it and leaves it. */
  readonly setTyping: (isTyping: boolean) => void
}

/**
 * What is wrong at a field, with all that stands inside it unless that has rows of its own. What is new appears only when
 * the field is left or nobody types, and what is mended goes at once.
 */
export function useFieldFindings(field: FieldTarget, hasRowsInside: boolean): FieldFindings {
  const all = useContext(FieldFindingsContext)
  const key = fieldKey(field)
  const present = useMemo(
    () =>
      all.filter((finding) =>
        hasRowsInside ? fieldKey(finding.field) === key : isWithinField(finding.field, readKey(key)),
      ),
    [all, key, hasRowsInside],
  )
  /** Those that may be shown while the field has the focus. */
  const [known, setKnown] = useState<ReadonlySet<string>>()
  const isNew = known !== undefined && present.some((finding) => !known.has(finding.key))
  useEffect(() => {
    if (!isNew) return
    const timer = setTimeout(() => setKnown(keysOf(present)), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [isNew, present])
  return {
    findings: known === undefined ? present : present.filter((finding) => known.has(finding.key)),
    setTyping: (isTyping) => setKnown(isTyping ? keysOf(present) : undefined),
  }
}

const keysOf = (findings: readonly FieldFinding[]): ReadonlySet<string> => new Set(findings.map(({ key }) => key))

function readKey(key: string): FieldTarget {
  const [scope = '', path = ''] = key.split('|')
  return { scope, path }
}
