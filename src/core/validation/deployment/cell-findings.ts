import type { Catalog } from '#core/catalog/catalog.ts'
import type { RowPlace } from '#core/deploy/template/preflight/row-places.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import { CellPlace, type CellStep, subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { cachedInstanceValidation } from '#core/validation/instances/instance-validation.ts'
import { type CellFault, cellFaultOf } from '#core/validation/instances/row-checks.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** What is wrong with the rows of one type, in every package that writes or declares it. */
class RowTypeFindings {
  readonly #byRow: ReadonlyMap<string, readonly CellFault[]>
  readonly #byFault: ReadonlyMap<string, readonly CellFault[]>

  constructor(faults: readonly CellFault[]) {
    this.#byRow = Map.groupBy(faults, ({ source }) => source.instanceId)
    this.#byFault = Map.groupBy(faults, ({ source }) => faultKey(source))
  }

  at({ inside: { instanceId, rowKey, path } }: RowPlace): readonly CellFault[] {
    return (this.#byRow.get(instanceId) ?? []).filter(({ source }) => {
      const isSameRow = rowKey === undefined || source.rowKey === undefined || source.rowKey === rowKey
      return isSameRow && isOnOneWay(CellPlace.of(source).path, path)
    })
  }

  inProperties(propertyIds: readonly PropertyId[]): readonly CellFault[] {
    return [...this.#byRow.values()].flat().filter(({ source }) => propertyIds.includes(source.propertyId))
  }

  sharing(fault: CellFault): readonly CellFault[] {
    return this.#byFault.get(faultKey(fault.source)) ?? [fault]
  }
}

const faultKey = (error: GradedCellError): string => [error.cause.kind, error.tier, ...propertiesTo(error)].join('\0')

/** From the property of the row down to the one at fault. */
export const propertiesTo = (error: GradedCellError): readonly PropertyId[] =>
  CellPlace.of(error).path.flatMap((step) => ('index' in step ? [] : [step.propertyId]))

/** A list has the faults of its elements, and an element those of its list. */
const isOnOneWay = (a: readonly CellStep[], b: readonly CellStep[]): boolean =>
  a.slice(0, b.length).every((step, level) => {
    const other = b[level]
    if (other === undefined) return true
    return 'index' in step
      ? 'index' in other && other.index === step.index
      : !('index' in other) && other.propertyId === step.propertyId
  })

/** Finds what the cells of a project have been told already. */
export class CellFindings {
  readonly #project: Project
  readonly #catalog: Catalog
  readonly #ofTypes = new Map<string, RowTypeFindings>()

  constructor({ project, catalog }: { readonly project: Project; readonly catalog: Catalog }) {
    this.#project = project
    this.#catalog = catalog
  }

  /** What is wrong at the place; nothing when no finding tells it. */
  explaining(place: RowPlace, isMeant: (error: GradedCellError) => boolean): readonly CellFault[] {
    return this.#ofType(place.rowType)
      .at(place)
      .filter(({ source }) => isMeant(source))
  }

  /** The same fault in the same property of all rows. */
  sharing(fault: CellFault): readonly CellFault[] {
    return this.#ofType(fault.source.rowType).sharing(fault)
  }

  /** Where the way to a value ends because nothing is there, though something should be. */
  missingOn(type: PackageTypeKey, way: readonly PropertyId[]): readonly CellFault[] {
    return this.#ofType(type)
      .inProperties(way.slice(0, 1))
      .filter(
        ({ source }) => source.cause.kind === 'required' && propertiesTo(source).every((id, at) => id === way[at]),
      )
  }

  /** Errors in these properties, whatever the rows are. */
  errorsIn(type: PackageTypeKey, propertyIds: readonly PropertyId[]): readonly CellFault[] {
    return propertyIds.length === 0
      ? []
      : this.#ofType(type)
          .inProperties(propertyIds)
          .filter(({ tier }) => tier === 'error')
  }

  #ofType(type: PackageTypeKey): RowTypeFindings {
    return entryOf(this.#ofTypes, PackageTypeKey.toKeyString(type), () => {
      const project = this.#project
      const faults = Array.from(project).flatMap((pkg): readonly CellFault[] => {
        const isWriter = !(
          pkg.authoredInstances.getByType(type).isEmpty && pkg.overlayInstances.getByType(type).isEmpty
        )
        if (!isWriter && project.typeIndex.declarationsOfRoot(pkg, type).length === 0) return []
        const { errors } = cachedInstanceValidation({ project, catalog: this.#catalog, pkg, type })
        if (errors.length === 0) return []
        const subject = subjectOfRows(requirePackage(project, pkg.id), type)
        return errors.map((error) => cellFaultOf(subject, error))
      })
      return new RowTypeFindings(faults)
    })
  }
}
