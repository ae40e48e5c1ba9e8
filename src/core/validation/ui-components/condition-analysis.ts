/*
 * Judges the condition of a component item and finds out how each of its comparisons compares.
 * `analyzeCondition` flattens the condition into tests with their slots, checks that every operand
 * and every row above can be reached, and goes on to the comparisons once nothing is missing. The
 * result is either a map from comparison to its type or a list of issues, cut down to those of the
 * most basic kind. The functions hold no state between calls and read everything from the given
 * context.
 */
import type { UiComparisonCondition, UiCondition } from '#core/model/ui-components/condition.ts'
import { placedTestsOf, UiSlot } from '#core/model/ui-components/item-slots.ts'
import type { UiValueSource } from '#core/model/ui-components/value-source.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import {
  type ComparisonIssue,
  type ComparisonSide,
  type ComparisonType,
  checkLocalizedTextComparison,
  resolveComparison,
} from './comparison-types.ts'
import type { UiComponentContext } from './component-context.ts'
import type { ComparisonIssueKind, UiItemIssue } from './item-issue.ts'
import { UiSourcePolicy } from './source-policy.ts'
import { checkForeignRowSource, checkRowElementCondition } from './wired-sources.ts'

/**
 * The keys are the comparison objects themselves, so a lookup needs the very object from the
 * analyzed condition; an equal copy finds nothing.
 */
export type ComparisonTypes = ReadonlyMap<UiComparisonCondition, ComparisonType>

type PlacedSource = { readonly slot: string; readonly source: UiValueSource }
type PlacedComparison = { readonly slot: string; readonly comparison: UiComparisonCondition }

/** How each comparison compares, or why the condition cannot be judged. What is gone hides all that follows from it. */
export function analyzeCondition(
  condition: UiCondition,
  context: UiComponentContext,
): Result<ComparisonTypes, readonly UiItemIssue[]> {
  const tests = placedTestsOf(condition)
  const sources = tests.flatMap(({ slot, test }): readonly PlacedSource[] => {
    // A test of this kind has no operands to check here. Its own source and list go through
    // `rowElementIssue` below.
    if (test.kind === 'rowElement') return []
    return test.kind === 'truthy'
      ? [{ slot: UiSlot.below(slot, 'source'), source: test.source }]
      : [
          { slot: UiSlot.below(slot, 'lhs'), source: test.lhs },
          { slot: UiSlot.below(slot, 'rhs'), source: test.rhs },
        ]
  })
  const comparisons = tests.flatMap(({ slot, test }) =>
    test.kind === 'comparison' ? [{ slot, comparison: test }] : [],
  )
  const rowElements = tests.flatMap(({ slot, test }): readonly UiItemIssue[] => {
    const issue = test.kind === 'rowElement' ? rowElementIssue(test, context) : undefined
    return issue ? [{ kind: 'rowElementUnreachable', slot, issue }] : []
  })
  // `flatMap` drops the empty list that stands for an operand without issue, so what remains is
  // just the issues, in the order of the slots.
  const operands = sources.flatMap((placed) => operandIssue(placed, context) ?? [])
  // The order of the two lists decides: operand issues hide row issues, and either of them keeps
  // the comparisons from being resolved. `resolveConditionComparisons` can therefore rely on each
  // property operand being present.
  const failure = [operands, rowElements].find((issues) => issues.length > 0)
  return failure ? Result.failure(failure) : resolveConditionComparisons(comparisons, context)
}

function operandIssue(
  { slot, source }: PlacedSource,
  { owner, companionOf }: UiComponentContext,
): UiItemIssue | undefined {
  if (source.kind === 'foreignRow') {
    const issue = checkForeignRowSource(source, companionOf(source.sourceDomainTypeId))
    return issue && { kind: 'foreignRowUnreachable', slot, issue }
  }
  if (source.kind === 'property') {
    const property = owner.properties.byId.get(source.propertyId)
    if (property === undefined) return { kind: 'unresolvedPropertySource', slot, propertyId: source.propertyId }
    // The game has no values for actions.
    if (PropertyType.isAction(property.type)) return { kind: 'sourceUnfit', slot }
  }
  // An operand that is still unset raises no issue here. Any other kind has to be listed in the
  // policy.
  return source.kind === 'unset' || UiSourcePolicy.operandKinds.includes(source.kind)
    ? undefined
    : { kind: 'sourceUnfit', slot }
}

