import type { BuiltPackage } from '#cli/dsl/records/built-package.ts'
import { placeInScript } from '#cli/dsl/records/definition-places.ts'
import type { PackageBuild, PackageDefinition } from '#cli/dsl/records/package-definition.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'

type PackageExport = {
  readonly exportName: string
  /** Absent when the script has built the package itself and keeps its definition back. */
  readonly definition?: PackageDefinition
  readonly build: PackageBuild
}

const LISTS = [
  'domainTypes',
  'instances',
  'masterDataResources',
  'userDataResources',
  'actionTransforms',
  'uiComponents',
  'codeTemplates',
] as const satisfies readonly (keyof BuiltPackage)[]

const isBuiltPackage = (value: unknown): value is BuiltPackage =>
  isPlainObject(value) &&
  isPlainObject(value.package) &&
  typeof value.package.id === 'string' &&
  LISTS.every((name) => Array.isArray(value[name]))

const isDefinition = (value: unknown): value is PackageDefinition =>
  isPlainObject(value) && value.kind === 'packageDefinition' && typeof value.build === 'function'

const isBuild = (value: unknown): value is PackageBuild =>
  isPlainObject(value) &&
  (value.kind === 'success' ? isBuiltPackage(value.value) : value.kind === 'failure' && Array.isArray(value.error))

/** The one package that a script exports, built without a ledger. */
export function findPackageExport(
  entry: string,
  exports: Readonly<Record<string, unknown>>,
): Result<PackageExport, string> {
  const found = Object.entries(exports).flatMap(([exportName, value]) =>
    isDefinition(value) || isBuild(value) ? [{ exportName, value }] : [],
  )
  const [only] = found
  if (only === undefined || found.length > 1) {
    const lines = found.flatMap(({ value }) => {
      const place = placeInScript('build' in value ? value : (value.definition ?? value))
      return place === undefined ? [] : [`${place.file}:${place.line}`]
    })
    const places = lines.length === 0 ? '' : ` (${lines.join(', ')})`
    const message = `must export exactly one package (the result of definePackage(...)); found ${found.length}${places}`
    return Result.failure(`${entry} ${message}`)
  }
  const { exportName, value } = only
  return Result.success(
    isDefinition(value)
      ? { exportName, definition: value, build: value.build() }
      : { exportName, definition: value.definition, build: value },
  )
}
