import { ListFilter } from 'lucide-react'
import { createContext, useContext, useId, useState } from 'react'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { filterOptions } from '#ui/kit/fields/option-filter.ts'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { MasterRow } from './display-order.ts'
import { filterOptionsOf, NO_FILTER, type RowFilter, withChoice } from './row-filter.ts'

type ColumnFilters = {
  readonly filter: RowFilter
  /** All of them, whatever the filter hides. */
  readonly rows: readonly MasterRow[]
  readonly onFilter: (filter: Partial<Pick<RowFilter, 'text' | 'values'>>) => void
}

/** The titles of columns stay the same objects, and get what they filter from here. */
export const ColumnFiltersContext = createContext<ColumnFilters>({ filter: NO_FILTER, rows: [], onFilter: () => {} })

/** Shown under the pointer, and as long as it hides rows. */
export function ColumnFilterButton({ column }: { column: GridColumn }) {
  const t = useTranslate()
  const { filter } = useContext(ColumnFiltersContext)
  const isActive = filter.values.has(column.key)
  return (
    <Popover
      align="end"
      label={t('pages:masterDataEditor.filterBy', { column: column.name })}
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={t('pages:masterDataEditor.filterBy', { column: column.name })}
          data-testid={`filter-${column.key}`}
          className={classNames(
            'ml-auto flex size-5 shrink-0 items-center justify-center rounded-sm hover:bg-hover',
            isActive
              ? 'text-accent'
              : 'opacity-0 focus-visible:opacity-100 data-[state=open]:opacity-100 [.grid-title:hover_&]:opacity-100',
          )}
        >
          <ListFilter aria-hidden="true" className="size-3.5" />
        </button>
      }
    >
      <FilterChoices column={column} />
    </Popover>
  )
}

/** Of thousands of values so many are listed; the search finds the others. */
const MOST_CHOICES = 100
const FEW_CHOICES = 10

function FilterChoices({ column }: { column: GridColumn }) {
  const t = useTranslate()
  const { filter, rows, onFilter } = useContext(ColumnFiltersContext)
  const [options] = useState(() => filterOptionsOf(rows, column, t('pages:masterDataEditor.noValue')))
  const [search, setSearch] = useState('')
  const id = useId()
  const chosen = filter.values.get(column.key)
  const shown = filterOptions(
    options.map(({ token, ...option }) => ({ value: token, ...option })),
    search,
  )
  return (
    <div className="flex flex-col gap-1">
      {options.length > FEW_CHOICES && (
        <Input
          type="search"
          aria-label={t('pages:masterDataEditor.searchValues')}
          placeholder={t('pages:masterDataEditor.searchValues')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
      )}
      <ul className="max-h-72 overflow-y-auto">
        {shown.slice(0, MOST_CHOICES).map(({ value, label, isNull }) => (
          <li key={value}>
            <label htmlFor={`${id}${value}`} className="flex items-center gap-2 rounded-sm px-1.5 py-1 hover:bg-hover">
              <CheckBox
                id={`${id}${value}`}
                checked={chosen?.has(value) === true}
                onCheckedChange={(isChosen) =>
                  onFilter({ values: withChoice(filter.values, column.key, value, isChosen) })
                }
              />
              <span className={classNames('truncate', isNull && 'text-muted')}>{label}</span>
            </label>
          </li>
        ))}
      </ul>
    </div>
  )
}
