/*
 * Runs the generator over a small project and checks which property values are reported as lost,
 * and in which words. The warnings of one run are judged twice, once for the type where it is
 * declared and once for its extension in another package. Both must give the same answer, since
 * they share one generated class.
 */
import { expect, test } from 'vitest'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { wordBinderWarning } from '#core/messages/generation/binder-warnings.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { gives, marketResources } from '#fixtures/shop-resources.ts'
import { judgeGeneratedRestoration } from './restorability.ts'

const ALWAYS = { requirement: { kind: 'always' } }

// `give` takes both arguments but its output uses `count` alone, so `kind` is the value that
// cannot be read back.
test('a type tells which of its values the game does not get back, and why, also where another package has its class', () => {
  const project = buildProject({
    shop: {
      types: {
        Offer: {
          properties: { count: { type: 'int64', ...ALWAYS }, kind: { type: 'enum day night', ...ALWAYS } },
        },
      },
      transforms: {
        give: {
          parameters: { count: 'int64', kind: { type: { kind: 'enum', values: ['day', 'night'] } } },
          outputs: [gives('static iron', 'count')],
        },
      },
      masterData: marketResources({
        acquireActions: { transform: 'give', arguments: { count: 'Offer.count', kind: 'Offer.kind' } },
      }),
    },
    event: { on: ['shop'], overlays: { Offer: { of: 'shop.Offer', properties: { label: 'string' } } } },
  })
  const { warnings } = executeGeneration({ project, catalog, syntax, templateParser: undefined })
  const names = findingNamesOf({ project, catalog, t: translateFindings, reader: 'commands' })
  const told = ['shop', 'event'].map((id) => {
    // The extension is asked for under the same type id as the type it extends; just the package
    // differs.
    const type = { packageId: PackageId.trusted(id), domainTypeId: DomainTypeId.trusted('dt_Offer') }
    const lost = judgeGeneratedRestoration({ project, catalog, type, warnings })
    return Array.from(lost, ([name, values]) => [name, ...values.map((value) => wordBinderWarning(value, names).fact)])
  })
  // One entry per property: its name, then the facts. `count` must not appear, since the expected
  // list is exact.
  const ofKind = ['kind', 'The game does not get "kind" back. The actions do not hold the value itself.']
  expect(told).toEqual([[ofKind], [ofKind]])
})
