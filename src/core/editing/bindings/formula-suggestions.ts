import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { RuntimeValueBinding, ValueBindingKind } from '#core/model/bindings/value-binding.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { AGGREGATION_FUNCTION_NAMES, type AggregationSelector } from '#core/values/expressions/aggregation.ts'
import { ExpressionText } from '#core/values/expressions/call-arguments.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { inlineListsOf } from './inline-mount-options.ts'

/** Another field of the resource whose value a formula can use. */
export type FormulaParameter = { readonly name: BindingParameterPath; readonly type: CatalogSchemaType }

/** Rows that a formula can sum up. */
type FormulaType = {
  readonly name: string
  readonly selector: AggregationSelector
  readonly properties: readonly {
    readonly id: PropertyId
    readonly name: PropertyName
    readonly isNumeric: boolean
  }[]
}

const READABLE: ReadonlySet<ValueBindingKind> = new Set(['static', 'domainProperty', 'expression'])

/** The fields that a formula at the path can use, in the order of their bindings. */
export function collectBindingExpressionCandidates(
  bindings: readonly RuntimeValueBinding[],
  schema: readonly CatalogSchemaSlot[],
  currentPath: BindingParameterPath,
): readonly FormulaParameter[] {
  const readable = bindings.filter(
    ({ kind, parameterName }) => parameterName !== currentPath && READABLE.has(kind) && !parameterName.includes('['),
  )
  return [...new Set(readable.map(({ parameterName }) => parameterName))].flatMap((name) => {
    const slot = CatalogSchemaProperty.resolvePathString(schema, name)
    return slot === undefined ? [] : [{ name, type: slot.type }]
  })
}

const typesOfPackages = new WeakMap<ProjectPackage, readonly FormulaType[]>()

/** The types of the package, each with the lists inside its rows. */
export const formulaTypesOf = (bound: ProjectPackage): readonly FormulaType[] =>
  cachedCompute(typesOfPackages, bound, () =>
    bound.pkg.domainTypes.toArray().flatMap(({ id: typeId, name }) => {
      const host = MountPath.local(typeId)
      return [
        { name, selector: { kind: 'ordinary' as const, typeId }, properties: propertiesAt(host, bound) },
        ...inlineListsOf(host, bound).map(({ mountPath: mount, propertyNames }) => ({
          name: [name, ...propertyNames].join('.'),
          selector: { kind: 'inlineElement' as const, mount },
          properties: propertiesAt(mount, bound),
        })),
      ]
    }),
  )

function propertiesAt(mountPath: MountPath, bound: ProjectPackage): FormulaType['properties'] {
  const site = bound.resolveMountPathToSite(mountPath)
  if (site === undefined) return []
  return mountedSiteEffectiveProperties(site).ordered.map(({ id, name, type }) => ({
    id,
    name,
    isNumeric: PropertyType.isNumericPrimitive(type),
  }))
}

/**
 * A formula as it is stored: types and properties by their ids, so that it outlives a renaming. What it names wrongly
 * stays as it was typed. `BindingExpression.renderNames` is the way back.
 */
export const storedFormula = (typed: string, types: readonly FormulaType[]): ExpressionText =>
  ExpressionText.rewriteCalls({ expression: typed, inlineElements: [] }, ({ typeArgument, propertyArgument }) => {
    const type = types.find(({ name }) => name === typeArgument)
    const property = type?.properties.find(({ name }) => name === propertyArgument)
    return { type: type?.selector ?? typeArgument, propertyArgument: property?.id ?? propertyArgument }
  })

/** What is being typed in a formula, and the text from `start` to the caret that narrows it down. */
type FormulaPlace = { readonly start: number; readonly filter: string } & (
  | { readonly kind: 'parameter' | 'functionName' | 'typeArgument' }
  | { readonly kind: 'propertyArgument'; readonly typeName: string }
)

const CALL = `(?:${AGGREGATION_FUNCTION_NAMES.join('|')})\\s*\\(\\s*`
const PROPERTY_ARGUMENT = new RegExp(`${CALL}"([^"]*)"\\s*,\\s*"([^"]*)$`)
const TYPE_ARGUMENT = new RegExp(`${CALL}"([^"]*)$`)
const PARAMETER = /\$([\w.{}]*)$/
const FUNCTION_NAME = /(?:^|[^\w.{}$])([A-Za-z]+)$/

/** Nothing where a formula goes on with something that nobody can suggest. */
export function formulaPlaceAt(formula: string, caret: number): FormulaPlace | undefined {
  const typed = formula.slice(0, caret)
  const placed = (filter = '') => ({ start: caret - filter.length, filter })
  const property = PROPERTY_ARGUMENT.exec(typed)
  if (property !== null) return { kind: 'propertyArgument', typeName: property[1] ?? '', ...placed(property[2]) }
  const type = TYPE_ARGUMENT.exec(typed)
  if (type !== null) return { kind: 'typeArgument', ...placed(type[1]) }
  const isInsideText = typed.split('"').length % 2 === 0
  if (isInsideText) return undefined
  const parameter = PARAMETER.exec(typed)
  if (parameter !== null) return { kind: 'parameter', ...placed(parameter[1]) }
  const name = FUNCTION_NAME.exec(typed)
  return name === null ? undefined : { kind: 'functionName', ...placed(name[1]) }
}

type FormulaVocabulary = {
  readonly parameters: readonly FormulaParameter[]
  readonly types: readonly FormulaType[]
}

/** What can stand at the place, as it is written there. */
export function formulaSuggestions(place: FormulaPlace, vocabulary: FormulaVocabulary): readonly string[] {
  const names = namesAt(place, vocabulary)
  const filter = place.filter.toLowerCase()
  // A whole name is meant as it stands, though others may contain it.
  if (names.includes(place.filter)) return []
  return names.filter((name) =>
    place.kind === 'functionName' ? name.toLowerCase().startsWith(filter) : name.toLowerCase().includes(filter),
  )
}

function namesAt(place: FormulaPlace, { parameters, types }: FormulaVocabulary): readonly string[] {
  switch (place.kind) {
    case 'parameter':
      return parameters.map(({ name }) => name)
    case 'functionName':
      return AGGREGATION_FUNCTION_NAMES
    case 'typeArgument':
      return types.map(({ name }) => name)
    case 'propertyArgument': {
      const type = types.find(({ name }) => name === place.typeName)
      return type?.properties.flatMap(({ name, isNumeric }) => (isNumeric ? [name] : [])) ?? []
    }
  }
}

/** The formula with the suggestion, and the place where typing goes on: after a function and a type in the next text. */
export function applyFormulaSuggestion(
  formula: string,
  { kind, start, filter }: FormulaPlace,
  suggestion: string,
): { readonly formula: string; readonly caret: number } {
  const inserted = kind === 'functionName' ? `${suggestion}("", "")` : suggestion
  const rest = formula.slice(start + filter.length)
  const end = start + inserted.length
  const next = kind === 'typeArgument' ? /^"\s*,\s*"/ : kind === 'propertyArgument' ? /^"\s*\)/ : undefined
  const caret = kind === 'functionName' ? start + suggestion.length + 2 : end + (next?.exec(rest)?.[0].length ?? 0)
  return { formula: formula.slice(0, start) + inserted + rest, caret }
}
