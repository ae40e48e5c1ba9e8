import type { RemovedScriptReferences } from '#core/contract/unity-channels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'

/** So many scenes and assets are named of each script; a game can have thousands. */
const MAX_NAMED = 10

const namesOf = (names: readonly string[], t: Translate): string => NameList.formatCapped(t, names, MAX_NAMED)

type RemovedScriptsText = { readonly title: string; readonly items: readonly string[] }

/** Scenes that have lost a script, or could not be searched for it. */
export function removedScriptsText({ scripts, unread }: RemovedScriptReferences, t: Translate): RemovedScriptsText {
  const unsearched = unread.length === 0 ? [] : [t('pages:codegen.result.unread', { assets: namesOf(unread, t) })]
  const used = scripts.map(({ className, referencedBy }) =>
    t('pages:codegen.result.usedBy', { script: className, assets: namesOf(referencedBy, t) }),
  )
  return used.length === 0
    ? { title: unsearched.join(''), items: [] }
    : { title: t('pages:codegen.result.scriptsGone'), items: [...used, ...unsearched] }
}
