import { useMemo, useState } from 'react'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { Bindings } from './binding-editing.ts'

const NO_BINDINGS: Bindings = []

/** What fills each field of the model: the same list as before for fields that an edit leaves alone. */
export function useFieldGroups(bindings: Bindings): (fieldName: string) => Bindings {
  const [last] = useState(() => new Map<string, Bindings>())
  return useMemo(() => {
    const groups = Map.groupBy(bindings, ({ parameterName }): string =>
      BindingParameterPath.topLevelName(parameterName),
    )
    for (const name of last.keys()) if (!groups.has(name)) last.delete(name)
    for (const [name, group] of groups) {
      const before = last.get(name)
      const isSame = before?.length === group.length && before.every((binding, index) => binding === group[index])
      if (!isSame) last.set(name, group)
    }
    return (name) => last.get(name) ?? NO_BINDINGS
  }, [bindings, last])
}
