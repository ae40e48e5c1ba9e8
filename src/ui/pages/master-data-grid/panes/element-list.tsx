/*
 * Draws a list whose elements are records, each with a numbered header that opens to its fields.
 * The element schema is looked up for the whole list and handed to each element, which picks the
 * properties written on rows and puts the key first. That one ordered list of properties serves
 * the fields, the fallback title and the sorting of findings. Only the open state lives here;
 * edits leave through the callbacks that the list frame makes for each element.
 */
import { type ComponentType, useState } from 'react'
import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  type InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import { isStaticObject, type StaticObject } from '#core/values/json/static-value.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import type { InlineElementListType } from '#core/values/types/property-type.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ExpandToggle, StoredJson } from '#ui/pages/value-editors/value-marks.tsx'
import { AddElementButton, type DrawnElement, ListFrame } from './list-frame.tsx'
import type { PaneEditorProps } from './pane-editor.ts'
import { PaneFindings } from './pane-field.tsx'
import { findingsHere } from './pane-findings.ts'
import { RecordFields, recordSummary } from './record-fields.tsx'

type ElementListProps = PaneEditorProps<InlineElementListType<InlineElementSchema>> & {
  readonly Editor: ComponentType<PaneEditorProps>
}

/** A list of records that have a schema of their own. */
export function ElementList(props: ElementListProps) {
  const t = useTranslate()
  const schema = elementSchemaOf(props.type)
  if (schema === undefined) return <p className="text-muted">{t('pages:masterDataEditor.inlineList.noSchema')}</p>
  // The element's value, onChange and findings are spread after those of the list and replace
  // them. In the other order, each element would show and overwrite the whole list. A new element
  // starts as an empty record.
  return (
    <ListFrame
      {...props}
      entersNew
      drawElement={(element) => <Element {...props} {...element} schema={schema} />}
      drawAddition={(add) => <AddElementButton onAdd={() => add({})} />}
    />
  )
}

type ElementProps = Omit<ElementListProps, keyof DrawnElement> & DrawnElement & { readonly schema: InlineElementSchema }

function Element({ schema, index, value, findings, controls, isOpen, ...props }: ElementProps) {
  // isOpen counts only when the element is mounted; after that the toggle alone decides.
  const [isExpanded, setExpanded] = useState(isOpen)
  const properties = elementProperties(schema)
  // These ids have a field of their own once the element is expanded. While it is closed the test
  // below accepts no step, because no field is there to show a finding.
  const ids = new Set<string | number>(properties.map(({ id }) => id))
  // An element that is no record gets no title and no fields, even when expanded; its stored JSON
  // is shown instead.
  const element = isStaticObject(value) ? value : undefined
  return (
    <div className="min-w-0 rounded-md border border-border">
      <div className="flex min-w-0 items-center pr-1">
        <ExpandToggle isExpanded={isExpanded} onToggle={() => setExpanded(!isExpanded)}>
          <span className="shrink-0 text-muted tabular-nums">{index + 1}</span>
          <span className="min-w-0 truncate">{element && elementTitle(element, schema, properties)}</span>
        </ExpandToggle>
        {controls}
      </div>
      <div className="flex flex-col gap-1 px-2 not-empty:pb-2">
        <PaneFindings findings={findingsHere(findings, (step) => isExpanded && ids.has(step))} />
        {element === undefined && <StoredJson value={value} />}
      </div>
      {isExpanded && element !== undefined && (
        <div className="border-border border-t p-2">
          <RecordFields
            {...props}
            record={element}
            findings={findings}
            fields={properties.map((property) => ({
              property,
              declaringPackageId: props.declaringPackageId,
              isKey: schema.elementKey?.includes(property.id) === true,
            }))}
          />
        </div>
      )}
    </div>
  )
}

/** The members of the key come first, then what is written on rows, in the order of the schema. */
function elementProperties({ declared, elementKey = [] }: InlineElementSchema): readonly DomainTypeProperty[] {
  const properties = declared.toArray().filter(({ bindingHint }) => BindingHint.isAuthoredOnMasterRows(bindingHint))
  // A key id without a property written on rows finds nothing here and drops out. With properties
  // a, b, c and a key ordered c, a, the result is c, a, b.
  const members = sortedCompositeKeyOrder(elementKey).flatMap((id) => properties.filter((each) => each.id === id))
  return [...members, ...properties.filter((property) => !members.includes(property))]
}

/** The key tells elements apart; without one, their first values do. */
function elementTitle(
  element: StaticObject,
  { elementKey = [] }: InlineElementSchema,
  properties: readonly DomainTypeProperty[],
): string {
  // Key parts are read from the element and not from its fields, so a part without a field still
  // counts. Parts 7, null and x give 7.x; a 0 or false stays, as only undefined, null and empty
  // text are skipped.
  const key = sortedCompositeKeyOrder(elementKey).map((id) => inlineMemberOf(element, id))
  const texts = key.filter((part) => part !== undefined && part !== null && part !== '')
  return texts.length > 0 ? texts.join('.') : recordSummary(element, properties)
}
