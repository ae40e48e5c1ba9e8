import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { prepareMasterDataDeployRows } from './deploy-rows.ts'
import { toDeployIdentityWarning, unresolvedInstanceTypes } from './package-warnings.ts'
import { unreadableOverlayCalls } from './transform-calls.ts'

type OfPackage = { readonly holder: Package; readonly warning: DeployTemplateWarning }

const warningsOfProject = new WeakChainCache<readonly OfPackage[]>()

/**
 * Rows, changes and transforms of any package that reach nobody, and ids that lead to another row. A package whose
 * rows they belong to would be sent without them, and shows no fault by itself.
 */
const rowWarningsOf = ({ project, catalog }: Pick<DeployedPackage, 'project' | 'catalog'>): readonly OfPackage[] =>
  cachedComputeWeakChain(warningsOfProject, [project, catalog], '', () =>
    Array.from(project).flatMap((holder) =>
      [
        ...unresolvedInstanceTypes({ pkg: holder, project }),
        ...unreadableOverlayCalls({ pkg: holder, project, catalog }),
        ...shadowedIds(holder, project),
      ].map((warning) => ({ holder, warning })),
    ),
  )

function shadowedIds(pkg: Package, project: Project): readonly DeployTemplateWarning[] {
  const rows = prepareMasterDataDeployRows(pkg, project)
  if (rows.kind === 'failure') return []
  return rows.value.compositions.flatMap((composed) =>
    composed.identityIssues.flatMap((issue) =>
      issue.kind === 'storedIdShadowed' ? [toDeployIdentityWarning(project, composed, issue)] : [],
    ),
  )
}

/** Those of the package itself are in its template. */
export const rowWarningsOfOthers = (deployed: DeployedPackage): readonly DeployTemplateWarning[] =>
  rowWarningsOf(deployed).flatMap(({ holder, warning }) => (holder.id === deployed.pkg.id ? [] : [warning]))
