/*
 * Looks through all packages of a project for texts that equal an id which no row has any more,
 * and reports where they stand without changing anything. The moves are first reduced to ids that
 * are really gone; then six searches go over each package, one for each kind of place that can
 * hold a fixed text. They share `idsIn`, which finds ids within a value, and differ in how they
 * reach the values and describe the place. Cells need the most work, as only properties that
 * master data reads count.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { FieldTarget } from '#core/contract/app-routes.ts'
import { fieldOfValue } from '#core/messages/findings/finding-fields.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { type HeldValue, heldInBindings, heldInProgram } from '#core/model/bindings/held-values.ts'
import type { DelegatedAction } from '#core/model/domain-types/actions/delegated-action.ts'
import type { ParameterOverrideSource } from '#core/model/domain-types/actions/parameter-override-source.ts'
import {
  type AuthoredObjectSchema,
  type DomainTypeProperty,
  elementSchemaOf,
} from '#core/model/domain-types/properties/property-tree.ts'
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { InstanceValues } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { typedValuesOf } from '#core/model/project/typed-values.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { NamedProperty } from '#core/rows/checks/cell-causes.ts'
import { type CellPlace, type CellStep, type FindingPlace, subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { siteOf } from '#core/rows/checks/unknown-values.ts'
import { type InstanceIdChange, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import { writerViewsOf } from '#core/rows/composition/writer-views.ts'
import { propertyReadersOf } from '#core/transforms/resource-facts/property-readers.ts'
import { valuePlace } from '#core/validation/packages/place-of.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeInstanceId, type PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

type Searched = { readonly project: Project; readonly catalog: Catalog }

/** A former id that still stands somewhere, as the whole of a text. */
export type RemainingId = {
  readonly id: DomainTypeInstanceId
  readonly place: FindingPlace
  /** The control on the page of the place, where the place does not say it. */
  readonly field?: FieldTarget | undefined
}

/**
 * Where former ids of rows still stand after references have followed. No type says that such a text means a row, so that
 * only people can tell: a prize table that is called by its name, a text that a transform takes.
 */
export function remainingIds(
  moves: readonly Pick<InstanceIdChange, 'type' | 'oldId'>[],
  searched: Searched,
): readonly RemainingId[] {
  const { project } = searched
  // Expects the project as it is after the moves. An id that a row of the same type holds in any
  // package is dropped, because a text may well mean that row. When two rows have changed places,
  // both ids are still held and nothing is reported.
  const gone = moves.filter(
    ({ type, oldId }) =>
      !Array.from(project).some(({ authoredInstances }) =>
        authoredRowsById(authoredInstances.getByType(type)).has(oldId),
      ),
  )
  if (gone.length === 0) return []
  // A plain text is compared by id alone, as it does not say which type it means. A reference does
  // say it, so it is compared by type and id together: a reference to a row "gold" of another type
  // is no hit.
  const sought = {
    ids: new Set<string>(gone.map(({ oldId }) => oldId)),
    rows: new Set(gone.map(({ type, oldId }) => rowIdKey(type, oldId))),
  }
  return Array.from(project).flatMap((pkg) => [
    ...inTypedValues(pkg, sought, project),
    ...inResources(pkg, sought),
    ...inTransforms(pkg, sought),
    ...inMethods(pkg, sought),
    ...inComponents(pkg, sought),
    ...inCells(pkg, sought, searched),
  ])
}

type Sought = { readonly ids: ReadonlySet<string>; readonly rows: ReadonlySet<string> }

/** Texts, and references that could not follow. */
const inTypedValues = (pkg: Package, { ids, rows }: Sought, project: Project): readonly RemainingId[] =>
  typedValuesOf(pkg.id, project).flatMap(({ value, type, rowType, place, typeOf }) => {
    const isPlain = rowType === undefined && isText(type)
    return idsIn(value, ids).flatMap((id) => {
      const isMeant = isPlain || (rowType !== undefined && rows.has(rowIdKey(rowType, id)))
      if (!isMeant) return []
      // The inner `value` describes where the text stands, not the text itself; the place and the
      // control on the page are both derived from it.
      const { subject, propertyPath } = siteOf(place, pkg.id, project.structure)
      const value = { place, propertyPath, parameter: typeOf }
      return [{ id, place: { subject, inside: valuePlace(value) }, field: fieldOfValue(value) }]
    })
  })

