/**
 * What a script hands over, under the type that the build reads it by. The script's own types show less of it, and
 * nobody has checked them: `checkSpec` does, before the build reads anything.
 */
export const asWritten = <Read>(written: unknown): Read => written as Read
