import { type FindingNames, packagesInvolved } from '#core/messages/findings/finding-names.ts'
import {
  type FindingText,
  type Remedy,
  type WordingRow,
  type WordingTable,
  wordedBy,
} from '#core/messages/findings/wording-table.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { ProjectCompositionFailure } from '#core/rows/checks/composition-failure.ts'
import type { UnresolvedRowsReason } from '#core/rows/composition/row-composition.ts'

type UnresolvedRows = UnresolvedRowsReason & { readonly typeLabel: DiagnosticTypeLabel }

const UNRESOLVED_ROWS: WordingTable<'findings:unresolvedRows', UnresolvedRows, 'kind'> = {
  definerMissing: [
    'addPackage',
    ({ typeLabel, definerPackageId }, names) => ({
      type: names.type(typeLabel),
      package: names.package({ packageId: definerPackageId }),
    }),
  ],
  definerDoesNotDefine: [
    'restoreType',
    ({ typeLabel, definer }, names) => ({ type: names.type(typeLabel), package: names.package(definer) }),
  ],
  noDefinerInScope: [
    ({ typeLabel }) => (typeLabel.kind === 'unresolved' ? 'restoreType' : 'checkDependencies'),
    ({ typeLabel }, names) => ({
      context: typeLabel.kind === 'unresolved' ? 'gone' : undefined,
      type: names.type(typeLabel),
    }),
  ],
  multipleDefinersInScope: [
    'checkDependencies',
    ({ typeLabel, definers }, names) => ({ type: names.type(typeLabel), packages: names.packages(definers) }),
  ],
}

const wordUnresolvedRows = wordedBy('findings:unresolvedRows', UNRESOLVED_ROWS, ({ kind }: UnresolvedRows) => kind)

type Contradiction = { readonly kind: CompositionSource['kind']; readonly packages: readonly PackageRef[] }

/** Each of the packages can end the contradiction, unless nobody can edit any of them here. */
export const agreeRemedy = (packages: readonly PackageRef[], names: FindingNames): Remedy =>
  packages.every(({ packageId }) => names.isAdded(packageId)) ? 'useOtherVersions' : 'agree'

const CONTRADICTION: WordingRow<Contradiction> = [
  ({ packages }, names) => agreeRemedy(packages, names),
  ({ packages }, names) => packagesInvolved(packages, names),
]

const CONTRADICTIONS: WordingTable<'findings:contradiction', Contradiction, 'kind'> = {
  contestedTypeName: CONTRADICTION,
  contributorPropertyConflict: CONTRADICTION,
  contestedCompositeKey: CONTRADICTION,
  contributorDelegatedActionConflict: CONTRADICTION,
}

/** Packages declare one type in ways that do not go together. */
export const wordContradiction = wordedBy('findings:contradiction', CONTRADICTIONS, ({ kind }: Contradiction) => kind)

/** Why the packages of a project do not make up one type. */
export const wordCompositionFailure = (failure: ProjectCompositionFailure, names: FindingNames): FindingText =>
  failure.kind === 'rowsUnresolved'
    ? wordUnresolvedRows({ ...failure.reason, typeLabel: failure.typeLabel }, names)
    : wordContradiction({ kind: failure.source.kind, packages: failure.causes.map((cause) => cause.package) }, names)
