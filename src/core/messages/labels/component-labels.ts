/*
 * Builds the label of a component from its target. The host type and the property path become a
 * mount path, which is resolved to names within the project, and the names are joined by dots. A
 * part without a name shows its id instead.
 */
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import { resolveMountPathLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { Project } from '#core/model/project/project.ts'
import type { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'

/** A component is called by what it shows: a type, or a list inside one, such as "Quest.rewards". */
export function componentLabel(
  { hostTypeId, propertyPath: [first, ...others] }: UiComponentTarget,
  packageId: PackageId,
  project: Project,
  t: Translate,
): string {
  const host = MountPath.local(hostTypeId)
  // An empty path means the host type itself; splitting off the first entry proves to the compiler
  // that inlineElement gets a non-empty path.
  const mount = first === undefined ? host : MountPath.inlineElement(host, [first, ...others])
  const { type, properties } = resolveMountPathLabel(mount, packageId, project)
  return [type, ...properties].map(({ id, name }) => name ?? formatUnresolvedId(t, id)).join('.')
}
