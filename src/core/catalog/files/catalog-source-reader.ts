/*
 * Turns the parsed service list and the parsed files of each service into one assembled catalog,
 * or into the first failure. Each file is checked against its schema, the results are gathered per
 * service, and only when all services pass does the assembly run on them. Reading in sequence and
 * loading at once differ in how they obtain the JSON, then share the same validation. Failures
 * travel as Result values, and undefined in place of JSON means that the file does not exist.
 */
import type { z } from 'zod'
import { createBindJsonSchema } from '#core/catalog/bind/bind-file-schema.ts'
import { createMasterDataJsonSchema } from '#core/catalog/models/master-data-format.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { actionFileSchema, transactionFileSchema } from './action-file-schema.ts'
import {
  type AssembledCatalog,
  type AssemblyAborted,
  assembleCatalog,
  type RawServiceData,
  type ServiceFileData,
} from './assemble-catalog.ts'
import { modelFileSchema } from './model-file-schema.ts'
import {
  ACTIONS,
  BIND,
  type CatalogFileLocation,
  describeLocation,
  MASTER_DATA,
  MODELS,
  SERVICE_CATALOG_FILES,
  SERVICES_FILE_NAME,
  type ServiceFile,
  TRANSACTIONS,
} from './service-files.ts'
import { type ServiceEntry, serviceListSchema } from './service-list-schema.ts'

/**
 * The path leads from the top of the file to the value at fault and is empty when the file as a
 * whole is refused.
 */
export type CatalogFileIssue = { readonly path: readonly PropertyKey[]; readonly message: string }

/** As in `Namespace.parent: "a b" is not a valid KvxModelName; Item: ...`. */
export const formatFileIssues = (issues: readonly CatalogFileIssue[]): string =>
  issues.map(({ path, message }) => (path.length === 0 ? message : `${path.join('.')}: ${message}`)).join('; ')

type MissingCatalogFile = { readonly kind: 'missingFile'; readonly location: CatalogFileLocation }

type InvalidCatalogFile = {
  readonly kind: 'invalidSchema'
  readonly location: CatalogFileLocation
  /** All problems of the file. */
  readonly issues: readonly CatalogFileIssue[]
}

export type CatalogReadFailure = MissingCatalogFile | InvalidCatalogFile | AssemblyAborted

/** Parsed JSON of a service's file, or undefined when the catalog has no such file. */
type ReadServiceFile = (serviceName: KvxServiceName, file: ServiceFile) => unknown

/**
 * Failure is the caller's own type for a load that went wrong. A file that does not exist is no
 * such failure: it is a success with undefined, which validation then judges as required or
 * optional.
 */
type LoadServiceFile<Failure> = (serviceName: KvxServiceName, file: ServiceFile) => Promise<Result<unknown, Failure>>

/** Makes the catalog out of its parsed files, wherever they come from. */
export type CatalogSourceReader = {
  /** Reads one file after the other and stops at the first failure. */
  read(readFile: ReadServiceFile): Result<AssembledCatalog, CatalogReadFailure>
  /** Loads all files at once; the failure reported is the first in the order of services and files. */
  load<Failure>(loadFile: LoadServiceFile<Failure>): Promise<Result<AssembledCatalog, CatalogReadFailure | Failure>>
}

type ListedService = readonly [serviceName: KvxServiceName, entry: ServiceEntry]

export const CatalogSourceReader = {
  servicesFileName: SERVICES_FILE_NAME,

  describeLocation,

  // Checks the service list alone; the files of the services are first touched by read or load.
  create(
    servicesJson: unknown,
  ):
    | { readonly kind: 'ready'; readonly reader: CatalogSourceReader }
    | { readonly kind: 'failed'; readonly failure: MissingCatalogFile | InvalidCatalogFile } {
    const location: CatalogFileLocation = { kind: 'servicesFile', fileName: SERVICES_FILE_NAME }
    const services = readRequired({ schema: serviceListSchema, json: servicesJson, location })
    return services.kind === 'success'
      ? { kind: 'ready', reader: createCatalogSourceReader([...services.value]) }
      : { kind: 'failed', failure: services.error }
  },
}

/**
 * The order of the list decides which failure is reported. A list given here directly may repeat a
 * service, which the assembly then refuses.
 */
