import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import { resolveDiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { MasterDataBindingScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { checkBindingSourceProvider } from '#core/rows/binding-analysis/sources/source-scopes.ts'
import type { ParentProviderIssue, ResourceWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { sourceSites } from './scoped-sources.ts'

type ProviderWarning = Extract<ResourceWarning, { readonly code: 'externalBindingContextUnavailable' }>

type ReadingBinding = {
  readonly source: BindingSource
  readonly bindingName: string
  /** Holds the binding. */
  readonly resourceId: MasterDataResourceId
}

/** Why the parent through which a binding reads has no rows for it. */
function sourceProviderIssue(
  { source, bindingName, resourceId }: ReadingBinding,
  bound: ProjectPackage,
): ParentProviderIssue | undefined {
  const { masterDataResources } = bound.pkg
  const issue = checkBindingSourceProvider(source, masterDataResources)
  if (issue === undefined) return undefined
  const { code, parentResourceId } = issue
  if (code === 'bindingParentResourceNotFound') {
    return { reason: 'parentResourceNotFound', bindingName, parentResourceId }
  }
  const parent =
    masterDataResources.get(parentResourceId) ??
    invariantViolation(`Invariant violation: a checked parent exists: ${parentResourceId}`)
  const labelOf = (mount: MountPath) =>
    resolveDiagnosticMountLabel(mount, DomainTypeSnapshotReader.forStructure(bound.project).scopeFor(bound.pkg))
  const facts = {
    bindingName,
    parentResourceId,
    parentModel: parent.location,
    mountInheritors: mountInheritorsOf(parent, bound).filter((id) => id !== resourceId),
  }
  switch (code) {
    case 'bindingParentMissingMountPath':
    case 'bindingParentNonLocalMountPath': {
      const reason =
        code === 'bindingParentMissingMountPath'
          ? ('parentMissingMountPath' as const)
          : ('parentNonLocalMountPath' as const)
      const { expectedMount } = issue
      return { reason, ...facts, ...(expectedMount === undefined ? {} : { expectedType: labelOf(expectedMount) }) }
    }
    case 'bindingParentMountTypeMismatch':
      return {
        reason: 'parentMountTypeMismatch',
        ...facts,
        actualType: labelOf(issue.actualMount),
        expectedType: labelOf(issue.expectedMount),
      }
    default:
      return assertNever(code)
  }
}

/** Resources that would change with the parent's mount, since they have none of their own. */
const mountInheritorsOf = (
  parent: MasterDataResource,
  { pkg: { masterDataResources } }: ProjectPackage,
): readonly MasterDataResourceId[] =>
  masterDataResources.toArray().flatMap((resource) => {
    if (resource.id === parent.id || resource.ownMountPath !== undefined) return []
    const { ancestors } = ancestorsOf(masterDataResources, resource)
    const provider = ancestors.find(({ id, ownMountPath }) => id === parent.id || ownMountPath !== undefined)
    return provider?.id === parent.id ? [resource.id] : []
  })

const providerWarning = (issue: ParentProviderIssue, scope: MasterDataBindingScope): ProviderWarning => ({
  kind: 'resourceWarning',
  code: 'externalBindingContextUnavailable',
  ...issue,
  scope,
})

/** The first source whose parent gives no rows; one parent usually spoils many. */
export function resourceProviderWarning(
  resource: MasterDataResource,
  bound: ProjectPackage,
): ProviderWarning | undefined {
  for (const { source, scope, bindingName } of sourceSites(resource)) {
    const issue = sourceProviderIssue({ source, bindingName, resourceId: resource.id }, bound)
    if (issue !== undefined) return providerWarning(issue, scope)
  }
  return undefined
}

/** For a resource that reads no rows: the first binding that wants some. */
export function mountPathRequiredWarning(resource: MasterDataResource): ProviderWarning | undefined {
  const site = sourceSites(resource).find(({ source }) => source.scopes.length === 0)
  return site && providerWarning({ reason: 'mountPathRequired', bindingName: site.bindingName }, site.scope)
}
