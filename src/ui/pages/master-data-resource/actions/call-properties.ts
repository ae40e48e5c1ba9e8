import { useMemo } from 'react'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ResourcePropertySource } from '#core/model/bindings/transform-invocation.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import type { RowProperties } from '#ui/pages/master-data-resource/fields/binding-editing.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import type { ReadableProperties } from '#ui/pages/transform-call/transform-call.tsx'

/** What the rows of the resource can hand to a transform. */
export function useCallProperties(rows: RowProperties): ReadableProperties<ResourcePropertySource> {
  const { project } = usePackagePage()
  return useMemo(
    () => ({
      choicesFor(type, calledPackageId) {
        const matcher = new ActionTransformArgumentMatcher(new ProjectRefTargetCompatibility(project), calledPackageId)
        const fitting = rows
          .offered()
          .filter(({ propertyType, declaringPackageId }) => matcher.property(propertyType, type, declaringPackageId))
        const byKey = new Map(fitting.map((property) => [property.identityKey, property]))
        return rows.optionsOf(fitting).flatMap((option) => {
          const property = byKey.get(option.value)
          if (property === undefined) return []
          const { propertyName, source } = property
          return [{ ...option, name: propertyName, source: { kind: 'domainProperty', source } }]
        })
      },
      keyOf: ({ source }) => BindingSource.identityKey(source),
      labelOf: ({ source }) => rows.labelOf(source),
    }),
    [project, rows],
  )
}
