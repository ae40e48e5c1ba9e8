import type { Translate } from './translator.ts'

type NamedPackage = { readonly packageId: string; readonly packageName: string }

/** Names inside a sentence, in the order given. */
export const NameList = {
  format: (t: Translate, names: readonly string[]): string => names.join(t('common:label.listSeparator')),

  /** Packages by name; those that share a name show their ids too. */
  formatPackages(t: Translate, packages: readonly NamedPackage[]): string {
    const uses = Map.groupBy(packages, ({ packageName }) => packageName)
    const label = ({ packageId, packageName }: NamedPackage): string =>
      (uses.get(packageName)?.length ?? 0) > 1
        ? t('common:label.noted', { name: packageName, note: packageId })
        : packageName
    return NameList.format(t, packages.map(label))
  },

  /** The first names, and how many more there are. */
  formatCapped(t: Translate, names: readonly string[], maxListed: number): string {
    if (names.length <= maxListed) return NameList.format(t, names)
    const more = t('common:label.nameListMore', { count: names.length - maxListed })
    return NameList.format(t, [...names.slice(0, maxListed), more])
  },
}

/** Between the steps that lead to a thing. */
export const PLACE_SEPARATOR = ' › '

/** Several translated sentences as one text; a missing full stop between them is added. */
export const joinSentences = (t: Translate, sentences: readonly string[]): string =>
  sentences
    .map((sentence, index) => (index === sentences.length - 1 ? sentence : sentence.replace(/[.。]$/, '')))
    .join(t('common:label.sentenceSeparator'))
