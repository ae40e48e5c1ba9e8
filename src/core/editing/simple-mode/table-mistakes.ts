import { placeOfRow, type RowPlace } from '#core/deploy/template/preflight/row-places.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageReport } from '#core/project-report/package-report.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { type DeployFault, faultsOfFindings } from '#core/validation/deployment/deploy-fault.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type SimpleTableGroup, tablesIn } from './simple-tables.ts'

/** Something to correct in a table before the game is published, or written for Unity. */
export type TableMistake = {
  /** Of the table. */
  readonly key: string
  readonly finding: Finding
  /** The first row of the team that has it; nothing for a column. */
  readonly row: RowPlace | undefined
}

/** What the tables of a game show as wrong. */
export type TableMistakes = {
  /** How many rows of the team have errors, by the key of their table. */
  readonly mistakes: ReadonlyMap<string, number>
  /** Keys of tables with a column that is wrong or half done. */
  readonly wrongColumns: ReadonlySet<string>
  /** Table by table as they are listed, in each its rows before its columns. */
  readonly mistakesInOrder: readonly TableMistake[]
}

/** Rows count one by one, and columns once for all of the table. */
export const mistakeCountOf = (
  { mistakes, wrongColumns }: Pick<TableMistakes, 'mistakes' | 'wrongColumns'>,
  key: string,
): number => (mistakes.get(key) ?? 0) + (wrongColumns.has(key) ? 1 : 0)

type Reports = readonly Pick<PackageReport, 'subjects' | 'findingsOf'>[]

export function tableMistakesOf(
  project: Project,
  reports: Reports,
  groups: readonly SimpleTableGroup[],
): TableMistakes {
  const found = reports.flatMap(({ subjects, findingsOf }) =>
    subjects.flatMap(findingsOf).flatMap((finding) => {
      const [fault] = finding.tier === 'error' ? faultsOfFindings([finding]) : []
      return (fault && placesInTables(project, fault).map((place) => ({ ...place, finding }))) ?? []
    }),
  )
  const byTable = Map.groupBy(found, ({ key }) => key)
  return {
    mistakes: new Map(Array.from(byTable, ([key, ofTable]) => [key, new Set(ofTable.flatMap(rowsOf)).size])),
    wrongColumns: new Set(found.flatMap(({ key, rows }) => (rows.length === 0 ? [key] : []))),
    mistakesInOrder: tablesIn(groups).flatMap(({ key }) => {
      const ofTable = byTable.get(key) ?? []
      const inRows = ofTable.filter(({ rows }) => rows.length > 0)
      const inColumns = ofTable.filter(({ rows }) => rows.length === 0)
      return [...inRows, ...inColumns].map(({ finding, rows: [row] }) => ({ key, finding, row }))
    }),
  }
}

const rowsOf = ({ rows }: PlaceInTable): readonly string[] =>
  rows.map(({ subject, inside }) => `${subject.packageId}/${inside.rowKey ?? `|${inside.instanceId}`}`)

/** Where people correct a fault without any code: in rows, or else in a column. */
type PlaceInTable = {
  /** Of the table. */
  readonly key: string
  readonly rows: readonly RowPlace[]
}

/** Empty for what no table of the team shows. */
export function placesInTables(project: Project, fault: DeployFault): readonly PlaceInTable[] {
  const byTable = Map.groupBy(teamRowsOf(project, fault), ({ rowType }) => PackageTypeKey.toKeyString(rowType))
  if (byTable.size > 0) return Array.from(byTable, ([key, rows]) => ({ key, rows }))
  const { subject, inside } = fault.place
  if (subject.kind !== 'domainType' || inside?.kind !== 'property' || !isOfTeam(project, subject.packageId)) return []
  const { pkg } = requirePackage(project, subject.packageId)
  const type = project.typeIndex.resolvedTypeInPackage(pkg, subject.domainTypeId)?.canonicalType
  return type === undefined ? [] : [{ key: PackageTypeKey.toKeyString(type), rows: [] }]
}

const isOfTeam = (project: Project, packageId: PackageId): boolean =>
  project.getPackage(packageId)?.isEditable !== false

function teamRowsOf(project: Project, { rows, place: { inside, rowType } }: DeployFault): readonly RowPlace[] {
  if (rows.length > 0) return rows.filter(({ subject }) => isOfTeam(project, subject.packageId))
  if (inside?.kind !== 'cell' || rowType === undefined) return []
  // What is told of a row as a whole may stand in the package of its type, where nobody can correct it.
  const composed = composeProjectRows(project, rowType)
  const row =
    composed.kind === 'unresolved'
      ? undefined
      : composed.composition.rows.find(({ instance }) => instance.id === inside.instanceId)
  if (row === undefined || !isOfTeam(project, row.authorPackageId)) return []
  return [placeOfRow(project, { packageId: row.authorPackageId, rowKey: row.instance.rowKey }) ?? []].flat()
}
