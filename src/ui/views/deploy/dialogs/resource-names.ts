import type { ChangeSetItem } from '#core/contract/deploy-channels.ts'
import { isNamespace, type NamedResource, resourceIdentityOfName } from '#core/deploy/template/resource-identities.ts'
import type { Translate } from '#core/messages/translator.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { shownForeignText } from '#core/values/names/visible-text.ts'
import { useIsSimpleMode, useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import type { StackChange } from '#ui/views/deploy/flow/stack-changes.ts'

export type ResourceWords = {
  readonly t: Translate
  readonly modelNameOf: ReturnType<typeof useModelNames>
  readonly isSimple: boolean
}

export const useResourceWords = (): ResourceWords => ({
  t: useModeTranslate(),
  modelNameOf: useModelNames(),
  isSimple: useIsSimpleMode(),
})

/** A resource by the words that designers know, such as "events, Namespace". Names that other tools gave stay as they are. */
export function resourceText(words: ResourceWords, resourceName: string): string {
  const named = resourceIdentityOfName(resourceName)
  if (named === undefined) return shownForeignText(resourceName)
  // Nobody has to know what a namespace is.
  if (words.isSimple && isNamespaceOf(named)) return nameOf(named)
  return words.t('dialogs:kvxDeployAllConfirm.resourceOf', { name: nameOf(named), model: modelText(words, named) })
}

/** A row with its namespace, such as "clan in guilds". */
export function changeText(words: ResourceWords, { item, row }: StackChange): string {
  if (row === undefined) return resourceText(words, item.resourceName)
  return words.t('dialogs:kvxDeployAllConfirm.rowOf', { row: row.path.join(' › '), namespace: namespaceName(item) })
}

export const namespaceName = ({ resourceName }: ChangeSetItem): string =>
  shownForeignText(resourceIdentityOfName(resourceName)?.names[0] ?? resourceName)

const isNamespaceOf = ({ service, modelName }: NamedResource): boolean =>
  isNamespace({ resourceType: `${service}::${modelName}` })

const nameOf = ({ names }: NamedResource): string => names.at(-1) ?? ''

/** Beside the namespace itself, only all of its master data together has no name of its own. */
const modelText = ({ t, modelNameOf }: ResourceWords, named: NamedResource): string =>
  named.names.length === 1 && !isNamespaceOf(named)
    ? t('dialogs:kvxDeployAllConfirm.masterData')
    : modelNameOf({
        service: KvxServiceName.trusted(named.service),
        modelName: KvxModelName.trusted(named.modelName),
      })

/** The service of a resource, which its type names: "Schedule" of "KVX::Schedule::Namespace". */
export const serviceText = ({ resourceType }: ChangeSetItem): string => resourceType.split('::').at(-2) ?? resourceType