const rowElementIssue = (
  test: Parameters<typeof checkRowElementCondition>[0],
  { owner, rowElementTarget, ownerOf }: UiComponentContext,
) =>
  checkRowElementCondition(
    test,
    { name: owner.name, parent: rowElementTarget() },
    test.source && Result.valueOrUndefined(ownerOf(test.source)),
  )

/** Types that cannot be compared hide values that do not fit. */
const PRIORITIES: Readonly<Record<ComparisonIssueKind, number>> = {
  incomparableLocalizedText: 0,
  incomparableValue: 0,
  incompatibleRelationalOperand: 1,
  nonNumericEqualityLiteral: 2,
  nonBooleanEqualityLiteral: 2,
  outOfRangeIntegerLiteral: 2,
}

/** The same fault of the same operand is told once. */
function resolveConditionComparisons(
  comparisons: readonly PlacedComparison[],
  context: UiComponentContext,
): Result<ComparisonTypes, readonly UiItemIssue[]> {
  // Gives nothing for literals and other sources without a property, so the comparison rules must
  // cope with an unknown type.
  const typeOf = (source: UiValueSource): PropertyType | undefined => propertyOf(source, context)?.type
  const types = new Map<UiComparisonCondition, ComparisonType>()
  const issues = new Map<string, UiItemIssue & { readonly kind: ComparisonIssueKind }>()
  for (const { slot, comparison } of comparisons) {
    // Localized texts come first, because a finding there replaces the general rules for this
    // comparison. Both outcomes are brought into the same list form.
    const localized = checkLocalizedTextComparison(comparison, typeOf)
    const typed = localized ? Result.failure([localized]) : resolveComparison(comparison, typeOf)
    if (typed.kind === 'success') {
      types.set(comparison, typed.value)
      continue
    }
    // Its words name both sides.
    const [issue] = typed.error
    if (issue === undefined) continue
    // The other operand is left out of the key. `code gt power` and `code gt 1` both blame `code`
    // on the left, so they share a key, and the second overwrites the slot and name of the first.
    const key = JSON.stringify([issue.kind, comparison.operator, issue.side, comparison[issue.side]])
    issues.set(key, issueAt({ slot, comparison }, issue, context))
  }
  // One bad comparison fails the whole condition, and the types found for the others are dropped
  // with it.
  if (issues.size === 0) return Result.success(types)
  const found = [...issues.values()]
  // A lower number is more basic. With priorities 2, 1 and 1 the minimum is 1, and the issue with
  // 2 is left out. The list is not empty here, so the minimum is a real priority.
  const first = Math.min(...found.map(({ kind }) => PRIORITIES[kind]))
  return Result.failure(found.filter(({ kind }) => PRIORITIES[kind] === first))
}

const propertyOf = (source: UiValueSource, { owner, companionOf }: UiComponentContext) => {
  if (source.kind === 'property') return owner.properties.byId.get(source.propertyId)
  if (source.kind !== 'foreignRow') return undefined
  return companionOf(source.sourceDomainTypeId)?.properties.byId.get(source.propertyId)
}

function issueAt({ slot, comparison }: PlacedComparison, { kind, side }: ComparisonIssue, context: UiComponentContext) {
  const other: ComparisonSide = side === 'lhs' ? 'rhs' : 'lhs'
  // A literal is shown as text, so `5` becomes `"5"` and null becomes `"null"`. A source without a
  // property is shown as an empty name.
  const nameOf = (source: UiValueSource) =>
    source.kind === 'literal' ? String(source.value) : (propertyOf(source, context)?.name ?? '')
  return {
    kind,
    slot: UiSlot.below(slot, side),
    operator: comparison.operator,
    side,
    value: nameOf(comparison[side]),
    name: nameOf(comparison[other]),
  }
}
