import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { RowProperties } from '#ui/pages/master-data-resource/fields/binding-editing.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { UNSELECTED_CALL } from '#ui/pages/transform-call/transform-calls.ts'

/** One action of a resource. */
export type ProgramEditorProps = {
  readonly draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'>
  readonly rows: RowProperties
  readonly category: ActionCategory
  readonly scope: ProgramScope
}

/** As findings name the program. */
export const scopeKeyOf = (scope: ProgramScope): string =>
  scope.kind === 'rootProgram' ? scope.kind : `${scope.propertyName}/${scope.programIndex}`

/** One call is stored otherwise than several. */
export function programOfCalls(entries: readonly TransformInvocation[]): ActionProgram {
  const [invocation = UNSELECTED_CALL, ...others] = entries
  return others.length === 0 ? { kind: 'transform', invocation } : { kind: 'transformEntries', entries }
}
