import { isActionFieldsModel } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type {
  ExpandedActionProperty,
  ExpandedBinding,
  ExpandedFields,
  ExpandedProgram,
} from '#core/deploy/reads/expanded-entry.ts'
import { ACTION_REQUEST_FIELD } from '#core/model/bindings/action-program.ts'
import { type ActionValueMember, assessActionValue } from '#core/transforms/requests/action-values.ts'
import type { ActionValueIssue } from '#core/transforms/requests/request-issues.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { normalizeStructuredValue } from '#core/values/json/structured-value.ts'
import { BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import { rowValueOf } from './sent-bindings.ts'

type EvaluatedProgram = Extract<ExpandedProgram, { readonly kind: 'evaluated' }>

const ACTION_FIELD = BindingParameterPath.trusted('action')
const REQUEST_FIELD = BindingParameterPath.trusted(ACTION_REQUEST_FIELD)

/** The places of a binding's value that the client fills in, seen from what holds the binding's field. */
export const runtimePathsOf = ({ parameterName, runtimePaths = [] }: ExpandedBinding): readonly ValuePath[] => {
  if (runtimePaths.length === 0) return runtimePaths
  const place = ValuePath.fromPropertyPath(PropertyPath.fromBindingParameterPath(parameterName))
  return runtimePaths.map((path) => [...place, ...path])
}

/** The action as the value that a field takes. */
export function projectExpandedActionProgram(program: ExpandedProgram): EvaluatedProgram {
  if (program.kind === 'evaluated') return program
  const { actionName: action, requestBindings } = program
  const request = normalizeStructuredValue(rowValueOf(requestBindings), 'the request of an action')
  const runtimePaths = requestBindings.flatMap(runtimePathsOf).map((path) => [ACTION_REQUEST_FIELD, ...path])
  return {
    kind: 'evaluated',
    value: { action, [ACTION_REQUEST_FIELD]: request },
    ...(runtimePaths.length === 0 ? {} : { runtimePaths }),
  }
}

/** What the program of an action property gives to its field. */
export function projectActionGroup(
  { propertyName, program }: ExpandedActionProperty,
  takesList: boolean,
): ExpandedBinding {
  const parameterName = BindingParameterPath.trusted(propertyName)
  if (program === undefined) return { parameterName, value: takesList ? [] : {} }
  const { value, runtimePaths = [] } = projectExpandedActionProgram(program)
  const isOneOfList = takesList && !isStaticList(value)
  const paths = isOneOfList ? runtimePaths.map((path) => [0, ...path]) : runtimePaths
  return {
    parameterName,
    value: isOneOfList ? [value] : value,
    ...(paths.length === 0 ? {} : { runtimePaths: paths }),
  }
}

/** Gives the actions of action properties to their fields. Marked entries fill nothing. */
export function projectActionPropertyBindings(expanded: ExpandedBindings, model: ModelCatalog): ExpandedBindings {
  if (expanded.kind === 'unmountedSingleEntry') {
    return { ...expanded, singleEntry: injectActionPropertyEntry(expanded.singleEntry, model) }
  }
  const hasGroups = expanded.entries.some(({ actionPropertyBindings }) => actionPropertyBindings !== undefined)
  if (!hasGroups) return expanded
  return { ...expanded, entries: mapIfChanged(expanded.entries, (entry) => injectActionPropertyEntry(entry, model)) }
}

function injectActionPropertyEntry<Entry extends ExpandedFields>(entry: Entry, model: ModelCatalog): Entry {
  const { actionPropertyBindings: groups, bindings } = entry
  if (groups === undefined) return entry
  const takesList = (name: string) => (model.getProperty(name)?.parsedType.depth ?? 0) > 0
  const ofGroups = groups.map((group) => projectActionGroup(group, takesList(group.propertyName)))
  return { ...entry, bindings: [...bindings, ...ofGroups], actionPropertyBindings: undefined }
}

type LoweredActionElements<Entry> = {
  /** One for each action; none when one of them is no action. */
  readonly entries: readonly Entry[]
  readonly issues: readonly ActionValueIssue[]
}

/** A resource that is an action itself has one element for each action of a row. */
export function lowerActionElementEntries<Entry extends ExpandedFields>(
  entry: Entry,
  model: ModelCatalog | undefined,
): LoweredActionElements<Entry> {
  const { actionProgram } = entry
  if (actionProgram === undefined || !isActionFieldsModel(model)) return { entries: [entry], issues: [] }
  const { value, runtimePaths = [] } = projectExpandedActionProgram(actionProgram)
  const members = assessActionValue({ value, runtimePaths, representation: 'binding' })
  const issues = members.flatMap((member) => (member.kind === 'invalid' ? [member.issue] : []))
  if (issues.length > 0) return { entries: [], issues }
  return {
    entries: members.map((member, index) => {
      const place = isStaticList(value) ? [index] : []
      const bindings = [
        ...entry.bindings,
        ...materializedActionBindings(member, ValuePath.relativeTo(place, runtimePaths)),
      ]
      return { ...entry, bindings, actionProgram: undefined }
    }),
    issues,
  }
}

/** The two fields of an action's model. A text is the name of an action without a request. */
function materializedActionBindings(
  { value }: ActionValueMember,
  runtimePaths: readonly ValuePath[],
): readonly ExpandedBinding[] {
  if (!isStaticObject(value)) return [{ parameterName: ACTION_FIELD, value }]
  const bindingOf = (parameterName: BindingParameterPath, member: StaticValue | undefined) => {
    const inside = ValuePath.relativeTo([parameterName], runtimePaths)
    const paths = inside.length === 0 ? {} : { runtimePaths: inside }
    return member === undefined ? [] : [{ parameterName, value: member, ...paths }]
  }
  return [...bindingOf(ACTION_FIELD, value.action), ...bindingOf(REQUEST_FIELD, value[ACTION_REQUEST_FIELD])]
}