/**
 * Looks one level into lists: a list of strings counts as text, a list of lists does not.
 */
const isText = (type: PropertyType): boolean => {
  const element = type.kind === 'list' ? type.elementType : type
  return element.kind === 'primitive' && element.primitiveType === 'string'
}

const isAction = (type: PropertyType): boolean =>
  PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type) !== undefined

/** Each id that is the whole of a text in the value, be it inside a request. */
function idsIn(value: StaticValue | undefined, ids: ReadonlySet<string>): readonly DomainTypeInstanceId[] {
  // The whole string has to match, with no trimming or searching within: "gold" is found, "gold
  // coin" is not.
  if (typeof value === 'string') return ids.has(value) ? [DomainTypeInstanceId.trusted(value)] : []
  if (value === undefined || value === null || typeof value !== 'object') return []
  // Only the values of an object are searched, not its keys. A request `{ itemName: 'gold',
  // consumeCount: 5 }` yields "gold" once; the number ends its branch with nothing. An id that
  // stands twice in a value is returned twice.
  const members = isStaticList(value) ? value : Object.values(value)
  return members.flatMap((member) => idsIn(member, ids))
}

/** Arguments of transforms have types, but for whole actions. */
const heldIds = ({ value }: HeldValue, ids: ReadonlySet<string>): readonly DomainTypeInstanceId[] => {
  // The source of an argument, `{ kind: 'static', value }`, has no parameter name of its own and
  // is passed over here, since the search of typed values reports it. Counting it in both would
  // list one place twice.
  const isFixed =
    'kind' in value && (value.kind === 'actionLiteral' || (value.kind === 'static' && 'parameterName' in value))
  return isFixed ? idsIn(value.value, ids) : []
}

const inResources = (pkg: Package, { ids }: Sought): readonly RemainingId[] => {
  const { id: packageId } = pkg
  return [
    ...pkg.masterDataResources.toArray().flatMap((resource) => {
      const subject = { kind: 'masterDataResource', packageId, resourceId: resource.id } as const
      // Values in plain bindings carry no program, while those inside an action program carry its
      // scope, so that the place can lead to the right program of the resource.
      return [
        ...heldInBindings(resource.declaredBindings).map((held) => ({ held, program: undefined })),
        ...MasterDataResource.programScopes(resource).flatMap(({ scope, program }) =>
          program === undefined ? [] : heldInProgram(program).map((held) => ({ held, program: scope })),
        ),
      ].flatMap(({ held, program }) =>
        heldIds(held, ids).map((id) => ({
          id,
          place: { subject, inside: { kind: 'field', parameterName: fieldOf(held), program } } as const,
        })),
      )
    }),
    ...pkg.userDataResources.toArray().flatMap((resource) => {
      const subject = { kind: 'userDataResource', packageId, resourceId: resource.id } as const
      return heldInBindings(resource.declaredBindings).flatMap((held) =>
        heldIds(held, ids).map((id) => ({
          id,
          place: { subject, inside: { kind: 'field', parameterName: fieldOf(held) } } as const,
        })),
      )
    }),
  ]
}

/**
 * A slot without a parameter name belongs to an action program as a whole and gets the fixed path
 * of programs instead.
 */
const fieldOf = ({ slot }: HeldValue): string => ('parameterName' in slot ? slot.parameterName : ACTION_PROGRAM_PATH)

