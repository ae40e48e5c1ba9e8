import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import { resolveDeployTemplateFileName, type TemplateFileName } from './template-file-name.ts'
import type { DeployTemplatePreparation } from './template-preparation.ts'
import { prepareDeployTemplatePreview } from './template-preview.ts'

type ExportedPackage = {
  readonly packageId: PackageId
  readonly packageName: PackageName
  /** Whether the package can be edited in the project. */
  readonly isEditable: boolean
}

export type ExportFileName =
  | TemplateFileName
  | {
      readonly kind: 'filenameCollision'
      readonly fileName: string
      /** The other packages that would write the file. */
      readonly collidingPackages: readonly ExportedPackage[]
    }

export type DeployTemplateExportEntry = ExportedPackage & {
  readonly preparation: DeployTemplatePreparation
  /** Only for a package that has a template to write. */
  readonly fileName?: ExportFileName
}

export const DeployTemplateExportEntry = {
  /** Only for a template that may be sent: nobody checks a written one again. */
  fileOf: ({
    preparation,
    fileName,
  }: DeployTemplateExportEntry): { readonly fileName: string; readonly content: string } | undefined =>
    preparation.kind === 'ready' && fileName?.kind === 'named'
      ? { fileName: fileName.fileName, content: preparation.template.yaml }
      : undefined,
}

/**
 * The template of each package with the file that takes it, or why the package has none. No two packages get one file,
 * also where letter case is ignored.
 */
export function buildProjectDeployTemplates(project: Project, catalog: Catalog): readonly DeployTemplateExportEntry[] {
  const entries = Array.from(project, (pkg) => {
    const { id: packageId, name: packageName, isEditable } = pkg
    const { sendPreparation: preparation } = prepareDeployTemplatePreview({ project, catalog, pkg })
    const isWritten = preparation.kind === 'ready' || preparation.kind === 'blocked'
    const fileName = isWritten ? resolveDeployTemplateFileName(packageId) : undefined
    return { exported: { packageId, packageName, isEditable }, preparation, fileName }
  })
  const sharing = Map.groupBy(entries, ({ fileName }) => fileNameKey(fileName))
  return entries.map(({ exported, preparation, fileName }) => {
    if (fileName === undefined) return { ...exported, preparation }
    const others = (fileName.kind === 'named' ? (sharing.get(fileNameKey(fileName)) ?? []) : []).filter(
      (other) => other.exported !== exported,
    )
    if (fileName.kind !== 'named' || others.length === 0) return { ...exported, preparation, fileName }
    const collidingPackages = others.map((other) => other.exported)
    return {
      ...exported,
      preparation,
      fileName: { kind: 'filenameCollision', fileName: fileName.fileName, collidingPackages },
    }
  })
}

const fileNameKey = (fileName: TemplateFileName | undefined): string | undefined =>
  fileName?.kind === 'named' ? fileName.fileName.normalize('NFC').toLowerCase() : undefined
