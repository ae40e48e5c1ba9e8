import type { SurfaceParameters } from './surface-document.ts'

/** What does not fit between the arguments of a call and the parameters of its transform; nothing when all fits. */
export function argumentProblems(written: readonly string[], parameters: SurfaceParameters): string | undefined {
  const problems = [
    ...written
      .filter((name) => !Object.hasOwn(parameters, name))
      .map((name) => `has no parameter ${JSON.stringify(name)}`),
    ...Object.entries(parameters)
      .filter(([name, { required }]) => required && !written.includes(name))
      .map(([name]) => `needs the required parameter ${JSON.stringify(name)}`),
  ]
  return problems.length === 0 ? undefined : `${problems.join(' and ')}. ${describeParameters(parameters)}`
}

/** All parameters for people, as in "Its parameters: item (string, required), count (int64)". */
function describeParameters(parameters: SurfaceParameters): string {
  const described = Object.entries(parameters).map(
    ([name, { type, required }]) => `${name} (${type}${required ? ', required' : ''})`,
  )
  return described.length === 0 ? 'It has no parameters' : `Its parameters: ${described.join(', ')}`
}
