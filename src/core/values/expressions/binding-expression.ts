import { mapIfChanged } from '#core/values/collections/collection.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { AggregationSelector } from './aggregation.ts'
import { AggregateExpressionReferences, ExpressionText } from './call-arguments.ts'

/** Fills one request parameter of a resource with a value computed for each row. */
export type BindingExpression = ExpressionText & {
  readonly kind: 'expression'
  readonly parameterName: BindingParameterPath
}

/** Names of the types and properties that the aggregation calls of a package can read. */
export type AggregationVocabulary = {
  /** Nothing when the package has no such rows. */
  readonly entryOf: (selector: AggregationSelector) => AggregationVocabularyEntry | undefined
}

export type AggregationVocabularyEntry = {
  /** As the type argument is written by name: an inline element list follows its type, joined by full stops. */
  readonly name: string
  /** By the property argument in stored form. */
  readonly propertyNames: ReadonlyMap<string, string>
}

export type UnresolvedAggregationReference =
  | { readonly kind: 'domainType'; readonly typeArgument: string }
  | { readonly kind: 'property'; readonly typeName: string; readonly propertyArgument: string }

export const BindingExpression = {
  empty: (parameterName: BindingParameterPath): BindingExpression => ({
    kind: 'expression',
    parameterName,
    expression: '',
    inlineElements: [],
  }),

  /** The caller has read `kind` and `parameterName`. */
  restore(parameterName: BindingParameterPath, json: unknown): Result<BindingExpression, RestoreError> {
    const refusal = RestoreError.unlessClosedObject(json, 'expression binding', FIELDS)
    if (refusal) return refusal
    const fields = RestoreError.fieldsOf(json)
    return Result.flatMap(RestoreError.textAt(['expression'], fields.expression), (expression) =>
      Result.map(
        RestoreError.traverseArray(['inlineElements'], fields.inlineElements, restoreInlineElement),
        (inlineElements) => ({ kind: 'expression', parameterName, expression, inlineElements }),
      ),
    )
  },

  renamePackageId(binding: BindingExpression, oldId: PackageId, newId: PackageId): BindingExpression {
    const inlineElements = mapIfChanged(binding.inlineElements, (mount) =>
      MountPath.renamePackageId(mount, oldId, newId),
    )
    return inlineElements === binding.inlineElements ? binding : { ...binding, inlineElements }
  },

  /** The text with stored ids shown by name, for messages; a vocabulary given as a function is built only if needed. */
  renderNames(binding: ExpressionText, vocabulary: AggregationVocabulary | (() => AggregationVocabulary)): string {
    return AggregateExpressionReferences.rewriteAll(binding.expression, (written) => {
      if (written.length === 0) return written
      const { entryOf } = typeof vocabulary === 'function' ? vocabulary() : vocabulary
      return written.map(({ typeArgument, propertyArgument }) => {
        const selector = AggregationSelector.ofTypeArgument(typeArgument, binding.inlineElements)
        const entry = selector && entryOf(selector)
        return {
          typeArgument: entry?.name ?? unresolvedTypeText(typeArgument, selector),
          propertyArgument: entry?.propertyNames.get(propertyArgument) ?? propertyArgument,
        }
      })
    })
  },

  /** References that the vocabulary lacks, found without evaluating. */
  findUnresolved(
    binding: ExpressionText,
    vocabulary: AggregationVocabulary,
  ): readonly UnresolvedAggregationReference[] {
    const unresolved: UnresolvedAggregationReference[] = []
    for (const { selector, typeArgument, propertyArgument } of ExpressionText.calls(binding)) {
      const entry = selector && vocabulary.entryOf(selector)
      if (entry === undefined) {
        unresolved.push({ kind: 'domainType', typeArgument: unresolvedTypeText(typeArgument, selector) })
      } else if (!entry.propertyNames.has(propertyArgument)) {
        unresolved.push({ kind: 'property', typeName: entry.name, propertyArgument })
      }
    }
    return unresolved
  },
}

/** The model bindings of a resource, or the program of one of its action properties. */
type ExpressionScope<Site extends ExpressionSite> = {
  readonly bindings: Iterable<{ readonly kind: string }>
  readonly site: Site
}

/** Only the site of an action property has a name. */
type ExpressionSite = { readonly kind: string; readonly propertyName?: string }

export function collectUnresolvedAggregationReferences<Site extends ExpressionSite>(
  scopes: Iterable<ExpressionScope<Site>>,
  vocabulary: AggregationVocabulary,
) {
  return [...scopes].flatMap(({ bindings, site }) =>
    [...bindings].filter(isExpression).flatMap((binding) =>
      BindingExpression.findUnresolved(binding, vocabulary).map((reference) => ({
        parameterName: binding.parameterName,
        actionProperty: site.propertyName,
        site,
        reference,
        binding,
      })),
    ),
  )
}

const FIELDS = ['kind', 'parameterName', 'expression', 'inlineElements']

const isExpression = (binding: { readonly kind: string }): binding is BindingExpression => binding.kind === 'expression'

function restoreInlineElement(json: unknown): Result<InlineElementMountPath, RestoreError> {
  return Result.flatMap(MountPath.restore(json), (mount) =>
    mount.kind === 'inlineElement'
      ? Result.success(mount)
      : Result.failure(RestoreError.invalidField(['kind'], 'inline element mount path', mount.kind)),
  )
}

/** An alias says nothing to a reader, so the ids of its mount stand in for it. */
function unresolvedTypeText(typeArgument: string, selector: AggregationSelector | undefined): string {
  if (selector?.kind !== 'inlineElement') return typeArgument
  const { host, propertyPath } = selector.mount
  const type = host.kind === 'dependency' ? `${host.firstHopPackageId}/${host.typeId}` : host.typeId
  return [type, ...propertyPath].join('.')
}
