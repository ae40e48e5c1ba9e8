import type { DeployedPackage, DeployTemplateResult } from '#core/deploy/template/template-build-context.ts'
import { cachedComputeWeakChain, peekWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { DeployGeneration, DeployPreparation, type DeployTemplatePreparation } from './template-preparation.ts'

export type DeployTemplatePreview = {
  readonly result: DeployTemplateResult
  readonly sendPreparation: DeployTemplatePreparation
}

const previews = new WeakChainCache<DeployTemplatePreview>()

/** The template of a package and whether it may be sent. The same object for the same revision of the project. */
export const prepareDeployTemplatePreview = (deployed: DeployedPackage): DeployTemplatePreview =>
  cachedComputeWeakChain(previews, [deployed.project, deployed.catalog, deployed.pkg], '', () => ({
    sendPreparation: DeployPreparation.prepareTemplate(deployed),
    result: DeployGeneration.generateFile(deployed),
  }))

/** The same as far as it was prepared before. */
export const peekDeployTemplatePreview = ({
  project,
  catalog,
  pkg,
}: DeployedPackage): DeployTemplatePreview | undefined => peekWeakChain(previews, [project, catalog, pkg], '')
