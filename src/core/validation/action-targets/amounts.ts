import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'

/** How much an action moves. Big items have amounts beyond any number, so that it is text. */
export type Amount = {
  readonly value: string
  /** It grows with each use, or is multiplied by what the player has. */
  readonly isLeast: boolean
}

/** Where the request of an action says how much of what it moves. */
type MovedAmount =
  | { readonly kind: 'parameter'; readonly name: string }
  | { readonly kind: 'one' }
  /** The list has an object for each thing, with its key and its number. */
  | { readonly kind: 'items'; readonly list: string }
  /** The list has the keys of the things, one of each. */
  | { readonly kind: 'keys'; readonly list: string; readonly key: string }
  /** The list has parts of one amount. */
  | { readonly kind: 'parts'; readonly list: string }

const parameter = (name: string): MovedAmount => ({ kind: 'parameter', name })
const ONE: MovedAmount = { kind: 'one' }
const entries: MovedAmount = { kind: 'keys', list: 'entryModelNames', key: 'entryModelName' }
const skillNodes: MovedAmount = { kind: 'keys', list: 'nodeModelNames', key: 'nodeModelName' }

/** The actions that move what players hold. All others check it or change something about it. */
export const MOVING_ACTIONS: Readonly<Record<string, MovedAmount>> = {
  'KvxAdReward:AcquirePointByUserId': parameter('point'),
  'KvxAdReward:ConsumePointByUserId': parameter('point'),
  'KvxDictionary:AddEntriesByUserId': entries,
  'KvxDictionary:DeleteEntriesByUserId': entries,
  'KvxExchange:CreateAwaitByUserId': parameter('count'),
  'KvxExchange:ExchangeByUserId': parameter('count'),
  'KvxExchange:IncrementalExchangeByUserId': parameter('count'),
  'KvxExperience:AddExperienceByUserId': parameter('experienceValue'),
  'KvxExperience:SubExperienceByUserId': parameter('experienceValue'),
  'KvxGrade:AddGradeByUserId': parameter('gradeValue'),
  'KvxGrade:SubGradeByUserId': parameter('gradeValue'),
  'KvxInventory:AcquireBigItemByUserId': parameter('acquireCount'),
  'KvxInventory:AcquireItemSetByUserId': parameter('acquireCount'),
  'KvxInventory:AcquireItemSetWithGradeByUserId': ONE,
  'KvxInventory:AcquireSimpleItemsByUserId': { kind: 'items', list: 'acquireCounts' },
  'KvxInventory:ConsumeBigItemByUserId': parameter('consumeCount'),
  'KvxInventory:ConsumeItemSetByUserId': parameter('consumeCount'),
  'KvxInventory:ConsumeSimpleItemsByUserId': { kind: 'items', list: 'consumeCounts' },
  'KvxLimit:CountDownByUserId': parameter('countDownValue'),
  'KvxLimit:CountUpByUserId': parameter('countUpValue'),
  'KvxLottery:DrawByUserId': parameter('count'),
  'KvxMission:DecreaseCounterByUserId': parameter('value'),
  'KvxMission:IncreaseCounterByUserId': parameter('value'),
  'KvxMoney2:DepositByUserId': { kind: 'parts', list: 'depositTransactions' },
  'KvxMoney2:VerifyReceiptByUserId': ONE,
  'KvxMoney2:WithdrawByUserId': parameter('withdrawCount'),
  'KvxSkillTree:MarkReleaseByUserId': skillNodes,
  'KvxSkillTree:MarkRestrainByUserId': skillNodes,
  'KvxStamina:ConsumeStaminaByUserId': parameter('consumeValue'),
  'KvxStamina:RecoverStaminaByUserId': parameter('recoverValue'),
}

/** These change several things at once, too, but no amounts that players hold. */
export const CHANGED_ITEMS: Readonly<Record<string, MovedAmount>> = {
  'KvxInventory:SetSimpleItemsByUserId': { kind: 'items', list: 'counts' },
}

/** The key that the elements of a list are, where an action takes one of each thing. */
export function keyListedIn(actionName: string, list: string): string | undefined {
  const source = MOVING_ACTIONS[actionName]
  return source?.kind === 'keys' && source.list === list ? source.key : undefined
}

/** Nothing for what only the game knows. */
export const amountText = (value: StaticValue | undefined): string | undefined =>
  (typeof value === 'string' && value !== '') || typeof value === 'number' ? String(value) : undefined

/** Nothing as long as one of the parts is not known. */
export function sumOfParts(request: StaticObject, list: string): string | undefined {
  const parts = request[list]
  if (!isStaticList(parts)) return undefined
  const counts = parts.map((part) => (isStaticObject(part) ? part.count : undefined))
  return counts.every((count) => typeof count === 'number')
    ? String(counts.reduce((sum, count) => sum + count, 0))
    : undefined
}

const MAX_LISTED_AMOUNTS = 3

/**
 * The amounts of one line. Those of one row stand side by side, since one may be for the first time only. Those of
 * several rows are a range.
 */
export function amountsText(amounts: readonly Amount[], isOfOneRow: boolean): string {
  const texts = amounts.map(({ value, isLeast }) => (isLeast ? `${value}…` : value))
  if (isOfOneRow && texts.length <= MAX_LISTED_AMOUNTS) return texts.join(', ')
  const [first, ...others] = amounts.toSorted((left, right) => Number(left.value) - Number(right.value))
  const last = others.at(-1)
  if (first === undefined) return ''
  const isOpen = amounts.some(({ isLeast }) => isLeast)
  const range = last === undefined || last.value === first.value ? first.value : `${first.value}–${last.value}`
  return isOpen ? `${range}…` : range
}
