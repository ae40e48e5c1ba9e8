import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import { typedInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import type { Language } from '#core/messages/language.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { visibleReferenceTargets } from '#core/rows/identity/references/visible-targets.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { rowNamesIn } from './row-names.ts'

/**
 * The id that a pasted reference means. It is read as typed ids are: full-width letters name a row only where a stored id
 * has them. Where no row has that id, the text is the name of a row, which spreadsheets often have in its place.
 */
export function pastedReferenceReader(
  { definition: { project, packageId }, view }: ResolvedGridContext,
  columns: readonly GridColumn[],
  language: Language,
): (propertyId: string, value: StaticValue) => StaticValue {
  const typeByProperty = new Map<string, PropertyType>(columns.map(({ key, propertyType }) => [key, propertyType]))
  const targetsByProperty = new Map<string, PastedTargets>()
  return (propertyId, value) => {
    const type = typeByProperty.get(propertyId)
    if (type?.kind !== 'ref' || typeof value !== 'string') return value
    const plain = typedInstanceId(value)
    const { targetTypeId } = type
    const declaration = view.heldProperties.find(({ property }) => property.id === propertyId)?.declaration
    if (targetTypeId === undefined || declaration === undefined) return plain
    const { ids, idsByName } = cachedCompute(targetsByProperty, propertyId, () => {
      const { pkg } = requirePackage(project, packageId)
      const reference = { targetTypeId, declaringPackageId: declaration.packageId }
      const rows = visibleReferenceTargets({ pkg, project, view: 'package', ...reference }).candidateRows()
      const nameOf = rowNamesIn(project, rows[0]?.type, language)
      return { ids: new Set(rows.map(({ id }) => id)), idsByName: Map.groupBy(rows, nameOf) }
    })
    if (ids.has(value)) return value
    const [named, ...others] = ids.has(plain) ? [] : (idsByName.get(value.trim()) ?? [])
    return named === undefined || others.length > 0 ? plain : named.id
  }
}

type PastedTargets = {
  readonly ids: ReadonlySet<string>
  readonly idsByName: ReadonlyMap<string | undefined, readonly { readonly id: string }[]>
}
