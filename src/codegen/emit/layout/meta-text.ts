/** The file that Unity keeps beside each file and folder, as it writes it itself: it would write any other anew. */

export const META_ENDING = '.meta'

const IMPORTERS = {
  script: `MonoImporter:
  externalObjects: {}
  serializedVersion: 2
  defaultReferences: []
  executionOrder: 0
  icon: {instanceID: 0}`,
  asset: `NativeFormatImporter:
  externalObjects: {}
  mainObjectFileID: 11400000`,
  text: `TextScriptImporter:
  externalObjects: {}`,
  other: `DefaultImporter:
  externalObjects: {}`,
  folder: `folderAsset: yes
DefaultImporter:
  externalObjects: {}`,
} as const

type MetaKind = keyof typeof IMPORTERS

const KIND_OF_ENDING: Readonly<Record<string, MetaKind>> = {
  cs: 'script',
  asset: 'asset',
  ...Object.fromEntries(
    ['txt', 'md', 'json', 'xml', 'html', 'htm', 'csv', 'yaml', 'bytes'].map((ending) => [ending, 'text'] as const),
  ),
}

export const metaText = (fileName: string, guid: string): string =>
  textOf(KIND_OF_ENDING[fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()] ?? 'other', guid)

export const folderMetaText = (guid: string): string => textOf('folder', guid)

const textOf = (kind: MetaKind, guid: string): string =>
  `fileFormatVersion: 2\nguid: ${guid}\n${IMPORTERS[kind]}\n  userData: \n  assetBundleName: \n  assetBundleVariant: \n`

const GUID_LINE = /^guid: *([\da-f]{32})\b/m

/** Nothing for a file in which no GUID stands. */
export const guidInMeta = (text: string): string | undefined => GUID_LINE.exec(text)?.[1]

/** More than one where two people have made the file. */
export const guidsInMeta = (text: string): readonly string[] =>
  Array.from(text.matchAll(new RegExp(GUID_LINE, 'gm')), ([, guid = '']) => guid)

/** Keeps what people have set, such as the order of execution. */
export const withGuid = (text: string, guid: string): string => text.replace(GUID_LINE, `guid: ${guid}`)
