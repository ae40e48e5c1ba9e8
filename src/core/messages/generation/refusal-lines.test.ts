import { expect, test } from 'vitest'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { UiComponentItemId } from '#core/values/names/identifiers.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { generationRefusalLines } from './refusal-lines.ts'

test('a component that shows something that is gone is refused in the words of its page', () => {
  const power = {
    ...emptyUiComponentItem('label', UiComponentItemId.trusted('a')),
    componentClassName: 'Power',
    source: { kind: 'property', propertyId: 'prop_power' },
  }
  const project = buildProject({ game: { types: { Hero: {} }, components: { Hero: [power] } } })
  const run = executeGeneration({ project, catalog, syntax, templateParser: undefined })
  const names = findingNamesOf({ project, catalog, t: translateFindings, reader: 'window', language: 'en' })
  const lines = run.kind === 'failure' ? generationRefusalLines(run, names).map(({ text }) => text) : []
  expect(lines).toEqual(['Hero › Power: The property is no longer there. Choose another property.'])
})
