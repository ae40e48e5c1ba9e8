import type { CatalogDefaultValue } from '#core/catalog/models/model-catalog.ts'
import { isBlankWord } from '#core/catalog/values/blank-words.ts'
import type { CatalogEnumValues } from '#core/catalog/values/catalog-value.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import {
  buildRequirementContext,
  type ConditionedProperty,
  type ConditionOutcome,
  type ConditionValue,
  evaluateCondition,
  INDETERMINATE,
  type RequirementContext,
} from '#core/values/conditions/condition-evaluation.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'

/** A field as far as conditions read it. */
export type ConditionedField = ConditionedProperty & {
  readonly defaultValue?: CatalogDefaultValue
  /** Only on a field that takes certain words. */
  readonly values?: CatalogEnumValues
  /** Tells the same of a resolved field. */
  readonly type?: { readonly kind: string }
}

/**
 * What a binding tells conditions: the value that a person fixed, nothing because the field is left out, or that only
 * the data will show the value.
 */
export type ConditionContribution = 'authored' | 'skip' | 'computed'

/** A binding as far as conditions read it; an authored one carries its value. */
export type ConditionBinding<Kind extends string = string> = {
  readonly kind: Kind
  readonly parameterName: string
  readonly value?: StaticValue
}

/** Conditions decided for the fields of one level. */
export type LevelEvaluation = {
  /** True only when the field certainly does not apply. */
  isConditionNotMet(requirement: Requirement): boolean
  /** Whether only the data will show if the field applies. */
  isConditionOpen(requirement: Requirement): boolean
}

/** The conditions of catalog fields, read against the values that are known of a resource or a request. */
export type CatalogRequirementEvaluation = {
  /** The path prefix leads to the inner model that holds the fields; without one they are the resource's own. */
  forProperties(fields: readonly ConditionedField[], pathPrefix?: string): LevelEvaluation
  /** The fields with the requirement that is in force. */
  fieldRequirements<Field extends ConditionedField>(fields: readonly Field[], pathPrefix?: string): readonly Field[]
  visibleProperties<Field extends ConditionedField>(fields: readonly Field[], pathPrefix?: string): readonly Field[]
}

type ValueAtPath = (path: string) => ConditionValue | undefined

export const CatalogRequirementEvaluation = {
  empty: (): CatalogRequirementEvaluation => NOTHING_KNOWN,

  fromObject: (values: StaticObject): CatalogRequirementEvaluation => evaluationOf((path) => valueInside(values, path)),

  fromBindings: <Kind extends string>(
    bindings: Iterable<ConditionBinding<Kind>>,
    contributions: Readonly<Record<Kind, ConditionContribution>>,
  ): CatalogRequirementEvaluation => {
    let values: ValueAtPath | undefined
    return evaluationOf((path) => {
      values ??= valuesOfBindings(bindings, contributions)
      return values(path)
    })
  },
}

const NOTHING_KNOWN = evaluationOf(() => undefined)

function evaluationOf(valueAt: ValueAtPath): CatalogRequirementEvaluation {
  const levelContext = (fields: readonly ConditionedField[], pathPrefix?: string) =>
    conditionContextOf(fields, ({ name }) => valueAt(pathPrefix === undefined ? name : `${pathPrefix}.${name}`))
  return {
    forProperties(fields, pathPrefix) {
      let context: RequirementContext | undefined
      // Most requirements are no conditions, and then nobody needs to know the values.
      const outcomeOf = (requirement: Requirement): ConditionOutcome => {
        if (requirement.kind !== 'conditional') return 'met'
        context ??= levelContext(fields, pathPrefix)
        return evaluateCondition(requirement.condition, context)
      }
      return {
        isConditionNotMet: (requirement) => outcomeOf(requirement) === 'notMet',
        isConditionOpen: (requirement) => outcomeOf(requirement) === 'indeterminate',
      }
    },
    fieldRequirements: (fields, pathPrefix) =>
      haveConditions(fields) ? decideAll(fields, levelContext(fields, pathPrefix)) : fields,
    visibleProperties(fields, pathPrefix) {
      if (!haveConditions(fields)) return fields
      const context = levelContext(fields, pathPrefix)
      const visible = fields.filter(({ requirement }) => !isNotMet(requirement, context))
      return visible.length === fields.length ? fields : visible
    },
  }
}

