import type { StoredRow } from '#core/deploy/expansion/warnings/warning-keys.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { ReferenceReadCell, RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'

/** A warning of a build as far as it tells where it belongs. */
export type RowWarning = {
  readonly kind: string
  readonly resourceId?: string
  readonly instanceId?: string
  readonly referenceRead?: ReferenceReadCell
}

export type ResourceWarnings<Warning> = {
  readonly byId: ReadonlyMap<string, readonly Warning[]>
  /** Packages that compete for an action, so that no row of the resource has it. */
  readonly slotRefusals: readonly Warning[]
}

export function indexWarnings<Warning extends RowWarning>(
  warnings: readonly Warning[],
): ReadonlyMap<string, ResourceWarnings<Warning>> {
  const index = new Map<string, { readonly byId: Map<string, Warning[]>; readonly slotRefusals: Warning[] }>()
  for (const warning of warnings) {
    const { resourceId, instanceId, kind } = warning
    if (resourceId === undefined) continue
    const ofResource = entryOf(index, resourceId, () => ({ byId: new Map(), slotRefusals: [] }))
    if (instanceId !== undefined) entryOf(ofResource.byId, instanceId, () => []).push(warning)
    if (kind === 'transformReplaceConflict') ofResource.slotRefusals.push(warning)
  }
  return index
}

/** Where several rows share an id, only warnings that tell whose cell they mean are about one of them. */
export function rowWarningsOf<Warning extends RowWarning>(
  index: ResourceWarnings<Warning> | undefined,
  { instanceId, sourceRow }: Pick<StoredRow, 'instanceId' | 'sourceRow'>,
  isUnique: boolean,
): readonly Warning[] {
  const named = index?.byId.get(instanceId) ?? []
  return isUnique
    ? named
    : named.filter(({ referenceRead }) => sourceRow !== undefined && isOfRow(referenceRead, sourceRow))
}

const isOfRow = (read: ReferenceReadCell | undefined, { instance, origin }: RowWithOrigin): boolean =>
  read?.kind === 'known' &&
  read.authorPackageId === origin?.authorPackageId &&
  MountedRow.identityKey(read.row) === MountedRow.keyOf(instance)
