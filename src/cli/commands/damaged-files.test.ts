import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { copySampleProject } from '#fixtures/sample-project.ts'
import { refusalsOf } from '#fixtures/spoilt-cells.ts'
import { createProjectFolderRepository } from '#host/project-store/load/project-folder-repository.ts'

const ITEM = 'goods/master-data/md_item/resource.json'
const GIVE_ITEM = 'goods/action-transforms/at_giveItem.json'
const OFFER = 'goods/master-data/md_offer/resource.json'

test.each<[string, readonly [file: string, written: string, instead: string], readonly string[]]>([
  [
    'a service',
    ['goods/master-data/md_market/resource.json', '"exchange"', '"exchagne"'],
    ['Goods › Namespace (md_market): The backend has no service "exchagne". Change it to "exchange".'],
  ],
  [
    'a model',
    [OFFER, '"RateModel"', '"RateModle"'],
    ['Goods › RateModle (md_offer): The backend has no model "RateModle". Change it to "RateModel".'],
  ],
  [
    'a type',
    [ITEM, '"dt_Item"', '"dt_Itme"'],
    ['Goods › ItemModel (md_item): The type whose rows the resource reads does not exist. Change it to "dt_Item".'],
  ],
  [
    'a field',
    [ITEM, '"stackingLimit"', '"stakingLimit"'],
    ['Goods › Item.id (md_item) › stakingLimit: There is no field "stakingLimit". Change it to "stackingLimit".'],
  ],
  [
    'a dependency',
    ['season/package.json', '"guilds": "*"', '"guild": "*"'],
    ['Season: The package "guild", on which this one depends, is not in the project. Change it to "guilds".'],
  ],
  [
    'a field of an action',
    [OFFER, '"consumeCount"', '"consumCount"'],
    [
      'Goods › Offer.id (md_offer) › consumeActions › consumCount: There is no field "consumCount". Change it to "consumeCount".',
    ],
  ],
  [
    'a transform',
    [OFFER, '"at_giveItem"', '"at_giveItme"'],
    [
      'Goods › Offer.id (md_offer) › acquireActions: The chosen action transform does not exist. Change it to "at_giveItem".',
    ],
  ],
  [
    'a parameter of a transform',
    [GIVE_ITEM, '"sourceParameter": "count"', '"sourceParameter": "cuont"'],
    ['Goods › giveItem › Output 1 › acquireCount: The transform has no parameter "cuont". Change it to "count".'],
  ],
  [
    'a field that a transform fills',
    [GIVE_ITEM, '"acquireCount"', '"acquierCount"'],
    ['Goods › giveItem › Output 1 › acquierCount: The action has no such field. Change it to "acquireCount".'],
  ],
  [
    'a property',
    ['goods/domain-types/dt_Item.json', '"name": "stack"', '"name": "position"'],
    ['Goods › Item › position: Two properties are called "position". Rename one of the two.'],
  ],
])(
  '%s that is misspelt in a file is told once, with what to write instead',
  async (_, [file, written, instead], lines) => {
    const projectDir = copySampleProject()
    onTestFinished(() => rmSync(projectDir, { recursive: true }))
    const path = join(projectDir, 'packages', file)
    const text = readFileSync(path, 'utf8')
    expect(text).toContain(written)
    writeFileSync(path, text.replaceAll(written, instead))

    const loaded = Result.unwrap(await createProjectFolderRepository().load(projectDir, realCatalog))
    expect(refusalsOf(loaded.data.project)).toEqual(lines)
  },
)
