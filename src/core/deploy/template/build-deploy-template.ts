/*
 * Turns one package into the YAML of its namespaces, with warnings about what was left out. Rows
 * are prepared and shared names refused before anything is built; then the root resources are
 * judged and built, one service after another. These steps share one context, whose registry
 * gathers the resources and whose log gathers the warnings, and both are read only at the end. A
 * failure at any step is returned at once, without the warnings logged so far.
 */
import { buildScopeOf } from '#core/deploy/master-data/graph/build-inputs.ts'
import { NamespaceNameCollisions } from '#core/deploy/master-data/namespaces/name-collisions.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result, type Success } from '#core/values/result.ts'
import { MasterDataResourceSite } from './deploy-warnings.ts'
import { buildNamespaceRoot } from './namespace-resources.ts'
import { prepareMasterDataDeployRows } from './preflight/deploy-rows.ts'
import { collectDeployTemplateWarnings } from './preflight/package-warnings.ts'
import { DeployResourceNameRegistry } from './resource-identities.ts'
import type {
  DeployedPackage,
  DeployTemplateBuildContext,
  DeployTemplateFailure,
  DeployTemplateResult,
  JudgedRoot,
} from './template-build-context.ts'
import { createDeployTemplateWarningLog, logWarning } from './template-warning-log.ts'
import { serializeDeployTemplate } from './template-yaml.ts'

/** What a package sends to the backend. All that is left out has a warning; whether it may be, its causes tell. */
export function buildDeployTemplate(deployed: DeployedPackage): DeployTemplateResult {
  const { project, pkg } = deployed
  const deployRows = prepareMasterDataDeployRows(pkg, project)
  if (deployRows.kind === 'failure') return deployRows

  // Only roots are walked here; what has a parent is left to the build of its root.
  const roots = pkg.masterDataResources.toArray().filter(({ parent }) => parent.kind === 'root')
  const services = Map.groupBy(roots, ({ location }) => location.service)
  const collisions = NamespaceNameCollisions.forPackage(deployed)
  // A collision counts only if its service has a root in this package. With several, the service
  // whose root comes first decides which refusal is returned, as a `Map` keeps the order of
  // insertion.
  for (const service of services.keys()) {
    const collision = collisions.find(({ serviceName }) => serviceName === service)
    if (collision !== undefined) return Result.failure(collision.refusal)
  }

  const context: DeployTemplateBuildContext = {
    scope: buildScopeOf(deployed),
    warnings: createDeployTemplateWarningLog(),
    resources: new DeployResourceNameRegistry(),
  }
  for (const warning of collectDeployTemplateWarnings(context.scope, deployRows.value)) {
    logWarning(context.warnings, warning)
  }
  for (const [service, ofService] of services) {
    // All roots of a service are judged before the first of them is built, so a failed judgement
    // leaves none of that service in the registry.
    const judged = judgeServiceRoots(context, service, ofService)
    if (judged.kind === 'failure') return judged
    for (const root of judged.value) {
      const built = buildNamespaceRoot(context, root)
      if (built.kind === 'failure') return built
    }
  }
  return Result.success(serializeDeployTemplate(context.resources.asMap(), context.warnings.ordered))
}

/** The roots of one service. One that cannot be deployed is told once, however many roots it has. */
function judgeServiceRoots(
  { scope, warnings }: DeployTemplateBuildContext,
  serviceName: KvxServiceName,
  roots: readonly MasterDataResource[],
): Success<readonly JudgedRoot[]> | DeployTemplateFailure {
  const judged: JudgedRoot[] = []
  for (const [index, root] of roots.entries()) {
    const judgement = NamespaceDeployProperties.forPackageRoot(scope, root)
    if (judgement.kind === 'failure') return judgement
    const { value: deployment } = judgement
    if (deployment.kind === 'serviceNotDeployable') {
      // The reason concerns the service, so the first root speaks for all: of two roots in an
      // unknown service, index 0 logs and index 1 stays silent. This relies on the roots of one
      // service getting the same answer.
      if (index === 0) logWarning(warnings, { kind: deployment.reason, serviceName })
    } else if (deployment.kind === 'notNamespaceRoot') {
      logWarning(warnings, { kind: 'unsupportedRootResource', ...MasterDataResourceSite.fromResource(root) })
    } else {
      // Any other kind of deployment goes along with its root, so `buildNamespaceRoot` has to
      // handle those that cannot be built as well.
      judged.push({ root, deployment })
    }
  }
  return Result.success(judged)
}
