import { useContext, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  applyFormulaSuggestion,
  type FormulaParameter,
  formulaPlaceAt,
  formulaSuggestions,
  formulaTypesOf,
  storedFormula,
} from '#core/editing/bindings/formula-suggestions.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { aggregationVocabularyOf } from '#core/transforms/binding-checks/documents/aggregation-vocabulary.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import type { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import { SuggestingInput } from '#ui/kit/fields/suggesting-input.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRowContext } from './field-row.tsx'

type FormulaFieldProps = {
  formula: ExpressionText
  onChange: (formula: ExpressionText) => void
  /** Other fields whose values it can use. */
  parametersOf: () => readonly FormulaParameter[]
}

/** The text as it is typed, and how it is stored. */
type FormulaEntry = { readonly text: string; readonly caret: number; readonly stored: string }

const MOST_SUGGESTIONS = 50

/** Stored with the ids of what it names and shown with names, which take their place when the field is left. */
export function FormulaField({ formula, onChange, parametersOf }: FormulaFieldProps) {
  const { project, pkg } = usePackagePage()
  const { label, isInvalid, describedBy } = useContext(FieldRowContext)
  const bound = useMemo(() => requirePackageRevision(project, pkg), [project, pkg])
  const shown = useMemo(
    () => BindingExpression.renderNames(formula, () => aggregationVocabularyOf(bound)),
    [formula, bound],
  )
  const [entry, setEntry] = useState<FormulaEntry>()
  // What others store in the meantime, or Escape brings back, takes the place of the typed text.
  const typed = entry?.stored === formula.expression ? entry : undefined
  const input = useRef<HTMLTextAreaElement>(null)
  const place = typed && formulaPlaceAt(typed.text, typed.caret)
  const suggestions =
    place === undefined ? [] : formulaSuggestions(place, { parameters: parametersOf(), types: formulaTypesOf(bound) })
  function type(text: string, caret: number) {
    const stored = storedFormula(text, formulaTypesOf(bound))
    setEntry({ text, caret, stored: stored.expression })
    onChange(stored)
  }
  return (
    <SuggestingInput
      ref={input}
      value={typed?.text ?? shown}
      onType={type}
      suggestions={suggestions.slice(0, MOST_SUGGESTIONS)}
      onTake={(suggestion) => {
        if (typed === undefined || place === undefined) return
        const taken = applyFormulaSuggestion(typed.text, place, suggestion)
        flushSync(() => type(taken.formula, taken.caret))
        input.current?.setSelectionRange(taken.caret, taken.caret)
      }}
      onBlur={() => setEntry(undefined)}
      isCode
      aria-label={label}
      aria-invalid={isInvalid}
      aria-describedby={describedBy}
      testId="field-formula"
    />
  )
}
