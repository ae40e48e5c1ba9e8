import type { BinderWarning } from '#codegen/binders/context/binder-warnings.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import type { RestorabilityReason } from '#core/transforms/restorability/output-classes.ts'
import { wordBinderWarning } from './binder-warnings.ts'
import { resourceName } from './warning-words.ts'

const REASONS: Readonly<Record<RestorabilityReason['kind'], TextBelow<'findings:restorability'>>> = {
  replacedByStatic: 'notHeld',
  replacedByMapping: 'notHeld',
  overlappingFingerprints: 'alikeActions',
  fieldTypeDiffers: 'otherType',
  notAlwaysSent: 'notAlwaysSent',
  sentTwice: 'sentTwice',
  storedActionsFirst: 'fixedActions',
  nestedCarrierNotCopied: 'insideAction',
  nestedValueNotRead: 'insideAction',
  nestedActionCount: 'severalInside',
  arrayCompetition: 'otherActions',
}

/** Which resource keeps a value from the game, and why. */
export function lostValueText(warning: BinderWarning, names: FindingNames): string {
  const { fact } = wordBinderWarning(warning, names)
  if (warning.kind !== 'propertyNotRestorable') return fact
  const { reason } = warning
  const resource = reason.kind === 'arrayCompetition' ? resourceName(reason.competitor, names) : undefined
  return joinSentences(names.t, [fact, names.t(`findings:restorability.${REASONS[reason.kind]}`, { resource })])
}
