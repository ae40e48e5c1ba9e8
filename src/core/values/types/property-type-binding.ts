import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { PrimitiveType } from './primitive-type.ts'
import type { ElementType, EnumPropertyType, ParameterType, PropertyType, RefPropertyType } from './property-type.ts'

type BindingGrade = 'compatible' | 'incompatible'

/** Whether a row of one type may stand for a row of the other in the consumer's package. */
export type RefCompatibility = (targets: {
  readonly from: DomainTypeId | undefined
  readonly to: DomainTypeId | undefined
}) => boolean

/** A value of the type `from` is handed to a place of the type `to`. */
type ElementFlow = { readonly from: ElementType; readonly to: ElementType; readonly refCompatibility: RefCompatibility }

/** Grades whether a property can feed a transform parameter. */
export function classifyParameterBinding({
  parameterType,
  propertyType,
  refCompatibility,
}: {
  readonly parameterType: ParameterType
  readonly propertyType: PropertyType
  readonly refCompatibility: RefCompatibility
}): BindingGrade {
  if (propertyType.kind === 'localizedString') return 'incompatible'
  if (propertyType.kind !== 'list') {
    if (parameterType.kind === 'list') return 'incompatible'
    return classifyElementBinding({ from: propertyType, to: parameterType, refCompatibility })
  }
  if (parameterType.kind !== 'list' || propertyType.elementType.kind === 'inlineElement') return 'incompatible'
  return classifyElementBinding({ from: propertyType.elementType, to: parameterType.elementType, refCompatibility })
}

/** References and enums are sent as the text that they are stored as, so that they fit a text. */
function classifyElementBinding({ from, to, refCompatibility }: ElementFlow): BindingGrade {
  const takesText = to.kind === 'primitive' && to.primitiveType === 'string'
  switch (from.kind) {
    case 'primitive':
      return gradeOf(
        to.kind === 'primitive' &&
          PrimitiveType.isWideningCompatible({ from: from.primitiveType, to: to.primitiveType }),
      )
    case 'enum':
      return gradeOf(takesText || (to.kind === 'enum' && coversEnum({ from, to })))
    case 'ref':
      return to.kind === 'ref' ? classifyRefBinding({ from, to, refCompatibility }) : gradeOf(takesText)
    case 'inline':
      return 'incompatible'
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return gradeOf(to.kind === from.kind)
    default:
      return assertNever(from)
  }
}

/** Whether the receiving enum holds every value that the sending one can give. */
function coversEnum({ from, to }: { from: EnumPropertyType; to: EnumPropertyType }): boolean {
  const received = new Set(to.values)
  return from.values.every((value) => received.has(value))
}

function classifyRefBinding(flow: {
  readonly from: RefPropertyType
  readonly to: RefPropertyType
  readonly refCompatibility: RefCompatibility
}): BindingGrade {
  return gradeOf(flow.refCompatibility({ from: flow.from.targetTypeId, to: flow.to.targetTypeId }))
}

const gradeOf = (isCompatible: boolean): BindingGrade => (isCompatible ? 'compatible' : 'incompatible')
