/** The rows and elements inside which an element stands. */
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import { joinNamespaceSegment, qualifyTypeName, renderCSharpIdentifier } from '#codegen/csharp-text/identifiers.ts'
import { parameterNameOf } from '#codegen/csharp-text/reserved-names.ts'
import { modelSurfaceNames } from '#codegen/csharp-text/surface-names.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

export type ElementAncestor = {
  /** Also the name of the member that holds the ancestor's id. */
  readonly typeName: string
  readonly namespace: string
  /** Full name. */
  readonly idType: string
  readonly rows: RowSourceCoordinate
  /** Its property that holds the elements. */
  readonly list: PropertyId
  /** How many parts the ids of these elements have behind its own. */
  readonly partsBelow: number
}

/** The outermost first; none for the rows of a type. */
export function ancestorsOf({ owned, target, planning }: TypeToPlan): readonly ElementAncestor[] {
  if (owned === undefined || target.kind === 'ordinary') return []
  const { names, steps } = owned
  let rows: RowSourceCoordinate | undefined = target
  return names.ancestors
    .toReversed()
    .flatMap((typeName, index): readonly ElementAncestor[] => {
      rows = rows && RowSourceCoordinate.parentOf(rows)
      const step = steps.at(-1 - index)
      if (rows === undefined || step === undefined) return []
      const namespace = joinNamespaceSegment(planning.namespacePrefix, typeName)
      const idType = qualifyTypeName(namespace, modelSurfaceNames(typeName).id)
      return [
        { typeName, namespace, idType, rows, list: step.propertyId, partsBelow: step.schema.elementKey?.length ?? 0 },
      ]
    })
    .toReversed()
}

/** The ids of the ancestors above the parent are the beginnings of the parent's own. */
export function outerIds(type: TypeToPlan): readonly { readonly modelProperty: string; readonly expression: string }[] {
  const ancestors = ancestorsOf(type)
  const parent = ancestors.at(-1)
  return ancestors.slice(0, -1).map(({ typeName, idType }, index) => {
    const parts = ancestors.slice(index, -1).reduce((sum, { partsBelow }) => sum + partsBelow, 0)
    const value = `${renderCSharpIdentifier(parameterNameOf(parent?.typeName ?? ''))}.Value`
    return {
      modelProperty: typeName,
      expression: `new ${idType}(global::System.Text.RegularExpressions.Regex.Replace(${value}, @"(\\.[^.]*){${parts}}$", string.Empty))`,
    }
  })
}
