/*
 * Finds the contradiction between composite keys that disables a type, by way of the declaration's
 * identity and its plan; undefined if there is no identity, no plan or no contested key.
 */
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { getCanonicalStructure, identityOfDeclaration } from './canonical-structure.ts'
import type { CompositionSource } from './composition-source.ts'

export function structuralCompositeKeySourceForType(
  project: Project,
  type: PackageTypeKey,
): CompositionSource | undefined {
  const structure = getCanonicalStructure(project.structure)
  const identity = identityOfDeclaration(structure, type)
  return identity && structure.plans.get(identity)?.keySource
}
