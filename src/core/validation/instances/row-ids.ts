import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellCause, InstanceCellError, NamedProperty } from '#core/rows/checks/cell-causes.ts'
import {
  type InstanceIdentityDiagnostic,
  ProjectDiagnostics,
} from '#core/rows/identity/findings/identity-diagnostics.ts'
import { analyzeTypeInstanceIds } from '#core/rows/identity/findings/type-id-analysis.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { assertNever } from '#core/values/invariant.ts'
import { RESERVED_ID, RESERVED_PROPERTY_NAME } from '#core/values/names/identifiers.ts'
import { lastingErrors } from './lasting-errors.ts'

/** By the key of a row of the package; by the id of a row of others that it changes. */
export type ErrorsByRow = ReadonlyMap<string, readonly InstanceCellError[]>

const NO_ERRORS: ErrorsByRow = new Map()

/** What is wrong with the ids of the rows that the package stores for a type. */
export function rowIdErrors(bound: ProjectPackage, type: PackageTypeKey): ErrorsByRow {
  const { project, pkg } = bound
  const { duplicateGroups, rowIssues } = analyzeTypeInstanceIds({ project, pkg, type })
  if (duplicateGroups.length + rowIssues.length === 0) return NO_ERRORS
  const errors = ProjectDiagnostics.analyzePackageIdentity(pkg, project)
    .filter(({ instance }) => PackageTypeKey.equals(instance.type, type))
    .flatMap((diagnostic) => lastingErrors(lastErrors, diagnostic.source, rowIdCellErrors(diagnostic, bound)))
  return Map.groupBy(errors, ({ rowKey }) => rowKey)
}

const lastErrors = new WeakMap<InstanceIdentityDiagnostic['source'], readonly RowIdError[]>()

type RowIdError = InstanceCellError & { readonly rowKey: AuthoredValueRowKey }

/** A finding about row ids as the rows show it: at their ids, or at the value that cannot stand in one. */
function rowIdCellErrors(diagnostic: InstanceIdentityDiagnostic, bound: ProjectPackage): readonly RowIdError[] {
  const { displayId, rowKeys, type } = diagnostic.instance
  const rows = bound.pkg.authoredInstances.getByType(type)
  const property = faultyProperty(diagnostic, bound)
  const cause = causeOf(diagnostic, bound)
  return rowKeys.map((rowKey) => {
    const instanceId = rows.get(rowKey)?.id ?? displayId
    return { kind: 'cell', instanceId, rowKey, ...property, cause }
  })
}

export const ID_CELL: NamedProperty = { propertyId: RESERVED_ID, propertyName: RESERVED_PROPERTY_NAME }

function faultyProperty({ source }: InstanceIdentityDiagnostic, { pkg, project }: ProjectPackage): NamedProperty {
  const propertyId = source.kind === 'compositeKeyValueInvalid' ? source.failure.member?.propertyId : undefined
  if (propertyId === undefined) return ID_CELL
  const { resolution } = analyzeTypeInstanceIds({ project, pkg, type: source.type })
  const property = resolution?.resolved.effectiveProperties.byId.get(propertyId)
  return property === undefined ? ID_CELL : { propertyId, propertyName: property.name }
}

function causeOf(
  { source, readBy, repair }: InstanceIdentityDiagnostic,
  { pkg, project }: ProjectPackage,
): InstanceCellCause {
  switch (source.kind) {
    case 'duplicateId':
      return { kind: source.kind, count: source.rowKeys.length, readBy, repair }
    case 'compositeKeyValueInvalid': {
      const detail = CompositeKeyFailureDetail.from(source.failure)
      return { kind: source.kind, rowPackageEditable: pkg.isEditable, readBy, ...detail }
    }
    case 'compositeKeyIdDrift': {
      const { kind, actualId, expectedId } = source
      return { kind, actualId, expectedId, readBy, repair }
    }
    case 'singleEntryIdDrift': {
      const { actualId, expectedId, singleEntry } = source
      const ids = { actualId, expectedId, readBy, repair }
      const packageIds = new Set(singleEntry.declarations.map((declaration) => declaration.pkg.id))
      if (packageIds.has(pkg.id)) return { kind: 'singleEntryFixedId', ...ids }
      const packages = Array.from(packageIds, (id) => project.standingPackageRef(id))
      return {
        kind: 'electedSingleEntryFixedId',
        ...ids,
        singleEntryPackages: packages,
        singleEntryPackagesEditable: packages.every(({ editable }) => editable),
      }
    }
    default:
      return assertNever(source)
  }
}
