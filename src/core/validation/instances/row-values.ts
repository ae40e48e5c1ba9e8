import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { AuthoredValueRowKey, InstanceValues } from '#core/model/instances/instance-records.ts'
import { isWritableToAsset } from '#core/rows/checks/asset-values.ts'
import type {
  CellElementStep,
  InstanceCellCause,
  InstanceCellError,
  NamedProperty,
} from '#core/rows/checks/cell-causes.ts'
import { isUnsetCell, type ReadableRow, requiresCell, storedValueIssueCause } from '#core/rows/checks/cell-rules.ts'
import { storedActionIssues } from '#core/transforms/requests/stored-actions.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { type ActionPropertyKind, PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import type { ObjectPlan, RowPlan } from './row-plan.ts'

/** What a package stores for a row: one of its own, or what it changes in one of others, which has no row key. */
export type StoredValues = {
  readonly instanceId: DomainTypeInstanceId
  readonly rowKey?: AuthoredValueRowKey
  readonly values: InstanceValues
}

export const namedProperty = ({ id, name }: DomainTypeProperty): NamedProperty => ({
  propertyId: id,
  propertyName: name,
})

/** Something is wrong with a value, or with one entry of a list. */
type ValueFinding = { readonly cause: InstanceCellCause; readonly step?: CellElementStep }

type ValueScope = Pick<RowPlan, 'catalog' | 'rowPackageEditable'>

const SOUND: readonly ValueFinding[] = []

/** Of a property whose values are judged by themselves. */
export function valueFindings(
  { id: listPropertyId, name: listPropertyName, type, bindingHint }: DomainTypeProperty,
  value: StaticValue | undefined,
  scope: ValueScope,
): readonly ValueFinding[] {
  if (value === undefined) return SOUND
  const issues = PropertyValue.findStoredValueIssues(type, value)
  const entryAt = (index: number) => ({ step: { listPropertyId, listPropertyName, index } })
  if (issues.length > 0) {
    return issues.map(({ issue, index }) => ({
      cause: storedValueIssueCause(issue, scope.rowPackageEditable),
      ...(index !== undefined && entryAt(index)),
    }))
  }
  if (bindingHint === 'assetDelivery' && !isWritableToAsset(type, value)) {
    return [{ cause: { kind: 'assetValueUnwritable', rowPackageEditable: scope.rowPackageEditable } }]
  }
  const element = type.kind === 'list' ? type.elementType : type
  if (!PropertyType.isAction(element)) return SOUND
  if (!isStaticList(value)) return actionFindings(value, element.kind, scope)
  return value.flatMap((action, index) =>
    actionFindings(action, element.kind, scope).map((finding) => ({ ...finding, ...entryAt(index) })),
  )
}

const NO_ERRORS: readonly InstanceCellError[] = []

/** What is wrong with the value that a package stores in one cell. */
export function cellValueErrors(
  property: DomainTypeProperty,
  { values, ...row }: StoredValues,
  scope: ValueScope,
): readonly InstanceCellError[] {
  const found = valueFindings(property, values.get(property.id), scope)
  if (found.length === 0) return NO_ERRORS
  return found.map(({ cause, step }) => ({
    kind: 'cell',
    ...row,
    ...namedProperty(property),
    ...(step && { element: { path: [step] } }),
    cause,
  }))
}

/** Of an action, or the name of one. */
function actionFindings(
  value: StaticValue,
  kind: ActionPropertyKind,
  { catalog, rowPackageEditable }: ValueScope,
): readonly ValueFinding[] {
  const { action, request: body } = isStaticObject(value) ? value : { action: value, request: undefined }
  if (typeof action !== 'string' || action === '') return SOUND
  return storedActionIssues({ actionName: UnverifiedKvxActionName(action), body, kind, catalog }).map((issue) => ({
    cause: { kind: 'storedActionInvalid', issue, rowPackageEditable },
  }))
}

const NONE_MISSING: readonly DomainTypeProperty[] = []

/** The properties of which the row, or the element, lacks a value that it needs. */
export function missingValues({ required, properties }: ObjectPlan, row: ReadableRow): readonly DomainTypeProperty[] {
  const missing = required.filter((property) => isUnsetCell(property, row) && requiresCell(property, row, properties))
  return missing.length === 0 ? NONE_MISSING : missing
}
