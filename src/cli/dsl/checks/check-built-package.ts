/*
 * Runs a fixed series of checks over one built package and gives their errors as one flat list, in
 * the order of the series. Package and catalog are first joined into a view, which is all that a
 * check gets, so no check sees what another one found.
 */
import type { BuildError } from '#cli/dsl/records/build-error.ts'
import type { BuiltPackage } from '#cli/dsl/records/built-package.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { delegatedActionTargetErrors } from './delegated-action-targets.ts'
import { packageView } from './package-view.ts'
import {
  arrayElementErrors,
  mountPathErrors,
  resourceLinkErrors,
  transformReferenceErrors,
} from './resource-references.ts'
import { compositeKeyErrors, overlayRowErrors, singleEntryErrors } from './type-identity.ts'
import { userDataBindingErrors } from './user-data-bindings.ts'
import { zuqFieldMountErrors } from './zuq-mounts.ts'

const CHECKS = [
  delegatedActionTargetErrors,
  compositeKeyErrors,
  singleEntryErrors,
  overlayRowErrors,
  transformReferenceErrors,
  arrayElementErrors,
  mountPathErrors,
  resourceLinkErrors,
  zuqFieldMountErrors,
  userDataBindingErrors,
] as const

/** What no part of a package shows by itself. */
export function checkBuiltPackage(built: BuiltPackage, catalog: Catalog): readonly BuildError[] {
  const view = packageView(built, catalog)
  // An unreadable type is missing from the types of the view, so a mount on it, for one, would be
  // told as unreachable. Its own error therefore stands alone.
  return view.unreadableTypes.length > 0 ? view.unreadableTypes : CHECKS.flatMap((check) => check(view))
}
