import { type EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { Result } from '#core/values/result.ts'
import {
  type PersistedPackageRecords,
  type RestoreOptions,
  restorePersistedPackage,
} from '#host/packages/package-folder/restore-package.ts'
import type { IdLedger } from './ledger/id-ledger.ts'
import { describeBuildError } from './records/build-error-words.ts'
import type { BuiltPackage } from './records/built-package.ts'
import type { PackageDefinition } from './records/package-definition.ts'

type MaterializeOptions = RestoreOptions & {
  readonly ledger: IdLedger
  /** Named by what is wrong with the package. */
  readonly scriptPath: string
}

export type MaterializedPackage = {
  readonly built: BuiltPackage
  readonly records: PersistedPackageRecords
  readonly package: EditablePackage
  /** What the restore noticed that does not keep the package from being used. */
  readonly warnings: readonly string[]
}

/** The package of a script as one of the project, or lines that tell what is wrong with it. */
export async function materializeDslPackage(
  script: PackageDefinition | BuiltPackage,
  { ledger, scriptPath, ...options }: MaterializeOptions,
): Promise<Result<MaterializedPackage, readonly string[]>> {
  const build = 'build' in script ? script.build({ ledger }) : Result.success(script)
  if (build.kind === 'failure') return Result.failure(build.error.map(describeBuildError))
  const built = build.value
  const ownerless = built.masterDataResources.find(
    ({ dto, _rowScopePropertyOwner }) => isMatched(dto.rowSelection) && _rowScopePropertyOwner === undefined,
  )
  if (ownerless !== undefined) {
    return Result.failure([`rowScope property owner is missing for ${String(ownerless.dto.id)}`])
  }
  const records = persistedPackageInput(built)
  const restored = await restorePersistedPackage(records, scriptPath).restore(options)
  const messages = (severity: 'error' | 'warning') =>
    restored.findings.filter((finding) => finding.severity === severity).map(({ diagnostic }) => diagnostic.message)
  const errors = messages('error')
  // A package can be whole and still depend on one that nobody has.
  if (restored.package === undefined || errors.length > 0) return Result.failure(errors)
  const editable = Result.unwrapInvariant(
    editablePackageFromPackage(restored.package),
    'Materialized package must be editable',
  )
  return Result.success({ built, records, package: editable, warnings: messages('warning') })
}

const isMatched = (selection: unknown): boolean =>
  typeof selection === 'object' && selection !== null && 'kind' in selection && selection.kind === 'matched'

/** What is stored of a built package. */
const persistedPackageInput = (built: BuiltPackage): PersistedPackageRecords => ({
  package: built.package,
  domainTypes: built.domainTypes,
  instances: built.instances,
  actionTransforms: built.actionTransforms.map((transform) => ({
    ...transform,
    // A stored parameter has a description, which may be empty.
    parameters: transform.parameters.map((parameter) => ({ description: '', ...parameter })),
  })),
  uiComponents: built.uiComponents,
  codeTemplates: built.codeTemplates,
  masterDataResources: built.masterDataResources.map(({ dto, parent }) => ({ dto, parent })),
  userDataResources: built.userDataResources.map(({ dto, parent }) => ({ dto, parent })),
})
