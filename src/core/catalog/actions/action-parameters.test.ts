/*
 * Checks, against the real catalog, which parameters of an operation action are kept, how they are
 * classified, and which request slot counts as the player's id. The helper finds an action and its
 * bind entry by one name and classifies the parameters as seen from one model.
 */
import { expect, test } from 'vitest'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { classifyActionParameters, isUserIdParameter } from './action-parameters.ts'

function classify(name: string, model: string) {
  const actionName = KvxActionName.trusted(name)
  const entry = realCatalog.getOperationActionEntry(actionName)
  // A misspelled action name fails here with its name in the message.
  if (entry === undefined) throw new Error(`The catalog has no action ${name}`)
  return classifyActionParameters({
    catalog: realCatalog,
    serviceName: entry.service.serviceName,
    action: entry.action,
    model: catalogModel(model),
    bindAction: realCatalog.bind.getAction(actionName),
  })
}

test('an optional parameter that the SDK method does not take is left out', () => {
  // The exact list also proves the omission: only an explicit parameter with the requirement
  // "never" that the loader's method does not list is dropped.
  expect(classify('KvxSkillTree:Release', 'skillTree/NodeModel').map(({ name, kind }) => [name, kind])).toEqual([
    ['namespaceName', 'implicit'],
    ['accessToken', 'implicit'],
    ['propertyId', 'explicit'],
    ['nodeModelNames', 'explicit'],
  ])
})

test('an action without a loader keeps all its parameters', () => {
  const parameters = classify('KvxInbox:BatchReadMessages', 'inbox/Namespace')
  expect(parameters.map(({ name }) => name)).toEqual(['namespaceName', 'accessToken', 'messageNames', 'config'])
  // Element types are resolved only for explicit lists, so the first two have none.
  expect(parameters.map(({ listElementType }) => listElementType?.kind)).toEqual([
    undefined,
    undefined,
    'primitive',
    'innerModel',
  ])
})

test('a transaction action takes its player as userId', () => {
  const entry = realCatalog.getTransactionActionEntry(KvxActionName.trusted('KvxStamina:RecoverStaminaByUserId'))
  // A missing entry leaves the slots undefined, which fails the match below.
  const slots = entry && Result.unwrap(realCatalog.resolveActionParameters(entry.action, entry.service.serviceName))
  expect(slots?.filter(isUserIdParameter)).toMatchObject([{ name: 'userId' }])
})
