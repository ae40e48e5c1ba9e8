import type { Catalog } from '#core/catalog/catalog.ts'
import {
  collectEmittedIdentityModeConflicts,
  collectTypeCompositionRefusals,
  type EmittedIdentityModeConflict,
  type TypeCompositionRefusal,
} from '#core/model/canonical-types/composition-refusals.ts'
import { CanonicalTypeMethods } from '#core/model/canonical-types/methods/canonical-type-methods.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { getIdentityModeConflictHolders } from './identity-modes.ts'
import type { TypeIssue } from './type-issues.ts'

type OfDeclaration = { readonly project: Project; readonly catalog: Catalog; readonly declaration: PackageTypeKey }

/** Contradictions between declarations of one type in which this one takes part. */
export function compositionIssuesOf(of: OfDeclaration): readonly TypeIssue[] {
  const { project, catalog, declaration } = of
  const { structure } = project
  const isNamedIn = (declarations: readonly PackageTypeKey[]) =>
    declarations.some((other) => PackageTypeKey.equals(other, declaration))
  return [
    ...collectTypeCompositionRefusals(structure, catalog)
      .filter(({ source }) => isNamedIn(source.causes))
      .map((refusal) => refusalIssue(of, refusal)),
    ...collectEmittedIdentityModeConflicts(structure)
      .filter(({ conflict }) => isNamedIn(conflict.authors.map((author) => author.declaration)))
      // A declaration that has both modes by itself is told so.
      .filter(
        ({ conflict }) =>
          conflict.kind === 'combined' || !isNamedIn(conflict.introducing.map((author) => author.declaration)),
      )
      .map((conflict) => modeIssue(of, conflict)),
  ]
}

function refusalIssue(
  { project, catalog, declaration }: OfDeclaration,
  { type, source }: TypeCompositionRefusal,
): TypeIssue {
  const packagesOf = (ids: Iterable<PackageId>) => Array.from(new Set(ids), (id) => project.standingPackageRef(id))
  const packages = packagesOf(source.causes.map(({ packageId }) => packageId))
  if (source.kind === 'contestedCompositeKey') return { kind: 'compositeKeyContested', source, packages }
  if (source.kind !== 'contributorDelegatedActionConflict')
    return { kind: 'canonicalCompositionDisabled', source, packages }
  const snapshotReader = projectSnapshotReaderFor(project, catalog)
  const contests = CanonicalTypeMethods.ofType({ project, snapshotReader }, type).contestsInvolving(declaration)
  return {
    kind: 'delegatedActionContested',
    source,
    contests: contests.map(({ contest, ownStableKey }) => ({
      ...(ownStableKey === undefined ? {} : { delegatedActionKey: ownStableKey }),
      contest,
      packages: packagesOf(contest.packageIds),
    })),
  }
}

const modeIssue = ({ project }: OfDeclaration, { type, conflict }: EmittedIdentityModeConflict): TypeIssue => ({
  kind: 'projectIdentityModeConflict',
  identitySource: conflict,
  hostPackage: project.standingPackageRef(type.packageId),
  ...getIdentityModeConflictHolders(project, conflict),
})
