import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** For a finding about rows that lack a value: the way to the first of them. */
export function useEmptyRows() {
  const t = useTranslate()
  const navigate = useNavigate()
  return useCallback(
    ({ source }: Finding) => {
      if (!('code' in source) || source.code !== 'emptyCells') return undefined
      const [to] = source.rows.map((row) => placeUrl(row))
      return to === undefined
        ? undefined
        : { label: t('pages:masterDataResourceEditor.openRow'), onSelect: () => navigate(to) }
    },
    [t, navigate],
  )
}
