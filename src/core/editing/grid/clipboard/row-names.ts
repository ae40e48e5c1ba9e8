import type { RefCandidate } from '#core/editing/grid/planning/reference-candidates.ts'
import type { Language } from '#core/messages/language.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'
import { textIn } from './cell-text.ts'

/** The first text of rows that is no part of their id is most often their name. */
export function rowNamesIn(
  project: Project,
  type: PackageTypeKey | undefined,
  language: Language,
): (row: RefCandidate) => string | undefined {
  const pkg = type && project.getPackage(type.packageId)
  const resolved = pkg && project.typeIndex.resolvedTypeInPackage(pkg, type.domainTypeId)?.resolved
  const partsOfId = new Set([RESERVED_ID, ...(resolved?.identity.compositeKey ?? [])])
  const name = resolved?.effectiveProperties.ordered.find(
    (property) => !partsOfId.has(property.id) && isText(property.type),
  )
  if (name === undefined) return () => undefined
  return ({ values }) => {
    const value = values.get(name.id)
    return typeof value === 'string' ? value : textIn(language, value)?.text
  }
}

const isText = (type: PropertyType): boolean =>
  type.kind === 'localizedString' || (type.kind === 'primitive' && type.primitiveType === 'string')
