import { gt, prerelease, satisfies, valid } from 'semver'
import { APP_NAME } from '#core/values/app-identity.ts'
import { Result } from '#core/values/result.ts'

/** The requirement of a package on the application's own release, as in ">=2026.11.11". */
export type VarnRequirement = { readonly minimum: string }

type InvalidVarnRequirement = { readonly kind: 'invalidVarnRequirement'; readonly message: string }

const REQUIREMENT_PREFIX = '>='

export const varnRequirement = {
  parse(text: string): Result<VarnRequirement, InvalidVarnRequirement> {
    const minimum = text.startsWith(REQUIREMENT_PREFIX) ? text.slice(REQUIREMENT_PREFIX.length) : ''
    if (valid(minimum) === minimum && prerelease(minimum) === null) return Result.success({ minimum })
    const message =
      `"${text}" is not a ${APP_NAME} requirement; write ${REQUIREMENT_PREFIX} and a release, ` +
      `as in ${REQUIREMENT_PREFIX}2026.11.11`
    return Result.failure({ kind: 'invalidVarnRequirement', message })
  },

  text: ({ minimum }: VarnRequirement): string => REQUIREMENT_PREFIX + minimum,

  /** The requirement that the running release does not meet; a value from a manifest may state none. */
  unmetBy(value: unknown, runningRelease: string): VarnRequirement | undefined {
    const requirement = typeof value === 'string' ? Result.valueOrUndefined(varnRequirement.parse(value)) : undefined
    return requirement !== undefined && gt(requirement.minimum, runningRelease) ? requirement : undefined
  },

  /** The one with the higher minimum. */
  stricter(a: VarnRequirement | undefined, b: VarnRequirement | undefined): VarnRequirement | undefined {
    if (a === undefined || b === undefined) return a ?? b
    return gt(b.minimum, a.minimum) ? b : a
  },
}

/** A range that does not parse admits nothing. */
export const versionRangeAdmits = (range: string, version: string): boolean => satisfies(version, range)
