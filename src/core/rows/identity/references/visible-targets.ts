import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { CompositeIdentityContext } from './composite-identity-context.ts'
import type { RowView } from './key-targets.ts'
import type { RowIds, RowIndex } from './reference-index.ts'

type NamedTargets = {
  /** That reads the reference. */
  readonly pkg: Package
  readonly project: Project
  readonly targetTypeId: DomainTypeId
  /** Whose declaration names the type. */
  readonly declaringPackageId: PackageId
  readonly view: RowView
}

const idsOfIndex = new WeakMap<RowIds, readonly DomainTypeInstanceId[]>()

/** The ids that a reference may name: each leads to one row. */
export function visibleReferenceTargets({ pkg, project, view, ...reference }: NamedTargets): {
  readonly candidateIds: () => readonly DomainTypeInstanceId[]
} {
  return {
    candidateIds() {
      const index = CompositeIdentityContext.forPackage(pkg, project, view).rowsOfReference(reference)
      return index === undefined ? NO_IDS : cachedCompute(idsOfIndex, index.ids, () => namedIds(index))
    },
  }
}

const NO_IDS: readonly DomainTypeInstanceId[] = []

const namedIds = (index: RowIndex): readonly DomainTypeInstanceId[] =>
  index.rows.flatMap(({ row }) => (index.match(row.instance.id).kind === 'unique' ? [row.instance.id] : []))
