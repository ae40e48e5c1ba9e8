import type { ProjectLoadDiagnostic } from '#host/packages/load-diagnostics.ts'

/** What a package consists of, in the order in which its problems are told. */
export const PACKAGE_PARTS = [
  'package',
  'domainTypes',
  'instances',
  'actionTransforms',
  'uiComponents',
  'codeTemplates',
  'masterDataResources',
  'userDataResources',
] as const

export type PackagePart = (typeof PACKAGE_PARTS)[number]

export type PackageFinding = {
  readonly part: PackagePart
  readonly severity: 'error' | 'warning'
  readonly diagnostic: ProjectLoadDiagnostic
}

/**
 * Whether something that is stored was left out, so that the next save would delete it. A dependency that cannot be
 * found stays declared.
 */
export const isFatal = ({ severity, diagnostic }: PackageFinding): boolean =>
  severity === 'error' && diagnostic.kind !== 'dependency_not_found'
