import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type { ResourceKeyWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { ExpandedBinding, ExpandedFields, ExpandedProgram } from '#core/deploy/reads/expanded-entry.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'

/** A resource after one step of its build. */
export type EvaluatedStep = {
  readonly expandedBindings: ExpandedBindings
  readonly warnings: readonly ResourceKeyWarning[]
}

type BindingsMapper = (bindings: readonly ExpandedBinding[]) => readonly ExpandedBinding[]

/** Changes what the rows give to the fields of the model. The same object when no row changes. */
export const mapModelBindings = (expanded: ExpandedBindings, map: BindingsMapper): ExpandedBindings =>
  mapFields(expanded, (fields) => withBindings(fields, map(fields.bindings)))

/** The same for the requests of the rows' actions too. */
export function mapMasterDataBindingValues(expanded: ExpandedBindings, map: BindingsMapper): ExpandedBindings {
  const mapProgram = (program: ExpandedProgram | undefined) =>
    program?.kind === 'concrete' ? withMembers(program, { requestBindings: map(program.requestBindings) }) : program
  return mapFields(expanded, (fields) => {
    const { actionProgram, actionPropertyBindings } = fields
    const mapped = withBindings(fields, map(fields.bindings))
    if (actionProgram === undefined && actionPropertyBindings === undefined) return mapped
    const program = mapProgram(actionProgram)
    const groups =
      actionPropertyBindings &&
      mapIfChanged(actionPropertyBindings, (group) => withMembers(group, { program: mapProgram(group.program) }))
    if (program === actionProgram && groups === actionPropertyBindings) return mapped
    return { ...mapped, ...(program && { actionProgram: program }), ...(groups && { actionPropertyBindings: groups }) }
  })
}

const withBindings = <Fields extends ExpandedFields>(fields: Fields, bindings: ExpandedFields['bindings']): Fields =>
  bindings === fields.bindings ? fields : { ...fields, bindings }

/** Marked entries fill nothing and stay as they are. */
function mapFields(
  expanded: ExpandedBindings,
  change: <Fields extends ExpandedFields>(fields: Fields) => Fields,
): ExpandedBindings {
  return expanded.kind === 'unmountedSingleEntry'
    ? withMembers(expanded, { singleEntry: change(expanded.singleEntry) })
    : withMembers(expanded, {
        entries: mapIfChanged(expanded.entries, (entry) =>
          entry.unplacedChildScope || entry.unplacedParentScope ? entry : change(entry),
        ),
      })
}
