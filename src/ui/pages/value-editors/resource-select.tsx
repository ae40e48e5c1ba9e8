/*
 * Wraps the shared searchable select with translated texts for choosing a resource and hands on
 * its other props unchanged.
 */
import type { ComponentProps } from 'react'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/**
 * These three texts are set after the spread, so the type keeps callers from passing ones that
 * would be ignored.
 */
type ResourceSelectProps = Omit<
  ComponentProps<typeof SearchableSelect>,
  'placeholder' | 'searchPlaceholder' | 'emptyText'
>

/** Chooses a resource of which a request or a name takes its keys. */
export function ResourceSelect(props: ResourceSelectProps) {
  const t = useTranslate()
  return (
    <SearchableSelect
      {...props}
      placeholder={t('pages:masterDataEditor.chooseRequestResource')}
      searchPlaceholder={t('pages:masterDataEditor.searchResources')}
      emptyText={t('pages:masterDataEditor.noResourceFound')}
    />
  )
}
