/*
 * Lets the user pick a package folder through the host bridge, then does the work inside
 * runAddition: load the chosen package, install it into the project, fetch what it still depends
 * on, and describe the change from before to after. The steps pass Results along, and the first
 * failure ends the chain, so no later step builds on a project that is only half changed. Without
 * a chosen folder the outcome is null, which is no failure.
 */
import type { SelectedPackageDirectory } from '#core/contract/package-channels.ts'
import { dependencyChangeOf } from '#core/editing/packages/dependency-change.ts'
import { fetchDependencyClosure } from '#core/editing/packages/dependency-closure.ts'
import { installLocalFilePackage } from '#core/editing/packages/local-install.ts'
import { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { shownFailure } from '#ui/shell/registry/dependency-change-result.ts'
import { loadPackages } from '#ui/shell/registry/package-load-reply.ts'
import { type AdditionOptions, type AdditionOutcome, runAddition } from './run-addition.ts'
import type { TargetPackage } from './target-package.ts'

/** Asks for a package folder and adds the package from there, with those beside it that it needs. */
export async function addFromFolder(target: TargetPackage, options: AdditionOptions = {}): Promise<AdditionOutcome> {
  const { signal } = options
  // Who cancels here expects the system's dialog to close as well.
  const cancel = () => void requireHostBridge().cancelPackageSelection()
  let selected: SelectedPackageDirectory | null
  try {
    // Listens only while the selection is pending. The finally takes the listener off again, so an
    // abort during the later loading or fetching asks for no dialog to be closed.
    signal?.addEventListener('abort', cancel)
    selected = await requireHostBridge().selectPackageDirectory()
  } catch (thrown) {
    return Result.failure(hostFailure(thrown))
  } finally {
    signal?.removeEventListener('abort', cancel)
  }
  // Returns before runAddition is called, so a dismissed selection never begins an addition.
  if (selected === null) return null
  const { capabilityId: packageCapabilityId, selectedPackageDirectoryName } = selected
  return runAddition(target, options, async ({ before, registry, lockEntries, ...context }) => {
    const loaded = await loadPackages('loadPackageFromDirectory', (bridge) =>
      bridge.loadPackageFromDirectory({ packageCapabilityId, selectedPackageDirectoryName }),
    )
    if (loaded.kind === 'failure') return loaded
    const installed = installLocalFilePackage({ ...context, ...loaded.value, lockEntries, sourceKind: 'localFile' })
    if (installed.kind === 'failure') return installed
    // Starts from the project that already holds the loaded packages, since it is their
    // dependencies that have to be completed; before goes along unchanged for comparison.
    const completed = await fetchDependencyClosure({ before, project: installed.value, registry, lockEntries })
    if (completed.kind === 'failure') return shownFailure(completed.error)
    const { data, diagnostics } = completed.value
    return Result.success({
      installedPackageId: loaded.value.importedPackageId,
      ...dependencyChangeOf({
        before,
        after: data.project,
        lockEntries,
        recordedLockEntries: data.lockEntries,
        diagnostics: [...loaded.value.warnings, ...diagnostics],
      }),
    })
  })
}
