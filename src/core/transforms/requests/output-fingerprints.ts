import type { Catalog } from '#core/catalog/catalog.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import { resolveOutputResourceKeys } from './output-resource-keys.ts'
import { requestMappingValueProjector } from './request-projection.ts'

/** A value that the request of an action always has, as the game reads it: requests come back as texts. */
export type FingerprintEntry = { readonly path: readonly string[]; readonly value: string }

/** Names of fields and positions in lists that lead to the place in a request. */
export const requestPathOf = (parameterName: BindingParameterPath): readonly string[] =>
  ValuePath.fromPropertyPath(PropertyPath.fromBindingParameterPath(parameterName)).map(String)

/** The backend and the game fill such places in, whatever is sent there. */
const FILLED_LATER = /\{[A-Za-z][A-Za-z0-9]*\}/

/** Beyond them the game writes numbers with an exponent. */
const PLAIN_FRACTIONS = { from: 1e-4, below: 1e15 }

/** Nothing for a value that the game does not read as one and the same text, wherever it runs. */
function fingerprintTextOf(value: StaticValue): string | undefined {
  if (typeof value === 'boolean') return String(value)
  if (typeof value === 'string') return FILLED_LATER.test(value) ? undefined : value
  if (typeof value !== 'number') return undefined
  const size = Math.abs(value)
  const isPlain = Number.isSafeInteger(value) || (size >= PLAIN_FRACTIONS.from && size < PLAIN_FRACTIONS.below)
  return isPlain ? String(value) : undefined
}

type CalledOutput = {
  readonly output: ActionTransformDirectOutput
  /** Arguments that are the same for all rows. */
  readonly fixedArguments?: ReadonlyMap<string, StaticValue>
}

/** What an output sends whatever the row holds, in the order of its mappings. */
export function resolveStaticOutputFingerprint(
  { output, fixedArguments = new Map() }: CalledOutput,
  { bound, catalog }: { readonly bound: ProjectPackage; readonly catalog: Catalog },
): readonly FingerprintEntry[] {
  if (!ActionTransformDirectOutput.isConfigured(output)) return []
  const { actionName, parameterMappings } = output
  const keys = resolveOutputResourceKeys(output, {
    bound,
    catalog,
    resolveBindingValue: (binding) => (binding.kind === 'static' ? binding.value : undefined),
  })
  const project = requestMappingValueProjector({
    catalog,
    actionName,
    requestValueParameters: new Set(),
    warnings: [],
    outputIndex: 0,
  })
  const fixedValueOf = (mapping: OutputParameterMapping): StaticValue | undefined => {
    switch (mapping.kind) {
      case 'static':
        return mapping.value
      case 'parameter':
        return mapping.sourceParameter && fixedArguments.get(mapping.sourceParameter)
      case 'resourceKey':
      case 'mountedResourceProperty':
        return keys.get(mapping.parameterName)
      case 'placeholder':
        return undefined
    }
  }
  return parameterMappings.flatMap((mapping) => {
    const fixed = fixedValueOf(mapping)
    const sent = fixed === undefined ? undefined : project(mapping, fixed)
    const value = sent === undefined ? undefined : fingerprintTextOf(sent)
    return value === undefined ? [] : [{ path: requestPathOf(mapping.parameterName), value }]
  })
}
