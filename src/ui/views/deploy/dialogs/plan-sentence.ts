import { isNamespace } from '#core/deploy/template/resource-identities.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DeployAllEntry } from '#ui/views/deploy/flow/deploy-entries.ts'
import type { DeployBlocker, DeployPlan, StackLoss } from '#ui/views/deploy/flow/deploy-plan.ts'
import type { NameOfEntry } from './deploy-status.ts'
import { changeText, namespaceName, type ResourceWords, resourceText } from './resource-names.ts'

type PlanWords = ResourceWords & {
  readonly nameOf: NameOfEntry
  readonly stackNameLine: (refusal: StackNameRefusal) => string
}

/** What stands beside "Deploy": why it is off, or what it deletes. Nothing when it only adds and changes. */
export function planSentence(plan: DeployPlan, words: PlanWords): string | undefined {
  switch (plan.kind) {
    case 'blocked':
      return blockerSentence(plan.blocker, words)
    case 'nothingToSend':
      return words.t('dialogs:kvxDeployAllConfirm.blocked.nothingToSend')
    case 'ready': {
      if (plan.notCompared.length > 0) return words.t('dialogs:kvxDeployAllConfirm.loss.unknown')
      const [loss, ...others] = plan.losses
      return loss && lossSentence(loss, others.length, words)
    }
    default:
      return assertNever(plan)
  }
}

const MAX_LISTED_PACKAGES = 3

function blockerSentence(blocker: DeployBlocker, words: PlanWords): string {
  const { t, nameOf, stackNameLine } = words
  const packagesOf = (entries: readonly Pick<DeployAllEntry, 'packageId'>[]): string =>
    NameList.formatCapped(t, entries.map(nameOf), MAX_LISTED_PACKAGES)
  switch (blocker.kind) {
    case 'refusedPackages': {
      const { packageIds } = blocker
      const packages = packagesOf(packageIds.map((packageId) => ({ packageId })))
      const params = { packages, count: packageIds.length }
      return t('dialogs:kvxDeployAllConfirm.blocked.refusedPackages', params)
    }
    case 'stackNames': {
      const [refusal] = blocker.refusals
      if (refusal === undefined) return ''
      const { problem, stackName: stack } = refusal
      if (problem.kind !== 'shared') return stackNameLine(refusal)
      return t('dialogs:kvxDeployAllConfirm.blocked.sharedStack', { stack, count: problem.packages.length + 1 })
    }
    case 'comparing': {
      const { done, total } = blocker
      return t('dialogs:kvxDeployAllConfirm.blocked.comparing', { current: Math.min(done + 1, total), total })
    }
    case 'notCompared':
      return t('dialogs:kvxDeployAllConfirm.blocked.notCompared', { packages: packagesOf(blocker.entries) })
    case 'exchange':
      return t('dialogs:kvxDeployAllConfirm.blocked.exchange', { packages: packagesOf(blocker.entries) })
    case 'heldResources': {
      const [held] = blocker.held
      if (held === undefined) return ''
      const { item, stackName: stack } = held
      return isNamespace(item)
        ? t('dialogs:kvxDeployAllConfirm.blocked.heldNamespace', { stack, name: namespaceName(item) })
        : t('dialogs:kvxDeployAllConfirm.blocked.heldResource', {
            stack,
            resource: resourceText(words, item.resourceName),
          })
    }
    case 'warnings':
      return t('dialogs:kvxDeployAllConfirm.blocked.warnings', { packages: packagesOf(blocker.entries) })
    default:
      return assertNever(blocker)
  }
}

function lossSentence(loss: StackLoss, count: number, words: PlanWords): string {
  const { t, nameOf } = words
  const { item, movesTo } = loss
  if (!isNamespace(item)) {
    const resource = changeText(words, loss)
    return count === 0
      ? t('dialogs:kvxDeployAllConfirm.loss.resource', { resource })
      : t('dialogs:kvxDeployAllConfirm.loss.resourceMore', { resource, count })
  }
  const name = namespaceName(item)
  if (movesTo === undefined) {
    return count === 0
      ? t('dialogs:kvxDeployAllConfirm.loss.namespace', { name })
      : t('dialogs:kvxDeployAllConfirm.loss.namespaceMore', { name, count })
  }
  const moved = { name, package: nameOf(movesTo) }
  return count === 0
    ? t('dialogs:kvxDeployAllConfirm.loss.moved', moved)
    : t('dialogs:kvxDeployAllConfirm.loss.movedMore', { ...moved, count })
}
