import { useEffect, useMemo } from 'react'
import { DiagnosticIndex } from '#core/editing/grid/diagnostic-index.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import {
  cachedInstanceValidation,
  judgeInstancesInSteps,
  type RowsValidation,
} from '#core/validation/instances/instance-validation.ts'
import { disputedCells } from '#core/validation/types/unsent-rows.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { pageStateOf } from '#ui/shell/workspace/page-state.ts'

/** The rows of a type as one package writes them. */
export type JudgedRows = { readonly project: Project; readonly pkg: Package; readonly type: PackageTypeKey }

export type RowFindings = Pick<RowsValidation, 'typeIssue'> & {
  readonly index: DiagnosticIndex<GradedCellError>
  readonly errors: readonly GradedCellError[]
}

const textOf = ({ pkg, type }: Omit<JudgedRows, 'project'>): string => `${pkg.id}/${PackageTypeKey.toKeyString(type)}`

const judgements = new WeakMap<Project, Map<string, RowFindings>>()
const findingsOfValidations = new WeakMap<RowsValidation, RowFindings>()

/** After an edit this takes less than painting the cell, because only what changed is judged. */
export const judgeRows = ({ project, pkg, type }: JudgedRows): RowFindings =>
  cachedComputeTwoLevel(judgements, project, textOf({ pkg, type }), () => {
    const { catalog } = useCatalogStore.getState()
    const validation = cachedInstanceValidation({ project, catalog, pkg, type })
    const disputed = disputedCells(requirePackageRevision(project, pkg), type)
    return disputed.length === 0
      ? cachedCompute(findingsOfValidations, validation, findingsOf)
      : findingsOf({ ...validation, errors: [...validation.errors, ...disputed] })
  })

const findingsOf = ({ errors, typeIssue }: RowsValidation): RowFindings => ({
  index: new DiagnosticIndex(errors),
  errors,
  ...(typeIssue && { typeIssue }),
})

/** The first time takes longer than a frame. */
async function judgeInSlices(rows: JudgedRows): Promise<void> {
  await inSlices(judgeInstancesInSteps({ ...rows, catalog: useCatalogStore.getState().catalog }))
  judgeRows(rows)
}

const judgedRows = ({ project, ...rows }: JudgedRows): RowFindings | undefined =>
  judgements.get(project)?.get(textOf(rows))

export const wereRowsJudged = (rows: JudgedRows | undefined): boolean =>
  rows !== undefined && judgedRows(rows) !== undefined

const NOT_JUDGED: RowFindings = { index: new DiagnosticIndex<GradedCellError>([]), errors: [] }

/** What is wrong with the rows; after an edit elsewhere, what was wrong before, until they are judged again. */
export function useRowFindings(tabId: string, { project, pkg, type }: JudgedRows): RowFindings {
  const rows = useMemo((): JudgedRows => ({ project, pkg, type }), [project, pkg, type])
  const computation = useScheduledComputation(rows, judgeInSlices, { peek: judgedRows, priority: true })
  const findings = computation?.status === 'done' ? computation.value : undefined
  const last = pageStateOf(tabId, `rows.findings.${textOf(rows)}`, NOT_JUDGED)
  useEffect(() => {
    if (findings !== undefined) last.setState({ value: findings })
  }, [findings, last])
  return findings ?? last.getState().value
}
