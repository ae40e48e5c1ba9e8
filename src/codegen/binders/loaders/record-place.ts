/** Where the records are that the client SDK does not load alone. */
import type { FedMaster, TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import type { KeyAnswer } from '#codegen/binders/keys/key-answers.ts'
import { ownKeyAnswer } from '#codegen/binders/keys/own-keys.ts'
import { fed } from '#codegen/binders/sources/fed-resources.ts'
import { toCamelCase, toPascalCase } from '#codegen/csharp-text/identifiers.ts'
import type { BindElementKey, StandaloneLoaderSurface } from '#core/catalog/bind/bind-surface.ts'
import { mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { type KvxActionParameterName, KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

export type RecordPlace =
  /** Always at the same place inside another record, the members that lead there from that record on. */
  | { readonly kind: 'inside'; readonly holder: FedMaster; readonly path: readonly string[] }
  /** One of many in a list, for which the SDK has a loader. */
  | {
      readonly kind: 'element'
      readonly holder: FedMaster
      readonly surface: StandaloneLoaderSurface
      readonly elementKeys: ReadonlyMap<KvxActionParameterName, KeyAnswer>
    }

/** One step from a record into another one inside it. */
type Step = {
  readonly element: FedMaster
  readonly property: KvxPropertyName
  /** In a list: the position of the element, or "each" where the list has one for each of other rows. */
  readonly position?: number | 'each'
}

/** Nothing for a record to which the SDK gives no way. */
export function recordPlaceOf(type: TypeToPlan, master: FedMaster): RecordPlace | undefined {
  const { bind } = type.planning.catalog
  const steps: Step[] = []
  for (let element = master; ; ) {
    const parent = element.bound.parent()
    const holder = parent && fed(type.planning, parent, element.pkg)
    const step = holder && stepInto(element, holder)
    if (holder === undefined || step === undefined) return undefined
    steps.unshift(step)
    if (bind.getLoaderSurfaceForModel(holder.model)?.standalone) return placeIn(type, holder, steps)
    element = holder
  }
}

function stepInto(element: FedMaster, holder: FedMaster): Step | undefined {
  const { parent } = element.bound.resource
  if (parent.kind === 'arrayElement') {
    const property = parent.arrayProperty
    const depth = holder.model.getModelRef(property)?.arrayDepth
    if (depth === undefined) return undefined
    return depth === 0 ? { element, property } : { element, property, position: positionOf(element, holder, property) }
  }
  const [single, ...others] = membersHolding(element, holder, 'singular')
  if (single) return others.length === 0 ? { element, property: single } : undefined
  const [list, ...otherLists] = membersHolding(element, holder, 'array')
  return list && otherLists.length === 0 ? { element, property: list, position: 'each' } : undefined
}

/** Members of the one record that can hold the other. */
export const membersHolding = (
  { model: { serviceName, name } }: FedMaster,
  holder: FedMaster,
  selector: 'singular' | 'array',
): readonly KvxPropertyName[] =>
  holder.model
    .getModelRefs(selector)
    .filter(({ targetService, targetModel }) => targetService === serviceName && targetModel === name)
    .map(({ propertyName }) => propertyName)

/** An element behind others that are made of rows has no fixed position. */
function positionOf(element: FedMaster, holder: FedMaster, property: KvxPropertyName): Step['position'] {
  const siblings = holder.bound.arrayElementChildren(property)
  const before = siblings.slice(0, siblings.findIndex(({ id }) => id === element.bound.id) + 1)
  const isOfRows = before.some((one) =>
    one.isFanOutElementOf(holder.bound, (first, second) => areSameRows(element.pkg, first, second)),
  )
  return isOfRows ? 'each' : before.length - 1
}

function areSameRows(pkg: ProjectPackage, ...mounts: readonly [MountPath, MountPath]): boolean {
  const [first, second] = mounts.map((mount) => {
    const site = pkg.resolveMountPathToSite(mount)
    return site && mountedSiteRowSourceCoordinate(site)
  })
  return first !== undefined && second !== undefined && RowSourceCoordinate.equals(first, second)
}

function placeIn(type: TypeToPlan, holder: FedMaster, steps: readonly Step[]): RecordPlace | undefined {
  if (steps.every(({ position }) => position !== 'each')) {
    const path = steps.map(({ property, position }) => {
      const member = toPascalCase(property)
      return position === undefined ? [member] : [member, `ElementAtOrDefault(${position})`]
    })
    return { kind: 'inside', holder, path: path.flat() }
  }
  const { bind } = type.planning.catalog
  const surfaces = steps.map((_, index) => {
    const path = steps.slice(0, index + 1).map(({ property }) => property)
    return bind.getLoaderSurfaceForEmbeddedPath(holder.model, path)?.standalone
  })
  const surface = surfaces.at(-1)
  if (surface === undefined) return undefined
  const elementKeys = steps.flatMap((step, index) => {
    const key = surfaces[index]?.elementKey
    return key ? [[key.name, elementKeyAnswer(type, step, key)] as const] : []
  })
  return { kind: 'element', holder, surface, elementKeys: new Map(elementKeys) }
}

function elementKeyAnswer(type: TypeToPlan, { element, position }: Step, { kind, name }: BindElementKey): KeyAnswer {
  if (kind === 'index') {
    if (typeof position !== 'number') return { kind: 'asked' }
    return { kind: 'found', argument: { kind: 'intLiteral', value: position } }
  }
  // The parameter is called after the model and its member.
  const fieldName = KvxPropertyName.trusted(toCamelCase(name.slice(element.model.name.length)))
  const field = element.model.getProperty(fieldName)
  if (field === undefined) return { kind: 'unbound' }
  const binding = element.bound.resource.declaredBindings.getPreferredByParameterName(fieldName)
  return ownKeyAnswer(type, element, { externalName: fieldName, fieldName, parsedType: field.parsedType }, binding)
}
