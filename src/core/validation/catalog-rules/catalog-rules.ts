/*
 * Works out once per kind of row what the backend can ask of it, and then holds single rows
 * against that. `catalogRulesOf` looks at the resources that send the rows and keeps those which a
 * row could break, cached without regard to any row; `collectCatalogRuleErrors` takes these rules
 * and one row and gives the findings. The split keeps the costly search through resources out of
 * the check of each row. Rules belong to the reader and the properties they were made with, so
 * rows must be read the same way.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { EffectiveProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { Project } from '#core/model/project/project.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { CatalogFinding, SentRow } from './catalog-findings.ts'
import { idsWithoutNumber } from './id-fields.ts'
import { type BoundedProperty, boundedPropertiesOf, numbersOutOfRange } from './numeric-ranges.ts'
import {
  emptyRequiredFields,
  fixedFieldsOf,
  isSentWith,
  type KnownFields,
  knownFieldsOf,
  propertiesFilling,
} from './required-fields.ts'
import { type RowDecidedChild, rowDecidedChildren, unsentChildFields } from './row-decided-children.ts'
import { createCatalogResourceIndex, type SendingResource } from './sending-resources.ts'
import { emptyArguments, type RequiredArgument } from './transform-arguments.ts'

/** What the backend asks of the rows of a type, or of the elements of a list, because of the resources that send them. */
export type CatalogRules = {
  /**
   * Kept with the rules so that a row is judged by the same properties from which the rules were
   * derived.
   */
  readonly properties: EffectiveProperties
  readonly resources: readonly DemandingResource[]
  /**
   * Arguments that do not come from one of the `resources`, so they are checked apart from them.
   */
  readonly overlayArguments: readonly RequiredArgument[]
  /** Packages whose resources have a part in it. */
  readonly askedBy: ReadonlySet<PackageId>
}

/**
 * A resource with at least one way in which a row can fail it, along with the parts already picked
 * out for the check.
 */
type DemandingResource = {
  readonly sending: SendingResource
  readonly arguments: readonly RequiredArgument[]
  readonly bounded: readonly BoundedProperty[]
  readonly children: readonly RowDecidedChild[]
  readonly mayLackFields: boolean
}

type CatalogRuleScope = {
  readonly project: Project
  readonly catalog: Catalog
  readonly rowSource: RowSourceCoordinate
  /** Whose rows are judged: it is asked for nothing by resources of packages that it does not know. */
  readonly reader: PackageId
  /** With which it reads the rows. */
  readonly properties: EffectiveProperties
}

/**
 * `null` records that the rules were worked out and there are none; callers get `undefined` for
 * it.
 */
const rulesOfRows = new WeakChainCache<CatalogRules | null>()

/** Nothing where no row can break a rule, as is the case for most. Follows from no row. */
export function catalogRulesOf(scope: CatalogRuleScope): CatalogRules | undefined {
  const { project, catalog, reader, properties } = scope
  const key = RowSourceCoordinate.key(scope.rowSource)
  // The reader is part of the key because two packages can read the same rows with different
  // resources in sight.
  const rules = cachedComputeWeakChain(
    rulesOfRows,
    [project.structure, catalog, properties],
    `${reader}/${key}`,
    () => {
      const { dependencies } = project.structure
      const isKnown = (packageId: PackageId) => dependencies.closureIncludes(reader, packageId)
      const index = createCatalogResourceIndex(project, catalog)
      // An argument is left out if its property is gone from the reader's properties or if the
      // type always requires it, since the type's own check then tells of an empty cell.
      const canBeEmpty = ({ propertyId, neededBy }: RequiredArgument) =>
        isKnown(neededBy) && isFilledByChoice(propertyId, properties)
      const resources = (index.byRowSource.get(key) ?? []).flatMap((sending): readonly DemandingResource[] => {
        if (!isKnown(sending.package.packageId)) return []
        const demanding = {
          sending,
          arguments: sending.arguments.filter(canBeEmpty),
          bounded: boundedPropertiesOf(sending, catalog),
          children: rowDecidedChildren(index, sending),
          mayLackFields: mayLackFields(fixedFieldsOf(sending), properties),
        }
        // `arguments` gets another name here because strict code, as in modules, allows no
        // variable of that name. The id fields are counted too, though they stay on `sending`.
        const { arguments: needed, bounded, children } = demanding
        const demandCount = needed.length + bounded.length + children.length + sending.idFields.length
        return demanding.mayLackFields || demandCount > 0 ? [demanding] : []
      })
      const overlayArguments = (index.overlayArguments.get(key) ?? []).filter(canBeEmpty)
      if (resources.length + overlayArguments.length === 0) return null
      const askedBy = new Set([
        ...resources.map(({ sending }) => sending.package.packageId),
        ...overlayArguments.map(({ neededBy }) => neededBy),
      ])
      return { properties, resources, overlayArguments, askedBy }
    },
  )
  return rules ?? undefined
}

