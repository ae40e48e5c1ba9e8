import type { LostSceneValue } from '#core/contract/unity-channels.ts'
import type { Translate } from '#core/messages/translator.ts'

const MAX_NAMED = 10

type LostSceneValuesText = { readonly title: string; readonly items: readonly string[] }

/** Values in scenes that have to be entered again. */
export const lostSceneValuesText = (values: readonly LostSceneValue[], t: Translate): LostSceneValuesText => ({
  title: t('pages:codegen.result.lostValues'),
  items: [
    ...values
      .slice(0, MAX_NAMED)
      .map(({ asset, className, field, value }) =>
        t('pages:codegen.result.lostValue', { asset, script: className, field, value }),
      ),
    ...(values.length > MAX_NAMED ? [t('common:label.nameListMore', { count: values.length - MAX_NAMED })] : []),
  ],
})
