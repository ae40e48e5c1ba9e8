import type { DomainTypeProperty, EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellCause } from '#core/rows/checks/cell-causes.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import type { ComposedRow, RowComposition } from '#core/rows/composition/row-composition.ts'
import type { CompositionWriters, OutsideValue } from '#core/rows/composition/writer-views.ts'
import type { DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { type DeployViewReading, deployViewReading } from './deploy-view.ts'

type CellCauseOf<Kind extends InstanceCellCause['kind']> = Extract<InstanceCellCause, { readonly kind: Kind }>

type RefusedProperty = {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  /** Whose declaration decides what is sent. */
  readonly viewPackage: PackageRef
}

/** Why a value is not sent that the judged package wrote. */
type OwnValueRefusal =
  | (RefusedProperty & {
      readonly kind: 'writerViewUnreadable'
      readonly reason: NonNullable<OutsideValue['writerFailure']>
    })
  | (RefusedProperty & {
      readonly kind: 'outsideDeployView'
      /** Writers without whose rows the value would be sent. */
      readonly causedBy: readonly PackageRef[]
      readonly editableCausedBy: readonly PackageRef[]
    })

type ValueJudgement =
  /** Nobody who writes the row knows the property. */
  | { readonly kind: 'notSent' }
  | { readonly kind: 'notRefused'; readonly property: DomainTypeProperty }
  | OwnValueRefusal

/** A value of another package that is no longer sent, because the judged one writes rows of the type. */
export type MovedValue = CellCauseOf<'packageMovesDeployView'>

export type DeployViewJudge = {
  /** The package's own view of the row lacks the property. */
  readonly isStale: (rowId: DomainTypeInstanceId, propertyId: PropertyId) => boolean
  readonly value: (rowId: DomainTypeInstanceId, propertyId: PropertyId, rowKey?: AuthoredValueRowKey) => ValueJudgement
  readonly movedValues: () => readonly MovedValue[]
}

type JudgedType = {
  readonly project: Project
  readonly canonicalType: PackageTypeKey
  readonly packageId: PackageId
  /** As the package declares the type. */
  readonly ownProperties: EffectiveProperties
}

/** Judges what one package writes into the rows of a type. */
export function deployViewJudge({ project, canonicalType, packageId, ownProperties }: JudgedType): DeployViewJudge {
  const composition = once(() => {
    const rows = composeProjectRows(project, canonicalType)
    return rows.kind === 'composed' ? rows.composition : undefined
  })
  const readingWith = (writersOf: (composed: RowComposition) => CompositionWriters) =>
    once(() => {
      const composed = composition()
      return composed && deployViewReading(project, composed, writersOf(composed))
    })
  const deploy = readingWith((composed) => composed)
  const asWriter = readingWith((composed) => withWriter(composed, packageId))
  const isConflicted = (): boolean => (composition()?.conflicts.length ?? 0) > 0
  return {
    isStale(rowId, propertyId) {
      const reading = asWriter()
      const row = findDeployViewRow(reading, rowId)
      return resolveDeclaredRowProperty({ ownProperties, packageId, reading, row, propertyId }) === undefined
    },
    value: (rowId, propertyId, rowKey) =>
      judgeDeployViewValue({
        ownProperties,
        packageId,
        deploy: deploy(),
        conflicted: isConflicted(),
        rowId,
        propertyId,
        rowKey,
      }),
    movedValues() {
      const reading = deploy()
      return reading === undefined || isConflicted() ? [] : movedValuesOf(reading, packageId)
    },
  }
}

function once<T>(compute: () => T): () => T {
  let known: { readonly value: T } | undefined
  return () => {
    known ??= { value: compute() }
    return known.value
  }
}

/** As if the package wrote rows of the type. */
export const withWriter = (
  { authors, overlayWriters }: CompositionWriters,
  packageId: PackageId,
): CompositionWriters =>
  authors.includes(packageId) || overlayWriters.includes(packageId)
    ? { authors, overlayWriters }
    : { authors, overlayWriters: [...overlayWriters, packageId] }

type JudgedValue = {
  readonly ownProperties: EffectiveProperties
  readonly packageId: PackageId
  readonly deploy: DeployViewReading | undefined
  /** Conflicts are told by themselves, and no value is refused beside them. */
  readonly conflicted: boolean
  readonly rowId: DomainTypeInstanceId
  readonly propertyId: PropertyId
  readonly rowKey?: AuthoredValueRowKey | undefined
}

function judgeDeployViewValue(judged: JudgedValue): ValueJudgement {
  const { deploy: reading, conflicted, rowId, propertyId, rowKey, packageId } = judged
  const row = findDeployViewRow(reading, rowId, rowKey)
  const property = resolveDeclaredRowProperty({ ...judged, reading, row })
  if (property === undefined) return { kind: 'notSent' }
  const value = conflicted ? undefined : row && reading?.outsideValue(row, propertyId)
  return reading === undefined || value?.writer.id !== packageId
    ? { kind: 'notRefused', property }
    : ownValueRefusal(reading, value)
}

/** The stored row key decides when several rows have the id. */
function findDeployViewRow(
  reading: DeployViewReading | undefined,
  rowId: DomainTypeInstanceId,
  rowKey?: AuthoredValueRowKey,
): ComposedRow | undefined {
  const rows = reading?.rowsById.get(rowId) ?? []
  return rowKey === undefined ? rows[0] : rows.find(({ instance }) => instance.rowKey === rowKey)
}

type RowProperty = Pick<JudgedValue, 'ownProperties' | 'packageId' | 'propertyId'> & {
  readonly reading: DeployViewReading | undefined
  readonly row: ComposedRow | undefined
}

/** As the package itself declares the property, then as it is sent, then as others who write the row do. */
const resolveDeclaredRowProperty = ({
  ownProperties,
  packageId,
  reading,
  row,
  propertyId,
}: RowProperty): DomainTypeProperty | undefined =>
  ownProperties.byId.get(propertyId) ??
  reading?.properties.byId.get(propertyId) ??
  (row && reading?.declaredByAnotherWriter(row, propertyId, packageId))

export function ownValueRefusal(
  { viewPackage }: Pick<DeployViewReading, 'viewPackage'>,
  { propertyId, propertyName, writerFailure: reason, causedBy }: OutsideValue,
): OwnValueRefusal {
  const property = { propertyId, propertyName, viewPackage }
  if (reason !== undefined) return { kind: 'writerViewUnreadable', ...property, reason }
  return {
    kind: 'outsideDeployView',
    ...property,
    causedBy: refsOf(causedBy),
    editableCausedBy: refsOf(causedBy.filter(({ isEditable }) => isEditable)),
  }
}

const refsOf = (packages: readonly Package[]): readonly PackageRef[] => packages.map((pkg) => pkg.toRef())

/** Values that would be sent if the package wrote no rows of the type. */
const movedValuesOf = (reading: DeployViewReading, packageId: PackageId): readonly MovedValue[] =>
  reading.outside
    .filter(({ writer, causedBy }) => writer.id !== packageId && causedBy.some(({ id }) => id === packageId))
    .map((value) => movedValueOf(reading, value))

export const movedValueOf = (
  { viewPackage }: Pick<DeployViewReading, 'viewPackage'>,
  { rowId, propertyId, propertyName, writer }: OutsideValue,
): MovedValue => ({
  kind: 'packageMovesDeployView',
  rowId,
  propertyId,
  propertyName,
  viewPackage,
  writer: writer.toRef(),
})

/** The cell in which a refused value stands. */
type RefusedCellAnchor = {
  readonly rowId: DomainTypeInstanceId
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  readonly rowKey?: AuthoredValueRowKey
}

type OutsideDeployViewDiagnostic = RefusedCellAnchor & {
  readonly cause: CellCauseOf<
    'writerViewUnreadable' | 'overriddenPropertyOutsideDeployView' | 'authoredValueOutsideDeployView'
  >
}

type WrittenValue = {
  readonly refusal: OwnValueRefusal
  readonly written: 'authored' | 'overlay'
  readonly rowPackageEditable: boolean
}

export function valueOutsideDeployViewDiagnostic(
  anchor: RefusedCellAnchor,
  { refusal, written, rowPackageEditable }: WrittenValue,
): OutsideDeployViewDiagnostic {
  if (refusal.kind === 'writerViewUnreadable') {
    return { ...anchor, cause: { ...refusal, written, rowPackageEditable } }
  }
  const kind = written === 'overlay' ? 'overriddenPropertyOutsideDeployView' : 'authoredValueOutsideDeployView'
  return { ...anchor, cause: { ...refusal, kind, rowPackageEditable } }
}
