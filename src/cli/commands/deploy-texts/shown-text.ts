import type { WarningRowSource } from '#core/deploy/reads/read-warnings.ts'
import { shownValue } from '#core/messages/shown-value.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { diagnosticTypeLabelText } from '#core/model/canonical-types/type-labels.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import type { TypeReference } from '#core/rows/identity/instance-view.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

const MAX_LISTED_NAMES = 5

/** What went wrong and what to do, and the rows in which it did. */
export type DeployFinding = {
  readonly text: string
  readonly rows?: readonly string[]
  /** The resource at fault, where it is known more closely than by the warning. */
  readonly resourceId?: MasterDataResourceId | undefined
}

/** One line for each text; the rows that share it stand behind it. */
export function findingLines(findings: readonly DeployFinding[]): readonly string[] {
  const rowsByText = new Map<string, Set<string>>()
  for (const { text, rows = [] } of findings) {
    const known = rowsByText.get(text) ?? new Set()
    for (const row of rows) known.add(row)
    rowsByText.set(text, known)
  }
  return [...rowsByText].map(([text, rows]) => (rows.size === 0 ? text : `${text}. Rows: ${nameList([...rows])}`))
}

/** The first ones, and how many more there are. */
export function nameList(names: readonly string[]): string {
  const listed = names.slice(0, MAX_LISTED_NAMES).join(', ')
  const others = names.length - MAX_LISTED_NAMES
  return others > 0 ? `${listed} and ${others} more` : listed
}

/** Templates hold secrets; what is printed does not. */
export const valueText = (fieldName: string, value: unknown): string => shownValue(value, [fieldName])

/** "requiredFieldBlank" as "required field blank". */
export const codeWords = (code: string): string => code.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)

export const typeText = ({ label }: TypeReference): string => diagnosticTypeLabelText(label)

export const modelText = ({ service, modelName }: KvxResourceLocation): string => `${service} ${modelName}`

/** A resource as its folder is called; keys of references also hold packages and kinds. */
export const resourceKeyText = (key: string): string => ResourceRef.fromKey(key)?.resourceId ?? key

export const rowSourceText = (source: WarningRowSource): string =>
  source.kind === 'ordinary' ? typeText(source.domainType) : source.schemaName

export const withholdersText = (packages: readonly WithholdingPackage[]): string =>
  packages.length === 0 ? 'is not sent' : `is kept back by ${packages.map(({ packageName }) => packageName).join(', ')}`

type FieldOfReport = {
  readonly parameterName: string
  readonly actionProperty?: string
  readonly viaArguments?: readonly string[]
}

/** The field that a report is about, down to the argument of a transform. */
export function fieldText({ parameterName, actionProperty, viaArguments = [] }: FieldOfReport): string {
  const field = parameterName === ACTION_PROGRAM_PATH ? 'the action' : `"${parameterName}"`
  const owner = actionProperty === undefined ? '' : ` of "${actionProperty}"`
  const argument = viaArguments.length === 0 ? '' : ` (argument ${viaArguments.join(' > ')})`
  return `${field}${owner}${argument}`
}
