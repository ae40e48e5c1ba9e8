import { useLocation } from 'react-router'
import { isSimpleModeRoute } from '#core/contract/simple-routes.ts'
import type { Translate } from '#core/messages/translator.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

const simpleTranslations = new WeakMap<Translate, Translate>()

/** Whether the shown page speaks of features and tables, and knows no packages. */
export const useIsSimpleMode = (): boolean => isSimpleModeRoute(useLocation().pathname)

/** Most texts are the same in both modes. */
export const inSimpleMode = (t: Translate): Translate =>
  cachedCompute(
    simpleTranslations,
    t,
    (translate): Translate =>
      (key, params) =>
        translate(key, { context: 'simple', ...params }),
  )

/** The texts of the mode in which people are. */
export function useModeTranslate(): Translate {
  const t = useTranslate()
  return useIsSimpleMode() ? inSimpleMode(t) : t
}
