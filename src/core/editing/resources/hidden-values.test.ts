/*
 * Checks which stored values go when an edit picks another choice, against the real catalog. Two
 * builders give a resource with an action and one with a mount, and each test compares a revision
 * before the choice with one after it.
 */
import { expect, test } from 'vitest'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { Result } from '#core/values/result.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { type ShortBindings, storedMasterData } from '#fixtures/short-form/resources.ts'
import { withoutHiddenValues } from './hidden-values.ts'

/**
 * Names the field choicePrizeTableScriptId, which has a place only while the method is script.
 */
const SCRIPT = { parameterName: 'choicePrizeTableScriptId', mountedResourceId: 'md_Script', keyMappings: [] }
const ADS = { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Ads' }

/**
 * The action takes its namespaceName from the keys of the reference, and nothing else here uses
 * that reference.
 */
const prize = (bindings: ShortBindings): MasterDataResource =>
  Result.unwrap(
    MasterDataResource.restore({
      ...storedMasterData(
        'Prize',
        {
          model: 'lottery/Prize',
          bindings,
          groups: {
            acquireActions: {
              action: 'KvxAdReward:AcquirePointByUserId',
              request: { namespaceName: { kind: 'resourceKey' }, point: 'static 3' },
            },
          },
        },
        'game',
      ),
      resourceLinks: { resourceRef: ADS, zuqMounts: [] },
    }),
  )

const draw = (method: string): MasterDataResource =>
  Result.unwrap(
    MasterDataResource.restore({
      ...storedMasterData('Draw', { model: 'lottery/LotteryModel', bindings: { method: `static ${method}` } }, 'game'),
      resourceLinks: { zuqMounts: [SCRIPT] },
    }),
  )

const reward = prize({ type: 'static action' })
const nextDraw = prize({ type: 'static prize_table' })

test('an action for which another choice leaves no place goes with the reference of which it alone takes keys', () => {
  // The two differ only in type: prize_table hides acquireActions, so the action goes, and then
  // the reference.
  const { actionPropertyBindings, resourceLinks } = withoutHiddenValues({ base: reward, edited: nextDraw }, catalog)
  expect([actionPropertyBindings, resourceLinks.resourceRef]).toEqual([[], undefined])
})

test('so does the resource that named a field', () => {
  const [byScript, byTable] = [draw('script'), draw('prize_table')]
  expect(withoutHiddenValues({ base: byScript, edited: byTable }, catalog).resourceLinks.zuqMounts).toEqual([])
  // Without a change the very same object comes back, not just an equal one.
  expect(withoutHiddenValues({ base: byScript, edited: byScript }, catalog)).toBe(byScript)
})

test('what was hidden before stays as it is', () => {
  // The action has no place here either, but it had none in the base, so this edit did not hide
  // it.
  expect(withoutHiddenValues({ base: nextDraw, edited: nextDraw }, catalog)).toBe(nextDraw)
})
