import { useRef } from 'react'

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
