import { expect, test } from 'vitest'
import { tracedRoot } from '#fixtures/built-master-data.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { marketResources } from '#fixtures/shop-resources.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'

const SKIP = 'KvxExchange:SkipByUserId'
const WHOSE = { namespaceName: 'static shop', userId: 'static me' }
const skip = (skipType?: string) => ({ action: SKIP, request: { namespaceName: 'shop', userId: 'me', skipType } })

type Offers = Pick<ShortMasterData, 'bindings' | 'groups'> & { readonly transforms?: ShortPackage['transforms'] }

/** Three offers: the cells of the first are empty, and those of the others hold texts that nobody sees. */
function offersWith({ transforms, bindings, groups }: Offers, seen?: string) {
  const rowWith = (how?: string) => ({ ...(how === undefined ? {} : { how }), gift: [skip(how)] })
  const { trace, result } = tracedRoot(
    {
      types: { Offer: { properties: { how: 'string', gift: 'acquireAction[]' } } },
      rows: { Offer: { empty: rowWith(seen), emptied: rowWith(seen ?? ''), blank: rowWith(seen ?? ' ') } },
      transforms,
      masterData: marketResources(groups, bindings),
    },
    'Market',
  )
  const sent = trace.rows.map(({ json: { name: _, ...fields } }) => fields)
  return { sent, warnings: result.warnings }
}

const terminal = { kind: 'direct', mountPath: { kind: 'local', typeId: 'dt_Offer' }, propertyId: 'prop_gift' }
const request = { ...WHOSE, skipType: 'Offer.how' }
const skips = { parameters: { k: { type: { kind: 'primitive', primitiveType: 'string' }, required: false } } }

const PLACES: readonly [string, Offers, string][] = [
  ['a field', { bindings: { timingType: 'Offer.how', lockTime: 'static 60', metadata: 'Offer.how' } }, 'timingType'],
  ['a request', { groups: { acquireActions: { action: SKIP, request } } }, 'skipType'],
  [
    'a request through a transform',
    {
      transforms: { skips: { ...skips, outputs: [{ action: SKIP, request: { ...WHOSE, skipType: 'k' } }] } },
      groups: { acquireActions: { transform: 'skips', arguments: { k: 'Offer.how' } } },
    },
    'skipType',
  ],
  [
    'the request of an action in a cell',
    { groups: { acquireActions: { kind: 'domainProperty', source: { scopes: [], terminal } } } },
    'skipType',
  ],
]

test.each(PLACES)('rows that look the same are sent the same: %s', (_, offers, field) => {
  const { sent, warnings } = offersWith(offers)
  const [{ metadata: _text, ...empty } = {}, ...others] = sent
  expect(others.map(({ metadata: _others, ...fields }) => fields)).toEqual([empty, empty])
  expect(JSON.stringify(empty)).not.toContain(field)
  expect(warnings).toEqual([])
})

test.each(PLACES)('a word that nobody knows is sent and told: %s', (_, offers, field) => {
  const { sent, warnings } = offersWith(offers, 'gone')
  expect(JSON.stringify(sent[0])).toMatch(new RegExp(`${field}.*gone`))
  expect(warnings).toMatchObject([{ kind: 'valueNotListed', word: 'gone', instanceId: 'empty' }])
})

test.each([[undefined], [''], [' ']])('a required word is missing in a row that has %j', (how) => {
  const { result } = tracedRoot(
    {
      types: { Event: { properties: { how: 'string' } } },
      rows: { Event: { summer: how === undefined ? {} : { how } } },
      masterData: {
        Schedule: { model: 'schedule/Namespace', bindings: { name: 'static times' } },
        Events: {
          model: 'schedule/Event',
          parent: 'Schedule',
          mount: 'Event',
          bindings: { name: 'Event.id', scheduleType: 'Event.how', 'repeatSetting.repeatType': 'Event.how' },
        },
      },
    },
    'Schedule',
  )
  expect(result.warnings).toContainEqual(
    expect.objectContaining({ kind: 'requiredFieldMissing', fieldName: 'scheduleType', instanceId: 'summer' }),
  )
  expect(JSON.stringify(result.json)).not.toContain('repeatType')
})
