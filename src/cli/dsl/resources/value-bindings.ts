/*
 * Turns the binding records of a resource into the bindings that are stored. A record is flattened
 * into pairs of parameter name and directive, each directive is checked against the kinds allowed
 * for the resource, and then its value, source or expression is converted. The two exported
 * functions differ only in the kinds they refuse and in the wording of the error. A refused
 * binding is reported and left out, while the others are still converted.
 */
import type { BindingRecord, Directive } from '#cli/dsl/module/definition-types.ts'
import { storedValue } from '#cli/dsl/types/stored-values.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { flattenBindingRecord } from './binding-records.ts'
import { type BindingSite, materializeBindingSource } from './binding-sources.ts'
import { rewriteExpressionNames } from './expression-names.ts'

/** What master data, and the requests of its actions, take in a field. */
export const runtimeBindings = (site: BindingSite, record: BindingRecord | undefined): readonly StoredRecord[] =>
  bindingsOf(site, record, (directive) => directive.kind !== 'domainPropertyKey', 'here')

/** What the fields of player data take. Nobody has resources to take keys from, or a request to fill, for them. */
export const userDataBindings = (site: BindingSite, record: BindingRecord | undefined): readonly StoredRecord[] =>
  bindingsOf(site, record, ({ kind }) => kind !== 'resourceKey' && kind !== 'placeholder', 'on user-data resources')

function bindingsOf(
  site: BindingSite,
  record: BindingRecord | undefined,
  isAllowed: (directive: Directive) => boolean,
  where: string,
): readonly StoredRecord[] {
  const { context } = site
  return flattenBindingRecord(context, record).flatMap(({ parameterName, directive }) => {
    // Undefined stands for a kind refused here as well as for one that bindingFields does not
    // know; both get the message below.
    const fields = isAllowed(directive) ? bindingFields(site, directive, parameterName) : undefined
    // The comparison is by identity. "skip" and "resourceKey" give an empty object too, but a new
    // one, so they are kept as just kind and parameterName.
    if (fields !== undefined) return fields === DROPPED ? [] : [{ kind: directive.kind, parameterName, ...fields }]
    const problem = `"${parameterName}": "${directive.kind}" binding is not valid ${where}`
    context.errors.push({ kind: 'invalidBindingValue', context: problem })
    return []
  })
}

/** Stands for a binding that was told and left out. */
const DROPPED: StoredRecord = {}

/**
 * Gives what is stored beside kind and parameterName. DROPPED means that the error has been pushed
 * here, undefined that the caller has to push it.
 */
function bindingFields(site: BindingSite, directive: Directive, parameterName: string): StoredRecord | undefined {
  const { context } = site
  switch (directive.kind) {
    case 'static':
      return { value: storedValue(context, directive.value, `"${parameterName}"`) }
    case 'domainProperty':
      return { source: materializeBindingSource(site, directive.source, parameterName) }
    case 'domainProperties':
      return { sources: directive.sources.map((source) => materializeBindingSource(site, source, parameterName)) }
    case 'domainPropertyKey': {
      const { source, suffix } = directive
      if (suffix !== '') return { source: materializeBindingSource(site, source, parameterName), suffix }
      const problem = `"${parameterName}": domainPropertyKey requires a non-empty suffix`
      context.errors.push({ kind: 'invalidBindingValue', context: problem })
      // Returning undefined would make the caller add a second error for the same binding.
      return DROPPED
    }
    case 'expression':
      // The rewritten expression is spread whole into the binding, so its fields sit next to kind
      // and parameterName.
      return rewriteExpressionNames(context, directive.expression)
    case 'placeholder':
      return { value: directive.value }
    case 'skip':
    case 'resourceKey':
      return {}
    default:
      return undefined
  }
}
