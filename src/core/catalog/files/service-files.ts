import type { KvxServiceName } from '#core/values/names/catalog-names.ts'

/** One of the files that a service has in its folder of the catalog. */
export type ServiceFile = { readonly kind: ServiceFileKind; readonly fileName: `${ServiceFileKind}.json` }

type ServiceFileKind = 'models' | 'actions' | 'transactions' | 'masterData' | 'bind'

export const MODELS: ServiceFile = { kind: 'models', fileName: 'models.json' }
export const ACTIONS: ServiceFile = { kind: 'actions', fileName: 'actions.json' }
export const TRANSACTIONS: ServiceFile = { kind: 'transactions', fileName: 'transactions.json' }
export const MASTER_DATA: ServiceFile = { kind: 'masterData', fileName: 'masterData.json' }
export const BIND: ServiceFile = { kind: 'bind', fileName: 'bind.json' }

/** In the order in which they are read and their failures reported. */
export const SERVICE_CATALOG_FILES: readonly ServiceFile[] = [MODELS, ACTIONS, TRANSACTIONS, MASTER_DATA, BIND]

export const SERVICES_FILE_NAME = 'services.json'

/** A file as the readers of the catalog name it. */
export type CatalogFileLocation =
  | { readonly kind: 'servicesFile'; readonly fileName: string }
  | { readonly kind: 'serviceFile'; readonly serviceName: KvxServiceName; readonly file: ServiceFile }

export type CatalogFileDescription = {
  /** From the catalog's root, as in `guild/models.json`. */
  readonly path: string
  readonly resourceKind: 'services' | ServiceFileKind
  /** Absent for files at the top. */
  readonly serviceName?: KvxServiceName
}

export const servicePath = (serviceName: KvxServiceName, { fileName }: ServiceFile): string =>
  `${serviceName}/${fileName}`

export function describeLocation(location: CatalogFileLocation): CatalogFileDescription {
  if (location.kind === 'servicesFile') return { path: location.fileName, resourceKind: 'services' }
  const { serviceName, file } = location
  return { path: servicePath(serviceName, file), resourceKind: file.kind, serviceName }
}
