import type { RenewedMetas, ReplacedGuid } from '#core/contract/unity-channels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'

/** How scenes get back what they knew by another GUID. The digits stand nowhere else later, so that a result has all. */
export const replacedGuidLines = (
  replacedGuids: readonly ReplacedGuid[],
  t: Translate,
  maxListed = Number.POSITIVE_INFINITY,
): readonly string[] => [
  ...replacedGuids.slice(0, maxListed).map(({ file, from, to, referencedBy }) => {
    const assets = NameList.formatCapped(t, referencedBy, maxListed)
    const script = file.slice(file.lastIndexOf('/') + 1)
    return t('pages:codegen.result.replacedGuid', { script, assets, from, to })
  }),
  ...(replacedGuids.length > maxListed
    ? [t('common:label.nameListMore', { count: replacedGuids.length - maxListed })]
    : []),
]

/** Generated files whose ".meta" files somebody has not committed. */
export const renewedMetasText = ({ count, replacedGuids }: RenewedMetas, t: Translate) => ({
  title: t('pages:codegen.result.renewedMetas', { count }),
  items: replacedGuidLines(replacedGuids, t),
})
