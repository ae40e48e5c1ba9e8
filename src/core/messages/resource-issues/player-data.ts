import { wordBindingError } from '#core/messages/bindings/binding-errors.ts'
import { wordBindingWarning, wordMembership } from '#core/messages/bindings/binding-warnings.ts'
import { wordError } from '#core/messages/errors/application-error-texts.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { shortened } from '#core/messages/shown-value.ts'
import type { MasterLinkFinding } from '#core/model/bound-resources/master-links.ts'
import type { UnreadUserData } from '#core/transforms/binding-checks/user-data/unread-user-data.ts'
import type { UserDataFinding } from '#core/validation/resources/user-data-findings.ts'

const MASTER_LINKS: WordingTable<'findings:masterLink', MasterLinkFinding, 'code'> = {
  unexpectedMasterLink: ['removeValue'],
  masterLinkMissing: ['findings:membership.noLinkedMaster', 'chooseResource'],
  masterResourceNotFound: ['findings:resourceTree.danglingUserDataMasterLink', 'chooseOtherResource'],
  inheritedMasterResourceNotFound: ['chooseOtherResource'],
  masterServiceMismatch: [
    'chooseOtherResource',
    ({ masterServiceName, serviceName }) => ({ actual: masterServiceName, expected: serviceName }),
  ],
  masterModelMismatch: [
    'findings:masterLink.masterServiceMismatch',
    'chooseOtherResource',
    ({ masterModelName, expectedMasterModelName }) => ({ actual: masterModelName, expected: expectedMasterModelName }),
  ],
}

const wordMasterLink = wordedBy('findings:masterLink', MASTER_LINKS, ({ code }: MasterLinkFinding) => code)

const UNREAD: WordingTable<'findings:unreadData', UnreadUserData, 'kind'> = {
  mountedOnDependencyType: [
    'chooseRowType',
    ({ typeName, typePackageName }) => ({ type: typeName, package: typePackageName }),
  ],
  inheritedMountWithoutMaster: ['chooseResource'],
  loaderAbsent: ['removeResource'],
  binderNotGenerated: ['removeResource', ({ typeName }) => ({ type: typeName })],
  inheritedMasterOnType: ['chooseResource'],
  binderRefusedByOther: [
    'correctOthers',
    ({ typeName, refusingResources }, names) => ({
      type: typeName,
      resources: refusingResources.map((ref) => names.resource(ref.sourcePackageId, ref.resourceId)),
    }),
  ],
}

const wordUnread = wordedBy('findings:unreadData', UNREAD, ({ kind }: UnreadUserData) => kind)

const FINDINGS: WordingTable<'findings:playerData', UserDataFinding, 'kind'> = {
  bindingError: ({ issue }, names) => wordBindingError(issue, names),
  bindingWarning: ({ issue }, names) => wordBindingWarning(issue, names),
  validationRefused: ({ refusal }, names) =>
    refusal.kind === 'notFound' && refusal.resourceType === 'Model'
      ? {
          fact: names.t('findings:resourceWarning.actionPropertyModelUnresolved', { model: shortened(refusal.id) }),
          remedy: names.t('validation:remedy.updateVarn'),
        }
      : wordError(refusal, names),
  mountsUnresolved: [
    ({ ownMount }) => (ownMount ? 'chooseRowType' : 'chooseOtherProperty'),
    ({ ownMount, parameterNames }) => (ownMount ? {} : { context: 'fields', fields: parameterNames }),
  ],
  masterLink: ({ finding }, names) => wordMasterLink(finding, names),
  arrayMembershipUnadopted: ({ membership }, names) => wordMembership(membership.blocker, names),
  unread: ({ finding }, names) => wordUnread(finding, names),
}

/** What is wrong with a resource for the data of players. */
export const wordPlayerData = wordedBy('findings:playerData', FINDINGS, ({ kind }: UserDataFinding) => kind)
