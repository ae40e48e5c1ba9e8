import type { ProjectPackage, RefTargetRequest } from '#core/model/project/project-package.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { findRefErrors } from '#core/rows/checks/reference-errors.ts'
import {
  type ReferenceHolder,
  referencedTargets,
  referenceHoldersOf,
  referencesOfRow,
  refersToOneOf,
} from '#core/rows/checks/row-references.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { RowIds } from '#core/rows/identity/references/reference-index.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type StoredRecord, storedValuesOf } from './row-findings.ts'

/** What the references in rows of one type mean to the package that writes them, as they are sent. */
export type ReferenceScope = {
  readonly type: ResolvedType
  readonly context: CompositeIdentityContext
  /** Other objects when one of the references may lead elsewhere. */
  readonly inputs: readonly object[]
}

const UNREADABLE = {}

/** `otherTargets` are those of references that are not judged here. */
export function referenceScopeOf(
  { pkg, project }: ProjectPackage,
  type: ResolvedType,
  otherTargets: readonly RefTargetRequest[],
): ReferenceScope {
  const context = CompositeIdentityContext.forPackage(pkg, project, 'deploy')
  const inputs = [...referencedTargets(type), ...otherTargets].flatMap((target) => {
    const ofTarget = context.inputsOfReferences([target])
    return ofTarget.length === 0 ? [UNREADABLE] : ofTarget
  })
  return { type, context, inputs: [project.structure.dependencies, ...inputs] }
}

type ErrorsOfRecord = (record: StoredRecord) => readonly InstanceCellError[]

/** Of a project, only the ids of its rows are held: one in which a deletion was tried would else stay for good. */
type Judged = {
  inputs: readonly (RowIds | WeakRef<object>)[]
  structure: WeakRef<object>
  readonly errors: WeakMap<StoredRecord, readonly InstanceCellError[]>
  /** Whether there are any. They name types and packages, which may get other names. */
  hasErrors: boolean
}

const lastJudged = new WeakMap<readonly ReferenceHolder[], Map<PackageId, Judged>>()

const SOUND: readonly InstanceCellError[] = []

const weakly = new WeakMap<object, WeakRef<object>>()

const weakRefTo = (object: object): WeakRef<object> => cachedCompute(weakly, object, () => new WeakRef(object))

/**
 * Judges only records that have changed since the package was last asked, and those that name an id which means
 * something else now. Ask for all records of the package: the others are forgotten when an id changes.
 */
export function referenceErrors({ type, context, inputs }: ReferenceScope): ErrorsOfRecord {
  const holders = referenceHoldersOf(type)
  // All such types share one list, which would keep the last project for good.
  if (holders.length === 0) return () => SOUND
  const { pkg, project } = context.source.viewer
  const { structure } = project
  const ofType = entryOf(lastJudged, holders, () => new Map<PackageId, Judged>())
  const last = ofType.get(pkg.id)
  const changed = last && idsChangedSince(last.inputs, inputs)
  const changedIds = changed && context.withIdsSeen(referencedTargets(type), changed)
  const hasSameNames = last?.structure.deref() === structure
  const isSame = last !== undefined && changedIds?.size === 0 && (hasSameNames || !last.hasErrors)
  const remembered = {
    inputs: inputs.map((input) => (input instanceof RowIds ? input : weakRefTo(input))),
    structure: weakRefTo(structure),
  }
  const judged: Judged = isSame
    ? Object.assign(last, remembered)
    : { ...remembered, errors: new WeakMap(), hasErrors: false }
  ofType.set(pkg.id, judged)
  const errorsBefore = (record: StoredRecord): readonly InstanceCellError[] | undefined => {
    if (last === undefined || last === judged || changedIds === undefined) return undefined
    const before = last.errors.get(record)
    if (before === undefined || (before !== SOUND && !hasSameNames)) return undefined
    const isNamed = changedIds.size > 0 && refersToOneOf(changedIds, type, storedValuesOf(record).values)
    return isNamed ? undefined : before
  }
  return (record) =>
    entryOf(judged.errors, record, () => {
      const errors = errorsBefore(record) ?? errorsOf(record, type, context)
      if (errors !== SOUND) judged.hasErrors = true
      return errors
    })
}

/** The ids that may mean something else; nothing when nobody can tell. */
function idsChangedSince(before: Judged['inputs'], now: readonly object[]): ReadonlySet<string> | undefined {
  if (before.length !== now.length) return undefined
  const changed = new Set<string>()
  for (const [index, input] of now.entries()) {
    const held = before[index]
    const earlier = held instanceof WeakRef ? held.deref() : held
    if (earlier === undefined) return undefined
    let ids: object | undefined = input
    while (ids !== earlier) {
      const since: RowIds['since'] = ids instanceof RowIds ? ids.since : undefined
      if (since === undefined) return undefined
      for (const id of since.changed) changed.add(id)
      ids = since.ids.deref()
    }
  }
  return changed
}

/** Who reads a reference is told when the findings of a type are put together. */
const UNTOLD = () => 'none' as const

function errorsOf(
  record: StoredRecord,
  type: ResolvedType,
  context: CompositeIdentityContext,
): readonly InstanceCellError[] {
  const { values, ...row } = storedValuesOf(record)
  const errors = referencesOfRow(type, values).flatMap(
    ({ cell, element, reference, value }): readonly InstanceCellError[] => {
      const [cause, ...otherCauses] = findRefErrors({ property: reference, value, context, readByOf: UNTOLD })
      if (cause === undefined) return []
      const { propertyId, propertyName } = cell
      return [
        {
          kind: 'cell',
          ...row,
          propertyId,
          propertyName,
          ...(element && { element }),
          cause,
          ...(otherCauses.length > 0 && { otherCauses }),
        },
      ]
    },
  )
  return errors.length === 0 ? SOUND : errors
}
