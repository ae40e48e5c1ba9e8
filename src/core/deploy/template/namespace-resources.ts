import { isKvxMasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import { completedMasterDataBuild, masterDataRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import type { NamespaceMasterData } from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import { type BoundMasterDataResource, bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result, type Success } from '#core/values/result.ts'
import { MasterDataResourceSite } from './deploy-warnings.ts'
import {
  type DeployedNamespace,
  masterDataSettingsDeployResourceIdentity,
  namespaceChildDeployResourceIdentity,
  namespaceDeployResourceIdentity,
  registerGeneratedResource,
} from './resource-identities.ts'
import type { DeployTemplateBuildContext, DeployTemplateFailure, JudgedRoot } from './template-build-context.ts'
import { logBuildReports, logWarning } from './template-warning-log.ts'

type Built = Success<undefined> | DeployTemplateFailure

const BUILT = Result.success()

/** A namespace with all that belongs into it, or why there is none. */
export function buildNamespaceRoot(context: DeployTemplateBuildContext, judged: JudgedRoot): Built {
  const { root, deployment } = judged
  const { warnings, scope } = context
  const site = MasterDataResourceSite.fromResource(root)
  switch (deployment.kind) {
    case 'bindingRefused': {
      const { id: packageId } = scope.pkg
      const resourceRefKey = ExternalResourceRef.masterDataKey(packageId, root.id)
      const blockers = [{ packageId, resourceId: root.id, resourceRefKey, cause: deployment.cause }]
      const reason = { kind: 'expansionFailed', blockers } as const
      logWarning(warnings, { kind: 'namespaceExpansionFailed', ...site, reason, deployment })
      return BUILT
    }
    case 'namespaceNotBuilt': {
      const { reason } = deployment
      logWarning(
        warnings,
        reason.kind === 'nonStaticBindings'
          ? { kind: 'namespaceNonStaticBindings', ...site, deployment }
          : { kind: 'namespaceExpansionFailed', ...site, reason, deployment },
      )
      return BUILT
    }
    case 'nameMissing':
      logBuildReports(warnings, 'namespaceBuildWarning', site, deployment.properties.warnings)
      logWarning(warnings, { kind: 'namespaceMissingName', ...site, deployment })
      return BUILT
    case 'namespaceCreated': {
      const { properties, nameValue: name, masterData } = deployment
      logBuildReports(warnings, 'namespaceBuildWarning', site, properties.warnings)
      const identity = namespaceDeployResourceIdentity(root.location.service, name)
      const registered = registerGeneratedResource(context, identity, {
        properties: properties.properties,
        declaredBy: root.id,
      })
      if (registered.kind === 'failure') return registered
      return buildNamespaceContent(context, root, { name, resourceName: identity.resourceName }, masterData)
    }
    default:
      return assertNever(deployment)
  }
}

/** What stands below a namespace is master data wherever the service takes any. */
function buildNamespaceContent(
  context: DeployTemplateBuildContext,
  root: MasterDataResource,
  namespace: DeployedNamespace,
  masterData: NamespaceMasterData,
): Built {
  switch (masterData) {
    case 'sent':
      return buildMasterDataSettingsResource(context, root, namespace)
    case 'serviceHasNoMasterData':
      return buildNamespaceChildResources(context, root, namespace)
    case 'rootHasNoChildren':
      return BUILT
    default:
      return assertNever(masterData)
  }
}

/** Master data that cannot be built is told and left out; the namespace stays in the template. */
function buildMasterDataSettingsResource(
  context: DeployTemplateBuildContext,
  root: MasterDataResource,
  namespace: DeployedNamespace,
): Built {
  const { warnings, scope } = context
  const site = MasterDataResourceSite.fromResource(root)
  const build = masterDataRootBuild({ ...scope, rootResourceId: root.id })
  const completed = build.kind === 'failure' ? build : completedMasterDataBuild(build.value)
  if (completed.kind === 'failure') {
    const { error } = completed
    logWarning(warnings, {
      kind: 'settingsBuildFailed',
      ...site,
      detail: isKvxMasterDataBuildError(error) ? { kind: 'structured', error } : { kind: 'applicationError', error },
    })
    const failures = build.kind === 'success' && build.value.kind === 'traced' ? build.value.trace.failures : []
    for (const further of failures.slice(1)) {
      logWarning(warnings, { kind: 'settingsBuildFailed', ...site, detail: { kind: 'structured', error: further } })
    }
    return BUILT
  }
  const { result } = completed.value
  logBuildReports(warnings, 'masterDataBuildWarning', site, result.warnings)
  if (result.isEmpty) {
    logWarning(warnings, { kind: 'namespaceWithoutMasterData', ...site })
    return BUILT
  }
  const identity = masterDataSettingsDeployResourceIdentity(
    root.location.service,
    result.masterDataType,
    namespace.name,
  )
  return registerGeneratedResource(context, identity, {
    properties: new Map<string, StaticValue>([
      ['NamespaceName', namespace.name],
      ['Settings', result.json],
      ['Mode', 'direct'],
    ]),
    dependsOn: [namespace.resourceName],
    declaredBy: root.id,
  })
}

function buildNamespaceChildResources(
  context: DeployTemplateBuildContext,
  root: MasterDataResource,
  namespace: DeployedNamespace,
): Built {
  for (const child of bindMasterDataResource(context.scope.pkg.structure, root).children) {
    const isDeployable = isDeployableNamespaceChild(child.location)
    // Below a child nothing is ever deployed.
    const [, ...descendants] = child.subtree
    reportUnsupported(context, isDeployable ? descendants : child.subtree)
    const built = isDeployable ? buildNamespaceChildResource(context, child.resource, namespace) : BUILT
    if (built.kind === 'failure') return built
  }
  return BUILT
}

/** Players or the backend make all others while the game runs: a template must neither create nor delete them. */
const isDeployableNamespaceChild = ({ service, modelName }: KvxResourceLocation): boolean =>
  service === 'script' && modelName === 'Script'

function reportUnsupported(
  { warnings }: DeployTemplateBuildContext,
  resources: readonly BoundMasterDataResource[],
): void {
  for (const { resource } of resources) {
    logWarning(warnings, {
      kind: 'unsupportedNamespaceChildResource',
      ...MasterDataResourceSite.fromResource(resource),
    })
  }
}

function buildNamespaceChildResource(
  context: DeployTemplateBuildContext,
  child: MasterDataResource,
  namespace: DeployedNamespace,
): Built {
  const { warnings, scope } = context
  const site = MasterDataResourceSite.fromResource(child)
  const ofNamespace = { ...site, namespaceName: namespace.name }
  const judged = NamespaceDeployProperties.forStaticChild(child, scope)
  if (judged.kind === 'failure') {
    const { error } = judged
    switch (error.kind) {
      case 'nonStaticBindings':
      case 'zeroEntries':
      case 'multipleEntries':
      case 'expansionFailed':
        logWarning(warnings, { kind: 'namespaceChildNonStaticBindings', ...ofNamespace })
        return BUILT
      case 'programPlacement':
        return Result.failure(typedValidationError({ code: 'deployTemplate.childHasAction', context: ofNamespace }))
      default:
        return Result.failure(error)
    }
  }
  const { properties, nameValue, warnings: reports } = judged.value
  logBuildReports(warnings, 'namespaceBuildWarning', site, reports)
  if (nameValue === undefined || nameValue.trim() === '') {
    logWarning(warnings, { kind: 'namespaceChildMissingName', ...ofNamespace })
    return BUILT
  }
  const identity = namespaceChildDeployResourceIdentity(child.location, namespace.name, nameValue)
  const ofChild = Array.from(properties).filter(([name]) => name !== 'NamespaceName')
  return registerGeneratedResource(context, identity, {
    properties: new Map<string, StaticValue>([['NamespaceName', namespace.name], ...ofChild]),
    dependsOn: [namespace.resourceName],
    declaredBy: child.id,
  })
}
