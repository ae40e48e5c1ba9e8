import { useMemo } from 'react'
import type { Catalog } from '#core/catalog/catalog.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import {
  type ActionDisplayIdentity,
  type DisplayedKey,
  resolveResourceDisplayIdentity,
} from '#core/transforms/resource-facts/display-identity.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useProjectPage } from './use-project-page.ts'

type Resource = MasterDataResource | UserDataResource

export type ResourceLabel = {
  readonly label: string
  /** The label says from which properties the keys come. */
  readonly icon?: 'boundKeys'
}

/** What the resources of a package are called, none of which has a name of its own. */
export type ResourceLabeler = (resource: Resource) => ResourceLabel

/** The same labeler until something other than a row changes. */
export function useCatalogDisplayLabel(packageId: PackageId): ResourceLabeler {
  const t = useTranslate()
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  // biome-ignore lint/correctness/useExhaustiveDependencies: labels follow from the structure alone
  return useMemo(
    () => resourceLabelerOf(requirePackage(project, packageId), catalog, t),
    [project.structure, packageId, catalog, t],
  )
}

export const resourceLabelerOf =
  (bound: ProjectPackage, catalog: Catalog, t: Translate): ResourceLabeler =>
  (resource) => {
    const program = 'actionProgram' in resource ? resource.actionProgram : undefined
    const { location, declaredBindings: bindings } = resource
    const identity = resolveResourceDisplayIdentity({ catalog, location, bindings, program })
    switch (identity.labelSource) {
      case 'staticKeys':
        return { label: keysText(identity.keys, { resource, bound }, t) }
      case 'boundKeys':
        return { label: keysText(identity.keys, { resource, bound }, t), icon: 'boundKeys' }
      case 'action':
        return actionLabel(identity.selection, bound, t)
      case 'enumQualifier':
        return { label: `${identity.modelName} (${identity.qualifier})` }
      case 'modelName':
        return { label: identity.modelName }
      default:
        return assertNever(identity)
    }
  }

type Holder = { readonly resource: Resource; readonly bound: ProjectPackage }

const keysText = (keys: readonly DisplayedKey[], holder: Holder, t: Translate): string =>
  keys
    .map((key) => (key.kind === 'static' ? `${key.value}` : sourceText(key.source, holder, t) + (key.suffix ?? '')))
    .join(', ')

/** The way to the property that a field reads, as in "Quest.chapter.id". */
export function sourceText(source: BindingSource, holder: Holder, t: Translate): string {
  const found = inspectBindingSourceProperty({ source, ...holder })
  if (found.kind === 'failure') return formatUnresolvedId(t, BindingSource.getPropertyId(source))
  const { sourceTypeName, refDisplayPath, property } = found.value
  return [sourceTypeName, ...refDisplayPath, property.name].join('.')
}

function actionLabel(
  selection: ActionDisplayIdentity['selection'],
  { project }: ProjectPackage,
  t: Translate,
): ResourceLabel {
  if (selection.kind === 'concrete') return { label: KvxActionName.localName(selection.value) }
  const { transformPackageId, transformId } = selection
  const transform = project.getPackage(transformPackageId)?.actionTransforms.get(transformId)
  return { label: transform?.name ?? formatUnresolvedId(t, transformId) }
}
