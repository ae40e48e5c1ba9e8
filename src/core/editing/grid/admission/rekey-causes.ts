import type { AuthoredDomainInstance, AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import type { RowEffect } from '#core/rows/composition/id-changes/row-effects.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { rowIdComposer } from './composed-id.ts'

/** A row whose key holds one that moved, so that its own id has to follow. Both ids are one when it fits already. */
export type Rekeyed = RowMove & {
  readonly packageId: PackageId
  /** The rows whose moves it follows. */
  readonly causes: readonly AuthoredValueRowKey[]
}

type Step = {
  readonly before: Project
  readonly after: Project
  /** Of the last moves. */
  readonly effects: readonly RowEffect[]
}

/** Rows whose id did not follow from their key before are left to their finding, unless it does now. */
export function rowsToRekey({ before, after, effects }: Step): readonly Rekeyed[] {
  const composers = new Map<string, ReturnType<typeof rowIdComposer> | null>()
  const idOf = (project: Project, packageId: PackageId, row: AuthoredDomainInstance | undefined) => {
    if (row === undefined) return undefined
    const text = `${project === before}/${packageId}/${PackageTypeKey.toKeyString(row.type)}`
    const compose = entryOf(composers, text, () => {
      const view = writerViewsOf(project, row.type).resolutionOf(packageId)
      return view.kind === 'resolved' ? rowIdComposer(project, packageId, view.resolution.resolved) : null
    })
    return compose === null ? undefined : Result.valueOrUndefined(compose(row.values))
  }
  const seen = new Set<string>()
  return effects.flatMap(({ packageId, type, rowKey, propertyIds, causes }): Rekeyed[] => {
    const place = `${packageId}/${rowKey}`
    if (rowKey === undefined || propertyIds.length === 0 || seen.has(place)) return []
    seen.add(place)
    const row = after.getPackage(packageId)?.authoredInstances.get(rowKey)
    const newId = idOf(after, packageId, row)
    if (row === undefined || newId === undefined) return []
    const earlier = before.getPackage(packageId)?.authoredInstances.get(rowKey)
    if (earlier === undefined) return []
    const hasFitted = idOf(before, packageId, earlier) === earlier.id
    if (hasFitted === (newId === row.id)) return []
    return [{ packageId, type, rowKey, oldId: row.id, newId, causes: causes.map((cause) => cause.rowKey) }]
  })
}

/** Those of the package whose ids follow from their keys only since the moves. */
export const fittingRowsOf = (keyed: readonly Rekeyed[], packageId: PackageId): readonly AuthoredValueRowKey[] =>
  keyed.flatMap((row) => (row.packageId === packageId && row.oldId === row.newId ? [row.rowKey] : []))
