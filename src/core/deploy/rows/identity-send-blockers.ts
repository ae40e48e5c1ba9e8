import { rowReadPlanOf } from '#core/deploy/rows/mapping/row-read-plan.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import {
  type InstanceIdentityDiagnostic,
  ProjectDiagnostics,
} from '#core/rows/identity/findings/identity-diagnostics.ts'
import { buildIdentitySendBlocker, type IdentitySendBlocker } from '#core/rows/identity/findings/identity-findings.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { storedRowIdKey } from './composed-identity-issues.ts'

/** Which packages cannot be sent, because rows lack an id of their own. */
class ProjectDeployIdentityScope {
  readonly #project: Project
  readonly #blockers = new Map<PackageId, IdentitySendBlocker | null>()

  /** Use `deployIdentityScopeOf`, which gives the same object for the same project. */
  constructor(project: Project) {
    this.#project = project
  }

  /** For rows that the package sends, whoever stores them. */
  shippingBlockerFor(pkg: Package): IdentitySendBlocker | undefined {
    const bound = requirePackageRevision(this.#project, pkg)
    const blocker = cachedCompute(this.#blockers, bound.pkg.id, () => {
      const diagnostics = this.#diagnosticsOfRowsSentBy(bound)
      return diagnostics.length === 0 ? null : buildIdentitySendBlocker(this.#project, diagnostics)
    })
    return blocker ?? undefined
  }

  #diagnosticsOfRowsSentBy(bound: ProjectPackage): readonly InstanceIdentityDiagnostic[] {
    const { typeKeys } = rowReadPlanOf(bound)
    const isRead = (type: PackageTypeKey) => typeKeys.has(PackageTypeKey.toKeyString(type))
    const diagnostics = [...this.#project]
      .filter(({ authoredInstances }) => authoredInstances.types.some(isRead))
      .flatMap((holder) => ProjectDiagnostics.analyzePackageIdentity(holder, this.#project))
    const sentRows = new Map<string, ReadonlySet<string>>()
    return diagnostics.filter(({ anchor: { packageId }, instance: { type, rowKeys } }) => {
      const typeKey = PackageTypeKey.toKeyString(type)
      if (!typeKeys.has(typeKey)) return false
      const sent = cachedCompute(sentRows, typeKey, () => sentRowKeys(this.#project, type))
      return rowKeys.some((rowKey) => sent.has(storedRowIdKey(packageId, rowKey)))
    })
  }
}

/** Rows that another package hides or replaces are none of them. */
function sentRowKeys(project: Project, type: PackageTypeKey): ReadonlySet<string> {
  const rows = composeProjectRows(project, type)
  const composed = rows.kind === 'composed' ? rows.composition.rows : []
  return new Set(composed.map(({ authorPackageId, instance }) => storedRowIdKey(authorPackageId, instance.rowKey)))
}

const scopesOfProject = new WeakMap<Project, ProjectDeployIdentityScope>()

export const deployIdentityScopeOf = (project: Project): ProjectDeployIdentityScope =>
  cachedCompute(scopesOfProject, project, () => new ProjectDeployIdentityScope(project))
