/** Which id each thing of a package has, by its identity token. Kept as a file beside the script. */
export type IdLedger = {
  /** Ids of things that are gone. They stay taken. */
  readonly retired: ReadonlyMap<string, string>
  /** Ids that were drawn when a thing first appeared. */
  readonly random: ReadonlyMap<string, string>
  /** Ids in place of those that follow from the names. */
  readonly deterministicOverrides: ReadonlyMap<string, string>
}
