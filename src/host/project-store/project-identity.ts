import { resolve } from 'node:path'
import { saveFoldersOf } from './save/save-folders.ts'

/** By what the repository of project folders knows a project. */
export const projectIdentityOf = (projectDir: string): string => resolve(projectDir)

/** Where a save writes the new files of the project: their paths are the longest that it needs. */
export const stagingDir = (projectDir: string): string => saveFoldersOf(projectDir).stagingDir
