import { translateEnglish as t } from '#core/messages/english.ts'
import { readOnlyDependencyRoutes } from '#core/model/project/edits/project-package-edits.ts'
import type { DependencyDeletion } from '#core/model/project/installation/installed-release.ts'
import type { Project } from '#core/model/project/project.ts'
import { APP_NAME } from '#core/values/app-identity.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type RemovalContext, removalCommand } from './removal-effects.ts'

/** How a package that nobody can edit here comes in another version, or leaves; nothing for one's own. */
export function readOnlyRemedy(project: Project, packageId: PackageId, context: RemovalContext): string | undefined {
  const routes = readOnlyDependencyRoutes(project, packageId)
  if (routes.length === 0) return undefined
  const steps = routes.map((route) => replacementStep(packageId, route, { ...context, project }))
  return `${packageId} cannot be edited here: ${steps.join('; ')}`
}

type ReplacedIn = RemovalContext & { readonly project: Project }

function replacementStep(packageId: PackageId, route: DependencyDeletion, context: ReplacedIn): string {
  const { dependencyPackageId: dependency } = route
  const taken = dependency === packageId ? 'it' : `${dependency}, which brings it in,`
  const removal = `${removalCommand(route, context.projectDir)} takes ${taken} out of the project`
  if (context.lockEntries.some((entry) => entry.packageId === dependency)) {
    return `${updateInWindow(route)} brings in the newest version, and ${removal}`
  }
  if (context.project.getPackage(dependency)?.source.kind !== 'bundled') return removal
  const update = `"${t('pages:simple.catalog.update')}" beside ${dependency}, under "${t('common:nav.simpleCatalog')}"`
  return `${update} in the simple mode of the window, brings in the one that ships with ${APP_NAME}, and ${removal}`
}

/**
 * Where a package gets a newer version. Who removes it and adds it again loses the places of properties that an extension
 * replaces; an update follows them.
 */
export const updateInWindow = ({ targetPackageId, dependencyPackageId }: DependencyDeletion): string =>
  `"${t('pages:packageOverview.dependencies.update')}" beside ${dependencyPackageId}, on the page of ${targetPackageId} in the window,`
