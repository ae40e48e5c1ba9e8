import { optionText } from '#cli/frame/shell-word.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { readOnlyDependencyRoutes } from '#core/model/project/edits/project-package-edits.ts'
import type { DependencyDeletion } from '#core/model/project/installation/installed-release.ts'
import type { Project } from '#core/model/project/project.ts'
import { APP_NAME, COMMAND_NAME } from '#core/values/app-identity.ts'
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
  const pin = context.lockEntries.find((entry) => entry.packageId === dependency)
  if (pin === undefined) {
    const isShipped = context.project.getPackage(dependency)?.source.kind === 'bundled'
    return isShipped
      ? `${removal}, and "Add package" in the window then brings in the one that ships with ${APP_NAME}`
      : removal
  }
  return `${removal}, and ${addingCommand(pin, route, context.projectDir)} then brings in the newest version`
}

const addingCommand = (pin: ProjectLockEntry, { targetPackageId }: DependencyDeletion, projectDir: string): string =>
  [
    `${COMMAND_NAME} package add`,
    pin.sourceKind === 'npm'
      ? optionText('npm', pin.packageName)
      : optionText('github', [pin.owner, pin.repo, pin.subdirectory ?? []].flat().join('/')),
    optionText('target-package', targetPackageId),
    optionText('dir', projectDir),
  ].join(' ')
