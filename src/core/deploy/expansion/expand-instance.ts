import type { ExpandedEntry } from '#core/deploy/reads/expanded-entry.ts'
import type { ParentInstanceOverrides } from '#core/deploy/reads/source-reads/source-read-context.ts'
import type { InstanceResolverRow } from '#core/rows/identity/row-selection.ts'
import type { BindingExpansionContext, RowBindingContext } from './expansion-context.ts'
import type { BindingExpansionWarning } from './expansion-warnings.ts'
import { expandProgramForInstance } from './programs/expand-program.ts'
import { type ExpandedSlot, expandBindingsForInstance } from './slot-bindings.ts'

type ExpandedInstance = {
  readonly entry: ExpandedEntry
  readonly warnings: readonly BindingExpansionWarning[]
}

export const bindingContextForInstance = (
  expansion: BindingExpansionContext,
  row: InstanceResolverRow,
  parentInstanceOverrides?: ParentInstanceOverrides,
): RowBindingContext => ({ expansion, row, parentInstanceOverrides })

/** All that a resource sends for one row below one choice of parent rows. */
export function expandInstance(
  expansion: BindingExpansionContext,
  row: InstanceResolverRow,
  overrides?: ParentInstanceOverrides,
): ExpandedInstance {
  const { resource, groups } = expansion
  const context = bindingContextForInstance(expansion, row, overrides)
  const model = expandBindingsForInstance(context, resource.bindings, 'modelBindings')
  return resource.actionProgram === undefined && groups.length === 0
    ? { entry: { rowId: row.instance.id, bindings: model.bindings, sourceRow: row }, warnings: model.warnings }
    : withActions(context, model)
}

function withActions(context: RowBindingContext, model: ExpandedSlot): ExpandedInstance {
  const { row, parentInstanceOverrides: overrides } = context
  const { groups } = context.expansion
  const root = expandProgramForInstance(context, { kind: 'rootProgram' })
  const properties = groups.map(({ propertyName, slot, context: group }) => ({
    propertyName,
    ...expandProgramForInstance(bindingContextForInstance(group, row, overrides), slot),
  }))
  return {
    entry: {
      rowId: row.instance.id,
      bindings: model.bindings,
      sourceRow: row,
      ...(root.program === undefined ? {} : { actionProgram: root.program }),
      ...(groups.length === 0
        ? {}
        : { actionPropertyBindings: properties.map(({ warnings: _, ...property }) => property) }),
    },
    warnings: [
      ...model.warnings,
      ...root.warnings,
      ...properties.flatMap(({ propertyName, warnings }) => ofActionProperty(propertyName, warnings)),
    ],
  }
}

/** Warnings about the program of an action property name it. */
export const ofActionProperty = (
  actionProperty: string,
  warnings: readonly BindingExpansionWarning[],
): readonly BindingExpansionWarning[] => warnings.map((warning) => ({ ...warning, actionProperty }))
