/*
 * Finds formulas in a resource's bindings that cannot work, in two independent ways. One parses
 * each formula and looks for the fields it reads among the bindings beside it. The other compares
 * the types and properties named in aggregations with the vocabulary of the package, and gives no
 * answer if that vocabulary cannot be built. Both cover the model's own fields and the requests of
 * action programs, and both keep these two apart in their results, since only programs have a
 * place of their own.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import {
  type MasterDataBindingScope,
  materializedRequestBindings,
} from '#core/model/resources/master-data/program-scopes.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { HiddenFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import type { ParameterBindingError } from '#core/transforms/binding-checks/binding-issues.ts'
import { boundFieldOf } from '#core/transforms/binding-checks/schema/binding-fields.ts'
import {
  collectUnresolvedAggregationReferences,
  type UnresolvedAggregationReference,
} from '#core/values/expressions/binding-expression.ts'
import { type ExpressionParseError, parseBindingExpression } from '#core/values/expressions/parser.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { buildAggregationReferenceVocabulary } from './aggregation-vocabulary.ts'
import type { DocumentProgram } from './binding-document.ts'
import { collectProgramIssues, type ProgramIssues, type ProgramSiteFinding, withUnplaced } from './program-issues.ts'

/**
 * The default for requests, where no field is left out.
 */
const NO_FIELDS: HiddenFields = new Set()

/** Tells the fields that take numbers, of a row or of a request. */
type NumberFields = (parameterName: ValueBinding['parameterName']) => boolean

/**
 * `holder` is either a concrete program, for the parameters of its request, or the location of a
 * model, for its fields.
 */
const numberFieldsOf =
  (holder: Parameters<typeof boundFieldOf>[1], catalog: Catalog): NumberFields =>
  (parameterName) => {
    // A name for which no field is found has no type and counts as not numeric, as does a field
    // whose type is not primitive.
    const type = boundFieldOf(BindingParameterPath.trusted(parameterName), holder, catalog)?.type
    return type?.kind === 'primitive' && PrimitiveType.isNumeric(type.primitiveType)
  }

/**
 * Formulas that cannot be calculated whatever the rows hold. Fields that certainly don't apply are left out: what they are
 * bound to is never calculated.
 */
function expressionErrors(
  bindings: Iterable<ValueBinding>,
  isNumber: NumberFields,
  hidden: HiddenFields = NO_FIELDS,
): readonly ParameterBindingError[] {
  // The bindings are gone through again for each formula, and an iterable may allow only one pass,
  // so they are copied first.
  const filled = Array.from(bindings)
  return filled.flatMap((binding): readonly ParameterBindingError[] => {
    if (binding.kind !== 'expression') return []
    const { parameterName, expression } = binding
    // Hidden fields are known by their top-level name, so a nested parameter is left out together
    // with the field that contains it.
    if (hidden.has(BindingParameterPath.topLevelName(parameterName))) return []
    const parsed = parseBindingExpression(expression)
    // A function, because the list is needed only for some errors. It offers the numeric fields
    // that are bound beside the formula, without the formula's own field.
    const numbers = () =>
      filled.flatMap((other) =>
        other.parameterName !== parameterName && isNumber(other.parameterName) ? other.parameterName : [],
      )
    if (parsed.kind === 'success') {
      // Any kind of binding satisfies a reference, and only the first one without a binding is
      // reported. If a formula reads `a`, `b` and `c` and only `b` is bound, the error names `a`.
      const field = parsed.value.references.find((name) => !filled.some((other) => other.parameterName === name))
      const missing = { kind: 'perParameter', code: 'expressionFieldMissing', parameterName } as const
      return field === undefined ? [] : [{ ...missing, field, numbers: numbers() }]
    }
    const invalid = { kind: 'perParameter', code: 'expressionInvalid', parameterName, error: parsed.error } as const
    // The numeric fields help only where a name was mistaken. If the parser stops at the
    // identifier `foo`, they are added when ` + 2` follows, but not when ` (2)` follows. Otherwise
    // the key is absent.
    return [isAboutName(parsed.error, expression) ? { ...invalid, numbers: numbers() } : invalid]
  })
}

