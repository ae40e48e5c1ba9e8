import type { IdLedger } from '#cli/dsl/ledger/id-ledger.ts'
import type { Result } from '#core/values/result.ts'
import type { BuildError } from './build-error.ts'
import type { BuiltPackage } from './built-package.ts'

/** What `definePackage` gives. */
export type PackageDefinition = {
  readonly kind: 'packageDefinition'
  /** Without a ledger, things get new ids with each build. */
  readonly build: (options?: { readonly ledger?: IdLedger }) => PackageBuild
}

/** A script may export the result of a build; its definition stands beside it, so that it can be built again. */
export type PackageBuild = Result<BuiltPackage, readonly BuildError[]> & { readonly definition?: PackageDefinition }
