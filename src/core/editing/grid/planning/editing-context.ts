import { sentRevision } from '#core/deploy/reads/sent-values.ts'
import { type HostRows, ownRows } from '#core/deploy/rows/host-rows.ts'
import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { type DomainTypeReadView, projectReadView } from '#core/editing/domain-type/views/read-view.ts'
import { createDefinitionScope } from '#core/editing/grid/commands/grid-scope.ts'
import type { InstanceDefinitionScope, RowIdLock } from '#core/editing/grid/grid-payload.ts'
import {
  type GridDeclarationRequest,
  type MasterDataGridDeclaration,
  resolveMasterDataGridDeclaration,
} from '#core/editing/master-index/grid-declaration.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { canonicalIdentityOf } from '#core/model/project/types/canonical-identity.ts'
import type { PackageDeclaration } from '#core/model/project/types/closure-lookups.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { UnresolvedRowsReason } from '#core/rows/composition/row-composition.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { projectTargets } from '#core/transforms/transform-checks/overlays/transform-row-targets.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

type UnresolvedDeclaration = Extract<MasterDataGridDeclaration, { readonly kind: 'unresolved' }>

/** What the planners of a table need to know of it; made anew for each project. */
type GridEditingContext = {
  readonly definition: InstanceDefinitionScope
  /** As the edited package sees them. Empty while they cannot be put together. */
  readonly rows: ReadonlyMap<RowKey, ViewerRow>
  readonly isEditable: boolean
  /** The type has only one row, and has it. */
  readonly isSingleEntryFull: boolean
  readonly rowIdLock: RowIdLock
  /** Properties whose values are not sent, because transforms give others. */
  readonly transformReplacedPropertyIds: ReadonlySet<PropertyId>
} & (
  | {
      readonly kind: 'resolved'
      readonly view: DomainTypeReadView
      readonly type: PackageTypeKey
      /** As conditions read the rows. */
      readonly readProperties: EffectiveProperties
      readonly hostRows?: HostRows
      /** Why there are no rows. */
      readonly unresolvedRows?: UnresolvedRowsReason
    }
  | ({ readonly kind: 'unresolved' } & Pick<UnresolvedDeclaration, 'reason'>)
)

export type ResolvedGridContext = Extract<GridEditingContext, { readonly kind: 'resolved' }>

const NO_PROPERTIES: ReadonlySet<PropertyId> = new Set()

export function resolveGridEditingContext(request: GridDeclarationRequest): GridEditingContext {
  const { project, editPkg, definitionSource, urlDomainTypeId: domainTypeId } = request
  const definition = createDefinitionScope({
    project,
    packageId: editPkg.id,
    domainTypeId,
    ...(definitionSource.kind === 'dependency' && { definitionPackageId: definitionSource.definitionPkg.id }),
  })
  const found = resolveMasterDataGridDeclaration(request)
  if (found.kind === 'unresolved') {
    return {
      ...found,
      definition,
      rows: new Map(),
      isEditable: false,
      isSingleEntryFull: false,
      rowIdLock: {},
      transformReplacedPropertyIds: NO_PROPERTIES,
    }
  }
  const { type, snapshot, declaration, hostRows: composed } = found
  const hostRows = composed?.kind === 'composed' ? composed.composition : undefined
  const rows = composed === undefined ? ownRows(editPkg, type) : (hostRows?.entries ?? new Map())
  const { singleEntry } = canonicalIdentityOf(project.structure, type)
  return {
    kind: 'resolved',
    definition,
    view: projectReadView(snapshot),
    type,
    readProperties: readPropertiesOf(project, declaration) ?? snapshot.resolved.effectiveProperties,
    rows,
    isEditable: editPkg.isEditable && composed?.kind !== 'unresolved',
    isSingleEntryFull: singleEntry.kind === 'singleEntry' && rows.size > 0,
    rowIdLock: singleEntry.kind === 'singleEntry' ? { fixedId: singleEntry.fixedId } : {},
    transformReplacedPropertyIds:
      projectTargets(project).get(PackageTypeKey.toKeyString(type))?.replaced ?? NO_PROPERTIES,
    ...(hostRows && { hostRows }),
    ...(composed?.kind === 'unresolved' && { unresolvedRows: composed.reason }),
  }
}

function readPropertiesOf(project: Project, declaration: PackageDeclaration): EffectiveProperties | undefined {
  const sent = sentRevision(project, declaration.pkg)
  const resolution = sent.project.typeIndex.resolvedTypeInPackage(sent.pkg, declaration.domainType.id)
  return resolution?.resolved.effectiveProperties
}
