import type { Package, PackageRef, StandingPackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import {
  type CandidateRows,
  type CompositionScope,
  composeCanonicalRows,
  type RowComposition,
  type RowCompositionResult,
} from '#core/rows/composition/row-composition.ts'
import { type ReadRows, readRows, type WithheldRow, withheldRowsOf } from '#core/rows/composition/withheld-rows.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { type KeyTarget, keyTargetsOf, type RowView } from './key-targets.ts'

/** The rows that a reference can name. */
export type TargetRows = {
  readonly resolution: RowCompositionResult | { readonly kind: 'typeUnresolved' }
  readonly outsideDefiner?: OutsideDefiner | undefined
  /** Without any when the rows do not compose. */
  readonly read: () => ReadRows
}

/** The package that defines a type which the references of another one cannot reach. */
type OutsideDefiner = PackageRef & { readonly typeName: DomainTypeName }

export type TargetRowOptions = {
  /** Rows of edits under review, in the place of what their packages store. */
  readonly candidateRows?: CandidateRows | undefined
}

/** What the type ids in references of one package mean to the package that reads them. */
export type PackageRowSource = {
  /** The package that reads, in the project that holds its revision. */
  readonly viewer: ProjectPackage
  readonly view: RowView
  readonly options: TargetRowOptions
  readonly getTargetResolutionById: (typeId: DomainTypeId) => TypeResolution | undefined
  readonly getTargetRowsById: (typeId: DomainTypeId) => TargetRows
  /** Rows that the viewer sees, but that are not deployed so; none for what the viewer itself reads. */
  readonly getWithheldTargetRowsById: (typeId: DomainTypeId) => readonly WithheldRow[]
  readonly getOutsideDefinerById: (typeId: DomainTypeId) => OutsideDefiner | undefined
  /** The types over which the key of the type leads back to it. */
  readonly getKeyCycleById: (typeId: DomainTypeId) => readonly TypeResolution[] | undefined
  /** The same for references that another package declares; nothing when the project lacks it. */
  readonly forDeclaration: (packageId: PackageId) => PackageRowSource | undefined
  readonly repairPackage: (packageId: PackageId) => StandingPackageRef
  /** The packages whose overlays extend the type, in project order. */
  readonly extendableIn: (typeId: DomainTypeId) => readonly StandingPackageRef[]
}

export function createPackageRowSource(
  pkg: Package,
  project: Project,
  view: RowView,
  options: TargetRowOptions = {},
): PackageRowSource {
  const reading = new RowReading(requirePackageRevision(project, pkg), view, options)
  return reading.sourceOf(pkg)
}

const NO_WITHHELD_ROWS: readonly WithheldRow[] = []
const NO_ROWS: ReadRows = { rows: [], conflicted: new Map() }
const UNRESOLVED_ROWS: TargetRows = { resolution: { kind: 'typeUnresolved' }, read: () => NO_ROWS }

/** What one package reads. The rows of a type are the same for all declarations that name it. */
class RowReading {
  readonly #viewer: ProjectPackage
  readonly #view: RowView
  readonly #options: TargetRowOptions
  readonly #sources = new Map<PackageId, PackageRowSource>()
  readonly #rows = new Map<string, TargetRows>()
  readonly #withheld = new Map<string, readonly WithheldRow[]>()

  constructor(viewer: ProjectPackage, view: RowView, options: TargetRowOptions) {
    this.#viewer = viewer
    this.#view = view
    this.#options = options
  }

  sourceOf(declaring: Package): PackageRowSource {
    return cachedCompute(this.#sources, declaring.id, () => this.#createSource(declaring))
  }

  #createSource(declaring: Package): PackageRowSource {
    const { project, pkg } = this.#viewer
    const targets = keyTargetsOf(project.structure, pkg.id, this.#view)
    const targetOf = (targetTypeId: DomainTypeId): KeyTarget =>
      targets.targetOf({ declaringPackageId: declaring.id, targetTypeId })
    const typeOf = (typeId: DomainTypeId): PackageTypeKey | undefined => {
      const target = targetOf(typeId)
      return target.kind === 'resolved' ? target.type : undefined
    }
    return {
      viewer: this.#viewer,
      view: this.#view,
      options: this.#options,
      getTargetResolutionById: (typeId) => {
        const target = targetOf(typeId)
        return target.kind === 'resolved' ? target.resolution : undefined
      },
      getTargetRowsById: (typeId) => {
        const type = typeOf(typeId)
        if (type !== undefined) return this.#rowsOf(type)
        return { ...UNRESOLVED_ROWS, outsideDefiner: this.#outsideDefinerOf(targetOf(typeId)) }
      },
      getWithheldTargetRowsById: (typeId) => {
        const type = typeOf(typeId)
        return type === undefined ? NO_WITHHELD_ROWS : this.#withheldRowsOf(type)
      },
      getOutsideDefinerById: (typeId) => this.#outsideDefinerOf(targetOf(typeId)),
      getKeyCycleById: (typeId) => {
        const type = typeOf(typeId)
        return type && targets.keyCycleOf(type)
      },
      forDeclaration: (packageId) => {
        const other = project.getPackage(packageId)
        return other && this.sourceOf(other)
      },
      repairPackage: (packageId) => project.standingPackageRef(packageId),
      extendableIn: (typeId) => {
        const type = typeOf(typeId)
        return type === undefined ? [] : this.#extendersOf(type)
      },
    }
  }

  #rowsOf(type: PackageTypeKey): TargetRows {
    return cachedCompute(this.#rows, PackageTypeKey.toKeyString(type), () => {
      const { project, pkg } = this.#viewer
      const scope: CompositionScope =
        this.#view === 'deploy' ? { kind: 'project' } : { kind: 'closure', packageId: pkg.id }
      const { candidateRows } = this.#options
      const resolution = composeCanonicalRows({ project, type, scope, candidateRows })
      let rows: ReadRows | undefined
      const read = () => {
        rows ??= resolution.kind === 'composed' ? this.#readRows(resolution.composition) : NO_ROWS
        return rows
      }
      return { resolution, read }
    })
  }

  #readRows(composition: RowComposition): ReadRows {
    return readRows({
      viewer: this.#viewer,
      composition,
      isInside: this.#isDependency,
      isDependency: this.#isDependency,
    })
  }

  #withheldRowsOf(type: PackageTypeKey): readonly WithheldRow[] {
    if (this.#view === 'package') return NO_WITHHELD_ROWS
    return cachedCompute(this.#withheld, PackageTypeKey.toKeyString(type), () => {
      const { resolution } = this.#rowsOf(type)
      return resolution.kind === 'composed'
        ? withheldRowsOf(this.#viewer, resolution.composition, this.#isDependency)
        : NO_WITHHELD_ROWS
    })
  }

  #outsideDefinerOf(target: KeyTarget): OutsideDefiner | undefined {
    if (target.kind !== 'outsideDependencies') return undefined
    const { packageId, domainTypeId } = target.definer
    const pkg = this.#viewer.project.getPackage(packageId)
    const domainType = pkg?.domainTypes.getLocalById(domainTypeId)
    return pkg && domainType && { ...pkg.toRef(), typeName: domainType.name }
  }

  #extendersOf(type: PackageTypeKey): readonly StandingPackageRef[] {
    const declarations = this.#viewer.project.typeIndex.declarationsOfCanonicalType(type)
    const extenders = declarations.flatMap(({ pkg, domainType }) => (domainType.kind === 'overlay' ? [pkg] : []))
    return [...new Set(extenders)]
      .filter(({ id }) => this.#view === 'deploy' || this.#isDependency(id))
      .map((pkg) => pkg.toStandingRef())
  }

  /** The viewer itself counts too. */
  readonly #isDependency = (packageId: PackageId): boolean =>
    this.#viewer.project.dependencyGraph.closureIncludes(this.#viewer.pkg, packageId)
}
