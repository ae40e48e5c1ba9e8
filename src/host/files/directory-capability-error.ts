import type { DirectoryRefusal } from '#core/values/errors/ipc-rejection.ts'

/** A directory that the user had picked no longer is what it was. */
export class DirectoryCapabilityError extends Error {
  readonly code = 'CAPABILITY_PATH_CHANGED'
  readonly pathChange: DirectoryRefusal

  constructor(pathChange: DirectoryRefusal, options?: ErrorOptions) {
    super(`The picked directory cannot be used: ${pathChange}`, options)
    this.pathChange = pathChange
  }
}
