import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { type DeployTarget, isBackendRegion } from '#core/contract/backend.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

type DeployTargets = {
  /** By the path of the project's folder. */
  readonly targets: Readonly<Record<string, DeployTarget>>
  rememberTarget(projectPath: string, target: DeployTarget): void
}

/** Where each project was deployed to last. */
export const useKvxDeployTargetStore = create<DeployTargets>()(
  persist(
    (set) => ({
      targets: {},
      rememberTarget: (projectPath, { projectName, region }) =>
        set(({ targets }) => ({ targets: { ...targets, [projectPath]: { projectName, region } } })),
    }),
    {
      name: 'varn-deploy-targets',
      partialize: ({ targets }) => ({ targets }),
      merge: (stored, state) => ({ ...state, targets: restoreTargets(Object(stored).targets) }),
    },
  ),
)

/** The same for all windows: they share one storage, and another one may have written to it since. */
export function deployTargets(): DeployTargets {
  void useKvxDeployTargetStore.persist.rehydrate()
  return useKvxDeployTargetStore.getState()
}

/** The region becomes part of an address, so that nothing else may come from the storage. */
function restoreTargets(stored: unknown): DeployTargets['targets'] {
  if (!isPlainObject(stored)) return {}
  return Object.fromEntries(
    Object.entries(stored).flatMap(([projectPath, target]) => {
      if (!isPlainObject(target)) return []
      const { projectName, region } = target
      const isTarget = typeof projectName === 'string' && typeof region === 'string' && isBackendRegion(region)
      return isTarget ? [[projectPath, { projectName, region }]] : []
    }),
  )
}
