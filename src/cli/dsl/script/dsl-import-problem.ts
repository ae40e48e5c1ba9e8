/** A file of a script imports something that it cannot have. The message is shown unchanged. */
export class DslImportProblem extends Error {}

/** The name of the module that scripts import. */
export const DSL_MODULE_NAME = 'kvx-varn-dsl'

export const IMPORTABLE_KINDS = `.ts and .json files by relative paths, any file with ?raw as text, and ${DSL_MODULE_NAME}`
