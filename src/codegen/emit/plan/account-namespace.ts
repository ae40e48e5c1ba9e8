import type { Catalog } from '#core/catalog/catalog.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'

/** In which namespace players sign in; nothing where the project deploys none, or several. */
export function deployedAccountNamespaceName(project: Project, catalog: Catalog): string | undefined {
  const names = Array.from(project, ({ id, masterDataResources }) =>
    masterDataResources
      .toArray()
      .filter(({ parent, location }) => parent.kind === 'root' && location.service === 'account')
      .flatMap((root) => {
        const deployment = NamespaceDeployProperties.forPackageRoot({ ...requirePackage(project, id), catalog }, root)
        return deployment.kind === 'success' && deployment.value.kind === 'namespaceCreated'
          ? [deployment.value.nameValue]
          : []
      }),
  )
  const [name, ...others] = new Set(names.flat())
  return others.length === 0 ? name : undefined
}
