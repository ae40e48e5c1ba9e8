/*
 * Checks which operation actions are offered for a model, and on which model an action runs once
 * the bind surface has its say. The listing tests read the real catalog, while the host tests
 * build a bind surface with a single action, so that the loader key is the one thing that varies.
 */
import { expect, test } from 'vitest'
import {
  type BindAction,
  BindLoaderKey,
  type BindMethodName,
  BindSurfaceCatalog,
} from '#core/catalog/bind/bind-surface.ts'
import { CoreError } from '#core/values/errors/core-error.ts'
import { brandText } from '#core/values/names/branded-text.ts'
import { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { catalogService, realCatalog } from '#fixtures/real-catalog.ts'
import { getOperationActionEntriesForModel, resolveOperationActionHost } from './operation-actions.ts'

const actionsOf = (service: string, model: string) =>
  getOperationActionEntriesForModel({
    catalog: realCatalog,
    service: KvxServiceName.trusted(service),
    modelName: KvxModelName.trusted(model),
  })

// The four enhance actions are expected in name order, which the lookup sorts itself. A known
// model without actions gives a successful empty list, not a failure.
test.each([
  ['inbox', 'Message', ['KvxInbox:ReadMessage']],
  ['inbox', 'Namespace', ['KvxInbox:BatchReadMessages']],
  ['enhance', 'RateModel', ['DirectEnhance', 'End', 'Start', 'Unleash'].map((name) => `KvxEnhance:${name}`)],
  ['quest', 'QuestGroupModel', []],
])('the actions of %s that run on a %s', (service, model, names) => {
  expect(Result.unwrap(actionsOf(service, model)).map(({ actionName }) => actionName)).toEqual(names)
})

test('a service or model that the catalog lacks is refused', () => {
  // An unknown service is reported before its model is looked at; an unknown model is reported
  // together with its service.
  expect(actionsOf('quests', 'Progress')).toEqual(Result.failure(CoreError.notFound('Service', 'quests')))
  expect(actionsOf('quest', 'Progres')).toEqual(Result.failure(CoreError.notFound('Model', 'quest/Progres')))
})

// In the first row the loader's model wins over the catalog's QuestModel. Without a loader
// QuestModel stays and there is no warning; with an unusable loader it stays too, but the warning
// tells why.
test.each([
  ['Progress', 'Progress', undefined],
  [undefined, 'QuestModel', undefined],
  [
    'QuestModel.contents',
    'QuestModel',
    'Operation action "KvxQuest:End" is hosted by KvxBind loader "QuestModel.contents", which is an embedded array position rather than a model. Keeping catalog model "QuestModel".',
  ],
  [
    'Progres',
    'QuestModel',
    'Operation action "KvxQuest:End" is hosted by KvxBind loader "Progres", which names no model in service "quest". Keeping catalog model "QuestModel".',
  ],
])('an action with the loader %s runs on %s', (loader, model, message) => {
  const actionName = KvxActionName.trusted('KvxQuest:End')
  const action: BindAction = {
    action: actionName,
    methodName: brandText<BindMethodName>('End'),
    loader: loader === undefined ? undefined : BindLoaderKey.trusted(loader),
    params: [],
  }
  // The surface declares no loaders, so the result rests on the action's loader key and the models
  // of the quest service.
  const host = resolveOperationActionHost({
    actionName,
    catalogModel: KvxModelName.trusted('QuestModel'),
    bind: new BindSurfaceCatalog([], [action]),
    modelCollection: catalogService('quest').models,
    serviceName: KvxServiceName.trusted('quest'),
  })
  expect(host.model).toBe(model)
  expect(host.diagnostic?.message).toBe(message)
})
