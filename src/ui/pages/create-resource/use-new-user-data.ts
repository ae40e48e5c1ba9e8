import { useState } from 'react'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import {
  decideMountOption,
  MOUNT_PATH_NONE_KEY,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import { chosenKeys, type KeyStates, proposeUserDataKeys } from '#core/editing/resources/create/key-proposals.ts'
import {
  buildNewUserData,
  offeredUserData,
  planUserDataResourceCreation,
} from '#core/editing/resources/create/user-data-plan.ts'
import { judgeUserDataEdit } from '#core/editing/resources/judge-edit.ts'
import { languageOf } from '#core/messages/language.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { keyOfEntry } from './model-list.tsx'
import { modelEntryOf } from './model-search.ts'

export type NewUserDataAnswers = {
  readonly model: string
  /** The master data that it belongs to; empty for the first that fits. */
  readonly master: string
  readonly type: string
  /** Only what differs from the proposal. */
  readonly keys: KeyStates
}

export const NO_MASTER = 'none'

/** What there is to choose from, and what the answers come to. */
export function useNewUserData(request: PackageDialogRequest<'userDataResource'>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { findingLine } = useFindingWording()

  const rootOf = (service: string) =>
    pkg.masterDataResources.find(({ id, parent, location }) =>
      request.rootResourceId === undefined
        ? parent.kind === 'root' && location.service === service
        : id === request.rootResourceId,
    )
  const offered = offeredUserData({ pkg, catalog }, request.rootResourceId)
  // Whoever has read a proposal gets that one, whatever others change meanwhile.
  const [offeredFirst] = useState(offered)
  const entries = offered.map((each) => ({ ...each, ...modelEntryOf(each, language) }))
  const mounts = resolveMountPathOptions(project, pkg)

  const choiceOf = ({ model: key, master, type, keys: changed }: NewUserDataAnswers) => {
    const entry = entries.find((candidate) => keyOfEntry(candidate) === key)
    if (entry === undefined) return undefined
    const { service, model, masters } = entry
    const [proposed] = offeredFirst.find((each) => each.model === model)?.masters ?? []
    const linkedMasterResourceId =
      master === '' ? proposed?.id : master === NO_MASTER ? undefined : MasterDataResourceId.trusted(master)
    // Nothing when others have deleted it.
    const chosen = masters.find(({ id }) => id === linkedMasterResourceId)
    const plan = planUserDataResourceCreation({ model, linkedMasterResourceId, pkg, catalog })
    const decision = decideMountOption(chosen === undefined ? type : MOUNT_PATH_NONE_KEY, mounts)
    const mountPath = 'mountPath' in decision ? decision.mountPath : undefined
    const keys = plan.kind === 'ready' ? plan.keys : []
    const bound = requirePackage(project, pkg.id)
    const properties =
      mountPath && getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location: model.location, keys })
    const proposedKeys = proposeUserDataKeys({ keys, properties, root: rootOf(model.serviceName), catalog })
    const states = chosenKeys(proposedKeys, changed, properties)
    return {
      service,
      model,
      masters,
      linkedMasterResourceId,
      chosen,
      plan,
      decision,
      mountPath,
      keys,
      properties,
      states,
    }
  }
  /** Why the master data does not fit. */
  const masterProblem = (values: NewUserDataAnswers): string | undefined => {
    const choice = choiceOf(values)
    if (choice?.plan.kind !== 'blocked') return undefined
    const { service, masters, model } = choice
    const needed = model.masterModelName && catalog.getModel(model.serviceName, model.masterModelName)
    if (masters.length > 0 || needed === undefined) {
      return t(`dialogs:createUserData.${choice.chosen === undefined ? 'masterDataMissing' : choice.plan.reason}`)
    }
    return t('dialogs:createUserData.masterDataAbsent', {
      name: modelEntryOf({ service, model: needed }, language).name,
    })
  }

  /** Why the keys are not right yet. */
  const keyProblem = (values: NewUserDataAnswers): string | undefined => {
    const choice = choiceOf(values)
    if (choice?.plan.kind !== 'ready' || choice.keys.length === 0) return undefined
    const { model, plan, mountPath, states } = choice
    const id = UserDataResourceId.generate()
    const edited = buildNewUserData({ id, location: model.location, plan, mountPath, keys: states })
    if (edited === undefined) return t('dialogs:createResource.missingKey')
    const outcome = judgeUserDataEdit({ project, pkg, catalog, edited })
    if (outcome.kind !== 'bindingFailure') return undefined
    const subject = { kind: 'userDataResource', packageId: pkg.id, resourceId: id } as const
    return joinSentences(
      t,
      outcome.errors.map((source) => findingLine({ family: 'userData', subject, source })),
    )
  }

  return { entries, choiceOf, masterProblem, keyProblem }
}
