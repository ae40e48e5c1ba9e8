/*
 * Every step of a command reads the project through a scope, which is built here and renewed after
 * a step has written. The declaration of the type is looked up in the project that the scope
 * holds, so scope and project have to change together. Reading a row's type uses the same
 * declaration, but only where it applies to that row.
 */
import { composeHostRows } from '#core/deploy/rows/host-rows.ts'
import type { GridCommandScope, InstanceDefinitionScope } from '#core/editing/grid/grid-payload.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { resolveDefinitionAuthority } from '#core/rows/composition/writer-views.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'

export function createDefinitionScope(scope: Omit<InstanceDefinitionScope, 'definition'>): InstanceDefinitionScope {
  const { project, packageId, domainTypeId: definitionDomainTypeId, definitionPackageId } = scope
  const definition = resolveDefinitionAuthority({
    project,
    editPkg: requirePackage(project, packageId).pkg,
    definitionDomainTypeId,
    definitionPkg: definitionPackageId && project.getPackage(definitionPackageId),
  })
  // Without a declaration the key is absent. That is why a later scope is built from one without
  // its old declaration, which would otherwise stay in the spread.
  return { ...scope, ...(definition && { definition }) }
}

/** The same declaration in a later project. */
const advanceDefinitionScope = (
  { definition, ...scope }: InstanceDefinitionScope,
  project: Project,
): InstanceDefinitionScope => createDefinitionScope({ ...scope, project })

/** The declaration under which rows are read. One that is not of their type is ignored. */
export function resolveRowTypeInScope(
  rowPackage: Package,
  type: PackageTypeKey,
  { project, definition }: Pick<InstanceDefinitionScope, 'project' | 'definition'>,
): InstanceTypeResolution {
  // A command can name rows of several types, so the choice made for the grid is tested against
  // each type it is used for.
  const selected = definition && { packageId: definition.pkg.id, domainTypeId: definition.domainType.id }
  const applies = definition && project.typeIndex.definitionAppliesTo(definition.pkg, definition.domainType.id, type)
  return InstanceTypeResolution.resolve({ project, rowPackage, type, definition: applies ? selected : undefined })
}

/** The scope of the next step, which sees what the one before it did. */
export function advanceGridCommandScope(scope: GridCommandScope, project: Project): GridCommandScope {
  const { pkg, type, hostRows, definition } = scope
  // A step that wrote nothing hands back the same project object, and then nothing needs to be
  // composed again.
  if (project === definition.project) return scope
  const revision = requirePackage(project, pkg.id).pkg
  // Host rows are composed again only for a scope that had them, which is one opened with a
  // declaring package.
  const rows = hostRows && composeHostRows({ project, viewer: revision, type })
  return {
    ...scope,
    pkg: revision,
    definition: advanceDefinitionScope(definition, project),
    ...(rows?.kind === 'composed' && { hostRows: rows.composition }),
  }
}
