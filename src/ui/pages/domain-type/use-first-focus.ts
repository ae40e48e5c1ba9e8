import { type RefObject, useEffect, useRef } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { cellElement } from './properties/cell-keys.ts'

/** A type without properties wants some; else the address may name a property. */
export function useFirstFocus(
  sections: RefObject<HTMLElement | null>,
  isEmpty: boolean,
  select: (id: PropertyId) => void,
): void {
  const { key } = useLocation()
  const [query] = useSearchParams()
  const asked = query.get('property')
  const isNew = useRef(isEmpty)
  // biome-ignore lint/correctness/useExhaustiveDependencies: who follows the same link again is led there again
  useEffect(() => {
    if (asked === null && !isNew.current) return
    if (asked !== null) select(PropertyId.trusted(asked))
    const name = cellElement(sections.current, asked ?? '+', 'name')
    const row = name?.closest('[data-row]')
    // What is wrong with a property is mended in the cell that is marked.
    const target = row?.querySelector<HTMLElement>('[aria-invalid="true"]') ?? name
    row?.scrollIntoView({ block: 'nearest' })
    if (target !== null) moveFocus(target)
  }, [key, asked, sections, select])
}
