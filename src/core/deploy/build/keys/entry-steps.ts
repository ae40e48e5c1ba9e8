import type { ResourceKeyWarning } from '#core/deploy/build/build-warnings.ts'
import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import type {
  ExpandedBinding,
  ExpandedEntry,
  ExpandedFields,
  ExpandedProgram,
} from '#core/deploy/reads/expanded-entry.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'

/** A resource after one step of its build. */
export type EvaluatedStep = {
  readonly expandedBindings: ExpandedBindings
  readonly warnings: readonly ResourceKeyWarning[]
}

type BindingsMapper = (bindings: readonly ExpandedBinding[]) => readonly ExpandedBinding[]

/** Changes what the rows give to the fields of the model. The same object when no row changes. */
export const mapModelBindings = (expanded: ExpandedBindings, map: BindingsMapper): ExpandedBindings =>
  mapFields(expanded, (fields) => ({ bindings: map(fields.bindings) }))

/** The same for the requests of the rows' actions too. */
export function mapMasterDataBindingValues(expanded: ExpandedBindings, map: BindingsMapper): ExpandedBindings {
  const mapProgram = (program: ExpandedProgram | undefined) =>
    program?.kind === 'concrete' ? withMembers(program, { requestBindings: map(program.requestBindings) }) : program
  return mapFields(expanded, ({ bindings, actionProgram, actionPropertyBindings: groups }) => ({
    bindings: map(bindings),
    ...(actionProgram && { actionProgram: mapProgram(actionProgram) }),
    ...(groups && {
      actionPropertyBindings: mapIfChanged(groups, (group) =>
        withMembers(group, { program: mapProgram(group.program) }),
      ),
    }),
  }))
}

/** Marked entries fill nothing and stay as they are. */
function mapFields(
  expanded: ExpandedBindings,
  change: (fields: ExpandedFields) => Partial<ExpandedFields>,
): ExpandedBindings {
  return expanded.kind === 'unmountedSingleEntry'
    ? withMembers(expanded, { singleEntry: withMembers(expanded.singleEntry, change(expanded.singleEntry)) })
    : withMembers(expanded, {
        entries: mapIfChanged(expanded.entries, (entry) =>
          entry.unplacedChildScope || entry.unplacedParentScope
            ? entry
            : withMembers<ExpandedEntry>(entry, change(entry)),
        ),
      })
}
