/*
 * Works out what a set of answers for new player data amounts to. newUserData prepares the offered
 * models and the mount options once for a given package; choiceOf then derives the linked master
 * data, the plan, the rows and the keys from the answers. Both fault functions start from
 * choiceOf, and resourceOf turns a ready choice into a resource. Nothing is remembered between
 * calls. Proposals come from pkgThen but are judged against pkg, so a proposal that was deleted
 * meanwhile shows up as a fault instead of turning into another one.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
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
import type { Language } from '#core/messages/language.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import type { KeyFault } from './key-choices.ts'
import { keyOfEntry, modelEntryOf } from './model-search.ts'

export type NewUserDataAnswers = {
  /**
   * The key that keyOfEntry gives, such as 'inventory/SimpleItem'.
   */
  readonly model: string
  /** The master data that it belongs to; empty for the first that fits. */
  readonly master: string
  /**
   * Key of a mount option. It has no effect while fitting master data is linked.
   */
  readonly type: string
  /** Only what differs from the proposal. */
  readonly keys: KeyStates
}

/**
 * A deliberate choice of no master data. The empty string is different: it asks for the proposal.
 */
export const NO_MASTER = 'none'

type Asked = {
  readonly request: Omit<PackageDialogRequest<'userDataResource'>, 'kind'>
  readonly project: Project
  readonly pkg: Package
  readonly catalog: Catalog
  readonly language: Language
  /** The package when the dialog opened: whoever has read a proposal gets that one, whatever others change meanwhile. */
  readonly pkgThen?: Package
}

/** What there is to choose from, and what the answers come to. */
export function newUserData({ request, project, pkg, catalog, language, pkgThen = pkg }: Asked) {
  // A root named in the request wins and is matched by id alone. Otherwise it is the first master
  // data at the root that has the model's service.
  const rootOf = (service: string) =>
    pkg.masterDataResources.find(({ id, parent, location }) =>
      request.rootResourceId === undefined
        ? parent.kind === 'root' && location.service === service
        : id === request.rootResourceId,
    )
  const offered = offeredUserData({ pkg, catalog }, request.rootResourceId)
  // While nothing has changed, both are the same object and the offer is not computed again.
  const offeredFirst = pkgThen === pkg ? offered : offeredUserData({ pkg: pkgThen, catalog }, request.rootResourceId)
  const entries = offered.map((each) => ({ ...each, ...modelEntryOf(each, language) }))
  const mounts = resolveMountPathOptions(project, pkg)

  const choiceOf = ({ model: key, master, type, keys: changed }: NewUserDataAnswers) => {
    const entry = entries.find((candidate) => keyOfEntry(candidate) === key)
    if (entry === undefined) return undefined
    const { service, model, masters } = entry
    // Models are compared by identity, so both offers have to come from the same catalog. A model
    // that was not offered at first has no proposal.
    const [proposed] = offeredFirst.find((each) => each.model === model)?.masters ?? []
    // With md_Items proposed, '' gives md_Items, 'none' gives nothing, and 'md_Shop' is taken as
    // it is, even if it does not fit.
    const linkedMasterResourceId =
      master === '' ? proposed?.id : master === NO_MASTER ? undefined : MasterDataResourceId.trusted(master)
    // Nothing when others have deleted it.
    const chosen = masters.find(({ id }) => id === linkedMasterResourceId)
    // The plan gets the id rather than the found resource, so it can be blocked by an id that is
    // gone or does not fit.
    const plan = planUserDataResourceCreation({ model, linkedMasterResourceId, pkg, catalog })
    // Linked master data takes the place of rows of its own, so the type answered earlier is set
    // aside but stays in the answers.
    const decision = decideMountOption(chosen === undefined ? type : MOUNT_PATH_NONE_KEY, mounts)
    const mountPath = 'mountPath' in decision ? decision.mountPath : undefined
    const keys = plan.kind === 'ready' ? plan.keys : []
    const bound = requirePackage(project, pkg.id)
    const properties =
      mountPath && getUICompatibleMountPropertiesPerKey({ bound, mountPath, catalog, location: model.location, keys })
    // The proposal is made first and the user's changes are laid over it, which is why the answers
    // need to hold only the differences.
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
  return {
    entries,
    choiceOf,
    /** Why the master data does not fit. */
    masterFaultOf(answers: NewUserDataAnswers): MasterFault | undefined {
      const choice = choiceOf(answers)
      // An unknown model gives no fault here either, since there is no choice to judge.
      if (choice?.plan.kind !== 'blocked') return undefined
      const { service, masters, model } = choice
      const needed = model.masterModelName && catalog.getModel(model.serviceName, model.masterModelName)
      // If something fits, the user can still choose, so the fault is about the choice: missing
      // when the id is not among the fitting ones, otherwise the reason of the plan. With nothing
      // to choose from, the name of the needed model is reported instead.
      if (masters.length > 0 || needed === undefined) {
        return { kind: choice.chosen === undefined ? 'masterDataMissing' : choice.plan.reason }
      }
      return { kind: 'masterDataAbsent', name: modelEntryOf({ service, model: needed }, language).name }
    },
    keyFaultOf(answers: NewUserDataAnswers): KeyFault | undefined {
      const choice = choiceOf(answers)
      // A blocked plan is left to masterFaultOf, so the two functions do not report the same
      // problem.
      if (choice?.plan.kind !== 'ready' || choice.keys.length === 0) return undefined
      const edited = resourceOf(choice, choice.mountPath)
      // The plan is ready at this point, so an undefined result can only come from the keys.
      if (edited === undefined) return { kind: 'missingKey' }
      // The resource is a trial with an id of its own, made only to be judged. Outcomes other than
      // a binding failure are not reported as key faults.
      const outcome = judgeUserDataEdit({ project, pkg, catalog, edited })
      if (outcome.kind !== 'bindingFailure') return undefined
      const subject = { kind: 'userDataResource', packageId: pkg.id, resourceId: edited.id } as const
      return { kind: 'unfit', findings: outcome.errors.map((source) => ({ family: 'userData', subject, source })) }
    },
  }
}

type MasterFault =
  | { readonly kind: 'masterDataMissing' | 'masterDataUnfit' }
  /** Nothing there can have such player data. */
  | { readonly kind: 'masterDataAbsent'; readonly name: string }

/**
 * Derived from choiceOf, so a field added there is known here as well.
 */
type NewUserDataChoice = NonNullable<ReturnType<ReturnType<typeof newUserData>['choiceOf']>>

/** What the answers come to over these rows; nothing while something is undecided. */
export function resourceOf(
  { model, plan, states: keys }: Pick<NewUserDataChoice, 'model' | 'plan' | 'states'>,
  mountPath: MountPath | undefined,
): UserDataResource | undefined {
  if (plan.kind !== 'ready') return undefined
  // The mount path is a parameter because the dialog passes the one it gets after mounting the
  // rows, not the one in the choice. Each call generates a new id, so two results for the same
  // answers are different resources.
  return buildNewUserData({ id: UserDataResourceId.generate(), location: model.location, plan, mountPath, keys })
}
