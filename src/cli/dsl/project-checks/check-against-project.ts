/*
 * Runs the checks that compare a package with the rest of its project and gathers their messages.
 * No check uses the result of another, and messages keep the order in which the checks are listed.
 * Only the row scope check reads the built form, and only the action check needs the catalog.
 */
import type { BuiltPackage } from '#cli/dsl/records/built-package.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { unknownActionWarnings } from './action-names.ts'
import { buttonDelegatedActionProblems } from './button-actions.ts'
import { dependencySpecMismatches } from './dependency-specs.ts'
import { formerPackageWarnings } from './former-packages.ts'
import { instanceValueProblems } from './instance-values.ts'
import { overlayTransformArgumentProblems } from './overlay-arguments.ts'
import { rowScopeOwnerProblems } from './row-scope-owners.ts'
import { uiClassNameReplacementWarnings } from './ui-class-names.ts'

/**
 * The checks return plain strings, so the list into which one is spread alone decides whether its
 * findings are problems or warnings. Both are empty when nothing was found.
 */
type ProjectCheck = { readonly problems: readonly string[]; readonly warnings: readonly string[] }

/** What only the other packages of a project can tell about a package that a script has built; it is one of them. */
export const checkAgainstProject = (
  built: Pick<BuiltPackage, 'masterDataResources'>,
  pkg: Package,
  project: Project,
  catalog: Catalog,
): ProjectCheck => ({
  problems: [
    ...dependencySpecMismatches(pkg, project),
    ...buttonDelegatedActionProblems(pkg, project),
    ...overlayTransformArgumentProblems(pkg, project),
    ...rowScopeOwnerProblems(built.masterDataResources, pkg, project),
    ...instanceValueProblems(pkg, project),
  ],
  warnings: [
    ...uiClassNameReplacementWarnings(pkg, project),
    ...formerPackageWarnings(pkg, project),
    ...unknownActionWarnings(pkg, project, catalog),
  ],
})
