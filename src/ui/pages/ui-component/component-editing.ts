/*
 * Carries the editing of one component: contexts hand shared functions to the fields, and one
 * long-lived closure stores the changes. An edit starts from the latest stored definition, lets
 * the change make a new one, and runs both as a package command. What the command gives back goes
 * to the field edits, and to the history too unless the history itself caused it. What
 * useShownComponent works out, the readable context and the class names used elsewhere, is the
 * naming that useComponentEdits needs.
 */
import { createContext, useContext, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { editUiComponent } from '#core/editing/ui-components/component-commands.ts'
import { ComponentHistory, type HistoryDirection } from '#core/editing/ui-components/component-history.ts'
import { withProposedNames } from '#core/editing/ui-components/default-class-name.ts'
import { withItem } from '#core/editing/ui-components/item-changes.ts'
import { type ComponentEdit, rebaseComponent } from '#core/editing/ui-components/rebase-component.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import type { UiComponentItem } from '#core/model/ui-components/component-item.ts'
import type { UiComponentContext } from '#core/validation/ui-components/component-context.ts'
import { uiComponentContextsOf } from '#core/validation/ui-components/component-faults.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldEdits } from '#ui/pages/resource/field-edits.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { type OtherClasses, otherClassesOf } from './lost-classes.ts'

type ComponentChange = (present: UiComponentDefinition) => UiComponentDefinition
type ItemChange = (present: UiComponentItem) => UiComponentItem

/** What the parts of the page share. Each change counts at once, and a notice tells why one is refused. */
type ComponentEditing = {
  readonly isEditable: boolean
  /** Gives what it did; nothing when it changed nothing. */
  readonly edit: (change: ComponentChange) => ComponentEdit | undefined
  /** Nothing happens to an item that others have deleted. */
  readonly editItem: (itemId: UiComponentItemId, change: ItemChange) => void
  /** Takes the last edit of this page back, or makes it again. */
  readonly restore: (direction: HistoryDirection) => void
}

/**
 * Without a provider nothing is editable, and each of these functions does nothing.
 */
export const ComponentEditingContext = createContext<ComponentEditing>({
  isEditable: false,
  edit: () => undefined,
  editItem() {},
  restore() {},
})

export const useComponentEditing = (): ComponentEditing => useContext(ComponentEditingContext)

/** What the items of the component can read; absent as long as it shows nothing that the package has. */
export const ComponentReadsContext = createContext<UiComponentContext | undefined>(undefined)

/** For what stands only where the component shows something. */
export const useComponentReads = (): UiComponentContext =>
  useContext(ComponentReadsContext) ??
  invariantViolation('Invariant violation: an item is edited of a component that shows nothing')

export const OtherClassesContext = createContext<OtherClasses>(new Map())

export function useShownComponent({ id, target }: UiComponentDefinition) {
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // In the dependencies below, structure stands for the project, so the result is kept while just
  // rows change. Another catalog, package, component id or target makes it anew.
  const { structure } = project
  // biome-ignore lint/correctness/useExhaustiveDependencies: neither follows from the rows of the project
  return useMemo(() => {
    const bound = bindPackage(project, pkg)
    // reads is undefined when no context comes from the target, and changed items then get no
    // proposed names. otherClasses is worked out either way.
    return {
      reads: Result.valueOrUndefined(uiComponentContextsOf({ bound, catalog }).of({ target })),
      otherClasses: otherClassesOf(bound, { id, target }),
    }
  }, [structure, catalog, pkg.id, id, target])
}

type Naming = ReturnType<typeof useShownComponent>

export function useComponentEdits(shown: UiComponentDefinition, naming: Naming) {
  const { pkg, isEditable } = usePackagePage()
  const latest = useRef(naming)
  // Runs after each render, having no dependency list, so that the closure made once below finds
  // the naming of what was drawn last. A layout effect does this before the browser paints.
  useLayoutEffect(() => {
    latest.current = naming
  })
  // The initialiser runs once per mount. The history and the functions thus outlive renders, but
  // stay bound to the package and the component id of the first render; showing another component
  // needs a new mount.
  const [{ fieldEdits, ...edits }] = useState(() => componentEdits(shown, pkg.id, () => latest.current))
  const { edit, editItem, restore } = edits
  // The functions keep their identity, so this value changes with isEditable alone, and an edit
  // does not by itself redraw the readers of the context.
  const editing = useMemo(
    (): ComponentEditing => ({ isEditable, edit, editItem, restore }),
    [isEditable, edit, editItem, restore],
  )
  return { editing, fieldEdits }
}

function componentEdits(shown: UiComponentDefinition, packageId: PackageId, namingOf: () => Naming) {
  // What was typed last may have been stored since the page was drawn.
  const present = () => activeTab()?._project?.getPackage(packageId)?.uiComponents.get(shown.id) ?? shown
  const history = new ComponentHistory()
  // Uses fieldEdits, which is declared further down, so it must not run before that declaration
  // has been reached.
  function put(base: UiComponentDefinition, edited: UiComponentDefinition): ComponentEdit | undefined {
    // Sameness is judged by identity. A change that wants to do nothing has to return the very
    // object it got; an equal copy would be sent as a command.
    if (edited === base) return undefined
    const outcome = runPackageCommand(packageId, editUiComponent({ base, edited }))
    // A refused command gives undefined just as an empty change does, so neither reaches the
    // history.
    if (outcome.kind === 'failure') return undefined
    fieldEdits.add(outcome.value.base, outcome.value.edited)
    return outcome.value
  }
  function edit(change: ComponentChange): ComponentEdit | undefined {
    const base = present()
    const done = put(base, change(base))
    // Recorded here and not in put, because restore goes through put as well; otherwise taking an
    // edit back would itself count as a new edit.
    if (done !== undefined) history.add(done)
    return done
  }
  function restore(direction: HistoryDirection): void {
    const base = present()
    // The step is worked out against the present definition, not the one at the time of the edit,
    // since the component may have changed in between.
    const next = history.step(direction, base)
    if (next !== undefined) put(base, next)
  }
  function editItem(itemId: UiComponentItemId, change: ItemChange): void {
    edit((component) => {
      const item = component.items.get(itemId)
      const next = item && named(change(item), component)
      // Giving back the same component makes put stop early. This covers an item that is gone as
      // well as a change without effect.
      return next === undefined || next === item ? component : withItem(component, next)
    })
  }
  function named(item: UiComponentItem, { items }: UiComponentDefinition): UiComponentItem {
    const { reads, otherClasses } = namingOf()
    if (reads === undefined) return item
    // Read from the component before the change, the stored name of the changed item included. A
    // proposed name counts as taken if it is in this set or in otherClasses.
    const classes = new Set<string>(Array.from(items.values(), ({ componentClassName }) => componentClassName))
    return withProposedNames(item, reads.owner, (name) => classes.has(name) || otherClasses.has(name))
  }
  // Field edits bring a whole definition, so the change ignores what it is given. Going through
  // edit instead of put makes them steps of the history too.
  const fieldEdits = new FieldEdits({ present, put: (next) => edit(() => next), rebase: rebaseComponent })
  return { edit, editItem, restore, fieldEdits }
}
