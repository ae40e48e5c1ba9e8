import type { KeyboardEvent } from 'react'
import { Input } from '#ui/kit/fields/input.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type TypeSearchProps = {
  search: string
  setSearch: (text: string) => void
  /** Leads from the field to the first line. */
  onEnter: () => void
}

export function TypeSearch({ search, setSearch, onEnter }: TypeSearchProps) {
  const t = useTranslate()
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape' && search !== '') setSearch('')
    else if (event.key === 'Enter' || event.key === 'ArrowDown') onEnter()
    else return
    event.preventDefault()
  }
  return (
    <Input
      type="search"
      value={search}
      onChange={({ target }) => setSearch(target.value)}
      onKeyDown={onKeyDown}
      aria-label={t('pages:masterDataIndex.search')}
      placeholder={t('pages:masterDataIndex.search')}
      testId="type-search"
      className="h-7"
    />
  )
}
