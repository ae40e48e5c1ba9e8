/*
 * Collects the declarations whose resources feed the generated class of a type. Starting from a
 * package and a type id, it finds all declarations of the same root in the dependency closure,
 * describes each as a contributor and adds the ancestors on which the overlays build. Duplicates
 * are removed by package and type id, with the first occurrence kept. Overlays whose ancestors
 * cannot be derived still count themselves, and are listed as issues for callers that pass
 * contributors directly.
 */
import {
  type AncestorChainIssue,
  deriveAncestorChainFromLineage,
  type LineageEntry,
} from '#core/model/canonical-types/ancestor-chain.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { isTypeResolutionOperable, typeResolutionLineage } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** A declaration whose resources may feed the generated class of a type. */
type ContributorDeclaration = {
  readonly pkg: Package
  readonly typeId: DomainTypeId
  readonly typeName: DomainTypeName
  /**
   * Only overlays are followed to ancestors; for other declarations the lineage and
   * `sourceOperable` are not read.
   */
  readonly isOverlay: boolean
  /** Whether the sources of an overlay lead to a type. */
  readonly sourceOperable: boolean
  /** What the declaration builds on, the nearest first. */
  readonly lineage: readonly LineageEntry[]
}

/** A declaration whose resources do feed it. */
export type BinderSourceDeclaration = {
  readonly pkg: Package
  readonly typeIdInOwner: DomainTypeId
  readonly typeNameInOwner: DomainTypeName
}

/**
 * Generic so that a caller gets back its own contributor object, with any further fields it has.
 */
type SourceIssue<Contributor = ContributorDeclaration> = {
  readonly contributor: Contributor
  readonly issue: AncestorChainIssue
}

/** The declarations themselves, then those on which their overlays build, each once. */
export function binderSourceDeclarations<Contributor extends ContributorDeclaration>(
  contributors: readonly Contributor[],
  project: Project,
): { readonly sources: readonly BinderSourceDeclaration[]; readonly issues: readonly SourceIssue<Contributor>[] } {
  const issues: SourceIssue<Contributor>[] = []
  // `flatMap` also fills `issues` on the way, so the list is complete only after this statement.
  const ancestors = contributors
    .filter(({ isOverlay }) => isOverlay)
    .flatMap((contributor) => {
      // An inoperable source is turned into a failure without trying the lineage, so both ways of
      // failing end in the same issue list.
      const chain = contributor.sourceOperable
        ? deriveAncestorChainFromLineage(contributor.lineage, project)
        : Result.failure({ kind: 'sourceUnresolved' } as const)
      if (chain.kind === 'success') return chain.value
      issues.push({ contributor, issue: chain.error })
      return []
    })
  const sources = new Map<string, BinderSourceDeclaration>()
  // Contributors come before ancestors and a `Map` keeps insertion order, so the given
  // declarations lead the result. For `Item` of `game`, the ancestors in `event` and `core` are
  // already there as contributors and add nothing.
  for (const { pkg, typeId, typeName } of [...contributors, ...ancestors]) {
    const key = PackageTypeKey.toKeyString({ packageId: pkg.id, domainTypeId: typeId })
    if (!sources.has(key)) sources.set(key, { pkg, typeIdInOwner: typeId, typeNameInOwner: typeName })
  }
  return { sources: [...sources.values()], issues }
}

/** All declarations of a type that a package reaches, its own one first. */
export function closureBinderSourceDeclarations(
  bound: ProjectPackage,
  typeId: DomainTypeId,
): readonly BinderSourceDeclaration[] {
  const { pkg, project } = bound
  const { typeIndex, dependencyGraph } = project
  // Needs a type that resolves in the package, as `contributorOf` requires a resolution; call it
  // only with ids that the package declares.
  const own = contributorOf(bound, pkg, typeId)
  const root = typeIndex.resolveInPackage(pkg, typeId)
  // Without a root there is nothing to match in other packages, so the type feeds only itself.
  if (root.kind !== 'resolved') return [{ pkg, typeIdInOwner: typeId, typeNameInOwner: own.typeName }]
  // The filter drops just the pair of this package and this type id, which `own` already covers.
  // Another declaration of the same root in the package itself stays in.
  const others = dependencyGraph.getDependencyClosurePackages(pkg).flatMap((other) =>
    typeIndex
      .declarationsOfRoot(other, root.root)
      .filter(({ id }) => other !== pkg || id !== typeId)
      .map(({ id }) => contributorOf(bound, other, id)),
  )
  // `own` is passed first to keep the promised order. Issues are dropped here; whoever needs them
  // calls `binderSourceDeclarations`.
  return binderSourceDeclarations([own, ...others], project).sources
}

/**
 * `bound` only serves to resolve; the type is looked up in `pkg`, which may be a dependency.
 */
function contributorOf(bound: ProjectPackage, pkg: Package, typeId: DomainTypeId): ContributorDeclaration {
  const resolution = bound.requireTypeResolution(pkg, typeId)
  return {
    pkg,
    typeId,
    typeName: resolution.resolved.name,
    isOverlay: resolution.kind === 'overlay',
    sourceOperable: isTypeResolutionOperable(resolution),
    lineage: typeResolutionLineage(resolution).map(({ declaration, resolved }) => ({
      ...declaration,
      name: resolved.name,
    })),
  }
}
