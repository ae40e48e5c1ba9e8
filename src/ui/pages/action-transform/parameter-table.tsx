/*
 * Shows the parameters of a transform as a sortable, keyboard-driven table and lets an editor add,
 * change, move and delete them. Rows are known by their index, both as React keys and in the data
 * attributes that focus handling searches. One state records which cell of which row has something
 * open; the menu, the enum values and the target list all read it, so one of them is open at a
 * time. Where focus must follow a change, the change is flushed to the DOM first.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type PropertyTypeChoice, withElementType } from '#core/editing/domain-type/views/property-type-options.ts'
import { listRefTargetChoicesInPackage } from '#core/editing/domain-type/views/ref-target-choices.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { MenuItem, SharedMenu } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { AddProperty } from '#ui/pages/domain-type/properties/add-property.tsx'
import { cellElement, moveInColumn, rowStepOf } from '#ui/pages/domain-type/properties/cell-keys.ts'
import { EnumValues, enumValuesOf } from '#ui/pages/domain-type/properties/enum-values.tsx'
import { SortingArea } from '#ui/pages/domain-type/properties/sorting.tsx'
import { TypeChoices } from '#ui/pages/domain-type/properties/type-choices.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { type OpenedParameterCell, PARAMETER_ROW_CLASSES, ParameterRow } from './parameter-row.tsx'
import { chosenParameterType } from './parameter-types.ts'
import { useEditing } from './transform-editing.ts'
import { useParameterEdits } from './use-parameter-edits.ts'

/** Texts per language and records cannot be handed over. */
const EXCLUDED: readonly PropertyTypeChoice[] = ['localizedString', 'inline', 'inlineElement']

/**
 * The state before anything is opened. The cell has to be some value, and 'type' has no effect
 * while isOpen is false and the row is undefined.
 */
const CLOSED: OpenedParameterCell = { cell: 'type', row: undefined, button: null, isOpen: false }

/**
 * The order must match the cells of a parameter row. The header adds an empty cell at either end,
 * for the handle and the actions, which makes the six columns of the grid. The names are also the
 * ends of the translation keys.
 */
const COLUMNS = ['name', 'type', 'requirement', 'description'] as const

