import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import {
  INSTANCE_IDENTITY_DIAGNOSTIC_CODE,
  type InstanceIdentityFinding,
  packageInstanceIdentityDiagnostics,
} from './identity-findings.ts'
import { type IdentityReader, rowIdentityReaderOf, storedIdReaderOf } from './identity-readers.ts'

export type InstanceIdentityDiagnostic = InstanceIdentityFinding & { readonly readBy: IdentityReader }

type ProjectInstanceIdentity = {
  readonly diagnostics: readonly InstanceIdentityDiagnostic[]
  /** Those whose rows stand in packages of the project folder. */
  readonly editableDiagnostics: readonly InstanceIdentityDiagnostic[]
}

const identityOfProject = new WeakMap<Project, ProjectInstanceIdentity>()
const identityOfPackages = new WeakMap<Project, Map<PackageId, readonly InstanceIdentityDiagnostic[]>>()

export const ProjectDiagnostics = {
  /** What is wrong with the ids of all rows, package by package. */
  analyzeInstanceIdentity: (project: Project): ProjectInstanceIdentity =>
    cachedCompute(identityOfProject, project, () => {
      const diagnostics = [...project].flatMap((pkg) => ProjectDiagnostics.analyzePackageIdentity(pkg, project))
      const editableDiagnostics = diagnostics.filter(({ anchor }) => project.getPackage(anchor.packageId)?.isEditable)
      return { diagnostics, editableDiagnostics }
    }),

  /** For the rows that the package stores, which may be a draft; the same objects as for the project. */
  analyzePackageIdentity(revision: Package, holder: Project): readonly InstanceIdentityDiagnostic[] {
    const { pkg, project } = requirePackageRevision(holder, revision)
    return cachedComputeTwoLevel(identityOfPackages, project, pkg.id, () => {
      const readers = new Map<string, IdentityReader>()
      return packageInstanceIdentityDiagnostics(pkg, project).map((finding) => {
        const { type, kind } = finding.source
        const readerOf = kind === 'compositeKeyIdDrift' ? storedIdReaderOf : rowIdentityReaderOf
        const readBy = cachedCompute(readers, `${kind} ${PackageTypeKey.toKeyString(type)}`, () =>
          readerOf(project, pkg.id, type),
        )
        return { ...finding, readBy }
      })
    })
  },
}

/** A finding as a save reports it: plain data, which any reader of warnings can pass on. */
export type RowIdWarning = Omit<InstanceIdentityDiagnostic, 'source'>

export const RowIdWarning = {
  from: ({ source, ...finding }: InstanceIdentityDiagnostic): RowIdWarning => ({ ...finding, severity: 'warning' }),

  /** Finds them again among all warnings of a save. */
  is: (diagnostic: Diagnostic | RowIdWarning): diagnostic is RowIdWarning =>
    CODES.has(diagnostic.code) && 'repair' in diagnostic,
}

const CODES: ReadonlySet<string> = new Set(Object.values(INSTANCE_IDENTITY_DIAGNOSTIC_CODE))
