import type {
  AuthorizationRequest,
  LocalDependencyAuthorization,
  LocalDependencyGrants,
  MissingGrant,
} from '#host/packages/local-dependency-grants.ts'
import type { LocalFileLocator } from '#host/packages/local-file-locators.ts'

type LocalAuthorizationRequest = Omit<AuthorizationRequest, 'locators'> & {
  readonly grants: LocalDependencyGrants
  /** What the project needs, as far as the folders that may be read tell it. */
  findLocators(authorized: LocalDependencyAuthorization['authorizedPackages']): readonly LocalFileLocator[]
  /** Asks the user for the first missing grant, or for all of them. False ends the asking. */
  prompt(first: MissingGrant, all: readonly MissingGrant[]): Promise<boolean>
}

export type LocalAuthorizationOutcome = {
  /** What may be read, whatever was declined. */
  readonly authorization: LocalDependencyAuthorization
} & ({ readonly kind: 'authorized' } | { readonly kind: 'cancelled'; readonly missing: MissingGrant })

const MAX_ATTEMPTS = 256

/** Asks until the project may read every package that it needs from other folders, or the user declines. */
export async function authorizeLocalDependencies({
  grants,
  findLocators,
  prompt,
  ...request
}: LocalAuthorizationRequest): Promise<LocalAuthorizationOutcome> {
  let authorization: LocalDependencyAuthorization = { missing: [], authorizedPackages: [] }
  let declined: MissingGrant | undefined
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const known = authorization.authorizedPackages.length
    const locators = findLocators(authorization.authorizedPackages)
    authorization = await grants.authorize({ ...request, locators })
    request.assertCurrent()
    const [missing] = authorization.missing
    if (missing !== undefined && declined === undefined) {
      const goesOn = await prompt(missing, authorization.missing)
      request.assertCurrent()
      if (!goesOn) declined = missing
    } else if (authorization.authorizedPackages.length === known) {
      // Packages that were allowed since the last look may need others.
      return declined === undefined
        ? { kind: 'authorized', authorization }
        : { kind: 'cancelled', missing: declined, authorization }
    }
  }
  throw new Error(`Local dependency authorization did not settle within ${MAX_ATTEMPTS} attempts`)
}
