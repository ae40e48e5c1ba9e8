import { stat } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { errorCode } from '#host/files/error-code.ts'
import { PROJECT_HEADER_FILE } from '#host/project-store/project-header.ts'
import { findSaveBackup } from '#host/project-store/save/save-backup-state.ts'

/** How messages name a project. */
export const projectLabel = (projectDir: string): string => relative('', projectDir) || projectDir

const REMEDY = `pass --dir with the project directory (the one holding ${PROJECT_HEADER_FILE})`

/**
 * Why the directory holds no project; nothing when it does, or when that cannot be told. A save that was interrupted may
 * have left the header in its backup: then the load says how it comes back.
 */
export async function projectDirHint(projectDir: string): Promise<string | undefined> {
  try {
    if (!(await stat(projectDir)).isDirectory()) return `${projectDir} is not a directory: ${REMEDY}.`
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') return undefined
    return (
      `${projectDir} does not exist: ${REMEDY}, or create a project there with project create <parent-dir> --name ` +
      '<projectName>.'
    )
  }
  try {
    await stat(join(projectDir, PROJECT_HEADER_FILE))
    return undefined
  } catch (error) {
    return errorCode(error) === 'ENOENT' && findSaveBackup(projectDir) === undefined
      ? `${projectDir} holds no ${PROJECT_HEADER_FILE}: ${REMEDY}.`
      : undefined
  }
}
