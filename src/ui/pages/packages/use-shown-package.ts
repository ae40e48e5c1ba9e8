import { useEffect, useState } from 'react'
import type { PackageId } from '#core/values/names/identifiers.ts'

const SHOWN_MS = 2000

/** The package that was just added or changed, for as long as it stands out in the list. */
export function useShownPackage(): readonly [PackageId | undefined, (packageId: PackageId) => void] {
  const [shown, setShown] = useState<{ readonly packageId: PackageId }>()
  useEffect(() => {
    if (shown === undefined) return
    const timer = setTimeout(() => setShown(undefined), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [shown])
  return [shown?.packageId, (packageId) => setShown({ packageId })]
}
