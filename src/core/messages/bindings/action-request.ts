/*
 * Turns two kinds of problems with actions into translated text. For an issue in a request, the
 * reason is worded first by reasonOf and then set into a sentence that tells the action and the
 * path, as far as they are known. For transforms that block a build, the names are split by
 * whether their package can be edited, and that split picks the text. Wording lives in the message
 * catalog; the code here chooses keys and fills in parameters.
 */
import type { ActionRequestIssue } from '#core/catalog/actions/action-request-issue.ts'
import { formatActionCategory, formatJsonValueTypeLabel } from '#core/messages/labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Translate } from '#core/messages/translator.ts'
import { assertNever } from '#core/values/invariant.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { formatStaticValueReason } from './value-reason.ts'

const KEY = 'pages:actionRequestIssue'

/** What is wrong in the request of an action, and where. */
export function formatActionRequestIssue(t: Translate, issue: ActionRequestIssue): string {
  const { actionName: action } = issue
  const path = ValuePath.format(issue.path)
  // Two choices give four keys: at or atRequest by whether the action is known, each with Root
  // added when the path is empty. An unknown action with an empty path thus uses atRequestRoot.
  const place = action === undefined ? 'atRequest' : 'at'
  return t(path === '' ? `${KEY}.${place}Root` : `${KEY}.${place}`, { action, path, reason: reasonOf(t, issue) })
}

function reasonOf(t: Translate, issue: ActionRequestIssue): string {
  switch (issue.kind) {
    case 'malformedJson':
    case 'unknownAction':
    case 'schemaUnresolved':
    case 'requiredFieldMissing':
      // These kinds need no parameters, and their kind is also the last part of the text key, so
      // renaming one means renaming its message.
      return t(`${KEY}.${issue.kind}`)
    case 'unsupportedBody':
      return t(`${KEY}.unsupportedBody`, { actualType: formatJsonValueTypeLabel(t, issue.actualType) })
    case 'containerInvalid':
      return t(`${KEY}.containerInvalid`, {
        expected: formatJsonValueTypeLabel(t, issue.expected),
        actualType: formatJsonValueTypeLabel(t, issue.actualType),
      })
    case 'valueInvalid':
      // The inner issue is worded on its own and becomes part of this reason, which in turn goes
      // into the sentence of the caller.
      return t(`${KEY}.valueInvalid`, { reason: formatStaticValueReason(t, issue.issue) })
    case 'actionCategoryMismatch':
      return t(`${KEY}.actionCategoryMismatch`, {
        literalAction: issue.literalActionName,
        actualCategory: formatActionCategory(t, issue.actualCategory),
        expectedCategory: formatActionCategory(t, issue.expectedCategory),
      })
    default:
      // Stops compiling when a new kind of issue has no case above.
      return assertNever(issue)
  }
}

/** Action transforms that have errors and keep others from being built. */
export type ActionTransformCompilationRefusal = {
  readonly transforms: readonly {
    readonly packageName: string
    readonly transformName: string
    readonly inReadOnlyDependency: boolean
  }[]
}

/**
 * satisfies checks each entry against the known text keys, while as const keeps the literal types.
 */
export const ACTION_TRANSFORM_COMPILATION_REFUSAL_KEYS = {
  editable: 'validation:actionTransformCompilationRefusal.editable',
  mixed: 'validation:actionTransformCompilationRefusal.mixed',
  dependency: 'validation:actionTransformCompilationRefusal.dependency',
} as const satisfies Readonly<Record<string, TextKey>>

export function formatActionTransformCompilationRefusal(
  t: Translate,
  { transforms }: ActionTransformCompilationRefusal,
): string {
  // Keeps the order of the transforms and writes each as package::transform, so equal names in two
  // packages stay distinct.
  const namesOf = (isReadOnly: boolean): readonly string[] =>
    transforms
      .filter(({ inReadOnlyDependency }) => inReadOnlyDependency === isReadOnly)
      .map(({ packageName, transformName }) => `${packageName}::${transformName}`)
  const editable = namesOf(false)
  const dependency = namesOf(true)
  const otherGroups = editable.length === 0 ? 'dependency' : 'mixed'
  // No dependency entries gives editable, also for an empty list; only dependency entries gives
  // dependency; one of each gives mixed. Both name lists are passed in each case.
  return t(ACTION_TRANSFORM_COMPILATION_REFUSAL_KEYS[dependency.length === 0 ? 'editable' : otherGroups], {
    transforms: NameList.format(t, editable),
    dependencyTransforms: NameList.format(t, dependency),
  })
}
