import type { CallSpec, ProgramSpec } from '#cli/dsl/module/definition-types.ts'
import { argumentReader, type InvocationRecord, invocationRecord } from '#cli/dsl/types/transform-arguments.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { type BindingSite, materializeBindingSource } from './binding-sources.ts'
import { runtimeBindings } from './value-bindings.ts'

/** The action of a resource, or of one of its fields, which `parameterName` names. */
export function materializeActionProgram(site: BindingSite, program: ProgramSpec, parameterName: string): StoredRecord {
  switch (program.kind) {
    case 'concrete': {
      const { kind, actionName, requestBindings } = program
      return { kind, actionName, requestBindings: runtimeBindings(site, requestBindings) }
    }
    case 'domainProperty': {
      const { kind, source } = program
      return { kind, ...(source !== undefined && { source: materializeBindingSource(site, source, parameterName) }) }
    }
    case 'transform':
      return { kind: program.kind, invocation: resourceCall(site, program.invocation, parameterName) }
    case 'transformEntries': {
      const { kind, entries } = program
      return { kind, entries: entries.map((entry, index) => resourceCall(site, entry, `${parameterName}[${index}]`)) }
    }
    default:
      return assertNever(program)
  }
}

function resourceCall(site: BindingSite, call: CallSpec, parameterName: string): InvocationRecord {
  const { context, resource } = site
  const readSource = argumentReader(context, (source) =>
    source.kind === 'domainProperty'
      ? { kind: source.kind, source: materializeBindingSource(site, source.source, parameterName) }
      : undefined,
  )
  return invocationRecord(context, call, `resource ${resource.id}, ${parameterName}`, readSource)
}
