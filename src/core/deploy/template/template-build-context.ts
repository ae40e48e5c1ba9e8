import type { Catalog } from '#core/catalog/catalog.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { NamespaceDeployment } from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Success } from '#core/values/result.ts'
import type { RowReadFailure } from './preflight/row-read-failures.ts'
import type { DeployResourceNameRegistry } from './resource-identities.ts'
import type { DeployTemplateWarningLog } from './template-warning-log.ts'
import type { DeployTemplate } from './template-yaml.ts'

export type DeployedPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

/** All that one build of a template writes into. */
export type DeployTemplateBuildContext = {
  readonly scope: BuildScope
  readonly warnings: DeployTemplateWarningLog
  readonly resources: DeployResourceNameRegistry
}

/** Why there is no template, with what is known of the cause. */
export type DeployTemplateFailure = RowReadFailure

export type DeployTemplateResult = Success<DeployTemplate> | DeployTemplateFailure

/** A root that stands for a namespace, whether or not there will be one. */
export type JudgedRoot = {
  readonly root: MasterDataResource
  readonly deployment: Exclude<NamespaceDeployment, { readonly kind: 'serviceNotDeployable' | 'notNamespaceRoot' }>
}