/** What stands before a parenthesis was meant as a function. */
const isAboutName = (error: ExpressionParseError, expression: string): boolean =>
  error.code === 'EXPR_SYNTAX_ERROR' &&
  error.unexpected.kind === 'identifier' &&
  !/^\s*\(/.test(expression.slice(error.position + error.unexpected.identifier.length))

/** `programs` are those that apply. */
export const collectBindingDocumentExpressionIssues = (
  { resource, catalog }: { readonly resource: MasterDataResource; readonly catalog: Catalog },
  programs: readonly DocumentProgram[],
  hidden: HiddenFields,
): ProgramIssues =>
  withUnplaced(
    collectProgramIssues(programs, ({ program }) => ({
      errors:
        program?.kind === 'concrete'
          ? expressionErrors(materializedRequestBindings(program), numberFieldsOf(program, catalog))
          : [],
      warnings: [],
    })),
    {
      errors: expressionErrors(resource.declaredBindings, numberFieldsOf(resource.location, catalog), hidden),
      warnings: [],
    },
  )

/** A calculation of a resource names a type or property that its package does not have. */
export type UnresolvedReference = {
  readonly parameterName: BindingParameterPath
  readonly reference: UnresolvedAggregationReference
  readonly actionProperty?: string | undefined
  /**
   * Decides later whether the finding belongs to the model's own fields or to a program.
   */
  readonly site: MasterDataBindingScope
}

/**
 * Means that nothing is wrong, unlike `undefined`, which means that nothing can be said.
 */
const NO_REFERENCES: readonly UnresolvedReference[] = []

/** Nothing when a broken type keeps the names of the package from being known. */
export function unresolvedAggregationReferencesInPackage(
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly UnresolvedReference[] | undefined {
  // Each set of bindings travels with its site, so that a reference found in it can be traced back
  // to the model or to one program.
  const scopes = [
    { site: { kind: 'modelBindings' } as MasterDataBindingScope, bindings: resource.declaredBindings },
    ...MasterDataResource.programScopes(resource).map(({ scope, program }) => ({
      site: scope,
      bindings: materializedRequestBindings(program),
    })),
  ]
  // Comes before the vocabulary, which needs every type of the package to be resolved. A resource
  // without formulas thus gets an empty answer even while some type is broken.
  const calculates = scopes.some(({ bindings }) => bindings.toArray().some(({ kind }) => kind === 'expression'))
  if (!calculates) return NO_REFERENCES
  const vocabulary = buildAggregationReferenceVocabulary(bound)
  // One broken type is enough to withhold the answer for all formulas, because a name that seems
  // wrong might exist behind it.
  if (vocabulary.kind === 'failure') return undefined
  return collectUnresolvedAggregationReferences(scopes, vocabulary.value)
}

/**
 * An empty `programSites` and `unplaced` do not prove that the names are right. Only `raw` shows
 * whether they could be checked.
 */
type ReferenceFindings = {
  /** Absent when the names of the package are not known. */
  readonly raw: readonly UnresolvedReference[] | undefined
  readonly programSites: readonly ProgramSiteFinding[]
  /** Of the model's own fields. */
  readonly unplaced: readonly ParameterBindingError[]
}

/** `isBuilt` tells the bindings from which values are built. */
export function collectReferenceFindings(
  resource: MasterDataResource,
  bound: ProjectPackage,
  isBuilt: (reference: UnresolvedReference) => boolean,
): ReferenceFindings {
  // The filter runs only on a known list, so `undefined` passes through and stays distinct from an
  // empty list.
  const raw = unresolvedAggregationReferencesInPackage(resource, bound)?.filter(isBuilt)
  const findings = (raw ?? []).map(({ site: scope, parameterName, reference, actionProperty }) => {
    // The `actionProperty` key is left out, not set to undefined, for findings outside an action
    // property.
    const place = actionProperty === undefined ? { parameterName } : { parameterName, actionProperty }
    const issue = { kind: 'perParameter', code: 'expressionReferenceUnresolved', ...place, reference } as const
    return { scope, issue }
  })
  // Each finding lands in exactly one of the two lists. Those of programs keep their scope, while
  // those of the model's own fields are reduced to the bare issue.
  return {
    raw,
    programSites: findings.flatMap(({ scope, issue }) =>
      scope.kind === 'modelBindings' ? [] : [{ kind: 'bindingError', scope, issue }],
    ),
    unplaced: findings.flatMap(({ scope, issue }) => (scope.kind === 'modelBindings' ? [issue] : [])),
  }
}
