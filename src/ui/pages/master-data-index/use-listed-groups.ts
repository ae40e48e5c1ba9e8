import { useMemo } from 'react'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useMasterDataIndexGroups } from '#ui/shell/hooks/use-master-data-index-groups.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { type NameOf, searchedGroups } from './listed-groups.ts'

/** The tables of the project that fit what is typed above them; the list and the page search together. */
export function useListedGroups() {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const groups = useMasterDataIndexGroups()
  const [search, setSearch] = usePageState('masterData.search', '')
  const lookup = usePackageDisplayNameLookup()
  const nameOf = useMemo((): NameOf => (id) => lookup(id) ?? formatUnresolvedId(t, id), [lookup, t])
  const listed = useMemo(
    () => groups && searchedGroups(groups, search, nameOf, language),
    [groups, search, nameOf, language],
  )
  return { groups: listed, search, setSearch, nameOf }
}
