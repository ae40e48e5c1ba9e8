import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { MasterDataResourceLinks } from '#core/model/resources/master-data/resource-links.ts'
import type { ZuqMountError, ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  collectZuqFieldMountHostParameterIssues,
  type ZuqFieldMountHostParameterIssue,
} from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type BuiltPackageView, resourceFinding } from './package-view.ts'

/** Fields with a resource name that take their keys from another resource. */
export const zuqFieldMountErrors = (view: BuiltPackageView): readonly BuildError[] =>
  [...view.masterData.values()].flatMap((resource) => {
    const { id, resourceLinks } = resource
    const told = (parameterName: string, message: string) =>
      resourceFinding(view, 'masterDataResource', id, `zuqFieldMounts[${parameterName}]`, message)
    return [
      ...MasterDataResourceLinks.collectStructuralErrors(resourceLinks).flatMap((error): readonly BuildError[] => {
        const { lacksResource, message } = structureText(error)
        const packageName = view.built.package.name
        return [
          ...(lacksResource
            ? [{ kind: 'invalidMountedMasterResource', packageName, resourceId: id, masterResourceId: '' } as const]
            : []),
          ...(message === undefined ? [] : [told(error.parameterName, message)]),
        ]
      }),
      ...resourceLinks.zuqMounts
        .filter(({ mountedResourceId }) => mountedResourceId !== undefined)
        .flatMap((mount) => mountProblems(view, resource, mount).map((message) => told(mount.parameterName, message))),
    ]
  })

function structureText(error: ZuqMountError): { readonly lacksResource?: boolean; readonly message?: string } {
  switch (error.code) {
    case 'zuqMountEmptyField': {
      const others = error.fields.filter((field) => field !== 'mountedResourceId')
      return {
        lacksResource: others.length < error.fields.length,
        ...(others.length > 0 && { message: `zuqFieldMount ${others.join(', ')} must not be blank` }),
      }
    }
    case 'zuqMountInvalidName':
      return { message: `zuqFieldMount ${error.field} ${JSON.stringify(error.value)} is not a property name` }
    case 'duplicateZuqKeyMapping':
      return { message: `duplicate zuqKeyName ${JSON.stringify(error.zuqKeyName)}` }
    case 'duplicateZuqMountParameterName':
      return { message: 'duplicate zuqFieldMount parameterName' }
    default:
      return assertNever(error)
  }
}

function mountProblems(
  { catalog, masterData }: BuiltPackageView,
  { location }: MasterDataResource,
  mount: ZuqMountLink,
): readonly string[] {
  const model = catalog.getModelFor(location)
  const hostText = (issue: ZuqFieldMountHostParameterIssue): string => {
    switch (issue.code) {
      case 'parameterNotInModel':
        return `zuqFieldMount parameterName is not a property of ${location.service}/${location.modelName}`
      case 'parameterWithoutZuqFormat':
        return 'zuqFieldMount parameterName does not have a ZUQ format'
      case 'unknownZuqKeyName':
        return `zuqKeyName ${JSON.stringify(issue.zuqKeyName)} is not a key in the ZUQ format`
      default:
        return assertNever(issue)
    }
  }
  const hostProblems = model === undefined ? [] : collectZuqFieldMountHostParameterIssues(mount, model).map(hostText)
  const mounted = mount.mountedResourceId && masterData.get(mount.mountedResourceId)
  // A resource of another package is known only to the project.
  if (!mounted) return hostProblems
  const quotedId = JSON.stringify(mounted.id)
  const mountedModel = catalog.getModelFor(mounted.location)
  if (mountedModel === undefined) {
    const problem = 'has no model in the catalog, so its keys cannot be checked; give it a model the catalog lists'
    return [...hostProblems, `mounted resource ${quotedId} ${problem}`]
  }
  const keyNames = new Set<string>(mountedModel.keyChain.orderedExternalNames)
  const unknown = mount.keyMappings.filter(({ sourceKeyName }) => !keyNames.has(sourceKeyName))
  return [
    ...hostProblems,
    ...unknown.map(
      ({ sourceKeyName }) =>
        `sourceKeyName ${JSON.stringify(sourceKeyName)} is not a key of mounted resource ${quotedId}`,
    ),
  ]
}
