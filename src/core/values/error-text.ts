/** What a caught value says of itself. */
export const errorText = (thrown: unknown): string => (thrown instanceof Error && thrown.message) || String(thrown)
