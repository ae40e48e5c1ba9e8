import type { TransformParameterName } from '#core/values/names/names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import type { ActionTransform } from './action-transform.ts'
import { OutputParameterMapping } from './output-mapping.ts'
import { type ConditionStructuralIssue, TransformCondition } from './transform-condition.ts'
import {
  ActionTransformDirectOutput,
  type ActionTransformOutput,
  type DelegationParameterBinding,
} from './transform-output.ts'
import type { ActionTransformParameterCollection } from './transform-parameter.ts'

/** What an issue of an output tells besides the output. */
type OutputIssueFields = {
  readonly duplicateDelegationTargetParameter: { readonly targetParameter: TransformParameterName }
  readonly unsetDelegationParameterBindingSource: { readonly targetParameter: TransformParameterName }
  readonly unknownDelegationParameterBindingSource: {
    readonly targetParameter: TransformParameterName
    readonly sourceParameter: TransformParameterName
  }
  readonly duplicateOutputParameterName: { readonly parameterName: BindingParameterPath }
  readonly arrayIndexNotOnFirstStep: { readonly parameterName: BindingParameterPath }
  readonly resourceKeyNestedPath: { readonly parameterName: BindingParameterPath }
  readonly conflictingOutputParameterPath: {
    readonly parentPath: BindingParameterPath
    readonly childPath: BindingParameterPath
  }
  readonly conflictingOutputParameterContainerShape: {
    readonly arrayPath: BindingParameterPath
    readonly objectPath: BindingParameterPath
  }
  readonly unknownSourceParameter: {
    readonly sourceParameter: TransformParameterName
    /** The field that takes it. */
    readonly parameterName: BindingParameterPath
  }
  /** An output without an action has no request yet whose keys could be meant. */
  readonly resourceKeyWithoutRef: { readonly parameterName: BindingParameterPath; readonly isActionSelected: boolean }
}

type OutputIssue = {
  [Code in keyof OutputIssueFields]: { readonly code: Code } & OutputIssueFields[Code]
}[keyof OutputIssueFields]

type ConditionIssue = ConditionStructuralIssue & { readonly conditionIndex: number }

/** What is wrong with a transform by itself, whatever the catalog and other transforms say. */
export type ActionTransformStructuralIssue =
  | { readonly code: 'duplicateParameterName'; readonly parameterName: TransformParameterName }
  | ((OutputIssue | ConditionIssue) & { readonly outputIndex: number })

const BLOCKS_SAVE = {
  duplicateParameterName: true,
  duplicateDelegationTargetParameter: true,
  duplicateOutputParameterName: true,
  arrayIndexNotOnFirstStep: true,
  resourceKeyNestedPath: true,
  conflictingOutputParameterPath: true,
  conflictingOutputParameterContainerShape: true,
  unsetDelegationParameterBindingSource: false,
  unknownDelegationParameterBindingSource: false,
  unknownSourceParameter: false,
  numericConditionOnNonNumeric: false,
  conditionValueMismatch: false,
  resourceKeyWithoutRef: false,
} as const satisfies Record<ActionTransformStructuralIssue['code'], boolean>

type SaveBlockingCode = {
  [Code in keyof typeof BLOCKS_SAVE]: (typeof BLOCKS_SAVE)[Code] extends true ? Code : never
}[keyof typeof BLOCKS_SAVE]

/** No edit may add such an issue; those that a stored transform has may stay. */
export type SaveBlockingIssue = Extract<ActionTransformStructuralIssue, { readonly code: SaveBlockingCode }>

export const ActionTransformStructuralIssue = {
  blocksSave: (issue: ActionTransformStructuralIssue): issue is SaveBlockingIssue => BLOCKS_SAVE[issue.code],
}

/** A condition on a text that its enum lacks can be evaluated all the same; whatever else is wrong stops an output. */
export const actionTransformStructuralSeverity = (issue: ActionTransformStructuralIssue): 'error' | 'warning' =>
  issue.code === 'conditionValueMismatch' && issue.issue.reason === 'notEnumValue' ? 'warning' : 'error'

/** Issues of the parameters first, then those of each output. */
export const collectTransformStructuralIssues = ({
  parameters,
  outputs,
}: Pick<ActionTransform, 'parameters' | 'outputs'>): readonly ActionTransformStructuralIssue[] => [
  ...repeated(Array.from(parameters, ({ name }) => name)).map((parameterName) => ({
    code: 'duplicateParameterName' as const,
    parameterName,
  })),
  ...outputs.flatMap((output, outputIndex) => outputIssues(output, parameters, outputIndex)),
]