export function createCatalogSourceReader(services: readonly ListedService[]): CatalogSourceReader {
  return {
    read(readFile) {
      const rawServices = Result.traverse(services, (service) =>
        readListedService(service, (file) => readFile(service[0], file)),
      )
      return Result.flatMap(rawServices, assembleCatalog)
    },

    async load(loadFile) {
      // Promise.all returns results in the order of its input, not of arrival, which keeps the
      // reported failure the same from run to run. It waits for all loads, since a failed Result
      // does not reject; a loader that throws rejects the whole call.
      const rawServices = await Promise.all(
        services.map(async (service) => {
          // A file kind left out of this list would never be loaded, and the validation below
          // would see it as undefined.
          const files = await Promise.all(
            SERVICE_CATALOG_FILES.map(async (file) => ({ file, loaded: await loadFile(service[0], file) })),
          )
          const contents = Result.traverse(files, ({ file, loaded }) =>
            Result.map(loaded, (json) => [file.kind, json] as const),
          )
          // Runs only when all files of this service loaded, so a failed load of bind.json
          // outranks an invalid models.json of the same service.
          return Result.flatMap(contents, (entries) => {
            const jsonByKind = new Map(entries)
            return readListedService(service, ({ kind }) => jsonByKind.get(kind))
          })
        }),
      )
      // Picks the first failed service in list order: an invalid file in the first service
      // outranks a failed load in the second.
      return Result.flatMap(
        Result.traverse(rawServices, (raw) => raw),
        assembleCatalog,
      )
    },
  }
}

function readListedService(
  [serviceName, entry]: ListedService,
  read: (file: ServiceFile) => unknown,
): Result<RawServiceData, MissingCatalogFile | InvalidCatalogFile> {
  return Result.map(readServiceCatalogRawData({ serviceName, read }), (data) => ({ serviceName, entry, data }))
}

/** Validates the files of one service in their order, up to the first that fails. */
function readServiceCatalogRawData({
  serviceName,
  read,
}: {
  readonly serviceName: KvxServiceName
  readonly read: (file: ServiceFile) => unknown
}): Result<ServiceFileData, MissingCatalogFile | InvalidCatalogFile> {
  const required = <T>(file: ServiceFile, schema: z.ZodType<T>) =>
    readRequired({ schema, json: read(file), location: { kind: 'serviceFile', serviceName, file } })
  // Only undefined counts as absent. A file that contains null goes through the schema like other
  // content.
  const optional = <T>(file: ServiceFile, schema: z.ZodType<T>) => {
    const json = read(file)
    const location: CatalogFileLocation = { kind: 'serviceFile', serviceName, file }
    return json === undefined ? Result.success() : validate({ schema, json, location })
  }
  // Each read sits inside a function, so a later file is not requested once an earlier one has
  // failed. The order matches SERVICE_CATALOG_FILES and has to stay so, or read and load would
  // report different failures.
  return Result.combine({
    models: () => required(MODELS, modelFileSchema),
    actions: () => required(ACTIONS, actionFileSchema),
    transactions: () => optional(TRANSACTIONS, transactionFileSchema),
    masterData: () => optional(MASTER_DATA, masterDataSchema),
    bind: () => optional(BIND, createBindJsonSchema(serviceName)),
  })
}

/**
 * Built once for all services, unlike the bind schema, which depends on the service name.
 */
const masterDataSchema = createMasterDataJsonSchema()

type StoredJson<T> = {
  readonly schema: z.ZodType<T>
  readonly json: unknown
  readonly location: CatalogFileLocation
}

function readRequired<T>(stored: StoredJson<T>): Result<T, MissingCatalogFile | InvalidCatalogFile> {
  return stored.json === undefined
    ? Result.failure({ kind: 'missingFile', location: stored.location })
    : validate(stored)
}

/**
 * Passes on the parsed data rather than the input, because the schemas also transform what they
 * check.
 */
function validate<T>({ schema, json, location }: StoredJson<T>): Result<T, InvalidCatalogFile> {
  const parsed = schema.safeParse(json)
  return parsed.success
    ? Result.success(parsed.data)
    : Result.failure({ kind: 'invalidSchema', location, issues: parsed.error.issues })
}
