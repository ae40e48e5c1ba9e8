/*
 * Chooses at most one repair for a finding: extending a foreign type, reading another property of
 * the rows, or adding the missing resource. The cases are tried in that order, and the first that
 * fits wins. Nothing is changed here: the result only describes the repair, with a function or a
 * dialog request that the caller runs later. Without the right to edit there is no repair at all.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { ReadableRows } from '#core/editing/bindings/mount-options.ts'
import { putBinding } from '#core/editing/bindings/put-binding.ts'
import { withRequestBindings } from '#core/editing/resources/request-bindings.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding } from '#core/model/bindings/value-binding.ts'
import type { Package } from '#core/model/packages/package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { BuiltCause } from '#core/validation/deployment/built-fault.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import type { RowProperties } from './fields/binding-editing.ts'
import { placeBelow } from './place-below.ts'

type FindingRepair =
  /** Rows of another package are sent through an extension of their type. */
  | { readonly kind: 'extendType'; readonly rows: ReadableRows }
  /** Another property holds the names that exist. */
  | {
      readonly kind: 'useProperty'
      readonly source: BindingSource
      /**
       * Takes the resource as it is when the repair is applied, so edits made since the finding
       * was worked out are kept.
       */
      readonly change: (present: MasterDataResource) => MasterDataResource
    }
  /** Nothing is called so yet. */
  | { readonly kind: 'add'; readonly request: PackageDialogRequest<'masterDataResource'> }

type RepairedPlace = {
  readonly resource: MasterDataResource
  readonly rows: Pick<RowProperties, 'choicesFor' | 'namingOf'>
  readonly pkg: Package
  readonly isEditable: boolean
  readonly catalog: Catalog
}

/** What can be done at once about something that only a deployment finds. */
export function findingRepairOf({ family, source }: Finding, place: RepairedPlace): FindingRepair | undefined {
  const { resource, pkg, isEditable, catalog } = place
  const { ownMountPath } = resource
  // Both must hold: the resource's own mount path leads into a dependency, and the build failed
  // because of a mount path that is not local. This branch returns even when editing is not
  // allowed, so such a finding never reaches the cases below.
  if (family === 'deployment' && ownMountPath?.kind === 'dependency' && readsForeignRows(source.cause)) {
    const rows = { kind: 'mountThroughNewOverlay', mountPath: ownMountPath } as const
    return isEditable ? { kind: 'extendType', rows } : undefined
  }
  if (!('code' in source) || source.code !== 'missingTargets' || !isEditable) return undefined
  const naming = otherNamingProperty(source, place)
  // Another property comes before adding: where rows give "Sword" but the item is called "sword",
  // a new item would only double what exists.
  if (naming !== undefined) return naming
  const { location, holder, names } = source
  // Only a holder in this package can take the new resource. For one in another package there is
  // no place, and so no repair.
  const above = holder.packageId === pkg.id ? pkg.masterDataResources.get(holder.resourceId) : undefined
  const placeToAdd = above && placeBelow(above, location, catalog)
  if (placeToAdd === undefined) return undefined
  const [wantedName, ...others] = names
  // A name is suggested only if exactly one is missing. With "gold" alone the dialog gets it as
  // wantedName, with "gold" and "silver" it gets none.
  const wanted = others.length === 0 ? { wantedName } : {}
  return { kind: 'add', request: { kind: 'masterDataResource', location: placeToAdd, ...location, ...wanted } }
}

const readsForeignRows = (cause: BuiltCause): boolean =>
  cause.kind === 'buildError' && cause.error.kind === 'nonLocalMountPath'

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** Things are called by one property of their rows, and the field reads another one, such as the name that players see. */
function otherNamingProperty(
  { field, location }: MissingTargets,
  { resource, rows, catalog }: RepairedPlace,
): FindingRepair | undefined {
  const { program: scope } = field
  const path = BindingParameterPath.trusted(field.parameterName)
  const program = scope && MasterDataResource.programAt(resource, scope)
  const binding = program?.kind === 'concrete' ? program.requestBindings.getPreferredByParameterName(path) : undefined
  // Only a concrete program whose field reads a row property can read another one. A static text
  // such as "gold" ends here and goes on to the adding case.
  if (scope === undefined || program?.kind !== 'concrete' || binding?.kind !== 'domainProperty') return undefined
  const isTaken = catalog.getActionCategory(program.actionName) === 'consume'
  const choices = rows.choicesFor({ path, type: TEXT, fillsModelRow: false })
  const property = rows.namingOf({ location, isTaken }, choices)
  // If the best naming property is the one already read, a switch would change nothing, so the
  // caller goes on to adding.
  if (property === undefined || BindingSource.equals(property.source, binding.source)) return undefined
  const { source } = property
  return {
    kind: 'useProperty',
    source,
    // The binding is put into the request bindings of the same program, under the same path. Only
    // its source differs.
    change: (present) =>
      withRequestBindings(present, scope, (all) => putBinding(all, DomainPropertyBinding.of(path, source))),
  }
}
