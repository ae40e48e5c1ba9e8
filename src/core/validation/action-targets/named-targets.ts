import type { ActionEntry, Catalog } from '#core/catalog/catalog.ts'
import type { TransactionAction } from '#core/catalog/models/service-catalog.ts'
import { defaultZuqKeyValues } from '#core/catalog/values/zuq-keys.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'

/** These name something more exact in their requests than the model to which the catalog counts them. */
const NAMED_MODELS: Readonly<Record<string, string>> = {
  'KvxEnhance:UnleashByUserId': 'UnleashRateModel',
  'KvxGuild:DecreaseMaximumCurrentMaximumMemberCountByGuildName': 'GuildModel',
  'KvxGuild:VerifyCurrentMaximumMemberCountByGuildName': 'GuildModel',
  'KvxGuild:VerifyIncludeMemberByUserId': 'GuildModel',
  'KvxLottery:ResetBoxByUserId': 'PrizeTable',
  'KvxMatchmaking:VerifyIncludeParticipantByUserId': 'SeasonModel',
  'KvxMission:ReceiveByUserId': 'MissionTaskModel',
  'KvxMission:RevertReceiveByUserId': 'MissionTaskModel',
  'KvxMission:VerifyCompleteByUserId': 'MissionTaskModel',
  // Paid in the store.
  'KvxMoney2:VerifyReceiptByUserId': 'StoreContentModel',
  'KvxRanking2:CreateClusterRankingReceivedRewardByUserId': 'ClusterRankingModel',
  'KvxRanking2:CreateGlobalRankingReceivedRewardByUserId': 'GlobalRankingModel',
  'KvxRanking2:VerifySubscribeRankingScoreByUserId': 'SubscribeRankingModel',
  'KvxSerialKey:IssueOnce': 'CampaignModel',
  'KvxSerialKey:VerifyCodeByUserId': 'CampaignModel',
  'KvxShowcase:DecrementPurchaseCountByUserId': 'RandomShowcase',
  'KvxShowcase:ForceReDrawByUserId': 'RandomShowcase',
}

/** The model on which an action works, and the one to which the catalog counts it. */
export type TargetModel = KvxResourceLocation & { readonly countedTo: KvxModelName }

export function targetModelOf({ service, action: { action, model } }: ActionEntry<TransactionAction>): TargetModel {
  const named = NAMED_MODELS[action]
  const modelName = named === undefined ? model : KvxModelName.trusted(named)
  return { service: service.serviceName, modelName, countedTo: model }
}

/** A field of a request whose text holds several keys. */
export type NamedKeys = { readonly field: string; readonly keys: ReadonlyMap<string, string> }

/**
 * The keys of the target where the request has them all in one text, the resource name: that of a quest to start, or of
 * a script.
 */
export function keysInResourceName(
  { service, action: { model, parameters } }: ActionEntry<TransactionAction>,
  request: StaticObject,
  catalog: Catalog,
): NamedKeys | undefined {
  for (const [name, { parsedType }] of parameters) {
    const { terminal, depth, typeString } = parsedType
    const isTarget = terminal.kind === 'zuqRef' && terminal.service === service.serviceName && terminal.model === model
    const format = isTarget && depth === 0 ? formatsOf(catalog).get(typeString) : undefined
    if (format !== undefined) return { field: name, keys: defaultZuqKeyValues(format, request[name]) }
  }
  return undefined
}

const formats = new WeakMap<Catalog, ReadonlyMap<string, ZuqFormat>>()

/** The forms of resource names by the type of the fields that hold them; requests do not tell them. */
const formatsOf = (catalog: Catalog): ReadonlyMap<string, ZuqFormat> =>
  cachedCompute(
    formats,
    catalog,
    () =>
      new Map(
        Array.from(catalog).flatMap(({ models }) =>
          models
            .toArray()
            .flatMap(({ properties }) =>
              Array.from(properties.values()).flatMap(({ parsedType: { typeString }, zuqFormat }) =>
                zuqFormat === undefined ? [] : [[typeString, zuqFormat] as const],
              ),
            ),
        ),
      ),
  )
