import { useEffect, useState } from 'react'
import {
  FeatureCatalog,
  type FeatureCatalogFailure,
  type FeatureIndex,
} from '#core/editing/packages/feature-catalog.ts'
import { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'

/** Null until the host has answered. */
export type FeatureList = Result<FeatureIndex, FeatureCatalogFailure> | null

/** The list, and how to read it once more. */
export function useFeatureList(): readonly [FeatureList, () => void] {
  const [list, setList] = useState<FeatureList>(null)
  const read = () => void readFeatures().then(setList)
  useEffect(read, [])
  return [list, read]
}

async function readFeatures(): Promise<Result<FeatureIndex, FeatureCatalogFailure>> {
  try {
    const read = FeatureCatalog.read(await requireHostBridge().fetchFeatureCatalog())
    return Result.map(read, ({ features }) => features)
  } catch (reason) {
    console.warn('The features could not be listed:', reason)
    return Result.failure({ kind: 'requestFailed' })
  }
}

/** Whether there is anything to choose from, or a reason to tell why not. */
export const offersFeatures = (list: FeatureList): boolean =>
  list !== null && (list.kind === 'failure' || list.value.size > 0)