const inTransforms = (pkg: Package, { ids }: Sought): readonly RemainingId[] =>
  pkg.actionTransforms.toArray().flatMap(({ id: actionTransformId, outputs }) => {
    const subject = { kind: 'actionTransform', packageId: pkg.id, actionTransformId } as const
    // Outputs that call another transform give nothing here; their arguments are found among the
    // typed values. The index counts from 0, and the readable text of a place shows it as "Output
    // 1".
    return outputs.flatMap((output, outputIndex) =>
      (output.kind === 'direct' ? output.parameterMappings : []).flatMap((mapping) =>
        (mapping.kind === 'static' ? idsIn(mapping.value, ids) : []).map((id) => ({
          id,
          place: { subject, inside: { kind: 'output', outputIndex, parameterName: mapping.parameterName } } as const,
        })),
      ),
    )
  })

/** What the methods of generated classes hand over, also of those for the elements of lists. */
const inMethods = (pkg: Package, { ids }: Sought): readonly RemainingId[] =>
  pkg.domainTypes.toArray().flatMap((type) => {
    const place = { subject: { kind: 'domainType', packageId: pkg.id, domainTypeId: type.id } } as const
    // The place names only the type, so hits in several methods or parameters of one type give
    // entries that differ in nothing but perhaps the id.
    return methodsIn(type).flatMap(({ parameterOverrides }) =>
      parameterOverrides.flatMap(({ source }) => idsIn(fixedValueOf(source), ids).map((id) => ({ id, place }))),
    )
  })

/** What buttons hand over. Other texts of components are shown, but for those that are compared. */
const inComponents = (pkg: Package, { ids }: Sought): readonly RemainingId[] =>
  pkg.uiComponents.toArray().flatMap(({ id: definitionId, items }) =>
    Array.from(items.values()).flatMap((item) => {
      const subject = { kind: 'uiComponent', packageId: pkg.id, definitionId } as const
      const place = { subject, inside: { kind: 'field', parameterName: item.name } } as const
      const sources = item.kind === 'buttonAction' ? item.arguments.map(({ source }) => source) : []
      return sources.flatMap((source) =>
        source.kind === 'literal' ? idsIn(source.value, ids).map((id) => ({ id, place })) : [],
      )
    }),
  )

/**
 * Goes down through lists of objects to any depth; a property without an element schema ends its
 * branch.
 */
const methodsIn = ({ delegatedActions, declared }: AuthoredObjectSchema): readonly DelegatedAction[] => [
  ...delegatedActions,
  ...declared.toArray().flatMap(({ type }) => {
    const schema = elementSchemaOf(type)
    return schema === undefined ? [] : methodsIn(schema)
  }),
]

/**
 * A source that is not fixed becomes null, in which `idsIn` finds nothing. The entries of a list
 * are gathered into one flat list of values, without field names, which is enough because the
 * place does not mention them.
 */
function fixedValueOf(source: ParameterOverrideSource): StaticValue {
  if (source.kind === 'static' || source.kind === 'actionLiteral') return source.value
  if (source.kind !== 'listEntries') return null
  return source.entries.flatMap((entry) =>
    entry.kind === 'value' ? [fixedValueOf(entry.source)] : entry.fields.map((field) => fixedValueOf(field.source)),
  )
}

