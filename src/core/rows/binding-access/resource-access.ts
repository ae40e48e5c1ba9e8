import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isUserDataResource, type UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { masterRowAssignment, resolveMasterLoadingModel } from '#core/rows/binding-access/writes/master-data-writes.ts'
import { iterateUserDataAccess } from '#core/rows/binding-access/writes/user-data-writes.ts'
import type { ResourceBindingAccess } from './access-records.ts'
import { iterateProgramReads, readOf } from './binding-reads.ts'
import type { BindingAccessContext } from './loader-model.ts'

type ResourceBindingAccessQuestion = BindingAccessContext & {
  readonly resource: MasterDataResource | UserDataResource
}

/** Every property that the bindings of a resource read and write. Editors, checks and generated code all ask here. */
export const iterateResourceBindingAccess = ({
  resource,
  ...context
}: ResourceBindingAccessQuestion): IterableIterator<ResourceBindingAccess> =>
  isUserDataResource(resource) ? iterateUserDataAccess(context, resource) : iterateMasterDataAccess(context, resource)

/** What a program sends goes into requests, from which no field returns. */
function* iterateMasterDataAccess(
  context: BindingAccessContext,
  resource: MasterDataResource,
): IterableIterator<ResourceBindingAccess> {
  const readFrom = readOf(context.bound, resource)
  const loadingModel = resolveMasterLoadingModel(context, resource)
  for (const owner of resource.declaredBindings) {
    for (const source of getStructuralBindingSources(owner)) {
      const read = readFrom({ owner, parameterName: owner.parameterName, source })
      yield read
      if (owner.kind === 'domainProperty') {
        yield masterRowAssignment(context, resource, loadingModel, owner, read)
      }
    }
  }
  yield* iterateProgramReads(resource, readFrom)
}
