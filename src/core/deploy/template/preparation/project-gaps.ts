import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'

/** A part of a project that its load did not find, or not as it should be. */
export type ProjectGap = {
  /** Why, as the load reports it. */
  readonly diagnostic: Diagnostic
  /** The package that it is about, if it is about one. */
  readonly packageId?: string
}

/**
 * Why nothing of a project may be sent or written: all that its load has reported, warnings included. A package that did
 * not arrive takes the rows along that it adds to others, and the backend deletes what an update no longer names.
 */
export const projectGapsOf = (reported: readonly Diagnostic[]): readonly ProjectGap[] =>
  reported.map((diagnostic) => {
    const packageId = diagnostic.metadata?.packageId
    return { diagnostic, ...(packageId !== undefined && { packageId }) }
  })
