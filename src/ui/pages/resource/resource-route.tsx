import { type ComponentType, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import type { Package } from '#core/model/packages/package.ts'
import { Result } from '#core/values/result.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'

type ResourceRouteProps<Id extends string> = {
  readId: (typed: string) => Result<Id, unknown>
  has: (pkg: Package, id: Id) => boolean
  Editor: ComponentType<{ resourceId: Id }>
}

/** The editor of the resource that the address names. */
export function ResourceRoute<Id extends string>({ readId, ...props }: ResourceRouteProps<Id>) {
  const { pkg } = usePackagePage()
  const { resourceId: typed = '' } = useParams()
  const resourceId = Result.valueOrUndefined(readId(typed))
  const { notifyInvalidUrl } = useRouteErrorNavigation(pkg.id)
  const isInvalid = resourceId === undefined
  useEffect(() => {
    if (isInvalid) notifyInvalidUrl('resource')
  }, [isInvalid, notifyInvalidUrl])
  if (resourceId === undefined) return null
  return <FoundResource key={`${pkg.id}/${resourceId}`} resourceId={resourceId} {...props} />
}

type FoundResourceProps<Id extends string> = Omit<ResourceRouteProps<Id>, 'readId'> & { resourceId: Id }

/** A resource that is deleted while its page is open may still have a draft. */
function FoundResource<Id extends string>({ resourceId, has, Editor }: FoundResourceProps<Id>) {
  const { pkg } = usePackagePage()
  const [wasThere] = useState(() => has(pkg, resourceId))
  const { notifyMissing } = useRouteErrorNavigation(pkg.id)
  useEffect(() => {
    if (!wasThere) notifyMissing('resource')
  }, [wasThere, notifyMissing])
  return wasThere ? <Editor resourceId={resourceId} /> : null
}
