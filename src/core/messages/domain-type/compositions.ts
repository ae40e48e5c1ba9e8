import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { ProjectCompositionFailure } from '#core/rows/checks/composition-failure.ts'
import type { UnresolvedRowsReason } from '#core/rows/composition/row-composition.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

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
  noDefinerInScope: ['checkDependencies', ({ typeLabel }, names) => ({ type: names.type(typeLabel) })],
  multipleDefinersInScope: [
    'checkDependencies',
    ({ typeLabel, definers }, names) => ({ type: names.type(typeLabel), packages: names.packages(definers) }),
  ],
}

const wordUnresolvedRows = wordedBy('findings:unresolvedRows', UNRESOLVED_ROWS, ({ kind }: UnresolvedRows) => kind)

type Contradiction = { readonly kind: CompositionSource['kind']; readonly packageIds: readonly PackageId[] }

const contradictionParams = ({ packageIds }: Contradiction, names: FindingNames) => {
  const refs = packageIds.map((packageId) => ({ packageId }))
  const editable = refs.filter(({ packageId }) => !names.isAdded(packageId))
  return { packages: names.packages(refs), editable: names.packages(editable) }
}

const CONTRADICTIONS: WordingTable<'findings:contradiction', Contradiction, 'kind'> = {
  contestedTypeName: ['agree', contradictionParams],
  contributorPropertyConflict: ['agree', contradictionParams],
  contestedCompositeKey: ['agree', contradictionParams],
  contributorDelegatedActionConflict: ['agree', contradictionParams],
}

/** Packages declare one type in ways that do not go together. */
export const wordContradiction = wordedBy('findings:contradiction', CONTRADICTIONS, ({ kind }: Contradiction) => kind)

/** Why the packages of a project do not make up one type. */
export const wordCompositionFailure = (failure: ProjectCompositionFailure, names: FindingNames): FindingText =>
  failure.kind === 'rowsUnresolved'
    ? wordUnresolvedRows({ ...failure.reason, typeLabel: failure.typeLabel }, names)
    : wordContradiction(
        { kind: failure.source.kind, packageIds: failure.causes.map(({ package: { packageId } }) => packageId) },
        names,
      )
