/** The backend puts the id of the player for whom an action runs in its place. */
export const USER_ID_PLACEHOLDER = '{userId}'
