import type { TextKey } from '#core/messages/text-key.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { PropertyTypeInput } from '#core/model/domain-types/properties/property-type-input.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { ElementType } from '#core/values/types/property-type.ts'

/** What the menu of types offers: a single value by its own type, anything else by its kind. */
export type PropertyTypeChoice =
  | PrimitiveType
  | 'localizedString'
  | 'enum'
  | 'ref'
  | 'inline'
  | 'inlineElement'
  | 'verifyAction'
  | 'consumeAction'
  | 'acquireAction'

type GroupKey = 'primitive' | 'complex' | 'action'

type PropertyTypeOptionGroup = {
  readonly key: GroupKey
  readonly labelKey: TextKey
  readonly options: readonly PropertyTypeOption[]
}

/** Types of single values are called as in the code that is generated; a hint says what they hold. */
type PropertyTypeOption = {
  readonly value: PropertyTypeChoice
  readonly labelKey: TextKey | undefined
  readonly hintKey: TextKey | undefined
}

/** Where the property stands. */
type PropertyTypeContext = {
  readonly excluded?: readonly PropertyTypeChoice[]
  /** For people who know tables, and no code. */
  readonly isPlain?: boolean
}

/** What somebody needs code for. */
const OF_PROGRAMMERS: readonly PropertyTypeChoice[] = ['verifyAction', 'consumeAction', 'acquireAction']

const GROUPS: Readonly<
  Record<GroupKey, { readonly labelKey: TextKey; readonly choices: readonly PropertyTypeChoice[] }>
> = {
  primitive: { labelKey: 'dialogs:propertyKinds.primitive', choices: PrimitiveType.kinds },
  complex: {
    labelKey: 'pages:propertyList.complexTypes',
    choices: ['localizedString', 'enum', 'ref', 'inline', 'inlineElement'],
  },
  action: {
    labelKey: 'pages:propertyList.actionTypes',
    choices: ['verifyAction', 'consumeAction', 'acquireAction'],
  },
}

export const buildPropertyTypeOptionGroups = ({
  isPlain = false,
  excluded = isPlain ? OF_PROGRAMMERS : [],
}: PropertyTypeContext = {}): readonly PropertyTypeOptionGroup[] =>
  (['primitive', 'complex', 'action'] as const)
    .map((key) => ({
      key,
      labelKey: GROUPS[key].labelKey,
      options: GROUPS[key].choices
        .filter((value) => !excluded.includes(value))
        .map(
          (value): PropertyTypeOption => ({
            value,
            labelKey: choiceTextKey(value, isPlain),
            hintKey: PrimitiveType.is(value) && !isPlain ? `pages:propertyList.typeHint.${value}` : undefined,
          }),
        ),
    }))
    .filter(({ options }) => options.length > 0)

export function choiceTextKey(choice: PropertyTypeChoice, isPlain = false): TextKey | undefined {
  if (PrimitiveType.is(choice)) return isPlain ? `pages:propertyList.plainType.${choice}` : undefined
  return choice === 'inlineElement' ? 'pages:propertyList.recordList' : `common:propertyTypeKind.${choice}`
}

/** What the menu marks as chosen, whether the property holds one value or a list of them. */
export function choiceOfType(type: DomainPropertyType): PropertyTypeChoice {
  const element = type.kind === 'list' ? type.elementType : type
  return element.kind === 'primitive' ? element.primitiveType : element.kind
}

/** Texts per language have no list, and records always stand in one. */
export const canBeListOrSingle = (choice: PropertyTypeChoice): boolean =>
  choice !== 'localizedString' && choice !== 'inlineElement'

/** The type that follows from a choice. What it leaves open stays as the property has it, when the kind does. */
export function propertyTypeOfChoice(choice: PropertyTypeChoice, isList: boolean): PropertyTypeInput {
  if (choice === 'localizedString') return { kind: choice }
  if (choice === 'inlineElement') return { kind: 'list', elementType: { kind: choice, schema: null } }
  const elementType = singleTypeOfChoice(choice)
  return isList ? { kind: 'list', elementType } : elementType
}

function singleTypeOfChoice(choice: Exclude<PropertyTypeChoice, 'localizedString' | 'inlineElement'>) {
  if (PrimitiveType.is(choice)) return { kind: 'primitive', primitiveType: choice } as const
  return choice === 'enum' ? ({ kind: choice, values: [] } as const) : { kind: choice }
}

/** The type with other values or another target; a list stays one. */
export const withElementType = <Element extends ElementType>(
  type: Pick<DomainPropertyType, 'kind'>,
  elementType: Element,
) => (type.kind === 'list' ? { kind: type.kind, elementType } : elementType)
