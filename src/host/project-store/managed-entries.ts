/** What a save replaces in a project folder, in this order; all else there belongs to the user. */
export const MANAGED_ENTRIES = ['packages', 'project-lock.json', 'project.json'] as const

export type ManagedEntry = (typeof MANAGED_ENTRIES)[number]
