import { expect, test } from 'vitest'
import type { Catalog } from '#core/catalog/catalog.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'

const actionOn = (resource: string, targetActionKey: string, members: object = {}) => ({
  methodName: 'Run',
  targetActionKey,
  targetResource: {
    sourcePackageId: 'game',
    resourceKind: resource.startsWith('md_') ? 'masterData' : 'userData',
    resourceId: resource,
  },
  parameterOverrides: [],
  ...members,
})

const startQuest = actionOn('md_Quests', 'KvxQuest:QuestModel:Start')

type Resources = NonNullable<ShortPackage['masterData']>

const questResources: Resources = {
  Root: { model: 'quest/Namespace', bindings: { name: 'static main' } },
  Groups: { model: 'quest/QuestGroupModel', parent: 'Root', mount: 'Group', bindings: { name: 'Group.id' } },
  Quests: { model: 'quest/QuestModel', parent: 'Groups', mount: 'Quest', bindings: { name: 'Quest.code' } },
}

/** Quests in groups; the class of a quest gets the action. */
const questGame = (
  changes: Resources,
  properties: Readonly<Record<string, string>> = { group: 'ref Group' },
): ShortPackage => ({
  types: {
    Group: { properties: { title: 'string' } },
    Quest: { properties: { code: 'string', ...properties }, delegatedActions: [startQuest] },
  },
  masterData: { ...questResources, ...changes },
})

const actionOf = (game: ShortPackage, typeName: string, catalog: Catalog | undefined = realCatalog) => {
  const project = buildProject({ game })
  const pkg = project.getPackage(PackageId.trusted('game'))
  const snapshots = pkg && projectSnapshotReaderFor(project, catalog).getCompiledSnapshots(pkg)
  return snapshots?.get(DomainTypeId.trusted(`dt_${typeName}`))?.resolvedDelegatedActions[0]
}

test('the keys of a target come from the row, from the references of the row and from fixed texts', () => {
  expect(actionOf(questGame({}), 'Quest')).toMatchObject({
    kind: 'resolved',
    loaderCtorSlots: [
      { keyName: 'namespaceName', valueSource: { kind: 'namespaceLiteral' } },
      { keyName: 'questGroupName', valueSource: { kind: 'hostPath', path: ['group', 'id'] } },
      { keyName: 'questName', valueSource: { kind: 'hostPath', path: ['code'] } },
    ],
  })
  const groups = { ...questResources.Groups, model: 'quest/QuestGroupModel', bindings: { name: 'static daily' } }
  expect(actionOf(questGame({ Groups: groups }, {}), 'Quest')).toMatchObject({
    loaderCtorSlots: [{}, { valueSource: { kind: 'staticLiteral', value: 'daily' } }, {}],
  })
})

const groupsWith = (name: string): Resources => ({
  Groups: { model: 'quest/QuestGroupModel', parent: 'Root', mount: 'Group', bindings: { name } },
})

const groupKey = (cause: object) => ({ kind: 'TargetKeyUnresolvable', missingKeyName: 'questGroupName', cause })

test.each([
  [
    'a reference gives nothing but the id',
    questGame(groupsWith('Group.title')),
    groupKey({ kind: 'refCarriesOnlyIdentity', refPropertyNames: ['group'] }),
  ],
  [
    'two references to one type',
    questGame({}, { group: 'ref Group', next: 'ref Group' }),
    groupKey({ kind: 'hostRefAmbiguous', refPropertyNames: ['group', 'next'] }),
  ],
  [
    'no reference',
    questGame({}, {}),
    groupKey({
      kind: 'noHostSource',
      site: { fieldName: 'name', holder: { kind: 'parent', parentId: 'md_Groups' } },
    }),
  ],
  [
    'a fixed key of another type',
    questGame(groupsWith('static 5')),
    groupKey({ kind: 'staticKeyValueInvalid', catalogType: 'string' }),
  ],
  [
    'a key of the target and one above it',
    questGame({ ...groupsWith('static 5'), Quests: { model: 'quest/QuestModel', parent: 'Groups', mount: 'Quest' } }),
    { kind: 'TargetKeyUnresolvable', missingKeyName: 'questName' },
  ],
  [
    'a target without the parent that has the key',
    questGame({ Quests: { model: 'quest/QuestModel', mount: 'Quest', bindings: { name: 'Quest.code' } } }),
    groupKey({ kind: 'noHostSource' }),
  ],
  [
    'a parent that is gone',
    questGame({ Quests: { model: 'quest/QuestModel', parent: 'Old', mount: 'Quest', bindings: { name: 'Quest.id' } } }),
    { kind: 'TargetParentChainBroken', parentId: 'md_Old', cause: 'missingParent' },
  ],
  [
    'a resource of another type',
    questGame({ Quests: { model: 'quest/QuestModel', parent: 'Groups', mount: 'Group' } }),
    { kind: 'TargetNotMountingDomainType', resourceId: 'md_Quests' },
  ],
  [
    'a resource of another model',
    questGame({ Quests: { model: 'quest/QuestGroupModel', mount: 'Quest' } }),
    { kind: 'TargetModelMismatch', modelName: 'QuestGroupModel' },
  ],
  [
    'a resource of another service',
    questGame({ Quests: { model: 'mission/MissionTaskModel', mount: 'Quest' } }),
    { kind: 'TargetServiceMismatch', service: 'mission' },
  ],
])('an action is unresolved for %s', (_, game, unresolvedReason) => {
  expect(actionOf(game, 'Quest')).toMatchObject({ kind: 'unresolved', unresolvedReason })
})

