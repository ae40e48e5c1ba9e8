/*
 * Finds the lists of inline elements that master data resources mount on although the elements
 * have no key, and hands them out by the type declaration that holds them. One pass over all
 * packages fills a map for the whole project, because a resource may stand in another package than
 * the list it mounts on. The map is kept for the project structure, so asking for one declaration
 * after another repeats no search.
 */
import { resolveInlineElementSlot } from '#core/model/instances/inline-element-slot.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { PropertyDefinitionError } from './type-definition-errors.ts'

type UnkeyedList = Extract<PropertyDefinitionError, { readonly kind: 'listKeyMissing' }>

/**
 * Keyed by the structure object, so a project with a new structure gets its own search.
 */
const listsOfStructure = new WeakMap<ProjectStructure, ReadonlyMap<string, readonly UnkeyedList[]>>()

/** Lists of a declaration whose elements resources send, though no key tells the elements apart. */
export const unkeyedListsOf = (project: Project, declaration: PackageTypeKey): readonly UnkeyedList[] =>
  cachedCompute(listsOfStructure, project.structure, () => unkeyedListsIn(project)).get(
    PackageTypeKey.toKeyString(declaration),
  ) ?? []

function unkeyedListsIn(project: Project): ReadonlyMap<string, readonly UnkeyedList[]> {
  const found = new Map<string, Map<string, UnkeyedList>>()
  for (const pkg of project) {
    const bound = requirePackage(project, pkg.id)
    for (const { ownMountPath: mount } of pkg.masterDataResources) {
      const site = mount?.kind === 'inlineElement' ? bound.resolveMountPathToSite(mount) : undefined
      if (site?.kind !== 'inlineElement') continue
      const { host, propertyPath, steps, declaringHost } = site
      const hostType = host.resolution.canonicalType ?? declaringHost
      const slot = resolveInlineElementSlot(host.resolution.resolved, hostType, propertyPath)
      // Only a missing key counts here; a slot that fails for another reason is passed over.
      if (slot.kind === 'success' || slot.error.kind !== 'missingElementKey') continue
      // The error index points at the step whose list lacks the key. With three steps and index 1,
      // step 0 becomes the property of the type and step 1 the member path; with index 0 there is
      // no member path.
      const [list, ...memberPath] = steps
        .slice(0, slot.error.index + 1)
        .map(({ propertyId, propertyName }) => ({ propertyId, propertyName }))
      if (list === undefined) continue
      // Filed under the declaring host, not the canonical type used to resolve the slot, since
      // callers ask by declaration.
      const ofType = entryOf(found, PackageTypeKey.toKeyString(declaringHost), () => new Map<string, UnkeyedList>())
      // Resources that mount through the same list share this key, so the list is told once for
      // its type.
      const key = propertyPath.slice(0, slot.error.index + 1).join('/')
      ofType.set(key, { kind: 'listKeyMissing', ...list, ...(memberPath.length > 0 && { memberPath }) })
    }
  }
  return new Map(Array.from(found, ([type, lists]) => [type, Array.from(lists.values())]))
}
