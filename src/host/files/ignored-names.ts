/** Made by systems unasked, wherever a person opens a folder. */
const SYSTEM_FILE_NAMES = new Set(['.ds_store', 'thumbs.db', 'desktop.ini'])

/** Names that count as not there in the folders of a project. All others there are the project's, or strays. */
export const isIgnoredName = (name: string): boolean =>
  name.startsWith('._') || SYSTEM_FILE_NAMES.has(name.toLowerCase())