/** Texts and actions in rows that master data reads. */
function inCells(pkg: Package, { ids }: Sought, { project, catalog }: Searched): readonly RemainingId[] {
  const readers = propertyReadersOf(project, catalog)
  // A package may change rows of a type of which it has no rows itself, so the types of both
  // collections count. They are made distinct, as a type found in both would otherwise be searched
  // twice.
  const types = PackageTypeKey.distinct([...pkg.authoredInstances.types, ...pkg.overlayInstances.types])
  return types.flatMap((type) => {
    const view = writerViewsOf(project, type).resolutionOf(pkg.id)
    // Without a resolved type the properties are unknown, so the rows of this type are skipped.
    if (view.kind !== 'resolved') return []
    const { resolved } = view.resolution
    const isRead: ReadTest = (lists, id) => {
      // The property ids of the lists above a property tell which source its readers are filed
      // under. For `note` directly in a row there are none, and the source is the row type. For
      // `note` in the elements of `offers`, the source is the element, given by the host type, the
      // type that declares `offers` and the path `[offers]`.
      const [first, ...further] = lists
      const declaringHost = first && resolved.properties.getDeclaringType(first)
      const source: RowSourceCoordinate =
        first === undefined || declaringHost === undefined
          ? { kind: 'ordinary', type }
          : { kind: 'inlineElement', hostType: type, declaringHost, propertyPath: [first, ...further] }
      return readers.needsOf(RowSourceCoordinate.key(source), id) !== undefined
    }
    const cells = readTexts(resolved.effectiveProperties.ordered, isRead)
    // The paths depend on the type alone, so they are worked out once, and rows are not touched
    // when nothing in them is read.
    if (cells.length === 0) return []
    const subject = subjectOfRows(requirePackage(project, pkg.id), type)
    const inRow = (row: Pick<CellPlace, 'instanceId' | 'rowKey'>, values: InstanceValues): readonly RemainingId[] =>
      cells.flatMap((path) =>
        idsAt(values.get(path[0].propertyId), path, ids).map(({ id, steps }) => ({
          id,
          place: { subject, rowType: type, inside: { kind: 'cell', ...row, path: steps } },
        })),
      )
    // Changes to rows of other packages have no row key, so their place has the id only. They hold
    // just the overridden properties; a path whose property is missing yields nothing.
    return [
      ...pkg.authoredInstances
        .getByType(type)
        .rows.flatMap(({ id: instanceId, rowKey, values }) => inRow({ instanceId, rowKey }, values)),
      ...pkg.overlayInstances
        .getByType(type)
        .rows.flatMap(({ sourceInstanceId: instanceId, overrides }) => inRow({ instanceId }, overrides)),
    ]
  })
}

/** Down through lists to a text or action in their elements. */
type TextPath = readonly [NamedProperty, ...NamedProperty[]]

type ReadTest = (lists: readonly PropertyId[], id: PropertyId) => boolean

const readTexts = (
  properties: readonly DomainTypeProperty[],
  isRead: ReadTest,
  above: readonly NamedProperty[] = [],
): readonly TextPath[] =>
  properties.flatMap(({ id: propertyId, name: propertyName, type }): readonly TextPath[] => {
    // The list has at least one member, so the default is never used; it lets the type checker see
    // that a path is not empty.
    const [first = { propertyId, propertyName }, ...further] = [...above, { propertyId, propertyName }]
    const schema = elementSchemaOf(type)
    // A list of objects is not a path itself but leads to those of its elements: `offers` with a
    // text `note` gives `[offers, note]`.
    if (schema !== undefined) return readTexts(schema.declared.toArray(), isRead, [first, ...further])
    const lists = above.map((step) => step.propertyId)
    return (isText(type) || isAction(type)) && isRead(lists, propertyId) ? [[first, ...further]] : []
  })

function idsAt(
  value: StaticValue | undefined,
  [step, ...further]: readonly NamedProperty[],
  ids: ReadonlySet<string>,
): readonly { readonly id: DomainTypeInstanceId; readonly steps: readonly CellStep[] }[] {
  const [next] = further
  if (step === undefined) return []
  // At the end of the path the value is searched whole. For a list of strings the steps stop at
  // the property and do not say which element it was.
  if (next === undefined) return idsIn(value, ids).map((id) => ({ id, steps: [step] }))
  // Each element adds its index to the way. The path `[offers, note]` over `[{ note: 'iron' }, {
  // note: 'gold' }]`, written with names for property ids, gives the steps `offers`, index 1,
  // `note`. A missing value, or one that is no list, yields nothing, and so does an element that
  // is no object.
  return (value !== undefined && isStaticList(value) ? value : []).flatMap((element, index) =>
    isStaticObject(element)
      ? idsAt(element[next.propertyId], further, ids).map(({ id, steps }) => ({
          id,
          steps: [step, { index }, ...steps],
        }))
      : [],
  )
}
