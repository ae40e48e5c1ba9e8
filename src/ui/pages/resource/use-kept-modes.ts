import { useRef } from 'react'
import { type BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

/** Gives what was filled in a mode before another one was chosen, so that nobody loses it by looking at the others. */
export function useKeptModes<Filled extends { readonly kind: string }>(
  shown: Filled | undefined,
  empty: Readonly<Record<Filled['kind'], Filled>>,
): (mode: Filled['kind']) => Filled {
  const left = useRef(new Map<string, Filled>())
  return (mode) => {
    if (shown !== undefined) left.current.set(shown.kind, shown)
    return left.current.get(mode) ?? empty[mode]
  }
}

/** The same for a field that was filled part by part: gives the parts that it had before the whole got another source. */
export function useKeptParts<Part extends { readonly parameterName: BindingParameterPath }>(
  path: BindingParameterPath,
): { readonly keep: (filled: readonly Part[]) => void; readonly kept: () => readonly Part[] } {
  const parts = useRef<readonly Part[]>([])
  return {
    keep(filled) {
      parts.current = filled.filter(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, path))
    },
    kept: () => parts.current,
  }
}
