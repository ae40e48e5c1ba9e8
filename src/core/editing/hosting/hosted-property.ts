import { extensionIdOf, withNewOverlay } from '#core/editing/domain-type/commands/new-overlay.ts'
import { addPropertyInPackage, type NewProperty } from '#core/editing/domain-type/commands/properties.ts'
import { projectCanonicalTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type EnsureCommand, ensureMasterDataEditing } from './ensure-editing.ts'

type HostedProperty = { readonly hosting: EnsureCommand; readonly property: NewProperty }

type AddedHostedProperty = {
  /** The extension that has the property. */
  readonly typeId: DomainTypeId
  readonly propertyId: PropertyId
}

/**
 * Adds a property to a type that cannot be edited itself: to the extension that the host has of it, or to a new one. Two
 * people who add the first property at once have the same extension.
 */
export const addHostedMasterDataProperty =
  ({ hosting, property }: HostedProperty): PackageCommand<AddedHostedProperty, ApplicationError> =>
  ({ project, catalog }) => {
    const host = ensureMasterDataEditing({ command: hosting, project })
    if (host.kind === 'failure') return host
    const { direct, canonical } = hosting.sourceRoute
    const bound = requirePackageRevision(project, host.value)
    const [own, ...others] = bound.project.typeIndex.declarationsOfRoot(bound.pkg, canonical)
    if (others.length > 0) {
      const typeLabel = projectCanonicalTypeLabel(project, canonical.domainTypeId)
      return Result.failure(ApplicationError.ambiguousTypeName({ typeLabel }))
    }
    const typeId = own?.id ?? extensionIdOf(bound.pkg.id, direct)
    const extended =
      own === undefined
        ? withNewOverlay(bound.project, bound.pkg, { id: typeId, source: direct })
        : Result.success({ project: bound.project, pkg: bound.pkg })
    return Result.flatMap(extended, (context) =>
      Result.map(addPropertyInPackage({ typeId, property })({ ...context, catalog }), (added) => ({
        ...added,
        result: { typeId, propertyId: added.result },
      })),
    )
  }
