import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingAt, gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type BindableProperty, collectOfferedProperties } from './bindable-properties.ts'

/** A field that a property of a row is to fill. */
export type FilledField = {
  readonly path: BindingParameterPath
  readonly type: CatalogSchemaType
  /** It belongs to the entry of the model, not to the request of an action. */
  readonly fillsModelRow: boolean
}

/** The resource may be a draft. */
export type ChoosingResource = { readonly resource: MasterDataResource; readonly bound: ProjectPackage }

const KEY_TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

const byDistance = new WeakMap<readonly BindableProperty[], readonly BindableProperty[]>()
const fitting = new WeakChainCache<readonly BindableProperty[]>()

/**
 * The properties that fit the field: those of the resource's own rows first, then by the number of steps that lead to
 * them. They are looked for once for each kind of field, whatever else the draft holds.
 */
export function propertyChoices(
  { path, type, fillsModelRow }: FilledField,
  { resource, bound }: ChoosingResource,
): readonly BindableProperty[] {
  const offered = nearestFirst(collectOfferedProperties(resource, bound))
  const isKey = ZuqKeyPath.parse(path) !== undefined
  const schemaType = isKey ? KEY_TEXT : type
  const place = PropertyPath.fromBindingParameterPath(path)
  const isPlaced = fillsModelRow && !isKey
  const isInsideElement = place.segments.some(({ index }) => index !== undefined)
  return cachedComputeWeakChain(fitting, [offered, schemaType], `${isPlaced}/${isInsideElement}`, () => {
    const fits = offered.filter(({ propertyType, isId }) => {
      if (PropertyType.isInlineElementList(propertyType)) return false
      const flow = { direction: FIELD_DIRECTIONS.masterData, isReservedId: isId }
      const grade = isPlaced
        ? gradeCatalogBindingAt({ path: place, schemaType, propertyType, flow })
        : gradeCatalogBindingType(schemaType, propertyType, flow)
      return grade.kind === 'usable'
    })
    const isNumber = schemaType.kind === 'primitive' && PrimitiveType.isNumeric(schemaType.primitiveType)
    // Ids may be numbers, but nobody counts with them.
    return isNumber ? fits.toSorted((a, b) => stepsTo(a) - stepsTo(b) || Number(a.isId) - Number(b.isId)) : fits
  })
}

/**
 * The one called like the field, else the only one; else the only one whose name begins the field's, or the id for what
 * a row is called by. Nothing when a person has to choose.
 */
export function obviousProperty(
  path: BindingParameterPath,
  choices: readonly BindableProperty[],
): BindableProperty | undefined {
  const keyPath = ZuqKeyPath.parse(path)
  const name = (
    keyPath
      ? ZuqKeyPath.parts(keyPath).keyName
      : (PropertyPath.fromBindingParameterPath(path).segments.at(-1)?.name ?? path)
  ).toLowerCase()
  const called = choices.find(({ propertyName }) => propertyName.toLowerCase() === name)
  if (called !== undefined || choices.length === 1) return called ?? choices[0]
  const ownChoices = choices.filter((choice) => stepsTo(choice) === 0)
  if (name === 'name') return ownChoices.find(({ isId }) => isId)
  const [shortened, ...others] = ownChoices.filter(
    ({ propertyName, isId }) => !isId && name.startsWith(propertyName.toLowerCase()),
  )
  return others.length === 0 ? shortened : undefined
}

const stepsTo = ({ source: { scopes, terminal } }: BindableProperty): number =>
  scopes.length + (terminal.kind === 'idRef' ? terminal.refChain.length : 0)

const nearestFirst = (offered: readonly BindableProperty[]): readonly BindableProperty[] =>
  cachedCompute(byDistance, offered, () => offered.toSorted((a, b) => stepsTo(a) - stepsTo(b)))