test.each([
  ['md_Old', 'KvxQuest:QuestModel:Start', 'TargetRefNotFound'],
  ['md_Quests', 'KvxQuests:QuestModel:Start', 'OwningServiceUnknown'],
  ['md_Quests', 'KvxQuest:QuestGroupModel:Start', 'ActionCatalogEntryMissing'],
  ['md_Inbox', 'KvxInbox:Namespace:BatchReadMessages', 'TargetLoaderUnavailable'],
])('the action %s %s is unresolved: %s', (resource, actionKey, kind) => {
  const game: ShortPackage = {
    types: { Quest: { delegatedActions: [actionOn(resource, actionKey)] } },
    masterData: {
      Quests: { model: 'quest/QuestModel', mount: 'Quest' },
      Inbox: { model: 'inbox/Namespace', mount: 'Quest', bindings: { name: 'static main' } },
    },
  }
  expect(actionOf(game, 'Quest')).toMatchObject({ kind: 'unresolved', unresolvedReason: { kind } })
})

test('without a catalog an action is unchecked at best', () => {
  const game = questGame({})
  const project = buildProject({ game })
  const pkg = project.getPackage(PackageId.trusted('game'))
  const snapshots = pkg && projectSnapshotReaderFor(project).getCompiledSnapshots(pkg)
  const quest = snapshots?.get(DomainTypeId.trusted('dt_Quest'))
  expect(quest).toMatchObject({ resolvedDelegatedActions: [{ kind: 'unchecked' }], diagnostics: [] })
})

/** A login bonus and what a player has received of it. */
const bonusGame = (
  statuses: Partial<NonNullable<ShortPackage['userData']>[string]>,
  bindings: Readonly<Record<string, string>> = { name: 'Bonus.id' },
  references: Readonly<Record<string, string>> = {},
): ShortPackage => {
  const delegatedActions = [actionOn('ud_Statuses', 'KvxLoginReward:ReceiveStatus:Receive')]
  return {
    types: { Bonus: { delegatedActions }, Status: { properties: references, delegatedActions } },
    masterData: { Bonuses: { model: 'loginReward/BonusModel', mount: 'Bonus', bindings } },
    userData: { Statuses: { model: 'loginReward/ReceiveStatus', master: 'Bonuses', ...statuses } },
  }
}

test.each([
  ['mounted on the type of the master', bonusGame({}), 'Bonus', ['id']],
  ['that refers to the master', bonusGame({ mount: 'Status' }, undefined, { of: 'ref Bonus' }), 'Status', ['of', 'id']],
])('player data %s takes its key from the linked master', (_, game, typeName, path) => {
  expect(actionOf(game, typeName)).toMatchObject({
    kind: 'resolved',
    loaderCtorSlots: [{}, { keyName: 'bonusModelName', valueSource: { kind: 'hostPath', path } }],
  })
})

test.each([
  [
    'a master that is gone, which would also bring the mount',
    bonusGame({ master: 'Old' }),
    'Bonus',
    { kind: 'TargetMasterLinkBroken', linkedMasterResourceId: 'md_Old', cause: { code: 'masterResourceNotFound' } },
  ],
  [
    'a master without a key',
    bonusGame({}, {}),
    'Bonus',
    { kind: 'TargetKeyUnresolvable', cause: { kind: 'masterKeyMissing' } },
  ],
  [
    'a type that does not refer to the master',
    bonusGame({ mount: 'Status' }),
    'Status',
    { kind: 'TargetKeyUnresolvable', cause: { kind: 'hostRefMissing' } },
  ],
])('player data is no target with %s', (_, game, typeName, unresolvedReason) => {
  expect(actionOf(game, typeName)).toMatchObject({ kind: 'unresolved', unresolvedReason })
})

test('method names may not repeat, nor be taken by the generated class', () => {
  const named = (methodName: string, action: string) =>
    actionOn('md_Rates', `KvxEnhance:RateModel:${action}`, { methodName })
  const project = buildProject({
    game: {
      types: {
        Rate: {
          properties: { price: 'int32' },
          delegatedActions: [named('Price', 'Start'), named('Dispose', 'End'), named('Dispose', 'DirectEnhance')],
        },
      },
    },
  })
  const pkg = project.getPackage(PackageId.trusted('game'))
  const rate = pkg && projectSnapshotReaderFor(project).getCompiledSnapshots(pkg).get(DomainTypeId.trusted('dt_Rate'))
  const disposed = [{ kind: 'collidesWithBinderMember', memberName: 'Dispose' }, { kind: 'duplicateInDomainType' }]
  expect(rate?.resolvedDelegatedActions.map(({ methodNameCollisions }) => methodNameCollisions)).toEqual([
    [{ kind: 'collidesWithBinderMember', memberName: 'Price' }],
    disposed,
    disposed,
  ])
})
