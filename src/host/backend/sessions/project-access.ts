import { Result } from '#core/values/result.ts'
import type { AccountSession } from '#host/backend/account-session.ts'

type UsedRegions = { readonly regions: readonly string[] }

/** Whether a project uses a region, as far as the backend tells. Throws when the account has no such project. */
export async function checkProjectRegion(
  session: Pick<AccountSession, 'getProject'>,
  projectName: string,
  region: string,
): Promise<Result<{ readonly projectId: string | undefined }, UsedRegions>> {
  const { projectId, regions } = await session.getProject(projectName)
  return regions === undefined || regions.includes(region) ? Result.success({ projectId }) : Result.failure({ regions })
}
