import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { TextBelow } from '#core/messages/text-key.ts'
import type { RestorabilityReason } from '#core/transforms/restorability/output-classes.ts'
import { resourceName } from './warning-words.ts'

const REASONS: Readonly<Record<RestorabilityReason['kind'], TextBelow<'findings:restorability'>>> = {
  replacedByStatic: 'notHeld',
  replacedByMapping: 'notHeld',
  overlappingFingerprints: 'alikeActions',
  fieldTypeDiffers: 'otherType',
  notAlwaysSent: 'notAlwaysSent',
  sentTwice: 'sentTwice',
  storedActionsFirst: 'fixedActions',
  takenFromAbove: 'rowBelow',
  nestedCarrierNotCopied: 'insideAction',
  nestedValueNotRead: 'insideAction',
  nestedActionCount: 'severalInside',
  arrayCompetition: 'otherActions',
}

/** Why the game cannot read a value back out of the action in which it was sent. */
export const restorabilityText = (reason: RestorabilityReason, names: FindingNames): string =>
  names.t(`findings:restorability.${REASONS[reason.kind]}`, {
    resource: reason.kind === 'arrayCompetition' ? resourceName(reason.competitor, names) : undefined,
  })
