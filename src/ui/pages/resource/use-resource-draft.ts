import { useCallback, useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { canCreateAgain } from '#core/editing/resources/deleted-subtree.ts'
import type { EditedResource, ResourceField } from '#core/editing/resources/edited-fields.ts'
import type { EditOutcome } from '#core/editing/resources/judge-edit.ts'
import type { TakenOverField } from '#core/editing/resources/resource-draft.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { type Computation, useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type DraftRules, type JudgedEdit, ResourceDraftStore, type ShownResource } from './draft-store.ts'
import type { FieldEdits } from './field-edits.ts'

/** A resource on its page, with edits that are not in the project yet. */
export type ResourceDraft<Resource extends EditedResource, Fault extends object> = {
  /** As it is shown: the stored resource with what the draft changes. */
  readonly resource: Resource
  /** Names it as the tree does: by what is stored. */
  readonly label: string
  readonly isDirty: boolean
  readonly changed: readonly ResourceField[]
  /** What others have changed as well. The draft keeps its own values until `takeStored` is called. */
  readonly contested: readonly ResourceField[]
  /** What has left the draft, because a child fills it now. */
  readonly takenOver: readonly TakenOverField[]
  /** There when somebody else has deleted the resource; "lost" when its parent is gone as well. */
  readonly deletion?: 'canCreateAgain' | 'lost'
  /** What a save would apply; undefined while nothing is changed. */
  readonly pending: JudgedEdit<Resource> | undefined
  /** What a save would say to that. */
  readonly outcome: Computation<EditOutcome<Fault>>
  readonly edit: (change: (shown: Resource) => Resource) => void
  readonly fieldEdits: FieldEdits<Resource>
  readonly takeStored: (fields: readonly ResourceField[]) => void
  /** Gives the reasons when the draft is refused, and leaves everything as it is. */
  readonly apply: () => readonly LateText[] | undefined
  readonly createAgain: () => readonly LateText[] | undefined
  /** Told what leads to the reasons of a refusal; gives back what ends that. */
  readonly onShowRefusal: (show: () => void) => () => void
  readonly discard: () => void
}

/**
 * Holds the draft of a page for tab, package and resource, and asks before it is lost.
 */
export function useResourceDraft<Resource extends EditedResource, Fault extends object>(
  resourceId: Resource['id'],
  rules: DraftRules<Resource, Fault>,
): ResourceDraft<Resource, Fault> {
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const store = useDraftStore(resourceId, rules)
  const state = useStore(store.state)
  const bound = requirePackageRevision(project, pkg)
  const { resource, known, stored, changed, contested, takenOver } = requireShown(
    useMemo(() => store.shownIn(bound, state), [store, bound, state]),
  )

  const { label } = useCatalogDisplayLabel(pkg.id)(known)
  useLayoutEffect(() => {
    store.see(bound)
    store.label = label
  })

  const isChanged = changed.length > 0
  const pending = useMemo(
    () => (isChanged && stored ? { project, pkg, catalog, stored, edited: resource } : undefined),
    [isChanged, project, pkg, catalog, stored, resource],
  )
  const [outcomes] = useState(() => new WeakMap<JudgedEdit<Resource>, EditOutcome<Fault>>())
  const outcome = useScheduledComputation(
    pending,
    useCallback((edit: JudgedEdit<Resource>) => cachedCompute(outcomes, edit, rules.judge), [outcomes, rules]),
    { peek: useCallback((edit: JudgedEdit<Resource>) => outcomes.get(edit), [outcomes]), priority: true },
  )
  const actions = useMemo(
    () => ({
      edit: store.edit.bind(store),
      fieldEdits: store.fieldEdits,
      takeStored: store.takeStored.bind(store),
      apply: store.apply.bind(store),
      createAgain: store.createAgain.bind(store),
      onShowRefusal(show: () => void) {
        store.showRefusal = show
        return () => {
          store.showRefusal = () => {}
        }
      },
      discard: store.discard.bind(store),
    }),
    [store],
  )
  return {
    ...actions,
    resource,
    label,
    isDirty: state.draft !== undefined,
    changed,
    contested,
    takenOver,
    pending,
    outcome,
    ...(stored === undefined && { deletion: canCreateAgain(resource, pkg) ? 'canCreateAgain' : 'lost' }),
  }
}

function useDraftStore<Resource extends EditedResource, Fault extends object>(
  resourceId: Resource['id'],
  rules: DraftRules<Resource, Fault>,
): ResourceDraftStore<Resource, Fault> {
  const { tabId, pkg } = usePackagePage()
  const place = `${tabId}/${pkg.id}/${resourceId}`
  const newStore = () => ({
    place,
    store: new ResourceDraftStore({ tabId, packageId: pkg.id, resourceId }, rules, pkg),
  })
  const [held, setHeld] = useState(newStore)
  const present = held.place === place ? held : newStore()
  if (present !== held) setHeld(present)
  const { store } = present
  useLayoutEffect(() => {
    store.open()
    return () => store.close()
  }, [store])
  return store
}

const requireShown = <Resource extends EditedResource>(
  shown: ShownResource<Resource> | undefined,
): ShownResource<Resource> =>
  shown ?? invariantViolation('Invariant violation: the page of a resource is drawn without that resource')
