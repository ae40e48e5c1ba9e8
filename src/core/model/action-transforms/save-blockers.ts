import { addedTexts, matchOccurrences } from '#core/values/collections/occurrence-matching.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { ActionTransform } from './action-transform.ts'
import { OutputParameterMapping } from './output-mapping.ts'
import type { ActionTransformOutput } from './transform-output.ts'
import { ActionTransformStructuralIssue, type SaveBlockingIssue } from './transform-structure.ts'

/** What issues are counted in: the parameters of a transform, or what one of its outputs fills. */
type StructuralFacts = {
  /** Of a transform its parameters, of a delegation those that it fills. */
  readonly parameterNames: readonly string[]
  readonly mappings: readonly OutputParameterMapping[]
}

/**
 * The issues that keep an edited transform from being saved. An output that needs no saving issue but those of an
 * output which it can have come from is as good as that one was.
 */
export function introducedTransformSaveBlockers(
  previous: ActionTransform,
  edited: ActionTransform,
  issues: readonly ActionTransformStructuralIssue[],
): readonly SaveBlockingIssue[] {
  const blocking = issues.filter(ActionTransformStructuralIssue.blocksSave)
  const before = previous.outputs.map((output) => DomainFingerprint.canonicalize(output))
  const after = edited.outputs.map((output) => DomainFingerprint.canonicalize(output))
  const replaced = addedTexts(after, before).map(({ index }) => index)
  const changed = addedTexts(before, after)
    .map(({ index }) => ({
      output: edited.outputs[index],
      issues: blocking.filter((issue) => 'outputIndex' in issue && issue.outputIndex === index),
    }))
    .filter((output) => output.issues.length > 0)
  const origins = matchOccurrences(
    changed.map((next) => replaced.filter((index) => isOriginOf(previous.outputs[index], next.output, next.issues))),
  )
  return [
    ...blocking.filter(
      (issue) => !('outputIndex' in issue) && isIntroducedStructuralIssue(issue, factsOf(previous), factsOf(edited)),
    ),
    ...changed.flatMap((output, position) => (origins[position] === undefined ? output.issues : [])),
  ]
}

function isIntroducedStructuralIssue(
  issue: SaveBlockingIssue,
  previous: StructuralFacts,
  edited: StructuralFacts,
): boolean {
  const isMoreOften = (isMeant: (mapping: OutputParameterMapping) => boolean) =>
    edited.mappings.filter(isMeant).length > previous.mappings.filter(isMeant).length
  const wasMapped = (path: string) => previous.mappings.some(({ parameterName }) => parameterName === path)
  switch (issue.code) {
    case 'duplicateParameterName':
      return isNamedMoreOften(issue.parameterName, previous, edited)
    case 'duplicateDelegationTargetParameter':
      return isNamedMoreOften(issue.targetParameter, previous, edited)
    case 'duplicateOutputParameterName': {
      const field = OutputParameterMapping.fieldKey(issue)
      const writesField = (mapping: OutputParameterMapping) => OutputParameterMapping.fieldKey(mapping) === field
      return (
        isMoreOften(writesField) ||
        edited.mappings
          .filter(writesField)
          .some((writer) => isMoreOften(({ parameterName }) => parameterName === writer.parameterName))
      )
    }
    case 'arrayIndexNotOnFirstStep':
      return isMoreOften(({ parameterName }) => parameterName === issue.parameterName)
    case 'resourceKeyNestedPath':
      return isMoreOften(({ kind, parameterName }) => kind === 'resourceKey' && parameterName === issue.parameterName)
    case 'conflictingOutputParameterPath':
      return !wasMapped(issue.parentPath) || !wasMapped(issue.childPath)
    case 'conflictingOutputParameterContainerShape':
      return !wasMapped(issue.arrayPath) || !wasMapped(issue.objectPath)
    default:
      return assertNever(issue)
  }
}

/** Whether the output can have been edited into the other one without gaining one of its issues. */
const isOriginOf = (
  output: ActionTransformOutput | undefined,
  edited: ActionTransformOutput | undefined,
  issues: readonly SaveBlockingIssue[],
): boolean =>
  output !== undefined &&
  output.kind === edited?.kind &&
  !issues.some((issue) => isIntroducedStructuralIssue(issue, factsOfOutput(output), factsOfOutput(edited)))

const factsOf = ({ parameters }: ActionTransform): StructuralFacts => ({
  parameterNames: Array.from(parameters, ({ name }) => name),
  mappings: [],
})

const factsOfOutput = (output: ActionTransformOutput): StructuralFacts =>
  output.kind === 'direct'
    ? { parameterNames: [], mappings: output.parameterMappings }
    : { parameterNames: output.invocation.arguments.map(({ parameterName }) => parameterName), mappings: [] }

function isNamedMoreOften(name: string, previous: StructuralFacts, edited: StructuralFacts): boolean {
  const count = ({ parameterNames }: StructuralFacts) => parameterNames.filter((other) => other === name).length
  return count(edited) > count(previous)
}
