/*
 * Warns of delegated actions whose key the catalog lacks. The target resource of each method is
 * resolved through the project, its key goes to one probe that serves the whole run, and only
 * after a miss are the actions of the same model gathered for the message.
 */
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { getOperationActionEntriesForModel } from '#core/catalog/actions/operation-actions.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { buildDelegatedActionCatalogProbe } from '#core/model/compiled-types/delegated-actions/delegated-action-target.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { Result } from '#core/values/result.ts'

/** Actions that the backend does not have, with those of the resource: a script's author has no list to choose from. */
export function unknownActionWarnings(pkg: Package, project: Project, catalog: Catalog): readonly string[] {
  const probe = buildDelegatedActionCatalogProbe(catalog)
  return pkg.domainTypes.toArray().flatMap(({ name, delegatedActions }) =>
    delegatedActions.toArray().flatMap(({ methodName, targetActionKey, targetResource }) => {
      const location = requirePackage(project, pkg.id).resolveResourceRef(targetResource)?.resource.location
      // A target that does not resolve gives no warning here, since without a location there is no
      // model whose actions could be offered.
      if (location === undefined || probe(ActionKey.parts(targetActionKey)) === 'found') return []
      // A failed lookup counts as an empty list, so the message then says that the model has none.
      const offered = Result.valueOrUndefined(getOperationActionEntriesForModel({ catalog, ...location })) ?? []
      const keys = offered.map(({ actionName }) => ActionKey.fromKvxActionName(actionName, location.modelName))
      const remedy = keys.length === 0 ? `${location.modelName} has none` : `there are ${keys.join(', ')}`
      return [`${name}.${methodName}: the backend has no action "${targetActionKey}"; ${remedy}`]
    }),
  )
}
