import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { mountedBindableProperties, mountShapeAt } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'

/** A resource with its package, from which its sources are read. */
export type SourceHolder = {
  readonly resource: MasterDataResource | UserDataResource
  readonly bound: ProjectPackage
}

/** The way to the property that a field reads, as in "Quest.chapter.id". */
export const sourceText = (source: BindingSource, holder: SourceHolder, t: Translate): string =>
  namedSource(source, holder) ?? formatUnresolvedId(t, BindingSource.getPropertyId(source))

/** Nothing when the property does not exist. */
export function namedSource(source: BindingSource, holder: SourceHolder): string | undefined {
  const found = inspectBindingSourceProperty({ source, ...holder })
  if (found.kind === 'failure') return undefined
  const { sourceTypeName, sourceRootMountPath, sourcePackageId, refDisplayPath, property } = found.value
  // A chain of references begins at the rows from which it leaves.
  const root = mountShapeAt(requirePackage(holder.bound.project, sourcePackageId), sourceRootMountPath)
  const rootTypeName = root === undefined ? sourceTypeName : mountedBindableProperties(root.site).sourceTypeName
  return [rootTypeName, ...refDisplayPath, property.name].join('.')
}

/** The resource above whose rows a source reads, because two resources may read rows of one type. */
export function parentRead({ scopes }: BindingSource, pkg: Package): MasterDataResource | undefined {
  const last = scopes.at(-1)
  return last?.kind === 'parent' ? pkg.masterDataResources.get(last.parentResourceId) : undefined
}
