import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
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

/** The rows that a reference may name: the id of each leads to it alone. */
export function visibleReferenceTargets({ pkg, project, view, ...reference }: NamedTargets): {
  readonly candidateIds: () => readonly DomainTypeInstanceId[]
  readonly candidateRows: () => readonly AuthoredDomainInstance[]
} {
  const indexOf = () => CompositeIdentityContext.forPackage(pkg, project, view).rowsOfReference(reference)
  return {
    candidateIds() {
      const index = indexOf()
      return index === undefined ? [] : cachedCompute(idsOfIndex, index.ids, () => namedRows(index).map(({ id }) => id))
    },
    candidateRows() {
      const index = indexOf()
      return index === undefined ? [] : namedRows(index)
    },
  }
}

const namedRows = (index: RowIndex): readonly AuthoredDomainInstance[] =>
  index.rows.flatMap(({ row: { instance } }) => (index.match(instance.id).kind === 'unique' ? [instance] : []))
