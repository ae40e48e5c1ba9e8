import { errorText } from '#core/values/errors/error-text.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { type JsonFileForm, readBoundedJsonFile, writeJsonAtomically } from '#host/files/json-file.ts'
import { ObstacleError } from '#host/files/obstacle-error.ts'
import { temporaryId } from '#host/files/replace-file.ts'
import { createSerialMutations } from '#host/files/serial-mutations.ts'

export type JsonDocumentPlace = {
  /** Asked again for each operation. */
  getFilePath(): string
  randomId?(): string
}

type JsonDocumentForm<Content> = JsonFileForm<Content> & {
  readonly tempPrefix: string
  /** Stands for a file that is not there. */
  readonly empty: Content
}

/** A small document of the application, read from its file each time and changed by one edit after the other. */
type JsonDocument<Content> = {
  read(): Promise<Content>
  /** `assertCurrent` throws when the change must not happen any more. */
  change(edit: (content: Content) => Content, assertCurrent?: () => void): Promise<void>
}

export function createJsonDocument<Content extends StaticValue>(
  { getFilePath, randomId = temporaryId }: JsonDocumentPlace,
  form: JsonDocumentForm<Content>,
): JsonDocument<Content> {
  const { label, tempPrefix, empty } = form
  const { mutate, afterMutations } = createSerialMutations()
  async function read(): Promise<Content> {
    const path = getFilePath()
    try {
      return (await readBoundedJsonFile(path, form)) ?? empty
    } catch (error) {
      throw new ObstacleError({ kind: 'unreadableFile', path }, `${path}: ${errorText(error)}`, { cause: error })
    }
  }

  return {
    read: () => afterMutations(read),
    change: (edit, assertCurrent = () => {}) =>
      mutate(async () => {
        const value = edit(await read())
        await writeJsonAtomically({ path: getFilePath(), label, tempPrefix, value, randomId, assertCurrent })
      }),
  }
}
