import { Search, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Button } from '#ui/kit/button.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { isDialogOpen } from '#ui/shell/navigation/shortcuts.ts'

type FilterFieldProps = {
  text: string
  /** Somebody is about to type into it. */
  onOpen: () => void
  onText: (text: string) => void
  /** Leads to the first row that is shown. */
  onEnter: () => void
  /** Shows all rows again. */
  onEnd: () => void
}

/** "Filter rows": a button that opens into the field, as the keys for searching do. */
export function FilterField({ text, onOpen, onText, onEnter, onEnd }: FilterFieldProps) {
  const t = useTranslate()
  const [isOpen, setIsOpen] = useState(text !== '')
  const field = useRef<HTMLInputElement>(null)
  const open = () => {
    onOpen()
    flushSync(() => setIsOpen(true))
    field.current?.select()
    field.current?.focus()
  }
  useSearchKeys(open)
  const end = () => {
    setIsOpen(false)
    onEnd()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') end()
    else if (event.key === 'Enter' || event.key === 'ArrowDown') onEnter()
    else return
    event.preventDefault()
  }
  if (!isOpen) {
    return (
      <Button
        variant="quiet"
        size="icon"
        aria-label={t('pages:masterDataEditor.filterRows')}
        title={t('pages:masterDataEditor.filterRows')}
        testId="filter-rows"
        onClick={open}
      >
        <Search aria-hidden="true" />
      </Button>
    )
  }
  return (
    <div className="relative">
      <Input
        ref={field}
        aria-label={t('pages:masterDataEditor.filterRows')}
        placeholder={t('pages:masterDataEditor.filterRows')}
        defaultValue={text}
        testId="filter-field"
        className="h-7 w-52 pr-7"
        onChange={({ target, nativeEvent }) => {
          // Half a word fits nothing.
          if (!('isComposing' in nativeEvent && nativeEvent.isComposing)) onText(target.value)
        }}
        onCompositionEnd={({ currentTarget }) => onText(currentTarget.value)}
        onKeyDown={onKeyDown}
      />
      <Button
        variant="quiet"
        size="icon"
        aria-label={t('pages:masterDataEditor.showAllRows')}
        className="absolute top-0.5 right-0.5"
        onClick={end}
      >
        <X aria-hidden="true" />
      </Button>
    </div>
  )
}

/** Ctrl+F, F3 and Ctrl+G, anywhere on the page. The browser's own search finds only the rows that are drawn. */
function useSearchKeys(open: () => void): void {
  const latest = useRef(open)
  useEffect(() => {
    latest.current = open
  })
  useEffect(() => {
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      const { keyCode, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event
      const isCommand = (ctrlKey || metaKey) && !altKey && !shiftKey
      // By key codes, which are the same with Japanese or Korean input on.
      const isSearch = keyCode === F3 || (isCommand && ['F', 'G'].includes(String.fromCharCode(keyCode)))
      if (!isSearch || isComposing || isDialogOpen()) return
      event.preventDefault()
      latest.current()
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [])
}

const F3 = 114