const collectParameterBindingReferenceErrors = (
  bindings: readonly DelegationParameterBinding[],
  parameters: ActionTransformParameterCollection,
  outputIndex: number,
): readonly ActionTransformStructuralIssue[] =>
  bindings.flatMap(({ parameterName: targetParameter, source }): ActionTransformStructuralIssue[] => {
    if (source.kind === 'static') return []
    const { sourceParameter } = source
    if (sourceParameter === undefined) {
      return [{ code: 'unsetDelegationParameterBindingSource', outputIndex, targetParameter }]
    }
    if (parameters.hasName(sourceParameter)) return []
    return [{ code: 'unknownDelegationParameterBindingSource', outputIndex, targetParameter, sourceParameter }]
  })

const collectConditionStructuralErrors = (
  conditions: readonly TransformCondition[],
  parameters: ActionTransformParameterCollection,
  outputIndex: number,
): readonly ActionTransformStructuralIssue[] =>
  conditions.flatMap((condition, conditionIndex) =>
    TransformCondition.collectStructuralIssues(condition, parameters.getByName(condition.sourceParameter)?.type).map(
      (issue) => ({ ...issue, outputIndex, conditionIndex }),
    ),
  )

function outputIssues(
  output: ActionTransformOutput,
  parameters: ActionTransformParameterCollection,
  outputIndex: number,
): readonly ActionTransformStructuralIssue[] {
  if (output.kind === 'delegation') {
    const bindings = output.invocation.arguments
    return [
      ...repeated(bindings.map(({ parameterName }) => parameterName)).map((targetParameter) => ({
        code: 'duplicateDelegationTargetParameter' as const,
        outputIndex,
        targetParameter,
      })),
      ...collectParameterBindingReferenceErrors(bindings, parameters, outputIndex),
    ]
  }
  const mappingIssues = [
    ...overlapIssues(output.parameterMappings),
    ...output.parameterMappings.flatMap((mapping) => issuesOfMapping(mapping, output, parameters)),
  ]
  return [
    ...mappingIssues.map((issue) => ({ ...issue, outputIndex })),
    ...collectConditionStructuralErrors(output.conditions, parameters, outputIndex),
  ]
}

/** Whether the fields that the mappings fill make up one request. */
export const haveRequestPathIssues = (mappings: readonly OutputParameterMapping[]): boolean =>
  overlapIssues(mappings).length > 0 || mappings.some(({ parameterName }) => hasIndexBelowFirstStep(parameterName))

const hasIndexBelowFirstStep = (path: BindingParameterPath): boolean =>
  PropertyPath.fromBindingParameterPath(path)
    .segments.slice(1)
    .some(({ index }) => index !== undefined)

/** Mappings that write into each other. */
function overlapIssues(mappings: readonly OutputParameterMapping[]): readonly OutputIssue[] {
  const duplicates = [...Map.groupBy(mappings, OutputParameterMapping.fieldKey).values()].flatMap(([, second]) =>
    second === undefined ? [] : [second.parameterName],
  )
  const paths = new Set(mappings.map(({ parameterName }) => parameterName))
  const { ancestors, containers } = PropertyPath.findOverlaps(paths, PropertyPath.fromBindingParameterPath)
  return [
    ...duplicates.map((parameterName) => ({ code: 'duplicateOutputParameterName' as const, parameterName })),
    ...ancestors.map(({ parent, child }) => ({
      code: 'conflictingOutputParameterPath' as const,
      parentPath: parent,
      childPath: child,
    })),
    ...containers.map(({ array, object }) => ({
      code: 'conflictingOutputParameterContainerShape' as const,
      arrayPath: array,
      objectPath: object,
    })),
  ]
}

function issuesOfMapping(
  mapping: OutputParameterMapping,
  output: ActionTransformDirectOutput,
  parameters: ActionTransformParameterCollection,
): readonly OutputIssue[] {
  const { parameterName } = mapping
  const issues: OutputIssue[] = []
  if (hasIndexBelowFirstStep(parameterName)) issues.push({ code: 'arrayIndexNotOnFirstStep', parameterName })
  if (mapping.kind === 'resourceKey') {
    const { isBelowTopLevel } = PropertyPath.fromBindingParameterPath(parameterName)
    if (isBelowTopLevel) issues.push({ code: 'resourceKeyNestedPath', parameterName })
    if (output.resourceRef === undefined) {
      const isActionSelected = ActionTransformDirectOutput.isConfigured(output)
      issues.push({ code: 'resourceKeyWithoutRef', parameterName, isActionSelected })
    }
  }
  if (mapping.kind === 'parameter') {
    const { sourceParameter } = mapping
    if (sourceParameter !== undefined && !parameters.hasName(sourceParameter)) {
      issues.push({ code: 'unknownSourceParameter', sourceParameter, parameterName })
    }
  }
  return issues
}

/** Each name that stands in the list more than once. */
const repeated = <Name extends string>(names: readonly Name[]): readonly Name[] =>
  [...Map.groupBy(names, (name) => name)].flatMap(([name, { length }]) => (length > 1 ? [name] : []))
