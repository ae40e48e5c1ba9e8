/**
 * Maps the code of a file error to advice for the user. An unlisted code, or undefined, which the
 * key type admits, gets the general advice at the end. The texts carry no final full stop, because
 * callers place them at the end of a message of their own.
 */
const REMEDIES: ReadonlyMap<string | undefined, string> = new Map([
  ['EACCES', 'Give your user the right to it, or choose another path'],
  ['EPERM', 'Give your user the right to it, or choose another path'],
  ['EROFS', 'The disk is read-only: choose a path on another one'],
  ['EISDIR', 'It is a directory: name a file'],
  ['EEXIST', 'A file is where the directory should be: move it, or choose another path'],
  ['ENOTDIR', 'A part of the path is a file: name a path that leads through directories'],
  ['ELOOP', 'Its symbolic links lead back to themselves: fix them, or choose another path'],
  ['ENAMETOOLONG', 'The path is too long: choose a shorter one'],
  ['ENOSPC', 'The disk is full: free some space, or choose a path on another one'],
  ['EMFILE', 'Too many files are open: close other programs, then run the command again'],
  ['ENFILE', 'Too many files are open: close other programs, then run the command again'],
  ['ERR_ENCODING_INVALID_ENCODED_DATA', 'It is not UTF-8 text: save it as UTF-8'],
])

/** What to do about a file that the operating system refused, by the code of its error. */
export function fileErrorRemedy(code: string | undefined): string {
  return REMEDIES.get(code) ?? 'Check the path and the disk that holds it, then run the command again'
}
