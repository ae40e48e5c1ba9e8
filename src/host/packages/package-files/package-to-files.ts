import { relative, sep } from 'node:path'
import { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { DomainType } from '#core/model/domain-types/domain-type.ts'
import { AuthoredDomainInstance, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import { type PathMapper, serializePackageManifest } from '#core/model/persistence/package-manifest.ts'
import { instanceTypePath, toSafeFileName } from '#core/model/persistence/persistence-naming.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { PROJECT_FILE_FORMS, type ProjectFileKind } from '#host/files/bounded-file.ts'
import { type JsonTextRefusal, projectJsonText } from '#host/files/project-json.ts'
import { masterDataResourceFiles, RESOURCE_FILE_NAME } from './resource-files.ts'
import { DomainTypeTargets, UiComponentTargets } from './target-references.ts'

/** One file of a package folder. */
export type PackageFile = {
  /** Below the package folder, with "/" on all systems. Only `checkPersistedFileNames` makes sure that it is the one. */
  readonly path: string
  readonly kind: ProjectFileKind
  /** The row of another package that the file changes. */
  readonly overriddenRowId?: DomainTypeInstanceId
  /** Made when it is asked for: names can be checked without it. */
  readonly text: () => Result<string, PackageFileRefusal>
}

export type PackageFileRefusal = JsonTextRefusal | ApplicationError

/** Folders that hold one file for each thing, named after its id. */
export const PACKAGE_FOLDERS = {
  domainTypes: 'domain-types',
  instances: 'instances',
  actionTransforms: 'action-transforms',
  uiComponents: 'ui-components',
  codeTemplates: 'code-templates',
  masterDataResources: 'master-data',
  userDataResources: 'user-data',
} as const

export const MANIFEST_FILE_NAME = 'package.json'

export const CODE_TEMPLATE_ENDING = '.njk'

/** An authored row keeps its file when its id changes. */
export const authoredRowFileName = (rowKey: string): string => `${rowKey}.json`

export const overlayRowFileName = (sourceInstanceId: string): string => `${toSafeFileName(sourceInstanceId)}.json`

/** `packageDir` is where the files will lie in the end: the manifest names other folders by their way from there. */
export const packageToFiles = (pkg: Package, packageDir: string): readonly PackageFile[] => [
  manifestFile(pkg, (path) => relative(packageDir, path).split(sep).join('/')),
  ...Array.from(pkg.domainTypes, (type) =>
    jsonFile('domainTypes', type.id, () => DomainTypeTargets.toFile(DomainType.toSnapshotDto(type), pkg.id)),
  ),
  ...rowFiles('authored', pkg.authoredInstances, (row) => ({
    name: authoredRowFileName(row.rowKey),
    content: () => AuthoredDomainInstance.toSnapshotDto(row),
  })),
  ...rowFiles('overlay', pkg.overlayInstances, (row) => ({
    name: overlayRowFileName(row.sourceInstanceId),
    overriddenRowId: row.sourceInstanceId,
    content: () => OverlayDomainInstance.toSnapshotDto(row),
  })),
  ...Array.from(pkg.actionTransforms, (transform) =>
    jsonFile('actionTransforms', transform.id, () => ActionTransform.toSnapshotDto(transform)),
  ),
  ...Array.from(pkg.uiComponents, (component) =>
    jsonFile('uiComponents', component.id, () =>
      UiComponentTargets.toFile(UiComponentDefinition.toSnapshotDto(component), pkg.id),
    ),
  ),
  ...Array.from(pkg.codeTemplates, ({ outputFileName, templateSource }) => {
    const path = `${PACKAGE_FOLDERS.codeTemplates}/${outputFileName}${CODE_TEMPLATE_ENDING}`
    return textFile(path, 'codeTemplate', templateSource)
  }),
  ...pkg.masterDataResources.toArray().flatMap(masterDataFiles),
  ...Array.from(pkg.userDataResources, (resource) =>
    jsonFile('userDataResources', resource.id, () => UserDataResource.toSnapshotDto(resource)),
  ),
]

const manifestFile = (pkg: Package, pathMapper: PathMapper): PackageFile => ({
  path: MANIFEST_FILE_NAME,
  kind: 'json',
  text: () =>
    Result.flatMap<object, string, ApplicationError, JsonTextRefusal>(
      serializePackageManifest(pkg, pathMapper),
      (manifest) => projectJsonText(manifest),
    ),
})

const jsonFile = (folder: keyof typeof PACKAGE_FOLDERS, id: string, content: () => unknown): PackageFile => ({
  path: `${PACKAGE_FOLDERS[folder]}/${id}.json`,
  kind: 'json',
  text: () => projectJsonText(content()),
})

const textFile = (path: string, kind: 'codeTemplate' | 'luaScript', text: string): PackageFile => ({
  path,
  kind,
  text: () => {
    const sizeBytes = Buffer.byteLength(text)
    const { maxBytes } = PROJECT_FILE_FORMS[kind]
    return sizeBytes > maxBytes ? Result.failure({ kind: 'tooLarge', sizeBytes, maxBytes }) : Result.success(text)
  },
})

type RowsByType<Row> = {
  readonly types: readonly PackageTypeKey[]
  getByType(type: PackageTypeKey): Iterable<Row>
}

type RowFile = Pick<PackageFile, 'overriddenRowId'> & {
  readonly name: string
  readonly content: () => { readonly type: PackageTypeKey }
}

/** A project has tens of thousands of rows, and a save changes few of them. */
const rowTexts = new WeakMap<object, Result<string, JsonTextRefusal>>()

/** The folder of a row tells its type, which the file does not repeat. */
const rowFiles = <Row extends object>(
  kind: 'authored' | 'overlay',
  rows: RowsByType<Row>,
  fileOf: (row: Row) => RowFile,
): readonly PackageFile[] =>
  rows.types.flatMap((rowType) => {
    const folder = [PACKAGE_FOLDERS.instances, kind, ...instanceTypePath(rowType)].join('/')
    return Array.from(rows.getByType(rowType), (row): PackageFile => {
      const { name, content, ...named } = fileOf(row)
      const text = () =>
        cachedCompute(rowTexts, row, () => {
          const { type, ...stored } = content()
          return projectJsonText(stored)
        })
      return { path: `${folder}/${name}`, kind: 'json', ...named, text }
    })
  })

function masterDataFiles(resource: MasterDataResource): readonly PackageFile[] {
  const folder = `${PACKAGE_FOLDERS.masterDataResources}/${resource.id}`
  const { content, scripts } = masterDataResourceFiles(resource)
  return [
    { path: `${folder}/${RESOURCE_FILE_NAME}`, kind: 'json', text: () => projectJsonText(content) },
    ...Array.from(scripts, ([name, script]) => textFile(`${folder}/${name}`, 'luaScript', script)),
  ]
}
