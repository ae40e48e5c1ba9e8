import { withStep } from '#core/editing/resources/user-data/repair-steps.ts'
import type { MembershipQuestion } from '#core/transforms/binding-checks/memberships/array-memberships.ts'
import type { Finding } from '#core/validation/packages/findings.ts'

/** What can be done at once about data that the game never reads. The resource may be a draft. */
export const playerRepairOf = ({ source }: Finding, question: MembershipQuestion) =>
  'kind' in source && source.kind === 'unread' && question.bound.pkg.isEditable
    ? withStep(source.finding, question).step
    : undefined
