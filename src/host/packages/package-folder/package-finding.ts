import type { ProjectLoadDiagnostic } from '#core/model/persistence/load-diagnostics.ts'

/** What a package consists of, in the order in which its problems are told, with the word for one part. */
export const PACKAGE_PARTS = {
  package: 'package manifest',
  domainTypes: 'domain type',
  instances: 'instance',
  actionTransforms: 'action transform',
  uiComponents: 'UI component',
  codeTemplates: 'code template',
  masterDataResources: 'master data resource',
  userDataResources: 'user data resource',
} as const

export type PackagePart = keyof typeof PACKAGE_PARTS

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
