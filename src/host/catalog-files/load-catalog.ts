import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import type { AssembledCatalog } from '#core/catalog/files/assemble-catalog.ts'
import type { CatalogDiagnostic } from '#core/catalog/files/catalog-diagnostic.ts'
import {
  type CatalogFileIssue,
  type CatalogReadFailure,
  CatalogSourceReader,
  formatFileIssues,
} from '#core/catalog/files/catalog-source-reader.ts'
import type { CatalogFileDescription } from '#core/catalog/files/service-files.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { readCatalogEntryFile } from './catalog-folder.ts'

type CatalogFileReader = {
  /** The file's text, or undefined when the catalog has no such file; throws when the file cannot be read. */
  read(relativePath: string): string | undefined
}

type CatalogLoadDetails = {
  readonly code:
    | 'catalog.fileReadFailed'
    | 'catalog.invalidJson'
    | 'catalog.missingFile'
    | 'catalog.invalidSchema'
    | 'catalog.assembleFailed'
  /** null for files at the top and for the whole catalog. */
  readonly serviceName: KvxServiceName | null
  readonly kind: CatalogFileDescription['resourceKind'] | 'catalog'
  readonly filePath: string
  readonly cause?: unknown
  readonly issues?: readonly CatalogFileIssue[]
  readonly diagnostics?: readonly CatalogDiagnostic[]
}

/** Why a folder gives no catalog; its message names the file. */
export class CatalogLoadError extends Error implements CatalogLoadDetails {
  override readonly name = 'CatalogLoadError'
  readonly code: CatalogLoadDetails['code']
  readonly serviceName: CatalogLoadDetails['serviceName']
  readonly kind: CatalogLoadDetails['kind']
  readonly filePath: string
  readonly issues?: readonly CatalogFileIssue[]
  readonly diagnostics?: readonly CatalogDiagnostic[]

  constructor(message: string, { cause, ...details }: CatalogLoadDetails) {
    super(message, { cause })
    this.code = details.code
    this.serviceName = details.serviceName
    this.kind = details.kind
    this.filePath = details.filePath
    this.issues = details.issues
    this.diagnostics = details.diagnostics
  }
}

export function createCatalogFolderReader(root: string): CatalogFileReader {
  let realRoot: string | undefined
  return {
    read(relativePath) {
      const file = join(root, relativePath)
      const entry = statusOf(file)
      if (entry === undefined) return undefined
      realRoot ??= realpathSync.native(root)
      return readCatalogEntryFile(realRoot, file, entry).toString('utf8')
    },
  }
}

/** The catalog that ships, from the files that its folder held when they were listed; throws as the other reader does. */
export const assembleCatalogFromFiles = (root: string, files: ReadonlyMap<string, Uint8Array>): AssembledCatalog =>
  loadCatalogFromDirectory(root, {
    read(relativePath) {
      const bytes = files.get(relativePath)
      return bytes && Buffer.from(bytes).toString('utf8')
    },
  })

/** The catalog of a folder with its warnings; throws a `CatalogLoadError` for the first file that is at fault. */
export function loadCatalogFromDirectory(root: string, reader = createCatalogFolderReader(root)): AssembledCatalog {
  const readJson = (file: CatalogFileDescription) => readCatalogJsonFile({ reader, root, file })
  const { describeLocation, servicesFileName } = CatalogSourceReader
  const services = readJson(describeLocation({ kind: 'servicesFile', fileName: servicesFileName }))
  const source = CatalogSourceReader.create(services)
  if (source.kind === 'failed') throw catalogLoadErrorOf(source.failure, root)
  const catalog = source.reader.read((serviceName, file) =>
    readJson(describeLocation({ kind: 'serviceFile', serviceName, file })),
  )
  if (catalog.kind === 'failure') throw catalogLoadErrorOf(catalog.error, root)
  return catalog.value
}

function readCatalogJsonFile({
  reader,
  root,
  file,
}: {
  readonly reader: CatalogFileReader
  readonly root: string
  readonly file: CatalogFileDescription
}): unknown {
  const details = fileDetails(root, file)
  const { filePath } = details
  let text: string | undefined
  try {
    text = reader.read(file.path)
  } catch (cause) {
    throw new CatalogLoadError(`Failed to read catalog file: ${filePath}`, {
      code: 'catalog.fileReadFailed',
      ...details,
      cause,
    })
  }
  if (text === undefined) return undefined
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new CatalogLoadError(`Invalid JSON in catalog file: ${filePath}`, {
      code: 'catalog.invalidJson',
      ...details,
      cause,
    })
  }
}

const fileDetails = (root: string, { path, resourceKind, serviceName }: CatalogFileDescription) => ({
  serviceName: serviceName ?? null,
  kind: resourceKind,
  filePath: join(root, path),
})

function catalogLoadErrorOf(failure: CatalogReadFailure, root: string): CatalogLoadError {
  if (failure.kind === 'assembly') {
    const { diagnostics } = failure
    return new CatalogLoadError(`Catalog assembly failed: ${diagnostics.map(({ message }) => message).join(' ')}`, {
      code: 'catalog.assembleFailed',
      serviceName: null,
      kind: 'catalog',
      filePath: root,
      diagnostics,
    })
  }
  const details = fileDetails(root, CatalogSourceReader.describeLocation(failure.location))
  const { filePath } = details
  if (failure.kind === 'missingFile') {
    return new CatalogLoadError(`Required catalog file is missing: ${filePath}`, {
      code: 'catalog.missingFile',
      ...details,
    })
  }
  const { issues } = failure
  return new CatalogLoadError(`Invalid catalog file: ${filePath}: ${formatFileIssues(issues)}`, {
    code: 'catalog.invalidSchema',
    ...details,
    issues,
  })
}
