import { Result } from '#core/values/result.ts'

/** Why a text is no name of a file on every system that opens projects. */
export type FileNameRefusal =
  | 'empty'
  | 'current_directory'
  | 'parent_directory'
  | 'path_traversal'
  | 'path_separator'
  | 'reserved_chars'
  | 'reserved_device_name'
  | 'trailing_dot_or_space'

/** Windows opens a device under these names, whatever ending follows; what is written there is lost. */
const WINDOWS_RESERVED_DEVICE_NAMES: ReadonlySet<string> = new Set([
  ...['con', 'prn', 'aux', 'nul', 'conin$', 'conout$'],
  ...['com', 'lpt'].flatMap((port) => Array.from('0123456789¹²³', (number) => port + number)),
])

export function validateFileName(name: string): Result<undefined, FileNameRefusal> {
  const refusal = refusalOf(name)
  return refusal === undefined ? Result.success() : Result.failure(refusal)
}

/** Characters that Windows allows in no file name, and control characters. */
const RESERVED_CHARACTER = /[<>:"/\\|?*\p{Cc}]/u

export const isReservedFileNameChar = (character: string): boolean => RESERVED_CHARACTER.test(character)

/** Names with one key are one file on systems that ignore letter case and the composition of letters. */
export const fileNameKey = (name: string): string => name.normalize('NFC').toLowerCase()

function refusalOf(name: string): FileNameRefusal | undefined {
  // Each run of spaces is looked at once, however long it is.
  const trimmed = name.replace(/^ +|(?<! ) +$/g, '')
  if (trimmed === '') return 'empty'
  if (trimmed === '.') return 'current_directory'
  if (trimmed === '..') return 'parent_directory'
  if (/(?:^|[/\\])\.\.(?:[/\\]|$)/.test(trimmed)) return 'path_traversal'
  if (/[/\\]/.test(name)) return 'path_separator'
  if (RESERVED_CHARACTER.test(name)) return 'reserved_chars'
  const [stem = ''] = name.split('.', 1)
  if (WINDOWS_RESERVED_DEVICE_NAMES.has(stem.trimEnd().toLowerCase())) return 'reserved_device_name'
  return /[. ]$/.test(name) ? 'trailing_dot_or_space' : undefined
}
