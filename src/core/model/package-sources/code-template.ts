import { Collection } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError } from '#core/values/errors/core-error.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { fileNameKey, validateFileName } from '#core/values/names/file-name.ts'
import { Result } from '#core/values/result.ts'
import { PackageError } from './package-error.ts'

const { text } = Stored

/** A template of a package that becomes a C# file. */
export type CodeTemplate = { readonly outputFileName: string; readonly templateSource: string }

export const CodeTemplate = {
  /** The name comes from foreign packages too, and becomes a path in the project and among the game's sources. */
  create: (outputFileName: string, templateSource: string): Result<CodeTemplate, PackageError> =>
    Result.map(
      Result.mapError(validateFileName(outputFileName), (reason) =>
        PackageError.invalidOutputFileName(outputFileName, reason),
      ),
      () => ({ outputFileName, templateSource }),
    ),

  restore(json: unknown): Result<CodeTemplate, RestoreError> {
    const texts = restoreTexts(json)
    if (texts.kind === 'failure') return texts
    const { outputFileName, templateSource } = texts.value
    return RestoreError.rejected(
      ['outputFileName'],
      outputFileName,
      CodeTemplate.create(outputFileName, templateSource),
    )
  },
}

const restoreTexts = storedRecord('code template', () => ({ outputFileName: text, templateSource: text }))

/** The templates of one package; no two of them write the same file. */
export class CodeTemplateCollection extends Collection<string, CodeTemplate> {
  static readonly #empty = new CodeTemplateCollection(new Map())

  static empty(): CodeTemplateCollection {
    return CodeTemplateCollection.#empty
  }

  static from(templates: Iterable<CodeTemplate>): Result<CodeTemplateCollection, DuplicateError> {
    return Collection.buildUnique({
      items: templates,
      keyOf: ({ outputFileName }: CodeTemplate) => fileNameKey(outputFileName),
      duplicateError: ({ outputFileName }) => CoreError.duplicate('CodeTemplateOutputFileName', outputFileName),
      build: (byKey) => (byKey.size === 0 ? CodeTemplateCollection.empty() : new CodeTemplateCollection(byKey)),
    })
  }
}
