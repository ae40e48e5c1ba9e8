import { useMemo } from 'react'
import { repairCompositeKeyIds } from '#core/editing/grid/commands/composite-key-repair.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { planCompositeKeyRepair } from '#core/validation/types/composite-key-repair.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useScheduledProjectPackageComputed } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'

/** How many rows of a type have ids that do not follow from its key; rows are looked at beside drawing. */
function useEarlierIdCount(packageId: PackageId, typeId: DomainTypeId): number {
  const { count, peek } = useMemo(() => {
    const counts = new WeakMap<Project, { readonly count: number }>()
    return {
      count: (project: Project, pkg: Package) =>
        cachedCompute(counts, project, () => {
          const plan = planCompositeKeyRepair({ project, pkg, typeId })
          return { count: plan.kind === 'success' ? plan.value.renames.length : 0 }
        }),
      peek: (project: Project) => counts.get(project),
    }
  }, [typeId])
  const computation = useScheduledProjectPackageComputed(packageId, count, { peek, priority: true })
  return computation?.status === 'done' ? computation.value.count : 0
}

type EarlierIdsProps = { packageId: PackageId; typeId: DomainTypeId }

/** After a change of the key the rows keep their ids, until somebody wants new ones. */
export function EarlierIds({ packageId, typeId }: EarlierIdsProps) {
  const t = useTranslate()
  const run = usePackageCommand(packageId)
  const count = useEarlierIdCount(packageId, typeId)
  if (count === 0) return null
  return (
    <StatusAlert
      severity="warning"
      title={t('pages:domainTypeEditor.earlierIds.text', { count })}
      action={{
        label: t('pages:domainTypeEditor.earlierIds.compute'),
        onSelect: () =>
          run(repairCompositeKeyIds(typeId), {
            successMessage: (words) => words('pages:domainTypeEditor.earlierIds.done', { count }),
          }),
        testId: 'compute-ids-anew',
      }}
      testId="earlier-ids"
    />
  )
}
