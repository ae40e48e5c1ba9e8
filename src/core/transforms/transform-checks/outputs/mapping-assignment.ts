import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeScalarBinding } from '#core/rows/binding-analysis/type-grading.ts'
import type { ParameterType } from '#core/values/types/property-type.ts'

/** Whether an argument can be sent in a field of a request. */
type WireAssignment = {
  readonly assignability: 'compatible' | 'warning' | 'incompatible'
  /** Only the values that the two enumerations list differ. */
  readonly reason?: 'enumValueSet'
}

const COMPATIBLE: WireAssignment = { assignability: 'compatible' }
const INCOMPATIBLE: WireAssignment = { assignability: 'incompatible' }

const ASSIGNABILITY = { usable: 'compatible', unwritten: 'warning', incompatible: 'incompatible' } as const

/** By the types alone, as if an enumeration of the catalog were any text. */
export function gradeWireAssignment(
  type: ParameterType,
  { parsedType }: Pick<CatalogTypedField, 'parsedType'>,
): WireAssignment {
  const isList = type.kind === 'list'
  if (parsedType.depth !== (isList ? 1 : 0)) return INCOMPATIBLE
  const element = isList ? type.elementType : type
  const { terminal } = parsedType
  if (terminal.kind === 'model') {
    const actionKind = actionTypeKindOfTransactionModel(terminal.service, terminal.model)
    return actionKind === element.kind ? COMPATIBLE : INCOMPATIBLE
  }
  // The id of a row is no resource name.
  if (terminal.kind === 'zuqRef' && element.kind === 'ref') return INCOMPATIBLE
  const primitive = CatalogTypeParser.scalarOrRefPrimitive(CatalogTypeParser.atDepth(parsedType, 0))
  if (primitive === undefined) return INCOMPATIBLE
  const grade = gradeScalarBinding(CatalogSchemaType.primitive(primitive), element, {
    direction: FIELD_DIRECTIONS.masterData,
  })
  return { assignability: ASSIGNABILITY[grade.kind] }
}

/** The same with the values that the field lists. */
export function gradeTransformCatalogAssignment(type: ParameterType, field: CatalogTypedField): WireAssignment {
  const grade = gradeWireAssignment(type, field)
  const { values } = field
  if (values === undefined || grade.assignability === 'incompatible') return grade
  const element = type.kind === 'list' ? type.elementType : type
  const isDoubtful =
    element.kind === 'enum'
      ? element.values.some((value) => !values.has(value))
      : grade.assignability === 'compatible' && (element.kind === 'ref' || element.kind === 'primitive')
  return isDoubtful ? { assignability: 'warning', reason: 'enumValueSet' } : grade
}
