import type { Catalog } from '#core/catalog/catalog.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { cachedComputeWeakChain, peekWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type FactGraph, GraphBuilder } from './fact-graph.ts'
import { appendImportNameDiagnostics } from './name-diagnostics.ts'
import { collectPackageRelationsFacts } from './package-facts.ts'
import { collectProjectRelationsFacts } from './project-facts.ts'

/** A project of which the relations are asked, or one of its packages. */
export type RelationsSubject = {
  readonly project: Project
  readonly catalog: Catalog
  readonly packageId: PackageId | undefined
}

const remembered = new WeakChainCache<FactGraph>()

/** What hangs together follows from types and resources: an edit of a row finds the earlier answers. */
export const RelationsGraphReadModel = {
  forPackage: ({ project, catalog }: Omit<RelationsSubject, 'packageId'>, packageId: PackageId): FactGraph =>
    cachedComputeWeakChain(remembered, [project.structure, catalog], packageId, () => {
      const builder = new GraphBuilder()
      collectPackageRelationsFacts(requirePackage(project, packageId), catalog, builder)
      return appendImportNameDiagnostics(builder.build(), packageId)
    }),

  /** The packages alone, with the findings of all of them. Yields between two packages. */
  *forProject({ project, catalog }: Omit<RelationsSubject, 'packageId'>): Generator<undefined, FactGraph> {
    const known = peekWeakChain(remembered, [project.structure, catalog], WHOLE_PROJECT)
    if (known !== undefined) return known
    const facts = collectProjectRelationsFacts(project)
    const diagnostics = [...facts.diagnostics]
    for (const { id } of project) {
      diagnostics.push(...RelationsGraphReadModel.forPackage({ project, catalog }, id).diagnostics)
      yield
    }
    return cachedComputeWeakChain(remembered, [project.structure, catalog], WHOLE_PROJECT, () => ({
      ...facts,
      diagnostics,
    }))
  },

  peek: ({ project, catalog, packageId }: RelationsSubject): FactGraph | undefined =>
    peekWeakChain(remembered, [project.structure, catalog], packageId ?? WHOLE_PROJECT),
}

/** No id of a package. */
const WHOLE_PROJECT = ''