/** Of the others the type asks for a value itself. */
const isFilledByChoice = (propertyId: PropertyId, properties: EffectiveProperties): boolean => {
  const requirement = properties.byId.get(propertyId)?.requirement
  return requirement !== undefined && !Requirement.isAlwaysRequired(requirement)
}

/** Whether a row can leave a field empty that the backend asks for. */
function mayLackFields({ level: { model, fields }, missing, objects }: KnownFields, properties: EffectiveProperties) {
  const keys = new Set(model.keys.map(({ fieldName }) => fieldName))
  return model.getPropertyEntries().some(([name, { requirement }]): boolean => {
    // An object counts as soon as one field inside it can be left empty, even if the object itself
    // is optional.
    const object = objects.get(name)
    if (object !== undefined && mayLackFields(object, properties)) return true
    // A field missing for all rows is told at the resource and is no matter of the row. Keys go on
    // to the next step even if the catalog does not require them.
    if (missing.includes(name) || !(keys.has(name) || Requirement.mayBeRequired(requirement))) return false
    const filling = propertiesFilling(fields.get(name), properties)
    // Without a property to fill it, a field can still be lacking for some rows if its need is
    // conditional: `resetHour` unbound beside `resetType` from `Cap.reset` is asked for only by
    // certain values. With properties, one that the type always requires is enough to rule the
    // field out.
    return filling.length === 0
      ? requirement.kind === 'conditional' && fields.get(name)?.kind !== 'unknown'
      : filling.every(({ id }) => isFilledByChoice(id, properties))
  })
}

const SOUND: readonly CatalogFinding[] = []

/** What a row breaks as it is sent: ranges, ids, arguments, then required fields of each resource. */
export function collectCatalogRuleErrors(rules: CatalogRules, row: SentRow): readonly CatalogFinding[] {
  const { properties, resources, overlayArguments } = rules
  const reading = { row, properties }
  const found = resources.flatMap(({ sending, bounded, children, mayLackFields: mayLack, ...demanding }) => {
    const known = knownFieldsOf(sending, reading)
    // A row that makes no action, or whose parents do not show this resource, is not sent, so
    // nothing is asked of it here.
    if ((sending.omitsRowsWithoutAction && !known.hasAction) || !isSentWith(sending, reading)) return SOUND
    // Only `hidden` drops a demand; a field whose visibility is undecided is still checked.
    // Demands without a field name belong to the whole resource and stay.
    const isShown = ({ fieldName }: { readonly fieldName?: string }) =>
      fieldName === undefined || known.evaluation.fieldVisibility(fieldName) !== 'hidden'
    return [
      ...numbersOutOfRange(bounded.filter(isShown), row, properties, sending.package.packageId),
      ...idsWithoutNumber(sending.idFields.filter(isShown), row, properties, sending.package.packageId),
      ...emptyArguments(demanding.arguments.filter(isShown), row, properties),
      ...(mayLack ? emptyRequiredFields(sending, known, reading) : SOUND),
      ...unsentChildFields(children, known, reading),
    ]
  })
  // Overlay arguments are checked once per row, whichever of the resources above were skipped.
  const all = [...found, ...emptyArguments(overlayArguments, row, properties)]
  return all.length === 0 ? SOUND : all
}
