import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { type CommonTexts, readCommonTexts } from './common-texts.ts'
import type { Report } from './problem.ts'
import { readServiceSource, type ServiceSource, type SourceModel } from './service-source.ts'

/** Texts of files by their path from the folder, such as `services/stamina.txt`. */
export type FolderFiles = ReadonlyMap<string, string>

/** Everything that people edit, read. */
export type CatalogSource = {
  readonly services: ReadonlyMap<string, ServiceSource>
  readonly common: CommonTexts
}

const SERVICE_FILE = /^services\/(\w+)\.txt$/

export const serviceFile = (service: string): string => `services/${service}.txt`

export function readCatalogSource(files: FolderFiles, report: Report): CatalogSource {
  const settings = files.get('settings.txt') ?? ''
  const settingsOf = (service: string): ServiceSource['models'] => {
    const text = settings.replaceAll('{service}', service)
    return readServiceSource({ text, file: 'settings.txt', settings: new Map(), report }).models
  }
  return {
    common: readCommonTexts(files.get('common.txt') ?? '', 'common.txt', report),
    services: new Map(
      [...files].flatMap(([file, text]) => {
        const service = SERVICE_FILE.exec(file)?.[1]
        if (service === undefined) return []
        return [[service, readServiceSource({ text, file, settings: settingsOf(service), report })] as const]
      }),
    ),
  }
}

export type ModelName = { readonly service: string; readonly model: string }

/** The model that a type of the service names; nothing for primitive types and for what is no type. */
export function modelNamedByType(type: string, service: string): ModelName | undefined {
  const terminal = CatalogTypeParser.parse(type)?.terminal
  switch (terminal?.kind) {
    case 'keyRef':
      return { service, model: terminal.targetModel }
    case 'zuqRef':
    case 'model':
      return { service: terminal.service, model: terminal.model }
    default:
      return undefined
  }
}

export const findSourceModel = (source: CatalogSource, { service, model }: ModelName): SourceModel | undefined =>
  source.services.get(service)?.models.get(model)
