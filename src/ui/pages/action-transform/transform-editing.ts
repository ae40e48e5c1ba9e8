/*
 * Gives the parts of a transform page one shared way to read the transform and to change it.
 * useTransformEditing builds the value for TransformEditingContext, and useEditing reads it. A
 * change is a function from the present transform to the next: run applies it to the latest stored
 * state, executes a package command and, on success, records the step in fieldEdits, which in turn
 * puts states back through run.
 */
import { createContext, useContext, useMemo, useState } from 'react'
import { rebaseTransform } from '#core/editing/action-transforms/rebase-transform.ts'
import { TransformResourceImports } from '#core/editing/action-transforms/resource-imports.ts'
import { editActionTransform } from '#core/editing/action-transforms/transform-commands.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { ActionTransformId, type PackageId } from '#core/values/names/identifiers.ts'
import { ActionTransformName } from '#core/values/names/names.ts'
import { type LateText, refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldEdits } from '#ui/pages/resource/field-edits.ts'
import { type CommandOptions, reportCommand } from '#ui/shell/hooks/use-package-command.ts'
import { executePackageCommand } from '#ui/shell/workspace/package-commands.ts'
import { activeTab } from '#ui/shell/workspace/workspace-store.ts'
import { useResourceImports } from './use-resource-imports.ts'

/**
 * The argument is the transform as stored when the change runs. A change must build on it, for a
 * transform captured at render may be out of date and would undo what was stored since.
 */
type TransformChange = (present: ActionTransform) => ActionTransform

/** What the parts of the page share. Each change counts at once. */
type TransformEditing = {
  /**
   * The transform as drawn, meant for display; edits start from the stored one instead.
   */
  readonly transform: ActionTransform
  readonly isEditable: boolean
  /** The resources that its outputs can name. */
  readonly imports: TransformResourceImports
  /**
   * Adding a step is left out of what is shared, because run records the steps itself.
   */
  readonly fieldEdits: Pick<FieldEdits<ActionTransform>, 'begin' | 'takeBack'>
  /** A notice tells why a change is refused. */
  readonly edit: (change: TransformChange) => void
  /** Gives the reason, for the field that has asked. */
  readonly tryEdit: (change: TransformChange) => LateText | undefined
}

/**
 * Without a provider above, a reader gets this inert value: nothing is editable, edit drops the
 * change, and tryEdit returns undefined, as it does when there is no reason to give.
 */
export const TransformEditingContext = createContext<TransformEditing>({
  transform: {
    id: ActionTransformId.trusted(''),
    name: ActionTransformName.trusted(''),
    category: 'acquire',
    parameters: ActionTransformParameterCollection.empty(),
    outputs: [],
    importedResourceRefs: [],
  },
  isEditable: false,
  imports: new TransformResourceImports({
    importedResourceRefs: [],
    localResources: [],
    dependencyResourceOptions: [],
  }),
  fieldEdits: { begin() {}, takeBack: () => false },
  edit: () => {},
  tryEdit: () => undefined,
})

export const useEditing = (): TransformEditing => useContext(TransformEditingContext)

export function useTransformEditing(transform: ActionTransform): TransformEditing {
  const { pkg, isEditable } = usePackagePage()
  // The initializer runs once per mount, so run and fieldEdits keep their identity and the
  // recorded steps outlive renders. They are also bound to the id and package of the first
  // transform: showing another one needs a new mount.
  const [{ run, fieldEdits }] = useState(() => transformEdits(transform, pkg.id))
  const imports = useResourceImports(transform)
  return useMemo(
    () => ({
      transform,
      isEditable,
      imports,
      fieldEdits,
      edit: (change) => {
        run(change)
      },
      // The refusal goes back to the caller, so the command is reported silently.
      tryEdit(change) {
        return refusalOf(run(change, { silent: true }))
      },
    }),
    [transform, isEditable, imports, fieldEdits, run],
  )
}

/**
 * Looks the transform up by its id on each call, and falls back to the one first shown when the
 * tab, its project, the package or the transform is not found.
 */
function transformEdits(shown: ActionTransform, packageId: PackageId) {
  // What was typed last may have been stored since the page was drawn.
  const present = () => activeTab()?._project?.getPackage(packageId)?.actionTransforms.get(shown.id) ?? shown
  function run(change: TransformChange, options?: CommandOptions) {
    // Read once, so that the change and the command start from the same base. A second read could
    // already give another transform.
    const base = present()
    const command = editActionTransform({ base, edited: change(base) })
    const executed = executePackageCommand(packageId, command, { transformEdit: (result) => result })
    const outcome = reportCommand(executed, options)
    // Only a change that went through is recorded, with the base and the edited state that the
    // command gave back.
    if (outcome.kind === 'success') fieldEdits.add(outcome.value.base, outcome.value.edited)
    return outcome
  }
  // run and fieldEdits need each other. run reads this constant only when it is called, so it may
  // be declared first but must not be called before this line has finished.
  const fieldEdits = new FieldEdits({ present, put: (next) => run(() => next), rebase: rebaseTransform })
  return { run, fieldEdits }
}

/** As findings name an output. */
export const outputScope = (index: number): string => `output/${index}`
