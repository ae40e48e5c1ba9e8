import { resolveCatalogModel } from '#core/catalog/catalog-queries.ts'
import { analyzeMasterDataResourceCandidate } from '#core/deploy/rows/package-analysis.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { type MasterDataFault, masterDataSaveErrors } from '#core/transforms/saving/master-data-errors.ts'
import type { ResourceSaveError } from '#core/transforms/saving/save-error.ts'
import { userDataSaveErrors } from '#core/transforms/saving/user-data/user-data-errors.ts'
import type { UserDataFault } from '#core/transforms/saving/user-data/user-data-fault.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { addedErrors } from './added-errors.ts'

/** What a save would say to an edited resource. */
export type EditOutcome<Fault extends object> =
  | { readonly kind: 'admitted' }
  /** The mistakes that the edit adds, as they stand among the findings of the edited resource. */
  | { readonly kind: 'bindingFailure'; readonly errors: readonly Fault[] }
  /** Nobody can judge the resource, or it can be none. */
  | { readonly kind: 'schemaFailure'; readonly cause: ApplicationError }

const ADMITTED = { kind: 'admitted' } as const

type MasterDataEdit = Omit<ResourceQuestion, 'resource'> & {
  /** Absent for a new resource, which nothing excuses. */
  readonly stored?: MasterDataResource | undefined
  readonly edited: MasterDataResource
}

/** Judges the edited resource beside the stored ones, so that no other resource is judged anew. */
export function judgeMasterDataEdit({ stored, edited, ...scope }: MasterDataEdit): EditOutcome<MasterDataFault> {
  if (stored === edited) return ADMITTED
  const refusal = stored === undefined ? newResourceRefusal(edited, scope) : undefined
  if (refusal !== undefined) return { kind: 'schemaFailure', cause: refusal }
  const before = stored === undefined ? [] : errorsOf({ ...scope, resource: stored })
  const added = addedErrors(before, errorsOf({ ...scope, resource: edited })).map(({ error }) => error)
  const unknown = added.find((fault) => fault.kind === 'bindingError' && fault.issue.kind === 'global')
  if (unknown?.kind === 'bindingError' && unknown.issue.code === 'schemaUnresolved') {
    return { kind: 'schemaFailure', cause: unknown.issue.cause }
  }
  return added.length === 0 ? ADMITTED : { kind: 'bindingFailure', errors: added }
}

type UserDataEdit = Omit<ResourceQuestion, 'resource'> & {
  /** Absent for a new resource, which nothing excuses. */
  readonly stored?: UserDataResource | undefined
  readonly edited: UserDataResource
}

export function judgeUserDataEdit({ stored, edited, catalog, pkg, project }: UserDataEdit): EditOutcome<UserDataFault> {
  if (stored === edited) return ADMITTED
  const bound = requirePackageRevision(project, pkg)
  const errorsFor = (resource: UserDataResource) => userDataSaveErrors({ resource, bound, catalog })
  const added = addedErrors(stored === undefined ? [] : errorsFor(stored), errorsFor(edited)).map(({ error }) => error)
  return added.length === 0 ? ADMITTED : { kind: 'bindingFailure', errors: added }
}

const errorsOfAnalyses = new WeakMap<object, readonly ResourceSaveError<MasterDataFault>[]>()

function errorsOf(question: ResourceQuestion): readonly ResourceSaveError<MasterDataFault>[] {
  const analysis = analyzeMasterDataResourceCandidate(question)
  return cachedCompute(errorsOfAnalyses, analysis, () => masterDataSaveErrors(question, analysis))
}

/** A part of another resource may have any model; all others have one that its service offers. */
function newResourceRefusal(
  { location, parent }: MasterDataResource,
  { catalog, pkg }: Omit<ResourceQuestion, 'resource'>,
): ApplicationError | undefined {
  const found = resolveCatalogModel({ catalog, ...location })
  if (found.kind === 'failure') return found.error
  const parentId = ParentRef.parentId(parent)
  if (parentId !== undefined && !pkg.masterDataResources.has(parentId)) {
    return { kind: 'notFound', resourceType: 'MasterDataResource (parent)', id: parentId }
  }
  const { modelName } = location
  if (parent.kind === 'arrayElement' || found.value.service.isAvailableAsMasterData(modelName)) return undefined
  return typedValidationError({
    field: 'location.modelName',
    code: 'masterDataResource.modelNotMasterData',
    context: { modelName },
  })
}
