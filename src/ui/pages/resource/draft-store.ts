/**
 * A resource is edited in a draft: the stored resource with which the edit began, and the edited one. `changedFields`
 * tells in what they differ, field by field of the model, and `rebaseResource` puts exactly that on top of what the
 * project holds now. So a draft follows all that others change below it, an applied edit runs again over a changed
 * folder, and the journal joins edits of one resource into one.
 *
 * `judge-edit.ts` judges the draft beside the stored project. It lists the mistakes of both one by one and strikes out
 * those that are the same; what is left refuses the save. What only a deployment finds is looked for once nobody
 * types, as if the draft were applied. The command refuses nothing, or taking in changes of others would drop a whole
 * edit.
 */

import { createStore, type StoreApi } from 'zustand'
import type { Catalog } from '#core/catalog/catalog.ts'
import { createAgain, subtreeOf } from '#core/editing/resources/deleted-subtree.ts'
import {
  changedFields,
  type EditedResource,
  type ResourceEdit,
  type ResourceField,
  rebaseResource,
  withFieldsOf,
} from '#core/editing/resources/edited-fields.ts'
import type { EditOutcome } from '#core/editing/resources/judge-edit.ts'
import { namedRowsOf, withPresentIds } from '#core/editing/resources/named-rows.ts'
import { applyResourceEdit } from '#core/editing/resources/resource-commands.ts'
import {
  continuedEdit,
  type FollowedEdit,
  followStored,
  rowsOf,
  type TakenOverField,
} from '#core/editing/resources/resource-draft.ts'
import { keysOfReference } from '#core/editing/resources/settle-reference.ts'
import { namesForDraft } from '#core/messages/findings/finding-names.ts'
import { placedLine } from '#core/messages/findings/finding-text.ts'
import type { Package } from '#core/model/packages/package.ts'
import { packageIdAfter } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import type { WordedFinding } from '#core/validation/packages/place-of.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type LateText, lateError } from '#ui/kit/status/error-wording-context.tsx'
import { registerUnsavedSource } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { executePackageCommand } from '#ui/shell/workspace/package-commands.ts'
import { type ShownRefusal, StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { FieldEdits } from './field-edits.ts'

/** A draft belongs to these, never to the address of its page, which two tabs can show. */
type DraftPlace<Resource extends EditedResource> = {
  readonly tabId: string
  readonly packageId: PackageId
  readonly resourceId: Resource['id']
}

export type JudgedEdit<Resource extends EditedResource> = {
  readonly project: Project
  readonly pkg: Package
  readonly catalog: Catalog
  readonly stored: Resource
  readonly edited: Resource
}

/** What differs between resources for master data and for player data. */
export type DraftRules<Resource extends EditedResource, Fault extends object> = {
  readonly storedIn: (pkg: Package, id: Resource['id']) => Resource | undefined
  readonly judge: (edit: JudgedEdit<Resource>) => EditOutcome<Fault>
  readonly findingOf: (fault: Fault, packageId: PackageId, resourceId: Resource['id']) => WordedFinding
  /** The edited resource without what only the draft keeps. */
  readonly withoutHidden: (edit: ResourceEdit<Resource>, catalog: Catalog) => Resource
  readonly renamePackageId: (resource: Resource, oldId: PackageId, newId: PackageId) => Resource
  /** Filled while the package of the shown page gets another id: the page is gone until it is shown under that. */
  readonly moving: { draft?: MovedDraft<Resource> | undefined }
}

type MovedDraft<Resource extends EditedResource> = DraftState<Resource> & { readonly place: DraftPlace<Resource> }

type DraftState<Resource extends EditedResource> = {
  /** Absent while the page shows what is stored. */
  readonly draft?: ResourceEdit<Resource>
  /** What children have taken over since the draft began. */
  readonly takenOver: readonly TakenOverField[]
}

/** The resource as its page shows it. */
export type ShownResource<Resource extends EditedResource> = FollowedEdit<Resource> & {
  /** Absent when somebody else has deleted it. */
  readonly stored?: Resource
  /** As it was stored last, and as the tree names it. */
  readonly known: Resource
}

const NO_FIELDS: readonly never[] = []

/** Holds the edits of one resource until they are applied. It is written at once, also when no page draws. */
export class ResourceDraftStore<Resource extends EditedResource, Fault extends object> {
  readonly state: StoreApi<DraftState<Resource>>
  readonly #place: DraftPlace<Resource>
  readonly #rules: DraftRules<Resource, Fault>
  readonly fieldEdits = new FieldEdits<Resource>({
    present: () => this.#shown()?.resource,
    put: (next) => this.edit(() => next),
    rebase: (edit, present) => rebaseResource({ ...edit, present }),
  })
  /** What the page does to lead to the reasons of a refusal. */
  showRefusal: () => void = () => {}
  /** Names the draft in questions and notices. */
  label = ''
  /** The last package that had the resource. */
  #seenIn: Package
  #unregister: (() => void) | undefined

  constructor(place: DraftPlace<Resource>, rules: DraftRules<Resource, Fault>, seenIn: Package) {
    this.#place = place
    this.#rules = rules
    this.#seenIn = seenIn
    this.state = createStore(() => ({ takenOver: NO_FIELDS }))
  }

  /** Remembers what may be deleted later, and takes out of the draft what others have entered as well or taken over. */
  see(bound: ProjectPackage): void {
    const stored = this.#storedIn(bound.pkg)
    if (stored === undefined) return
    this.#seenIn = bound.pkg
    const state = this.state.getState()
    const { takenOver } = state
    const draft = state.draft && withPresentIds(state.draft, bound)
    const shown = draft && this.shownIn(bound, state)
    if (draft === undefined || shown === undefined) return
    const own = new Set(changedFields({ base: stored, edited: shown.resource }))
    if (shown.takenOver.length === takenOver.length && shown.changed.every((field) => own.has(field))) return
    this.#write(continuedEdit({ ...draft, present: stored }, shown, shown.resource), shown.takenOver)
  }

  /** The draft on top of what the package holds now. */
  shownIn(bound: ProjectPackage, state: DraftState<Resource>): ShownResource<Resource> | undefined {
    const { takenOver } = state
    const draft = state.draft && withPresentIds(state.draft, bound)
    const stored = this.#storedIn(bound.pkg)
    const known = stored ?? this.#storedIn(this.#seenIn)
    if (known === undefined) return undefined
    const followed =
      draft === undefined
        ? { resource: known, changed: NO_FIELDS, contested: NO_FIELDS, takenOver: NO_FIELDS }
        : followStored({ ...draft, present: known }, bound)
    return {
      ...followed,
      known,
      takenOver: [...takenOver, ...followed.takenOver],
      ...(stored !== undefined && { stored }),
    }
  }

  edit(change: (shown: Resource) => Resource): void {
    const shown = this.#shown()
    if (shown === undefined) return
    const next = change(shown.resource)
    if (next === shown.resource) return
    this.fieldEdits.add(shown.resource, next)
    const { draft: held } = this.state.getState()
    const bound = this.#bound()
    const draft = held && bound ? withPresentIds(held, bound) : { base: shown.resource, edited: shown.resource }
    const present = shown.stored ?? draft.base
    this.#write(continuedEdit({ ...draft, present }, shown, next), shown.takenOver)
  }

  /** Takes what others have entered for these fields. */
  takeStored(fields: readonly ResourceField[]): void {
    const stored = this.#shown()?.stored
    if (stored !== undefined) this.edit((shown) => withFieldsOf(shown, stored, fields))
  }

  discard(): void {
    this.#write(undefined, NO_FIELDS)
  }

  /** Puts the draft into the project, or gives the reasons why not, and then leaves everything as it is. */
  apply(): readonly LateText[] | undefined {
    const judged = this.#judged()
    if (judged?.kind !== 'success') return judged?.error
    const command = applyResourceEdit(judged.value)
    return this.#finish(executePackageCommand(this.#place.packageId, command, { resourceEdit: (result) => result }))
  }

  /** The edit as it would be applied, or the reasons why it is refused; nothing without a draft. */
  #judged(): Result<ResourceEdit<Resource>, readonly LateText[]> | undefined {
    const shown = this.#shown()
    const scope = this.#scope()
    if (this.state.getState().draft === undefined || shown === undefined || scope === undefined) return undefined
    const { stored } = shown
    // Only the user can say that a deleted resource shall come back.
    if (stored === undefined) {
      const { label } = this
      return Result.failure([(t) => t('pages:resource.deleted', { name: label })])
    }
    const edited = this.#rules.withoutHidden({ base: stored, edited: shown.resource }, scope.catalog)
    const outcome = this.#rules.judge({ ...scope, stored, edited })
    if (outcome.kind === 'schemaFailure') return Result.failure([lateError(outcome.cause)])
    if (outcome.kind === 'bindingFailure')
      return Result.failure(outcome.errors.map((fault) => this.#wordFault(fault, edited)))
    return Result.success({ base: stored, edited })
  }

  #wordFault(fault: Fault, edited: Resource): LateText {
    const { packageId, resourceId } = this.#place
    const finding = this.#rules.findingOf(fault, packageId, resourceId)
    return (_, { names }) => placedLine(finding, namesForDraft(names, edited), 'subject')
  }

  /** After a deletion: the resource with its draft, and all that stood below it. */
  createAgain(): readonly LateText[] | undefined {
    const shown = this.#shown()
    const scope = this.#scope()
    if (shown === undefined || scope === undefined) return undefined
    const subtree = subtreeOf(shown.resource, this.#seenIn)
    return this.#finish(executePackageCommand(scope.pkg.id, createAgain(subtree)))
  }

  #finish(outcome: Result<unknown, ShownRefusal | StoreMutationError>): readonly LateText[] | undefined {
    if (outcome.kind === 'failure') return [lateError(StoreMutationError.mapCommandFailure(outcome.error))]
    this.discard()
    return undefined
  }

  /** The page is there, with the draft that it had before its package got another id. */
  open(): void {
    const { moving } = this.#rules
    const { draft: moved } = moving
    const { tabId, packageId, resourceId } = this.#place
    moving.draft = undefined
    const isSame = moved?.place.packageId === packageId && moved.place.resourceId === resourceId
    if (isSame && moved.place.tabId === tabId) this.#write(moved.draft, moved.takenOver)
  }

  /** The page is gone. */
  close(): void {
    this.#unregister?.()
    this.#unregister = undefined
    const { draft, takenOver } = this.state.getState()
    const renames = useWorkspaceStore.getState().tabs.get(this.#place.tabId)?.packageIdChanges ?? []
    const packageId = packageIdAfter(renames, this.#place.packageId)
    if (draft === undefined || packageId === this.#place.packageId) return
    const moved = (resource: Resource) =>
      renames.reduce((current, { oldId, newId }) => this.#rules.renamePackageId(current, oldId, newId), resource)
    this.#rules.moving.draft = {
      place: { ...this.#place, packageId },
      draft: { base: moved(draft.base), edited: moved(draft.edited) },
      takenOver,
    }
  }

  #storedIn(pkg: Package): Resource | undefined {
    return this.#rules.storedIn(pkg, this.#place.resourceId)
  }

  #scope(): (Pick<JudgedEdit<Resource>, 'project' | 'pkg'> & { readonly catalog: Catalog }) | undefined {
    const project = useWorkspaceStore.getState().tabs.get(this.#place.tabId)?._project ?? undefined
    const pkg = project?.getPackage(this.#place.packageId)
    return project && pkg && { project, pkg, catalog: useCatalogStore.getState().catalog }
  }

  #shown(): ShownResource<Resource> | undefined {
    const bound = this.#bound()
    return bound && this.shownIn(bound, this.state.getState())
  }

  #bound(): ProjectPackage | undefined {
    const scope = this.#scope()
    return scope && requirePackageRevision(scope.project, scope.pkg)
  }

  #write(draft: ResourceEdit<Resource> | undefined, takenOver: readonly TakenOverField[]): void {
    const scope = this.#scope()
    const bound = this.#bound()
    const found = draft &&
      scope &&
      bound && {
        rows: rowsOf(draft.edited, scope.pkg),
        keys: keysOfReference(draft.edited, { bound, catalog: scope.catalog }),
        namedRows: namedRowsOf(draft, bound),
      }
    this.state.setState({ draft: draft && { ...draft, ...found }, takenOver })
    if (draft === undefined) this.close()
    else this.#unregister ??= this.#register()
  }

  #register(): () => void {
    const { tabId, packageId, resourceId } = this.#place
    const label = () => this.label
    return registerUnsavedSource({
      sourceId: `${tabId}/${packageId}/${resourceId}`,
      packageId,
      get label() {
        return label()
      },
      discard: () => this.discard(),
      apply: () => this.apply(),
      refusal: () => {
        const judged = this.#judged()
        return judged?.kind === 'failure' ? judged.error : undefined
      },
      show: () => this.showRefusal(),
    })
  }
}
