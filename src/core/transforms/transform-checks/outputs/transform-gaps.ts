/*
 * Lists what a transform still lacks before its requests are complete. A first pass reads the
 * outputs as they are written and finds missing choices and rows without a source. A second pass
 * expands the transform, plans the request of each expanded entry and asks which required fields
 * of the action stay unfilled. Both passes label their gaps with an output index, by which the two
 * lists are merged at the end.
 */
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import type { ExpandedOutput } from '#core/transforms/requests/delegation-materialisation.ts'
import { missingRequestFields } from '#core/transforms/requests/missing-request-fields.ts'
import { plan } from '#core/transforms/requests/request-building.ts'
import type { TransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'
import {
  createMutableStructuredValue,
  normalizeStructuredValue,
  setNestedValue,
} from '#core/values/json/structured-value.ts'
import { type BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'

/** What an output still lacks, so that nothing is sent without a word. */
export type TransformGap = { readonly outputIndex: number } & (
  | { readonly kind: 'outputMissing' | 'actionMissing' | 'transformMissing' }
  | {
      readonly kind: 'sourceParameterMissing' | 'requiredFieldMissing'
      readonly requestParameter: BindingParameterPath
    }
)

/** In the order of the outputs. Those of called transforms count as far as the call decides about them. */
export function collectTransformGaps(
  target: VisibleTransform,
  context: TransformValidationContext,
): readonly TransformGap[] {
  // There is no output to point at, so index 0 stands for the place of the first one.
  if (target.transform.outputs.length === 0) return [{ outputIndex: 0, kind: 'outputMissing' }]
  const unfinished = target.transform.outputs.flatMap((output, outputIndex): readonly TransformGap[] => {
    if (output.kind === 'delegation') {
      // Just the choice of the target is judged here. Gaps inside the called transform come from
      // the expansion below.
      return output.invocation.target.kind === 'unselected' ? [{ outputIndex, kind: 'transformMissing' }] : []
    }
    if (!ActionTransformDirectOutput.isConfigured(output)) return [{ outputIndex, kind: 'actionMissing' }]
    return output.parameterMappings
      .filter(isWithoutSource)
      .map(({ parameterName }) => ({ outputIndex, kind: 'sourceParameterMissing', requestParameter: parameterName }))
  })
  const incomplete = context.resolution.expand(target).entries.flatMap(({ outputIndex, ...expanded }) =>
    missingFieldsOf(expanded, context).map(
      (requestParameter): TransformGap => ({
        outputIndex,
        kind: 'requiredFieldMissing',
        requestParameter,
      }),
    ),
  )
  // The sort is stable, so within one output the gaps of the first pass stay ahead of the required
  // fields. Indexes 0, 2 from the first and 0, 1 from the second end up as 0, 0, 1, 2.
  return [...unfinished, ...incomplete].sort((a, b) => a.outputIndex - b.outputIndex)
}

const isWithoutSource = (mapping: OutputParameterMapping): boolean =>
  (mapping.kind === 'parameter' && mapping.sourceParameter === undefined) ||
  (mapping.kind === 'placeholder' && mapping.value === '')

/** The required fields that no row can fill. */
function missingFieldsOf(
  expanded: ExpandedOutput,
  { catalog }: TransformValidationContext,
): readonly BindingParameterPath[] {
  const requestPlan = plan(expanded)
  if (requestPlan.kind === 'unbuildable') return []
  const entry = catalog.getTransactionActionEntry(requestPlan.actionName)
  const slots = entry && catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  // An action that the catalog does not know leaves `slots` undefined and is treated like a failed
  // resolution: required fields are unknown, so none is reported.
  if (slots?.kind !== 'success') return []
  const request = createMutableStructuredValue()
  const openPaths: ValuePath[] = []
  // Static values are entered as they are. Other rows get null to hold their place, and their path
  // is noted as open. A static `count` of 5 and a parameter for `itemId` give `{ count: 5, itemId:
  // null }` with `itemId` open, so that its null is not taken for the final value.
  for (const { mapping, path } of requestPlan.slots) {
    const isFixed = mapping.kind === 'static'
    setNestedValue(request, path.segments, isFixed ? mapping.value : null)
    if (!isFixed) openPaths.push(ValuePath.fromPropertyPath(path))
  }
  const known = normalizeStructuredValue(request, 'the fixed part of a request')
  return missingRequestFields(known, slots.value, openPaths)
}
