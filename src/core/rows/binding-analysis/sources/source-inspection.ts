/*
 * Answers which property a binding source reads, or why it reads none. The scopes are first walked
 * from package to package, then the parents are checked, the final resource is looked up, its rows
 * are selected and the property is taken from them. The first step that fails decides the issue.
 * Answers are cached by the identity of their inputs, so repeated questions about unchanged
 * objects give the same result object.
 */
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { mountedBindableProperties } from './mount-shape.ts'
import type { BindingSourceIssue, NameTaken } from './source-issues.ts'
import type { MissingTerminal, SourceProperty, SourcePropertyFailure } from './source-property.ts'
import { resolveTerminalSelection, type TerminalSelection } from './source-resolution.ts'
import {
  checkBindingSourceProvider,
  type ReachedResource,
  resolveBindingSourceResource,
  resolveBindingSourceScopes,
} from './source-scopes.ts'

type SourceQuestion = {
  readonly source: BindingSource
  /** Holds the binding. */
  readonly resource: MasterDataResource | UserDataResource
  /** The package of the resource. */
  readonly bound: ProjectPackage
  /** Scopes before it are walked already. */
  readonly scopeStart?: number
  /** Stands for the resources of the package while they are edited. */
  readonly masterDataResources?: MasterDataResourceCollection
}

export type SourceInspection = Result<SourceProperty, SourcePropertyFailure>

/**
 * A failure inside one known package; inspect adds the terminal scope in one place, so the single
 * steps need not know it.
 */
type SourceFault = Omit<SourcePropertyFailure, 'terminalScope'>

const inspections = new WeakChainCache<SourceInspection>()

/** The property that a binding source reads. Editors, deployment and generated code all ask here. */
export function inspectBindingSourceProperty({
  source,
  resource,
  bound,
  scopeStart = 0,
  masterDataResources = bound.pkg.masterDataResources,
}: SourceQuestion): SourceInspection {
  // The package itself is no key, only its id and the project structure are. What inspect reads
  // through it must therefore be settled by that structure, or an outdated answer would be
  // returned. An edited collection of master data is a key of its own, so its answers never mix
  // with those of the stored one.
  const inputs = [bound.project.structure, masterDataResources, resource, source]
  return cachedComputeWeakChain(inspections, inputs, `${bound.pkg.id}/${scopeStart}`, () =>
    inspect(source, { resource, bound, masterDataResources }, scopeStart),
  )
}

function inspect(source: BindingSource, start: ReachedResource, scopeStart: number): SourceInspection {
  // Packages come first, since without them there is no terminal package to name; the failure then
  // carries the id that could not be reached.
  const scopes = resolveBindingSourceScopes(source, start.bound, scopeStart)
  if (scopes.kind === 'failure') {
    const { packageId } = scopes.error
    return Result.failure({ issue: { kind: 'parentMissing' }, terminalScope: { kind: 'unresolved', packageId } })
  }
  const selectTerminal = (): Result<SourceProperty, SourceFault> => {
    // Runs before the lookup so that a missing parent gets its precise code. The lookup below
    // would also notice it, but could say only parentMissing.
    const issue = checkBindingSourceProvider(source, start.masterDataResources, scopeStart)
    if (issue !== undefined) return faultOf({ kind: 'parentProviderInvalid', packageId: start.bound.pkg.id, issue })
    const reached = resolveBindingSourceResource(source, start, scopes.value)
    if (reached === undefined) return faultOf({ kind: 'parentMissing' })
    const selection = resolveTerminalSelection(source, reached, scopeStart)
    return selection.kind === 'failure'
      ? faultOf(selection.error)
      : selectProperty(source, selection.value, reached.bound)
  }
  // The scope names the last package of the walk, while a provider issue names the one where the
  // walk began. With a missing parent in event followed by a dependency scope to base, the issue
  // says event and the scope says base.
  return Result.mapError(selectTerminal(), (fault) => ({
    ...fault,
    terminalScope: { kind: 'resolved', packageId: scopes.value.pkg.id },
  }))
}

const faultOf = (issue: BindingSourceIssue, missingTerminal?: MissingTerminal): Result<never, SourceFault> =>
  Result.failure({ issue, missingTerminal })

function selectProperty(
  source: BindingSource,
  { selected: { site, coordinate }, ...walk }: TerminalSelection,
  bound: ProjectPackage,
): Result<SourceProperty, SourceFault> {
  const propertyId = BindingSource.getPropertyId(source)
  const { properties, sourceTypeName, declaringPackageIdOf } = mountedBindableProperties(site)
  const property = properties.byId.get(propertyId)
  const propertyKey = bound.sitePropertyKey(site, propertyId)
  if (property === undefined || propertyKey === undefined) {
    // The mount did resolve here, so the failure also tells which type lacks the property; for the
    // elements of a list there is no such type.
    return faultOf(
      { kind: 'propertyMissing', ...nameTakenOf(site, propertyId) },
      {
        packageId: bound.pkg.id,
        mountPath: BindingSource.getMountPath(source),
        propertyId,
        canonicalType: coordinate.kind === 'ordinary' ? coordinate.type : undefined,
      },
    )
  }
  // Elements of a list have no declaration of their own, so that of their host stands in.
  const { resolution } = site.kind === 'domainType' ? site : site.host
  return Result.success({
    ...walk,
    property,
    coordinate,
    propertyKey,
    sourcePackageId: bound.pkg.id,
    sourceTypeName,
    selectedDeclaration: resolution.declaration,
    declaringPackageId: declaringPackageIdOf(propertyId),
  })
}

/**
 * Tells a property that is hidden by another of the same name from one that does not exist. Both
 * are absent from the bindable properties, but only the hidden one is still found by its id;
 * elements of a list give no such detail.
 */
function nameTakenOf(site: MountedSite, propertyId: PropertyId): NameTaken {
  if (site.kind === 'inlineElement') return {}
  const { name: typeName, properties } = site.resolution.resolved
  const held = properties.getResolvedById(propertyId)
  if (held?.state !== 'nameTaken') return {}
  const { property, declaringType: declaration } = held
  return { nameTaken: { propertyId, propertyName: property.name, typeName, declaration } }
}
