import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { EnumPropertyType, PrimitivePropertyType } from '#core/values/types/property-type.ts'
import { PrimitiveValueEditor } from '#ui/pages/value-editors/primitive-value-editor.tsx'
import { ActionEditor } from './action-editor.tsx'
import { ElementList } from './element-list.tsx'
import { InlineValueEditor } from './inline-value-editor.tsx'
import { LocalizedTextEditor } from './localized-text-editor.tsx'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneFindings } from './pane-field.tsx'
import { ReferenceEditor } from './reference-editor.tsx'
import { ValueList } from './value-list.tsx'

/** The editor for a value of any property, also inside another one. */
export function TypedEditor(props: PaneEditorProps) {
  const { type } = props
  switch (type.kind) {
    case 'primitive':
    case 'enum':
    case 'ref':
      return (
        <div className="flex min-w-0 flex-col gap-1">
          {type.kind === 'ref' ? <ReferenceEditor {...props} type={type} /> : <SingleValue {...props} type={type} />}
          <PaneFindings findings={props.findings} />
        </div>
      )
    case 'inline':
      return <InlineValueEditor {...props} type={type} Editor={TypedEditor} />
    case 'localizedString':
      return <LocalizedTextEditor {...props} type={type} />
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return <ActionEditor {...props} type={type} />
    case 'list': {
      const { elementType } = type
      return elementType.kind === 'inlineElement' ? (
        <ElementList {...props} type={{ kind: type.kind, elementType }} Editor={TypedEditor} />
      ) : (
        <ValueList {...props} type={{ kind: type.kind, elementType }} Editor={TypedEditor} />
      )
    }
    default:
      return assertNever(type)
  }
}

type SingleValueProps = PaneEditorProps<PrimitivePropertyType | EnumPropertyType>

const SingleValue = ({ type, findings, isElement = false, ...props }: SingleValueProps) => (
  <PrimitiveValueEditor
    type={schemaTypeOf(type)}
    label={props.label}
    value={props.value}
    onChange={props.onChange}
    disabled={props.disabled}
    placeholder={props.placeholder}
    invalid={findings.some(({ severity }) => severity === 'error')}
    commitOn="confirm"
    clearable={!props.disabled && !isElement}
  />
)

const schemaTypeOf = (type: PrimitivePropertyType | EnumPropertyType): CatalogSchemaType =>
  type.kind === 'primitive'
    ? type
    : { kind: type.kind, values: type.values.map((value) => ({ value, label: { ja: value, en: value, ko: value } })) }