/** What the transform takes. */
export function ParametersSection() {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const { transform, isEditable } = useEditing()
  const { add, update, rename, move, remove } = useParameterEdits()
  const table = useRef<HTMLDivElement>(null)
  // Closing changes only isOpen, so the last cell, row and button remain known after the popup has
  // gone.
  const [opened, open] = useState(CLOSED)
  // Follows the focus and isn't corrected on deletion. The rows limit it instead: with 4 stored
  // and three parameters left, row 2 is the one Tab leads to.
  const [currentRow, setCurrentRow] = useState(0)
  // Turns true when the pointer first enters the table and stays so. Until then no row renders a
  // sorting handle.
  const [isPointedAt, setIsPointedAt] = useState(false)
  // Index of the parameter whose deletion waits for confirmation, kept apart from the opened cell
  // because the menu closes before the dialog is answered.
  const [asked, setAsked] = useState<number>()
  const parameters = transform.parameters.toArray()
  // Sorting works with text ids, so the indexes are made strings here and numbers again in onMove.
  const rows = parameters.map((_, index) => String(index))
  const targets = listRefTargetChoicesInPackage(pkg, project)
  const openedParameter = opened.row === undefined ? undefined : parameters[opened.row]

  // A new transform wants parameters first: its outputs then take them by themselves.
  const isNew = useRef(isEditable && parameters.length + transform.outputs.length === 0)
  // Runs once after mounting. The ref keeps the answer of the first render, so parameters or
  // outputs added later have no influence. The row '+' is the line for adding, not a parameter.
  useEffect(() => {
    const field = cellElement(table.current, '+', 'name')
    if (isNew.current && field !== null) moveFocus(field)
  }, [])

  // Moves a row by key while the focus stays in the same column. It listens in the capture phase
  // so that it comes before the handlers of the controls inside, such as a select that would react
  // to the same key.
  function onKeyDownCapture(event: KeyboardEvent<HTMLElement>) {
    const step = rowStepOf(event)
    const cell = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-cell]') : null
    // Without a row around the cell this is NaN, as it is for a row called '+', and the check
    // below then leaves the key alone.
    const row = Number(cell?.closest<HTMLElement>('[data-row]')?.dataset.row)
    if (step === undefined || !Number.isInteger(row) || !isEditable) return
    // Else a list of the cell would open.
    event.preventDefault()
    event.stopPropagation()
    // The attribute marks a cell with typed text that hasn't been committed. Blurring commits it,
    // and the flush brings the outcome into the DOM so that the attribute can be read again below.
    if (cell?.dataset.draft !== undefined) {
      // What was typed belongs to this parameter, not to the one that takes its row.
      flushSync(() => cell.blur())
      cell.focus()
      // A refused name waits for another one.
      if (cell.dataset.draft !== undefined) return
    }
    // The rows must have changed places before the focus is set. Moving row 2 up calls move(2, 1)
    // and then focuses the same column in row 1. Without the flush the focus would go by the old
    // order.
    flushSync(() => move(row, row + step))
    cellElement(table.current, String(row + step), cell?.dataset.cell ?? '')?.focus()
  }
  // Stores the chosen type and goes straight on to what it still needs: a reference opens its
  // targets, an enum its values, and other choices end here.
  function chooseType(index: number, input: unknown, choice: PropertyTypeChoice | undefined) {
    const present = parameters[index]?.type
    const type = present && chosenParameterType(present, input, choice)
    // Nothing is stored when the row has no parameter or the choice yields no type.
    if (type === undefined) return
    // The button for the detail exists only once the row has rendered with the new type. Flushing
    // makes it available to the lookup below, which would otherwise find none to open the popup
    // at.
    flushSync(() => update(index, { type }))
    if (choice !== 'ref' && choice !== 'enum') return
    const cell = choice === 'ref' ? 'target' : 'values'
    open({ cell, row: index, button: cellElement(table.current, String(index), 'detail'), isOpen: true })
  }

  return (
    <Section title={t('pages:actionTransformEditor.parameters')} count={parameters.length} testId="parameters-section">
      {parameters.length === 0 && <p className="text-muted">{t('pages:actionTransformEditor.parametersHint')}</p>}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the controls inside */}
      <div
        ref={table}
        onKeyDownCapture={onKeyDownCapture}
        onKeyDown={moveInColumn}
        onPointerEnter={() => setIsPointedAt(true)}
        // The handles stand in the margin of the page.
        className="-ml-7"
      >
        <SortingArea ids={rows} onMove={(row, over) => move(Number(row), Number(over))}>
          <table
            aria-label={t('pages:actionTransformEditor.parameters')}
            data-testid="parameter-table"
            className="block"
          >
            {parameters.length > 0 && (
              <thead className="block @max-[672px]/page:sr-only">
                <tr className={`${PARAMETER_ROW_CLASSES} h-8 text-left text-muted`}>
                  <td />
                  {COLUMNS.map((column) => (
                    <th key={column} scope="col" className="min-w-0 truncate px-[9px] font-normal">
                      {t(`pages:propertyList.tableHeader.${column}`)}
                    </th>
                  ))}
                  <td />
                </tr>
              </thead>
            )}
            <tbody className="block pb-0.5">
              {parameters.map((parameter, index) => (
                <ParameterRow
                  // biome-ignore lint/suspicious/noArrayIndexKey: a renamed parameter keeps its row and the focus in it
                  key={index}
                  index={index}
                  parameter={parameter}
                  targets={targets}
                  isEditable={isEditable}
                  isCurrent={index === Math.min(currentRow, parameters.length - 1)}
                  isMovable={isPointedAt}
                  openCell={opened.isOpen && opened.row === index ? opened.cell : undefined}
                  open={open}
                  onFocus={() => setCurrentRow(index)}
                  rename={(name) => rename(index, name)}
                  update={(changes) => update(index, changes)}
                />
              ))}
            </tbody>
          </table>
        </SortingArea>
        {isEditable && (
          <AddProperty
            label={t('pages:actionTransformEditor.addParameter')}
            newId={() => String(parameters.length)}
            add={add}
            show={(row) => cellElement(table.current, row, 'name')?.scrollIntoView({ block: 'nearest' })}
            goToType={(row) => cellElement(table.current, row, 'type')?.focus()}
          />
        )}
      </div>
      <SharedMenu
        button={opened.cell === 'type' || opened.cell === 'actions' ? opened.button : null}
        label={openedParameter?.name}
        open={opened.isOpen && (opened.cell === 'type' || opened.cell === 'actions')}
        onOpenChange={(isOpen) => open({ ...opened, isOpen })}
        align={opened.cell === 'actions' ? 'end' : 'start'}
        testId="parameter-menu"
      >
        {openedParameter !== undefined && opened.row !== undefined && opened.cell === 'type' && (
          <TypeChoices
            type={openedParameter.type}
            excluded={EXCLUDED}
            onChoose={(type, choice) => opened.row !== undefined && chooseType(opened.row, type, choice)}
          />
        )}
        {opened.cell === 'actions' && (
          <MenuItem destructive onSelect={() => setAsked(opened.row)} testId="delete-parameter">
            {t('pages:propertyList.delete')}
          </MenuItem>
        )}
      </SharedMenu>
      <EnumValues
        values={openedParameter && enumValuesOf(openedParameter.type)}
        button={opened.cell === 'values' ? opened.button : null}
        isOpen={opened.isOpen && opened.cell === 'values'}
        onClose={() => open({ ...opened, isOpen: false })}
        update={({ after }) => {
          // The set drops repeated values and keeps the first of each in order, so a, b, a becomes
          // a, b.
          const values = PropertyType.enum([...new Set(after)])
          if (opened.row === undefined || openedParameter === undefined) return undefined
          update(opened.row, { type: withElementType(openedParameter.type, values) })
          return undefined
        }}
      />
      <ConfirmationDialog
        open={asked !== undefined}
        onOpenChange={() => setAsked(undefined)}
        title={t('pages:actionTransformEditor.deleteParameter', { name: parameters[asked ?? 0]?.name ?? '' })}
        description={t('pages:actionTransformEditor.deleteParameterHint')}
        confirmLabel={t('common:button.delete')}
        onConfirm={() => remove(asked)}
        targetKey={String(asked)}
        testId="delete-parameter-dialog"
        confirmTestId="confirm-delete-parameter"
      />
    </Section>
  )
}
