/*
 * Picks out the fixed values that name something nonexistent and also affect what a package sends.
 * Values of kind `word` drop out first; the rest go to a judge that is built per package and
 * answers from the kind of place a value stands in. One export asks the judges of the whole
 * project about a single value, the other asks one package's judge about the unknown values of the
 * whole project. Judges are cached, so a repeated question does not gather transforms and reads
 * again.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import { transformsRunFor } from '#core/deploy/template/preparation/run-transforms.ts'
import { InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { TypedValuePlace } from '#core/model/project/typed-values.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { type UnknownValue, unknownValuesOf } from '#core/rows/checks/unknown-values.ts'
import { packagePropertyReadersOf } from '#core/transforms/resource-facts/property-readers.ts'
import {
  materializeContextsOf,
  materializeResolutions,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'

/** A word that nobody hands over yet may have been written ahead. */
const isMeantNow = ({ kind }: UnknownValue): boolean => kind !== 'word'

/** Whether any package of the project sends something else because of the value. */
export const isDecidingValue = (
  value: UnknownValue,
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
): boolean =>
  isMeantNow(value) &&
  Array.from(project).some(({ id }) =>
    decidingPlacesOf(requirePackage(project, id), catalog)(value.subject.packageId, value.place),
  )

/** Conditions and calls that decide what a package sends and name what does not exist, in whichever package they stand. */
export const collectUnknownValues = (
  bound: ProjectPackage,
  catalog: Catalog,
): readonly DeployTemplateWarning<'fixedValueUnknown'>[] => {
  const decides = decidingPlacesOf(bound, catalog)
  // Walks the whole project, since a condition or transform in another package can still decide
  // what this one sends. `packageId` is the package where the value stands, not `bound`.
  return Array.from(bound.project).flatMap(({ id: packageId }) =>
    unknownValuesOf(packageId, bound.project).flatMap((value) =>
      isMeantNow(value) && decides(packageId, value.place) ? [{ kind: 'fixedValueUnknown', value }] : [],
    ),
  )
}

type PlaceJudge = (packageId: PackageId, place: TypedValuePlace) => boolean

/**
 * Judges hang on the identity of the project structure and the catalog, then on the package id. A
 * new structure object therefore gets new judges, and packages of one project get separate ones.
 */
const judges = new WeakChainCache<PlaceJudge>()

/** Whether what a package sends depends on a fixed value that stands there. */
const decidingPlacesOf = (bound: ProjectPackage, catalog: Catalog): PlaceJudge =>
  cachedComputeWeakChain(judges, [bound.project.structure, catalog], bound.pkg.id, () => {
    const run = new Set(transformsRunFor(bound).map(({ packageId, transformId }) => `${packageId}/${transformId}`))
    // Calls laid onto the resources: each resource resolves into contexts, and a context tells the
    // type that declares the transform and the property it fills. Going by contexts rather than
    // declarations leaves out transforms that no resource of the package takes up.
    const laid = new Set(
      bound.pkg.masterDataResources.toArray().flatMap((resource) =>
        materializeResolutions(resource, bound)
          .flatMap(materializeContextsOf)
          .map(({ hostDeclaration, transform }) => laidKey(hostDeclaration, transform.targetPropertyId)),
      ),
    )
    const isRead = conditionedReadsOf(bound, catalog)
    return (packageId, place) => {
      switch (place.kind) {
        case 'propertyCondition':
          return isRead({ packageId, domainTypeId: place.typeId }, place.propertyPath)
        case 'transformCondition':
        case 'delegation':
          return run.has(`${packageId}/${place.transformId}`)
        case 'masterDataCall':
          return packageId === bound.pkg.id
        case 'laidCall':
          return laid.has(laidKey({ packageId, domainTypeId: place.typeId }, place.propertyId))
        // The game reads player data and shows components; nothing of them is sent.
        case 'decodedCall':
        case 'component':
          return false
        default:
          return assertNever(place)
      }
    }
  })

/**
 * Both the building of `laid` and the lookup must go through this key, or a laid call would be
 * taken for one that decides nothing.
 */
const laidKey = (declaration: PackageTypeKey, propertyId: PropertyId): string =>
  `${PackageTypeKey.toKeyString(declaration)}/${propertyId}`

type PropertyPath = readonly [...lists: PropertyId[], property: PropertyId]

/** Whether a value is sent, or decides by its own condition about one that is. */
function conditionedReadsOf({ project, pkg }: ProjectPackage, catalog: Catalog) {
  // The judge that holds this check is cached without the rows in its key, so the readers are
  // built from a project without rows as well.
  const { typeIndex } = project.withoutRows()
  const readers = packagePropertyReadersOf(requirePackage(project, pkg.id), catalog)
  const readOfSources = new Map<string, ReadonlySet<PropertyId>>()
  // Resolves the level at which a property lives. An empty path means the type itself, with the
  // properties of each declaration of its canonical type; a longer path means the elements of an
  // inline list, as the declaring host sees them. If the element schema does not resolve, there
  // are no properties and nothing in the list counts as read.
  const levelAt = (declaration: PackageTypeKey, [first, ...further]: readonly PropertyId[]) => {
    const type = typeIndex.rowTypeOf(declaration)
    const views = typeIndex.declarationsOfCanonicalType(type).map(({ resolution }) => resolution.resolved)
    if (first === undefined) {
      return { source: { kind: 'ordinary', type }, properties: views.map((view) => view.effectiveProperties) } as const
    }
    const propertyPath = [first, ...further] as const
    const elements = views
      .find(({ host }) => PackageTypeKey.equals(host, declaration))
      ?.resolveInlineElementSchema(propertyPath)
    return {
      source: { kind: 'inlineElement', hostType: type, declaringHost: declaration, propertyPath },
      properties: elements?.kind === 'success' ? [InlineElementSchema.effectiveProperties(elements.value.schema)] : [],
    } as const
  }
  return (declaration: PackageTypeKey, propertyPath: PropertyPath): boolean => {
    // For a path `[rewards, amount]` the level is that of the elements of `rewards`, and `amount`
    // is the property looked up in it.
    const { source, properties } = levelAt(declaration, propertyPath.slice(0, -1))
    const key = RowSourceCoordinate.key(source)
    const read = cachedCompute(readOfSources, key, () => {
      // A read property brings along the properties that decide about it, so a condition on a
      // property that is not itself read still counts.
      const ids = properties.flatMap((level) =>
        level.ordered.flatMap((property) =>
          readers.needsOf(key, property.id) === undefined
            ? []
            : [property, ...PropertyValueRead.decidingProperties(property.id, level)].map(({ id }) => id),
        ),
      )
      return new Set(ids)
    })
    return propertyPath.slice(-1).some((id) => read.has(id))
  }
}
