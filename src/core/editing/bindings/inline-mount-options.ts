import { elementSchemaOf } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { type DomainTypeMountPath, type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'

/** A list whose elements can be read like the rows of a type. */
export type InlineList = {
  readonly mountPath: InlineElementMountPath
  /** From the property of the type inwards. */
  readonly propertyNames: readonly [PropertyName, ...PropertyName[]]
}

/** The lists inside the rows of a type, each before those inside its elements. */
export function inlineListsOf(host: DomainTypeMountPath, bound: ProjectPackage): readonly InlineList[] {
  const listsAt = (mountPath: MountPath, holder?: InlineList): readonly InlineList[] => {
    const site = bound.resolveMountPathToSite(mountPath)
    const properties = site === undefined ? [] : mountedSiteEffectiveProperties(site).ordered
    return properties.flatMap(({ id, name, type }) => {
      if (elementSchemaOf(type) === undefined) return []
      const list: InlineList = holder
        ? {
            mountPath: MountPath.inlineElement(host, [...holder.mountPath.propertyPath, id]),
            propertyNames: [...holder.propertyNames, name],
          }
        : { mountPath: MountPath.inlineElement(host, [id]), propertyNames: [name] }
      return [list, ...listsAt(list.mountPath, list)]
    })
  }
  return listsAt(host)
}
