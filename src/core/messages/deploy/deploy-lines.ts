import type { RowPlace } from '#core/deploy/template/preflight/row-places.ts'
import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { placedRowsText, placeText, type ShownAround } from '#core/messages/findings/finding-places.ts'
import { findingText, mendableText, unknownNameOf } from '#core/messages/findings/finding-text.ts'
import { type FindingText, textLine } from '#core/messages/findings/wording-table.ts'
import { refusalsOf, remarksOf } from '#core/project-report/refusals.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import type { DeployFault, DeployFaultSource } from '#core/validation/deployment/deploy-fault.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { wordReportedFault } from './fault-words.ts'

/** One fault of what a package sends, with all rows that have it. */
export type DeployLine = {
  /** The same for the same fault as long as the language and all names stay. */
  readonly key: string
  readonly tier: ValidationTier
  /** What is wrong, and what to do about it. */
  readonly text: string
  /** Without the row. */
  readonly place: FindingPlace
  readonly rows: readonly DeployLineRow[]
  /** What the pages tell of it: the way leads where they lead. */
  readonly finding?: Fault | undefined
}

type DeployLineRow = { readonly id: string; readonly place: FindingPlace }

export type DeployLines = {
  /** Why the package must not be sent. */
  readonly blocking: readonly DeployLine[]
  /** What is left out on purpose, or may not arrive as it is meant. */
  readonly others: readonly DeployLine[]
}

/** What is wrong with the prepared template of a package. */
export function deployLines(
  preparation: DeployTemplatePreparation,
  built: DeployedPackage,
  names: FindingNames,
): DeployLines {
  return {
    blocking: faultLines(refusalsOf(built), names),
    others: faultLines(remarksOf(preparation, built), names),
  }
}

/** Faults that read alike in one place are one line. A row that has only a warning stands in no line of errors. */
export function faultLines(faults: readonly DeployFault[], names: FindingNames): readonly DeployLine[] {
  const misspelt = new Set(faults.flatMap((fault) => meantPlace(fault, names)))
  const lines = new Map<string, JoinedFaults>()
  for (const { source, tier, rows, place } of faults) {
    const where = placeText(place, names, 'project')
    if (misspelt.has(where)) continue
    const text = textLine(faultText(source, place, names), names.t)
    const errorKey = `error ${where} ${text}`
    const key = `${tier} ${where} ${text}`
    const finding = source.kind === 'finding' ? source.finding : undefined
    const line: DeployLine = { key, tier, text, place, rows: [], finding }
    const found = entryOf(lines, key, () => ({ line, errorKey, rows: new Map() }))
    for (const row of rows) entryOf(found.rows, rowKeyOf(row), () => ({ id: row.inside.instanceId, place: row }))
  }
  return Array.from(lines.values()).flatMap(({ line, errorKey, rows }) => {
    const error = line.key === errorKey ? undefined : lines.get(errorKey)
    const untold = Array.from(rows).flatMap(([key, row]) => (error?.rows.has(key) ? [] : [row]))
    return error !== undefined && untold.length === 0 ? [] : [{ ...line, rows: untold }]
  })
}

type JoinedFaults = {
  readonly line: DeployLine
  /** Of the errors that say the same there. */
  readonly errorKey: string
  readonly rows: Map<string, DeployLineRow>
}

/** A field or an argument is not missing where it only stands under a misspelt name. */
function meantPlace({ source, place }: DeployFault, names: FindingNames): readonly string[] {
  const { subject, inside } = place
  const argument = source.kind === 'finding' ? unknownNameOf(source.finding) : undefined
  const meantArgument = argument && names.nearest(place, argument)?.name
  if (meantArgument !== undefined && inside?.kind === 'field') {
    return [placeText({ subject, inside: { ...inside, argument: meantArgument } }, names, 'project')]
  }
  const isOfField = inside?.kind === 'field' || inside?.kind === 'output'
  const parameterName = isOfField ? names.nearest(place)?.name : undefined
  if (!isOfField || parameterName === undefined) return []
  return [placeText({ subject, inside: { ...inside, parameterName } }, names, 'project')]
}

/** Rows of two packages may share an id. */
const rowKeyOf = ({ inside: { rowKey, instanceId } }: RowPlace): string => rowKey ?? `/${instanceId}`

const faultText = (source: DeployFaultSource, place: FindingPlace, names: FindingNames): FindingText =>
  source.kind === 'finding'
    ? findingText(source.finding, names)
    : mendableText(wordReportedFault(source, names), place, names)

/** The whole line, as far as its place is not shown around it. */
export function deployLineText({ place, text, rows }: DeployLine, names: FindingNames, shown: ShownAround): string {
  const listed = names.list(rows.map(({ id }) => id))
  return placedRowsText(placeText(place, names, shown), text, listed, names.t)
}
