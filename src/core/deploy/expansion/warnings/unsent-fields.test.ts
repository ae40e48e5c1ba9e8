import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { deployReads, expandResource } from '#fixtures/deploy-reads.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { markUnsentFieldWarnings } from './unsent-fields.ts'

test.each([
  ['no row has the field', { a: { timing: 'immediate' }, b: { timing: 'immediate' } }, [true]],
  ['one row has it', { a: { timing: 'immediate' }, b: { timing: 'await' } }, [undefined]],
])('a missing value is marked by whether %s', (_, rows, marks) => {
  const model = realCatalog.getModel(KvxServiceName.trusted('exchange'), KvxModelName.trusted('RateModel'))
  const expanded = expandResource(
    deployReads({
      core: {
        types: {
          Rate: { properties: { timing: 'string', lock: { type: 'int32', requirement: { kind: 'always' } } } },
        },
        rows: { Rate: rows },
        masterData: {
          Rates: {
            model: 'exchange/RateModel',
            mount: 'Rate',
            bindings: { timingType: 'Rate.timing', lockTime: 'Rate.lock' },
          },
        },
      },
    }),
    'Rates',
  )
  const marked = markUnsentFieldWarnings(expanded, model, realCatalog)
  expect(marked.map(({ unsentField }) => unsentField)).toEqual(marks)
})
