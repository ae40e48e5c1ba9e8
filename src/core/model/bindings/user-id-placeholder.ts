import type { StaticValue } from '#core/values/json/static-value.ts'

/** The backend puts the id of the player for whom an action runs in its place. */
export const USER_ID_PLACEHOLDER = '{userId}'

/** Whether a value for the player is always the same one, so that all share what the action gives or takes. */
export const isFixedUser = (user: StaticValue | undefined): user is string =>
  typeof user === 'string' && user !== '' && !user.includes(USER_ID_PLACEHOLDER)
