/*
 * Renders one parameter of a transform as a table row with cells for the sorting handle, name,
 * type, requirement, description and actions. The row holds no parameter data of its own: changes
 * leave through the rename and update callbacks, and the parameter comes back as a prop. Name and
 * description are typed as drafts and handed over on commit. Which popup is open is state of the
 * table, so cells only report what was opened and on which button. The data attributes on row and
 * cells are what the table's keyboard handling looks for.
 */
import { useRef } from 'react'
import { withElementType } from '#core/editing/domain-type/views/property-type-options.ts'
import { typeDetailText, typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import type { RefTargetChoice } from '#core/editing/domain-type/views/ref-target-choices.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { QuietInput, QuietSelect } from '#ui/kit/fields/quiet-field.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { RowMenuButton } from '#ui/kit/popups/row-menu.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { SortingHandle } from '#ui/pages/domain-type/properties/sorting.tsx'
import { TargetSelect } from '#ui/pages/domain-type/properties/type-cell.tsx'
import { useFieldFindings } from '#ui/pages/resource/field-findings.ts'
import { fieldKey } from '#ui/pages/resource/field-guide.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'

/** One line on a wide page, two on a narrow one. */
export const PARAMETER_ROW_CLASSES =
  'grid grid-cols-[24px_minmax(0,5fr)_minmax(0,7fr)_80px_minmax(0,8fr)_28px] items-center gap-x-1 ' +
  '@max-[672px]/page:grid-cols-[24px_minmax(0,1fr)_minmax(0,1fr)_32px_28px]'

/**
 * On a narrow page the order puts this cell behind the actions cell, whose order is the default 0.
 * The first five cells fill the five columns, and the description wraps to a second line below
 * name, type and requirement.
 */
const DESCRIPTION_CLASSES =
  'min-w-0 @max-[672px]/page:order-1 @max-[672px]/page:col-start-2 @max-[672px]/page:col-span-3'

/**
 * The parts of a row that can open something. 'target' and 'values' share one button, as a type
 * has at most one of them.
 */
type ParameterCell = 'type' | 'target' | 'values' | 'actions'

/** What a cell has opened. All rows share it. */
export type OpenedParameterCell = {
  readonly cell: ParameterCell
  /**
   * Position of the parameter in the list, undefined as long as nothing has been opened.
   */
  readonly row: number | undefined
  /**
   * The element the popup belongs to; null when a cell closes without one, as the target list
   * does.
   */
  readonly button: HTMLElement | null
  /**
   * Kept apart from the other fields so that closing can leave cell, row and button as they were.
   */
  readonly isOpen: boolean
}

type ParameterRowProps = {
  /**
   * Position in the list, which also serves as the row's id for sorting and for finding its cells.
   */
  index: number
  parameter: ActionTransformParameter
  targets: readonly RefTargetChoice[]
  isEditable: boolean
  /** The one row that Tab leads to. */
  isCurrent: boolean
  /**
   * Whether the sorting handle is rendered at all; a row that isn't editable has none in either
   * case.
   */
  isMovable: boolean
  /**
   * Undefined unless the open popup belongs to this very row.
   */
  openCell: ParameterCell | undefined
  open: (opened: OpenedParameterCell) => void
  /**
   * React lets focus events bubble, so focus on any control inside makes this row the current one.
   */
  onFocus: () => void
  /** Gives the reason when the name is refused. */
  rename: (name: string) => LateText | undefined
  /**
   * Takes just the properties that change, such as { required: true }.
   */
  update: (changes: Partial<ActionTransformParameter>) => void
}

export function ParameterRow(props: ParameterRowProps) {
  const { index, parameter, isEditable, isCurrent, isMovable, openCell, open, onFocus, update } = props
  const t = useTranslate()
  const row = useRef<HTMLTableRowElement>(null)
  const { name, description, required } = parameter
  // The parameter's name is its path. The same object finds the messages and builds the data-field
  // key, so both must keep using it for a message to match its row.
  const field = { path: name }
  const { findings } = useFieldFindings(field, true)
  // With -1 the controls can still be focused by script or pointer but are left out of the Tab
  // order, so a long table doesn't cost a stop per cell.
  const tabIndex = isCurrent ? 0 : -1
  return (
    <tr
      ref={row}
      data-row={index}
      data-field={fieldKey(field)}
      data-testid={`parameter-${name}`}
      onFocus={onFocus}
      className={`${PARAMETER_ROW_CLASSES} group/row relative min-h-8 rounded-md @max-[672px]/page:py-1`}
    >
      <td className="opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100">
        {isEditable && isMovable && <SortingHandle id={String(index)} row={row} />}
      </td>
      <td className="min-w-0">
        {isEditable ? <NameCell {...props} tabIndex={tabIndex} /> : <PlainText>{name}</PlainText>}
        {findings.map(({ key, severity, message }) => (
          <DiagnosticText key={key} severity={severity}>
            {message}
          </DiagnosticText>
        ))}
      </td>
      <td className="flex min-w-0 items-center">
        <TypeCells {...props} tabIndex={tabIndex} />
      </td>
      <td className="min-w-0 px-2">
        <CheckBox
          quiet
          aria-label={t('pages:propertyList.tableHeader.requirement')}
          data-cell="requirement"
          tabIndex={tabIndex}
          checked={required}
          disabled={!isEditable}
          onCheckedChange={(isRequired) => update({ required: isRequired })}
          testId={`parameter-required-${name}`}
        />
      </td>
      <td className={DESCRIPTION_CLASSES}>
        {isEditable ? <DescriptionCell {...props} tabIndex={tabIndex} /> : <PlainText>{description}</PlainText>}
      </td>
      <td className="opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100">
        {isEditable && (
          <RowMenuButton
            menu={{
              rowKey: String(index),
              isOpen: openCell === 'actions',
              change: ({ button, isOpen }) => open({ cell: 'actions', row: index, button, isOpen }),
            }}
            rowKey={String(index)}
            label={t('pages:propertyList.actionsOf', { name })}
            tabIndex={tabIndex}
            testId={`parameter-actions-${name}`}
          />
        )}
      </td>
    </tr>
  )
}

/**
 * Stands in for an input where nothing can be edited. The title gives the whole text when the line
 * is cut off.
 */
const PlainText = ({ children }: { children: string }) => (
  <span title={children} className="block select-text truncate px-[9px]">
    {children}
  </span>
)

type CellProps = ParameterRowProps & { tabIndex: number }

/**
 * Commits through rename, whose reason for a refusal keeps the entry as a draft with its message.
 */
function NameCell({ parameter: { name }, rename, tabIndex }: CellProps) {
  const t = useTranslate()
  const { refusal, drop, fieldProps } = useDraftField({ value: name, commit: rename })
  // A refused name counts as unfinished, labelled with old and typed name, such as 'user: 1x'.
  // Discarding it drops the draft.
  useUnfinishedEntry({ label: `${name}: ${fieldProps.value}`, isUnfinished: refusal !== undefined, discard: drop })
  return (
    <QuietInput
      {...fieldProps}
      aria-label={t('pages:propertyList.tableHeader.name')}
      data-cell="name"
      tabIndex={tabIndex}
      refusal={refusal}
      testId="parameter-name-input"
    />
  )
}

function DescriptionCell({ parameter: { name, description }, update, tabIndex }: CellProps) {
  const t = useTranslate()
  const { fieldProps } = useDraftField({
    value: description,
    // Any text is accepted: returning undefined means there is no refusal to show.
    commit(text) {
      update({ description: text })
      return undefined
    },
  })
  return (
    <QuietInput
      {...fieldProps}
      aria-label={t('pages:propertyList.tableHeader.description')}
      // Narrow pages have no heads over the columns.
      placeholder={t('pages:propertyList.tableHeader.description')}
      className="placeholder:text-transparent @max-[672px]/page:placeholder:text-muted"
      data-cell="description"
      tabIndex={tabIndex}
      testId={`parameter-description-${name}`}
    />
  )
}

/** The kind, and behind it the target of a reference or the values of a choice. */
function TypeCells({ index, parameter, targets, isEditable, openCell, open, update, tabIndex }: CellProps) {
  const t = useTranslate()
  const { name, type } = parameter
  const targetId = PropertyType.referencedTypeId(type, { includeInline: false })
  // A target that isn't among the choices is shown by its id, so a reference to something that is
  // gone stays visible.
  const targetName = targetId && (targets.find(({ id }) => id === targetId)?.displayName ?? targetId)
  // Undefined and empty differ below. Undefined means that the type has no second part and its
  // button is left out; an empty text keeps the button and shows the prompt to add values or
  // choose a target.
  const detail = typeDetailText(type, targetName)
  if (!isEditable) return <PlainText>{[typeText(t, type), detail].filter(Boolean).join(' ')}</PlainText>
  // A list is judged by its elements: a list of enum opens the values, a list of references the
  // target. The result names the popup and also picks the label and the prompt.
  const opens = (type.kind === 'list' ? type.elementType : type).kind === 'enum' ? 'values' : 'target'
  return (
    <>
      <span className={detail === undefined ? 'min-w-0 flex-1' : 'max-w-3/5 shrink-0'}>
        <QuietSelect
          label={t('pages:propertyList.tableHeader.type')}
          data-cell="type"
          hasArrow={detail === undefined}
          tabIndex={tabIndex}
          isOpen={openCell === 'type'}
          onToggle={(isOpen, button) => open({ cell: 'type', row: index, button, isOpen })}
          testId={`parameter-type-${name}`}
        >
          {typeText(t, type)}
        </QuietSelect>
      </span>
      {detail !== undefined && (
        <span className="min-w-0 flex-1">
          {openCell === 'target' ? (
            <TargetSelect
              name={name}
              type={type}
              targets={targets}
              onChoose={(targetTypeId) => update({ type: withElementType(type, { kind: 'ref', targetTypeId }) })}
              onClose={() => open({ cell: 'target', row: index, button: null, isOpen: false })}
            />
          ) : (
            <QuietSelect
              label={t(`pages:propertyList.${opens}.label`)}
              popup={opens === 'values' ? 'dialog' : 'menu'}
              data-cell="detail"
              tabIndex={tabIndex}
              isOpen={openCell === opens}
              onToggle={(isOpen, button) => open({ cell: opens, row: index, button, isOpen })}
              testId={`parameter-type-detail-${name}`}
              className="text-muted"
            >
              {detail || t(opens === 'values' ? 'pages:propertyList.values.add' : 'pages:propertyList.target.choose')}
            </QuietSelect>
          )}
        </span>
      )}
    </>
  )
}
