/*
 * Groups the domain types of a built graph by name and adds a diagnostic where one name stands for
 * different types. Types are compared by their root, so nodes that share a root count as one type.
 * The given graph is not changed: findings go into a copy, and without findings the same object
 * comes back.
 */
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { RelationsDiagnostic } from './diagnostic-lines.ts'
import type { DomainTypeFact, FactGraph } from './fact-graph.ts'

/** Types of one name that the package sees and that are not the same type. */
export function appendImportNameDiagnostics(graph: FactGraph, packageId: PackageId): FactGraph {
  const named = [...graph.nodes.values()].filter(
    (node): node is DomainTypeFact => 'typeName' in node && node.typeName !== undefined,
  )
  const found = [...Map.groupBy(named, ({ typeName = '' }) => typeName)].flatMap(([typeName, types]) =>
    diagnosticsOf(typeName, types, packageId),
  )
  return found.length === 0 ? graph : { ...graph, diagnostics: [...graph.diagnostics, ...found] }
}

function diagnosticsOf(
  typeName: string,
  types: readonly DomainTypeFact[],
  packageId: PackageId,
): readonly RelationsDiagnostic[] {
  const via = [...new Set(types.flatMap((type) => type.via ?? []))]
  if (via.length === 0 || types.length === 1) return []
  const subject = { kind: 'package', packageId } as const
  const roots = new Set(types.map(({ root }) => root && PackageTypeKey.toKeyString(root)))
  // Two types without a root both give undefined here, which does not prove that they are the
  // same, so they still count as different.
  const isSameType = roots.size === 1 && !roots.has(undefined)
  if (isSameType) return []
  const hasLocal = types.some((type) => type.via === undefined)
  // Roots of the imported types alone. If Item comes via two packages with two roots, the size is
  // 2 and the name is ambiguous; if one of the roots is missing, it is unresolved instead.
  const imported = new Set(
    types.flatMap((type) => (type.via === undefined ? [] : [type.root && PackageTypeKey.toKeyString(type.root)])),
  )
  return [
    ...(hasLocal ? [{ kind: 'typeNameCollision', subject, typeName } as const] : []),
    ...(via.length > 1 && (imported.size > 1 || imported.has(undefined))
      ? [
          {
            kind: imported.has(undefined) ? 'importNameUnresolved' : 'importNameAmbiguous',
            subject,
            typeName,
            via,
          } as const,
        ]
      : []),
  ]
}
