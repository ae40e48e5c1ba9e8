import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'

/** What a package from the internet runs on the computers of those who open the Unity project. */
export type BroughtCode = {
  readonly packageName: string
  /** With "/" between folders. */
  readonly files: readonly string[]
}

export const foreignCodeLine = ({ packageName, files }: BroughtCode, t: Translate): string =>
  t('validation:foreignCode', {
    package: packageName,
    files: NameList.format(
      t,
      files.map((file) => file.slice(file.lastIndexOf('/') + 1)),
    ),
  })
