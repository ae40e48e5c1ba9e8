import type { Catalog } from '#core/catalog/catalog.ts'
import {
  areKeysOpen,
  withAction,
  withNamedParameters,
  withOutputResource,
  withoutOutputResource,
} from '#core/editing/action-transforms/start-output.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import type { ActionTransformOutput } from '#core/model/action-transforms/transform-output.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { KvxActionName } from '#core/values/names/catalog-names.ts'
import { isNamedBy, onlyFullestOf, requestResourcesOf } from '#ui/pages/master-data-grid/panes/request-resources.ts'
import { keysOf } from '#ui/pages/master-data-resource/actions/request-keys.ts'

type OutputOf<Kind extends ActionTransformOutput['kind']> = Extract<ActionTransformOutput, { readonly kind: Kind }>

/** The transform with the output changed, unless something else stands at its position by now. */
export function withChangedOutput<Kind extends ActionTransformOutput['kind']>(
  transform: ActionTransform,
  { index, kind }: { readonly index: number; readonly kind: Kind },
  change: (stored: OutputOf<Kind>) => OutputOf<Kind>,
): ActionTransform {
  const isOfKind = (output: ActionTransformOutput | undefined): output is OutputOf<Kind> => output?.kind === kind
  const stored = transform.outputs[index]
  return isOfKind(stored) ? withOutput(transform, index, change(stored)) : transform
}

/** The transform with another output at the position; without one it goes. */
export const withOutput = (
  transform: ActionTransform,
  index: number,
  output: ActionTransformOutput | undefined,
): ActionTransform => ({
  ...transform,
  outputs: transform.outputs.toSpliced(index, 1, ...(output === undefined ? [] : [output])),
})

type ActionChoice = {
  readonly actionName: KvxActionName
  readonly project: Project
  /** That has the transform. */
  readonly pkg: Package
  readonly catalog: Catalog
}

/**
 * The transform with another action at the position. Its resource stays where the new action can take keys from it too;
 * else it gets the only one that fills in most of them, as long as nobody has decided about these fields.
 */
export function withChosenAction(transform: ActionTransform, index: number, choice: ActionChoice): ActionTransform {
  const { actionName, pkg, catalog } = choice
  const stored = transform.outputs[index]
  if (stored?.kind !== 'direct') return transform
  const { resourceRef } = stored
  const offered = requestResourcesOf(choice)
  const keepsResource = resourceRef !== undefined && offered.some((each) => isNamedBy(resourceRef, each, pkg.id))
  const changed = withNamedParameters(
    withAction(keepsResource ? stored : withoutOutputResource(stored), actionName, catalog),
    transform,
    catalog,
  )
  const edited = withOutput(transform, index, changed)
  const only = onlyFullestOf(offered)
  const keys = only && keysOf(only, pkg.id)
  return keys !== undefined && areKeysOpen(changed, keys) ? withOutputResource(edited, index, keys) : edited
}
