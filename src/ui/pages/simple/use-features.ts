import { useEffect, useState } from 'react'
import { dependencyChangeOf } from '#core/editing/packages/dependency-change.ts'
import type { Feature, FeatureIndex } from '#core/editing/packages/feature-catalog.ts'
import { planUpdate } from '#core/editing/packages/feature-sources.ts'
import { planUpdatable, withUpdatedFeature } from '#core/editing/packages/feature-updates.ts'
import { simpleHostOf } from '#core/editing/simple-mode/simple-tables.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { showError, showSuccess, showWarning } from '#ui/kit/notices/toasts.tsx'
import { updateDependency } from '#ui/pages/package/overview/dependency-changes.ts'
import { addFeature } from '#ui/pages/packages/add/add-feature.ts'
import { showAdditionWarnings } from '#ui/pages/packages/add/show-warnings.tsx'
import { useExclusiveAsync } from '#ui/shell/hooks/use-exclusive-async.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { loadPackages } from '#ui/shell/registry/package-load-reply.ts'
import { executeAsyncProjectCommand } from '#ui/shell/workspace/async-project-command.ts'
import { type UpdateOutcome, updateInTurn } from './update-in-turn.ts'

type FeatureActions = {
  /** The feature that is being added or updated. */
  readonly busy: string | null
  /** Those that ship in a newer form than the project has, in the order in which they are updated. */
  readonly updatable: readonly PackageId[]
  readonly add: (featureId: PackageId) => void
  readonly update: (featureIds: readonly PackageId[]) => void
}

const load = (featureId: PackageId) =>
  loadPackages('loadBundledFeaturePackage', (bridge) => bridge.loadBundledFeaturePackage({ featureId }))

/** What can be done with the features of the open project. */
export function useFeatures(features: FeatureIndex, nameOf: (featureId: PackageId) => string): FeatureActions {
  const { project, tab } = useProjectPage()
  const { busy, run } = useExclusiveAsync()
  const updatable = useUpdatable(features, busy === null)
  return {
    busy,
    updatable,
    add: (featureId) =>
      void run(featureId, async () => {
        const host = simpleHostOf(project)
        const target =
          host === undefined
            ? ({ kind: 'new', name: tab.projectName } as const)
            : ({ kind: 'present', packageId: host } as const)
        let lastId = featureId
        const onFeature = (id: PackageId) => {
          lastId = id
        }
        const outcome = await addFeature({ features, featureId, target }, { onFeature })
        if (outcome?.kind === 'success') showAdditionWarnings(outcome.value)
        if (outcome?.kind !== 'failure') return
        showError(outcome.error)
        if (lastId === featureId) return
        const names = { feature: nameOf(featureId), name: nameOf(lastId) }
        showWarning((t) => t('pages:simple.catalog.installStopped', names))
      }),
    update: (featureIds) =>
      void run(featureIds[0] ?? '', async () => {
        const update = (featureId: PackageId) => updateFeature(project, features.get(featureId))
        const told = await updateInTurn(featureIds, { nameOf, update })
        if (told?.hasFailed) showWarning(told.text)
        else if (told) showSuccess(told.text)
      }),
  }
}

async function updateFeature(shown: Project, feature: Feature | undefined): Promise<UpdateOutcome> {
  if (feature === undefined) return null
  const { id: packageId, installSource } = feature
  if (installSource.kind === 'bundled') return updateShippedFeature(packageId)
  const plan = planUpdate(feature, shown)
  if (plan === undefined) return null
  const { targetPackageId: ownerId, knownDefaultBranchHead } = plan
  const updated = await updateDependency({ ownerId, packageId, knownDefaultBranchHead })
  if (updated?.kind === 'success') showAdditionWarnings(updated.value)
  return updated && Result.map(updated, ({ outcome }) => ({ isNewer: outcome.kind === 'updated' }))
}

async function updateShippedFeature(featureId: PackageId): Promise<UpdateOutcome> {
  const updated = await executeAsyncProjectCommand(async ({ project: before, lockEntries }) => {
    const after = await withUpdatedFeature(featureId, { project: before, lockEntries, load })
    return Result.map(after, (project) =>
      dependencyChangeOf({ before, after: project, lockEntries, recordedLockEntries: [], diagnostics: [] }),
    )
  })
  return updated && Result.map(updated, () => ({ isNewer: true }))
}

const NONE: readonly PackageId[] = []

/** Others may update features on disk. What is `settled` is looked at once, however many features were updated. */
function useUpdatable(features: FeatureIndex, settled: boolean): readonly PackageId[] {
  const { project, tab } = useProjectPage()
  const { lockEntries } = tab
  const [updatable, setUpdatable] = useState(NONE)
  useEffect(() => {
    if (!settled) return
    let isWanted = true
    void planUpdatable(features.values(), { project, lockEntries, load }).then(
      (found) => isWanted && setUpdatable(found),
    )
    return () => {
      isWanted = false
    }
  }, [features, settled, project, lockEntries])
  return updatable
}
