import { createLedgerIdProvider } from '#cli/dsl/ledger/id-provider.ts'
import { asWritten } from '#cli/dsl/module/as-written.ts'
import type { PackageSpec } from '#cli/dsl/module/definition-types.ts'
import { checkSpec } from '#cli/dsl/module/spec-checks.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { Result } from '#core/values/result.ts'
import { buildDslPackage } from './build-dsl-package.ts'
import { tellDefinition, withPlace } from './definition-places.ts'
import type { PackageBuild, PackageDefinition } from './package-definition.ts'

/** What scripts get as `definePackage`. A build is checked against the catalog, which scripts don't hand over. */
export const createDefinePackage = (catalog: Catalog) => (spec: unknown) => {
  const definition: PackageDefinition = withPlace({
    kind: 'packageDefinition',
    build({ ledger } = {}): PackageBuild {
      const check = checkSpec(spec)
      for (const error of check.errors) tellDefinition(error, definition)
      if (!check.isReadable) return { ...Result.failure(check.errors), definition }
      const ids = ledger && createLedgerIdProvider(ledger)
      const built = buildDslPackage(asWritten<PackageSpec>(spec), catalog, ids)
      const errors = [...check.errors, ...(built.kind === 'failure' ? built.error : [])]
      for (const error of errors) tellDefinition(error, definition)
      return { ...(errors.length === 0 ? built : Result.failure(errors)), definition }
    },
  })
  return definition
}
