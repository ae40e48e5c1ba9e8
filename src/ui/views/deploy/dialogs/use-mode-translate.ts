import { useLocation } from 'react-router'
import { isSimpleModeRoute } from '#core/contract/simple-routes.ts'
import type { Translate } from '#core/messages/translator.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

const simpleTranslations = new WeakMap<Translate, Translate>()

/** Whether the page behind the dialogs speaks of features, and knows no packages. */
export const useIsSimpleMode = (): boolean => isSimpleModeRoute(useLocation().pathname)

/** The texts of the mode in which people are; most are the same in both. */
export function useModeTranslate(): Translate {
  const t = useTranslate()
  const simple = cachedCompute(
    simpleTranslations,
    t,
    (translate): Translate =>
      (key, params) =>
        translate(key, { context: 'simple', ...params }),
  )
  return useIsSimpleMode() ? simple : t
}