const haveConditions = (fields: readonly ConditionedField[]): boolean =>
  fields.some(({ requirement }) => requirement.kind === 'conditional')

/** The fields with their requirement decided by the values of their level, such as one row or one request object. */
export const evaluateCatalogFieldRequirements = <Field extends ConditionedField>(
  fields: readonly Field[],
  valueOfField: (field: Field) => ConditionValue | undefined,
): readonly Field[] => decideAll(fields, conditionContextOf(fields, valueOfField))

/** A field that may turn out not to apply is not required. */
export function resolveCatalogRequirement(requirement: Requirement, values: RequirementContext): Requirement {
  if (requirement.kind !== 'conditional') return requirement
  const isRequired = requirement.requiredWhenMet && evaluateCondition(requirement.condition, values) === 'met'
  return isRequired ? Requirement.always() : Requirement.never()
}

function decideAll<Field extends ConditionedField>(
  fields: readonly Field[],
  context: RequirementContext,
): readonly Field[] {
  return mapIfChanged(fields, (field) => {
    const requirement = resolveCatalogRequirement(field.requirement, context)
    return requirement === field.requirement ? field : { ...field, requirement }
  })
}

const isNotMet = (requirement: Requirement, context: RequirementContext): boolean =>
  requirement.kind === 'conditional' && evaluateCondition(requirement.condition, context) === 'notMet'

/** The backend takes a field's default where no value is given, and judges the conditions of others with it. */
export const conditionContextOf = <Field extends ConditionedField>(
  fields: readonly Field[],
  valueOfField: (field: Field) => ConditionValue | undefined,
): RequirementContext =>
  buildRequirementContext(fields, (field) => {
    const value = valueOfField(field)
    const takesWords = field.values !== undefined || field.type?.kind === 'enum'
    return (takesWords && isBlankWord(value) ? undefined : value) ?? field.defaultValue
  })

function valuesOfBindings<Kind extends string>(
  bindings: Iterable<ConditionBinding<Kind>>,
  contributions: Readonly<Record<Kind, ConditionContribution>>,
): ValueAtPath {
  const byPath = new Map<string, ConditionBinding<Kind>>()
  const partlyBound = new Set<string>()
  for (const binding of bindings) {
    const { parameterName, kind } = binding
    // It hides neither what is bound below it nor another binding of the field.
    if (contributions[kind] === 'skip') continue
    if (!byPath.has(parameterName)) byPath.set(parameterName, binding)
    for (const path of ancestorPaths(parameterName)) partlyBound.add(path)
  }
  return (path) => {
    for (const holder of [path, ...ancestorPaths(path)]) {
      const binding = byPath.get(holder)
      if (binding === undefined) continue
      const isAuthored = contributions[binding.kind] === 'authored'
      return isAuthored ? valueInside(binding.value, path.slice(holder.length)) : INDETERMINATE
    }
    return partlyBound.has(path) ? INDETERMINATE : undefined
  }
}

/** Paths of the objects and lists that hold a path, the nearest first. */
function ancestorPaths(path: string): readonly string[] {
  const ancestors: string[] = []
  for (let end = path.length - 1; end >= 0; end -= 1) {
    if (path[end] === '.' || path[end] === '[') ancestors.push(path.slice(0, end))
  }
  return ancestors
}

function valueInside(value: StaticValue | undefined, path: string): StaticValue | undefined {
  let found = value
  for (const [key] of path.matchAll(/[^.[\]]+/g)) {
    if (isStaticList(found)) found = found[Number(key)]
    else if (isStaticObject(found) && Object.hasOwn(found, key)) found = found[key]
    else return undefined
  }
  return found
}
