import type { Catalog } from '#core/catalog/catalog.ts'
import { withoutBlankWords } from '#core/catalog/values/blank-words.ts'
import type { CatalogValueIssue } from '#core/catalog/values/catalog-value-issues.ts'
import { lowerModelTimestampValue } from '#core/catalog/values/model-timestamps.ts'
import { issueDetail } from '#core/catalog/values/static-value-issue.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { OutputMappingLeaf } from './mapping-leaf.ts'
import type { ArgumentContext } from './request-building.ts'
import type { RequestWarning } from './request-issues.ts'

/** Gives the values of a transform's request the form in which the backend takes them. */
export const requestMappingValueProjector = ({
  catalog,
  actionName,
  requestValueParameters,
  warnings,
  outputIndex,
}: {
  readonly catalog: Catalog
  readonly actionName: KvxActionName
  /** Parameters whose arguments are what another transform sends, and have that form already. */
  readonly requestValueParameters: ReadonlySet<string>
  /** Gets what does not convert. */
  readonly warnings: RequestWarning[]
  readonly outputIndex: number
}): ArgumentContext['projectMappingValue'] => {
  const isRequestValue = (mapping: OutputParameterMapping) =>
    mapping.kind === 'parameter' &&
    mapping.sourceParameter !== undefined &&
    requestValueParameters.has(mapping.sourceParameter)
  return (mapping, value) => {
    if (mapping.kind === 'placeholder' || isRequestValue(mapping)) return value
    const { parameterName: requestParameter } = mapping
    const lowered = lowerRequestValue({
      catalog,
      actionName: UnverifiedKvxActionName(actionName),
      requestParameter,
      value,
    })
    if (lowered.kind === 'success') return lowered.value
    warnings.push({
      kind: 'transformRequestValueInvalid',
      actionName: UnverifiedKvxActionName(actionName),
      outputIndex,
      requestParameter,
      issue: issueDetail(lowered.error, lowered.error.path),
    })
    return undefined
  }
}

/** A binding of a request with the value that it has for a row. */
type RequestValueBinding = {
  readonly parameterName: BindingParameterPath
  readonly value: StaticValue
  /** Places inside the value that are filled while the game runs. */
  readonly runtimePaths?: readonly ValuePath[]
}

/** The same for the bindings of a program that names its action. A value that does not convert stays for later checks. */
export const projectConcreteProgramRequestBindings = <Binding extends RequestValueBinding>(
  actionName: UnverifiedKvxActionName,
  bindings: readonly Binding[],
  catalog: Catalog,
): readonly Binding[] =>
  mapIfChanged(bindings, (binding) => {
    const { parameterName: requestParameter, value, runtimePaths } = binding
    const lowered = lowerRequestValue({ catalog, actionName, requestParameter, value, runtimePaths })
    return lowered.kind === 'failure' || lowered.value === value ? binding : { ...binding, value: lowered.value }
  })

/** What belongs to no field of a known action stays as it is. */
function lowerRequestValue({
  catalog,
  actionName,
  requestParameter,
  value,
  runtimePaths,
}: {
  readonly catalog: Catalog
  readonly actionName: UnverifiedKvxActionName
  readonly requestParameter: BindingParameterPath
  readonly value: StaticValue
  readonly runtimePaths?: readonly ValuePath[] | undefined
}): Result<StaticValue, CatalogValueIssue> {
  const leaf = OutputMappingLeaf.resolveByName(catalog, actionName, requestParameter)
  if (leaf === undefined) return Result.success(value)
  // A member without a value is left out of the request.
  const given = withoutBlankWords(value, leaf, { catalog, runtimePaths }) ?? null
  return leaf.values === undefined
    ? lowerModelTimestampValue({ value: given, type: leaf.parsedType, catalog, runtimePaths })
    : Result.success(given)
}
