import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import {
  decideMountOption,
  MOUNT_PATH_NONE_KEY,
  resolveMountPathOptions,
} from '#core/editing/bindings/mount-options.ts'
import type { CreateLocation } from '#core/editing/resources/create/create-location.ts'
import { judgeNewResource } from '#core/editing/resources/create/judge-new-resource.ts'
import { chosenKeys, type KeyStates, ownKeysOf, proposeKeys } from '#core/editing/resources/create/key-proposals.ts'
import { buildNewResource } from '#core/editing/resources/create/new-resource.ts'
import { offeredModelsAt } from '#core/editing/resources/create/offered-models.ts'
import { proposeRows } from '#core/editing/resources/create/propose-rows.ts'
import type { Language } from '#core/messages/language.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import type { KeyFault } from './key-choices.ts'
import { keyOfEntry, modelEntryOf } from './model-search.ts'

export type NewMasterDataAnswers = {
  readonly model: string
  /** As proposed until somebody chooses. */
  readonly type: string | null
  /** Only what differs from the proposal. */
  readonly keys: KeyStates
}

export type NewMasterData = ReturnType<typeof newMasterData>

type Asked = {
  readonly request: Omit<PackageDialogRequest<'masterDataResource'>, 'kind'>
  readonly project: Project
  readonly pkg: Package
  readonly catalog: Catalog
  readonly language: Language
  /** The project when the dialog opened: whoever has read a proposal gets that one, whatever others change meanwhile. */
  readonly projectThen?: Project
}

/** What there is to ask at a place, and what the answers come to. */
export function newMasterData({ request, project, pkg, catalog, language, projectThen = project }: Asked) {
  const { location: place, service, modelName, wantedName } = request
  const isRoot = place.kind === 'root'
  const offered = Result.valueOrUndefined(offeredModelsAt(place, { pkg, catalog })) ?? []
  const entries = offered.map((model) => modelEntryOf(model, language))
  const mounts = resolveMountPathOptions(project, pkg)
  const bound = requirePackage(project, pkg.id)
  const above = resourcesAbove(place, pkg)
  const mountPathAbove = above[0] && pkg.masterDataResources.resolveEffectiveMountPath(above[0])
  // An action is about the rows of the resource that it belongs to.
  const asksForRows = !isRoot && !offered.every(({ model }) => model.isTransactionValueModel)

  const entryOf = (key: string) => entries.find((candidate) => keyOfEntry(candidate) === key)
  const proposedRows = (key: string) => {
    const entry = entryOf(key)
    return (
      entry && proposeRows({ project: projectThen, packageId: pkg.id, catalog, place, model: entry.model, wantedName })
    )
  }
  const typeOf = ({ model, type }: NewMasterDataAnswers) => type ?? proposedRows(model)?.type.key ?? MOUNT_PATH_NONE_KEY
  const wanted = entries.filter(
    ({ service: each, model }) => each.serviceName === service && (isRoot || model.name === modelName),
  )
  const [best] = isRoot || wanted.length > 0 ? wanted : entries
  const firstModel = best === undefined ? '' : keyOfEntry(best)

  const choiceOf = (answers: NewMasterDataAnswers) => {
    const entry = entryOf(answers.model)
    if (entry === undefined) return undefined
    const { model } = entry
    const { location } = model
    const keys = ownKeysOf(catalog, location)
    const decision = decideMountOption(typeOf(answers), mounts)
    const mountPath = 'mountPath' in decision ? decision.mountPath : undefined
    const read = mountPath ?? mountPathAbove
    const properties = read && getUICompatibleMountPropertiesPerKey({ bound, mountPath: read, catalog, location, keys })
    const proposed = proposeKeys({ keys, location, structure: project.structure, above, properties, wantedName })
    const states = chosenKeys(proposed, answers.keys, properties)
    return { model, keys, decision, mountPath, properties, states }
  }
  /** Nothing while a key is undecided. */
  const build = ({ model, states }: NewMasterDataChoice, mountPath: MountPath | undefined) =>
    buildNewResource({ catalog, place, location: model.location, mountPath, mountPathAbove, keys: states })

  return {
    entries,
    firstModel,
    above: above[0],
    asksForRows,
    // Entries of a list come from rows; a type is only proposed where there is no doubt about it.
    asksFirstForType:
      asksForRows &&
      wantedName === undefined &&
      mountPathAbove === undefined &&
      place.kind !== 'directChild' &&
      proposedRows(firstModel)?.isUnsure !== false,
    typeOf,
    choiceOf,
    build,
    /** Why the keys are not right yet. */
    keyFaultOf(answers: NewMasterDataAnswers): KeyFault | undefined {
      const choice = choiceOf(answers)
      if (choice === undefined) return undefined
      const built = build(choice, choice.mountPath)
      if (built === undefined) return { kind: 'missingKey' }
      const outcome = Result.valueOrUndefined(judgeNewResource(built, { project, pkg, catalog }))
      if (outcome?.kind !== 'bindingFailure') return undefined
      const subject = { kind: 'masterDataResource', packageId: pkg.id, resourceId: built.resource.id } as const
      return {
        kind: 'unfit',
        findings: outcome.errors.map((source) => ({ family: 'masterData', subject, source })),
      }
    },
  }
}

type NewMasterDataChoice = { readonly model: ModelCatalog; readonly states: KeyStates }

/** From the one below which the new resource is to stand to its root. */
function resourcesAbove(place: CreateLocation, { masterDataResources }: Package): readonly MasterDataResource[] {
  if (place.kind === 'root') return []
  const id = place.kind === 'intermediateArrayChild' ? place.intermediate.parentResourceId : place.parentResourceId
  const parent = masterDataResources.get(id)
  return parent === undefined ? [] : selfAndAncestors(masterDataResources, parent)
}
