import { DSL_MODULE_NAME } from '#cli/dsl/package-scaffold.ts'

/** A file of a script imports something that it cannot have. The message is shown unchanged. */
export class DslImportProblem extends Error {}

export const IMPORTABLE_KINDS = `.ts and .json files by relative paths, any file with ?raw as text, and ${DSL_MODULE_NAME}`
