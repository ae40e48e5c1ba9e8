import { expect, test } from 'vitest'
import { offeredModelsAt } from '#core/editing/resources/create/offered-models.ts'
import type { Language } from '#core/messages/language.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { modelEntryOf, searchModels } from './model-search.ts'

const { pkg } = requirePackage(buildProject({ game: {} }), PackageId.trusted('game'))
const roots = Result.unwrap(offeredModelsAt({ kind: 'root' }, { pkg, catalog }))

test.each<[string, Language, string]>([
  ['item', 'en', 'inventory'],
  ['price', 'en', 'exchange'],
  ['アイテム', 'ja', 'inventory'],
  ['価格', 'ja', 'exchange'],
  ['아이템', 'ko', 'inventory'],
  ['가격', 'ko', 'exchange'],
  ['energy', 'en', 'stamina'],
  ['gold', 'en', 'inventory'],
  ['coins', 'en', 'inventory'],
  ['ゴールド', 'ja', 'inventory'],
  ['コイン', 'ja', 'inventory'],
  ['gold', 'ja', 'inventory'],
  ['골드', 'ko', 'inventory'],
  ['코인', 'ko', 'inventory'],
  ['gacha', 'en', 'lottery'],
  ['leaderboard', 'en', 'ranking2'],
  ['行動力', 'ja', 'stamina'],
  ['ガチャ', 'ja', 'lottery'],
  ['에너지', 'ko', 'stamina'],
  ['expiry', 'en', 'inventory'],
  ['new player', 'en', 'loginReward'],
  ['starting gold', 'en', 'loginReward'],
  ['first login', 'en', 'loginReward'],
  ['daily login', 'en', 'loginReward'],
  ['sell', 'en', 'exchange'],
  ['新規プレイヤー', 'ja', 'loginReward'],
  ['初期ゴールド', 'ja', 'loginReward'],
  ['初回ログイン', 'ja', 'loginReward'],
  ['デイリーボーナス', 'ja', 'loginReward'],
  ['売却', 'ja', 'exchange'],
  ['신규 플레이어', 'ko', 'loginReward'],
  ['시작 골드', 'ko', 'loginReward'],
  ['첫 로그인', 'ko', 'loginReward'],
  ['일일 보상', 'ko', 'loginReward'],
  ['판매', 'ko', 'exchange'],
])('who looks for %s finds its service first', (search, language, expected) => {
  const entries = roots.map((offered) => modelEntryOf(offered, language))
  expect(searchModels(entries, search, language)[0]?.service.serviceName).toBe(expected)
})

test.each<Language>(['ja', 'ko'])('English words find the same in %s as in English', (language) => {
  const firstIn = (shown: Language, search: string) => {
    const entries = roots.map((offered) => modelEntryOf(offered, shown))
    return searchModels(entries, search, shown)[0]?.service.serviceName
  }
  for (const search of ['item', 'price', 'new player', 'guild', 'once a day', 'event', 'expiry']) {
    expect([search, firstIn(language, search)]).toEqual([search, firstIn('en', search)])
  }
})

test.each<[Language, readonly string[]]>([
  ['en', ['money', 'currency', 'coin']],
  ['ja', ['お金', '通貨']],
  ['ko', ['돈', '재화', '화폐']],
])('who looks for money is shown where players keep what they earn, in %s', (language, searches) => {
  const entries = roots.map((offered) => modelEntryOf(offered, language))
  for (const search of searches) {
    const found = searchModels(entries, search, language).map(({ service }) => service.serviceName)
    expect([search, found.slice(0, 3)]).toEqual([search, expect.arrayContaining(['inventory'])])
  }
})

test('the sentences of an explanation follow each other as the language has it', () => {
  const explanationIn = (language: Language): string =>
    roots.map((offered) => modelEntryOf(offered, language).explanation).join('\n')
  expect(explanationIn('ja')).not.toMatch(/。 |\. /)
  expect(explanationIn('en')).not.toMatch(/\.[A-Z]/)
})
