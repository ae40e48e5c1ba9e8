import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PaneFinding } from './pane-findings.ts'

/** What every editor inside the pane takes. */
export type PaneEditorProps<Type = DomainPropertyType> = {
  readonly type: Type
  /** That is edited. */
  readonly packageId: PackageId
  /** What the types that the value names mean follows from the package that declares its property. */
  readonly declaringPackageId: PackageId
  /** Of a list, by which its elements are named. */
  readonly propertyId: PropertyId
  readonly label: string
  readonly value: StaticValue | undefined
  /** Null takes the value away. */
  readonly onChange: (value: StaticValue) => void
  readonly disabled: boolean
  readonly findings: readonly PaneFinding[]
  readonly placeholder?: string
  /** An element of a list, which is removed as a whole. */
  readonly isElement?: boolean
}
