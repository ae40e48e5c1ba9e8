import { composeHostRows, type HostRowsResult } from '#core/deploy/rows/host-rows.ts'
import { CompiledSnapshot } from '#core/model/compiled-types/compiled-snapshot.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageDeclaration } from '#core/model/project/types/closure-lookups.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { resolveDefinitionAuthority } from '#core/rows/composition/writer-views.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'

/** Where a table finds the declaration of its type. */
export type GridDefinitionSource =
  | { readonly kind: 'editPackage' }
  | { readonly kind: 'dependency'; readonly definitionPkg: Package }
  | { readonly kind: 'dependencyMissing' }

export type GridDeclarationRequest = {
  readonly project: Project
  /** May be a revision with the dependencies that its first edit will add, as `ensureMasterDataEditing` gives it. */
  readonly editPkg: Package
  readonly definitionSource: GridDefinitionSource
  readonly urlDomainTypeId: DomainTypeId
}

/** The declaration that decides over the columns of a table, and the rows that the edited package sees. */
export type MasterDataGridDeclaration =
  | {
      readonly kind: 'resolved'
      readonly declaration: PackageDeclaration
      readonly snapshot: CompiledSnapshot
      readonly type: PackageTypeKey
      /** Absent when the package edits the rows of its own type. */
      readonly hostRows?: HostRowsResult
    }
  | {
      readonly kind: 'unresolved'
      readonly reason: 'definitionPackageMissing' | 'declarationMissing' | 'sourceNotOperable'
    }

export function resolveMasterDataGridDeclaration({
  project,
  editPkg,
  definitionSource,
  urlDomainTypeId,
}: GridDeclarationRequest): MasterDataGridDeclaration {
  const declaration = resolveDefinitionAuthority({
    project,
    editPkg,
    definitionDomainTypeId: urlDomainTypeId,
    definitionPkg: definitionSource.kind === 'dependency' ? definitionSource.definitionPkg : undefined,
  })
  const snapshot =
    declaration && projectSnapshotReaderFor(project).getCompiledSnapshotById(declaration.pkg, declaration.domainType.id)
  if (declaration === undefined || snapshot === undefined) {
    const isMissing = definitionSource.kind === 'dependencyMissing'
    return { kind: 'unresolved', reason: isMissing ? 'definitionPackageMissing' : 'declarationMissing' }
  }
  const { canonicalType: type } = snapshot
  if (!CompiledSnapshot.isSourceOperable(snapshot) || type === undefined) {
    return { kind: 'unresolved', reason: 'sourceNotOperable' }
  }
  const resolved = { kind: 'resolved', declaration, snapshot, type } as const
  if (definitionSource.kind === 'editPackage') return resolved
  return { ...resolved, hostRows: composeHostRows({ project, viewer: editPkg, type }) }
}
