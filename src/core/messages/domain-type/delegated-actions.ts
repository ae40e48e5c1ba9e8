import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { DelegatedActionDiagnostic } from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'

type Diagnosed = Pick<DelegatedActionDiagnostic, 'methodName'>
type Unresolved = Extract<DelegatedActionDiagnostic, { readonly code: 'delegatedActionUnresolved' }>
type UnresolvedBy = Unresolved & { readonly kind: Unresolved['reason']['kind'] }

const method = ({ methodName }: Diagnosed) => ({ method: methodName })
const parameter = ({ methodName, parameterName }: Diagnosed & { readonly parameterName: string }) => ({
  method: methodName,
  parameter: parameterName,
})

const UNRESOLVED: WordingTable<'findings:offeredAction', UnresolvedBy, 'kind'> = {
  OwningServiceUnknown: [
    'findings:request.unknownAction',
    'chooseOtherAction',
    ({ targetActionKey }) => ({ action: targetActionKey }),
  ],
  ActionCatalogEntryMissing: [
    'findings:request.unknownAction',
    'chooseOtherAction',
    ({ targetActionKey }) => ({ action: targetActionKey }),
  ],
  TargetRefNotFound: ['chooseOtherResource', method],
  TargetNotMountingDomainType: ['chooseOtherResource', method],
  TargetServiceMismatch: ['chooseOtherResource', method],
  TargetModelMismatch: ['findings:offeredAction.TargetServiceMismatch', 'chooseOtherResource', method],
  TargetMasterLinkBroken: ['chooseOtherResource', method],
  TargetParentChainBroken: ['chooseOtherResource', method],
  TargetKeyUnresolvable: ['chooseOtherResource', method],
  TargetLoaderUnavailable: ['chooseOtherResource', method],
  TargetModelNotInCatalog: ['updateVarn', method],
}

const wordUnresolved = wordedBy('findings:offeredAction', UNRESOLVED, ({ kind }: UnresolvedBy) => kind)

const OFFERED: WordingTable<'findings:offeredAction', DelegatedActionDiagnostic, 'code'> = {
  delegatedActionUnresolved: (diagnostic, names) =>
    wordUnresolved({ ...diagnostic, kind: diagnostic.reason.kind }, names),
  delegatedActionParameterOverrideUnknown: ['removeValue', parameter],
  delegatedActionParameterPropertyMissing: ['chooseOtherProperty', parameter],
  delegatedActionParameterUnsupportedForGeneration: ['fillIn', parameter],
  delegatedActionMethodNameCollidesWithBinderMember: ['enterOtherName', ({ memberName }) => ({ name: memberName })],
  delegatedActionMethodNameDuplicateInDomainType: ['renameOne', ({ methodName }) => ({ name: methodName })],
}

/** What is wrong with an action that a type offers to the game. */
export const wordOfferedAction = wordedBy(
  'findings:offeredAction',
  OFFERED,
  ({ code }: DelegatedActionDiagnostic) => code,
)
