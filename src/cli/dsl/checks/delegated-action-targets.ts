/*
 * Walks the schemas of a built package, nested ones included, and tells the delegated actions
 * whose target id is not among the resources of the view. Targets marked as external pass without
 * a lookup.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { type BuiltSchema, elementSchemaOf } from '#cli/dsl/records/built-package.ts'
import type { BuiltPackageView } from './package-view.ts'

/** Delegated actions on resources that this package does not have. Those of other packages are known to the project. */
export const delegatedActionTargetErrors = ({ built, ...view }: BuiltPackageView): readonly BuildError[] => {
  // Ids are kept apart by kind, so a userData resource does not satisfy a masterData target with
  // the same id.
  const ids: Readonly<Record<'masterData' | 'userData', ReadonlySet<string>>> = {
    masterData: new Set(view.masterData.keys()),
    userData: new Set(view.userData.keys()),
  }
  const errorsOf = (schema: BuiltSchema, typeName: string): readonly BuildError[] => [
    ...schema.delegatedActions.flatMap(({ methodName, targetResource }): readonly BuildError[] => {
      const { kind, resourceKind, resourceId } = targetResource
      if (kind === 'external' || ids[resourceKind].has(resourceId)) return []
      return [{ kind: 'invalidDelegatedActionResourceRef', typeName, methodName, resourceKind, resourceId }]
    }),
    ...schema.declared.flatMap(({ name, type }) => {
      // A property with an element schema is searched too, under a dotted name: property "Costs"
      // of type "Shop" is told as "Shop.Costs".
      const elements = elementSchemaOf(type)
      return elements === undefined ? [] : errorsOf(elements, `${typeName}.${name}`)
    }),
  ]
  return built.domainTypes.flatMap((type) => errorsOf(type, type.name))
}
