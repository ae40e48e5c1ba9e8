import type { Catalog } from '#core/catalog/catalog.ts'
import { withChangedPackages } from '#core/editing/packages/changed-packages.ts'
import type { Language } from '#core/messages/language.ts'
import { type DomainPropertyType, elementSchemaOf } from '#core/model/domain-types/properties/property-tree.ts'
import {
  AuthoredDomainInstance,
  type InstanceValues,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { withChangedValues } from '#core/validation/deletion/changed-values.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { convertedCell } from '#core/values/types/converted-value.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

type Replay = (project: Project, catalog: Catalog) => Result<Project, unknown>

/** Properties of one type, with the types that they have now. */
type Retyped = { readonly rowType: PackageTypeKey; readonly types: ReadonlyMap<PropertyId, PropertyType> }

/**
 * For edits of rows that were made before others gave properties other types on disk. What each of them writes goes along
 * into the new type, as the values on disk have done. Texts without a language are meant in the given one.
 */
export function replaysInNewTypes(before: Project, disk: Project, language: Language): (replay: Replay) => Replay {
  const retyped = retypedProperties(before, disk)
  if (retyped.length === 0) return (replay) => replay
  return (replay) => (project, catalog) =>
    Result.map(replay(project, catalog), (edited) =>
      withChangedPackages(edited, (own, pkg) => {
        const found = project.getPackage(pkg.id)
        return pkg === found ? own : retyped.reduce((next, each) => withNewTypes(next, found, each, language), own)
      }),
    )
}

/** The project with its values in the types that their properties have in another revision. */
export const inTypesOf = (other: Project, project: Project, language: Language): Project =>
  retypedProperties(project, other).reduce(
    (edited, { rowType, types }) =>
      withChangedPackages(edited, (own) =>
        Array.from(types).reduce(
          (next, [id, type]) => withChangedValues(next, rowType, id, (value) => convertedCell(value, type, language)),
          own,
        ),
      ),
    project,
  )

function retypedProperties(before: Project, disk: Project): readonly Retyped[] {
  return Array.from(disk).flatMap(({ id: packageId, domainTypes }) => {
    const earlier = before.getPackage(packageId)?.domainTypes
    if (earlier === undefined || earlier === domainTypes) return []
    return domainTypes.toArray().flatMap(({ id: domainTypeId, declared }): readonly Retyped[] => {
      const was = earlier.get(domainTypeId)?.declared
      if (was === undefined || was === declared) return []
      const types = declared.toArray().flatMap(({ id, type }) => {
        const old = was.get(id)?.type
        const isSame = old === undefined || elementSchemaOf(type) !== undefined || isSameType(old, type)
        return isSame ? [] : [[id, type] as const]
      })
      const rowType = disk.typeIndex.rowTypeOf({ packageId, domainTypeId })
      return types.length === 0 ? [] : [{ rowType, types: new Map(types) }]
    })
  })
}

const isSameType = (old: DomainPropertyType, type: DomainPropertyType): boolean =>
  old === type ||
  (elementSchemaOf(old) === undefined && DomainFingerprint.canonicalize(old) === DomainFingerprint.canonicalize(type))

/** Only values that the edit has written: what others have stored in a wrong form is theirs to mend. */
function withNewTypes(
  pkg: EditablePackage,
  found: Package | undefined,
  { rowType, types }: Retyped,
  language: Language,
): EditablePackage {
  const converted = (values: InstanceValues, before: InstanceValues | undefined, isOwn: boolean): InstanceValues => {
    const changes = Array.from(types).flatMap(([id, type]) => {
      const value = values.get(id)
      if (value === undefined || StaticValue.equals(value, before?.get(id))) return []
      const next = convertedCell(value, type, language)
      return next === value ? [] : [[id, next] as const]
    })
    if (changes.length === 0) return values
    const next = new Map([...values, ...changes])
    // A change of another package's row can say that a cell is empty; a row of its own just lacks it.
    for (const [id, value] of changes) if (isOwn && value === null) next.delete(id)
    return next
  }
  const rows = pkg.authoredInstances.getByType(rowType).rows.flatMap((row) => {
    const before = found?.authoredInstances.get(row.rowKey)
    const values = row === before ? row.values : converted(row.values, before?.values, true)
    return values === row.values ? [] : [AuthoredDomainInstance.withValues(row, values)]
  })
  const overlays = pkg.overlayInstances.getByType(rowType).rows.flatMap((overlay) => {
    const before = found?.overlayInstances.get(rowType, overlay.sourceInstanceId)
    const overrides = overlay === before ? overlay.overrides : converted(overlay.overrides, before?.overrides, false)
    return overrides === overlay.overrides ? [] : [OverlayDomainInstance.withOverrides(overlay, overrides)]
  })
  return rows.length + overlays.length === 0
    ? pkg
    : EditablePackage.restoreInstanceRows(pkg, { rows, removed: [], overlays })
}
