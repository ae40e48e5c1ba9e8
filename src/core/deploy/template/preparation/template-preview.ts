import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployedPackage, DeployTemplateResult } from '#core/deploy/template/template-build-context.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { DeployGeneration, DeployPreparation, type DeployTemplatePreparation } from './template-preparation.ts'

export type DeployTemplatePreview = {
  readonly result: DeployTemplateResult
  readonly sendPreparation: DeployTemplatePreparation
}

const previewsOfProject = new WeakMap<Project, WeakMap<Catalog, WeakMap<Package, DeployTemplatePreview>>>()

const previewsOf = ({ project, catalog }: DeployedPackage): WeakMap<Package, DeployTemplatePreview> =>
  cachedCompute(
    cachedCompute(previewsOfProject, project, () => new WeakMap()),
    catalog,
    () => new WeakMap(),
  )

/** The template of a package and whether it may be sent. The same object for the same revision of the project. */
export const prepareDeployTemplatePreview = (deployed: DeployedPackage): DeployTemplatePreview =>
  cachedCompute(previewsOf(deployed), deployed.pkg, () => ({
    sendPreparation: DeployPreparation.prepareTemplate(deployed),
    result: DeployGeneration.generateFile(deployed),
  }))

/** Nothing while nobody has asked for the preview. */
export const peekDeployTemplatePreview = (deployed: DeployedPackage): DeployTemplatePreview | undefined =>
  previewsOf(deployed).get(deployed.pkg)
