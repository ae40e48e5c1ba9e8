import type { Translate } from '#core/messages/translator.ts'
import { formatDiagnosticMountLabel } from '#core/messages/type-labels.ts'
import type { DiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { assertNever } from '#core/values/invariant.ts'

/** A binding reads the rows of its parent resource, which has others than it needs. */
export type ParentMountPathMismatch = {
  readonly parentResourceId: string
  readonly parentModel: KvxResourceLocation
  /** The parameter that the binding fills. */
  readonly where: string
  readonly mountIssue:
    | { readonly kind: 'noMountPath'; readonly expectedType?: DiagnosticMountLabel | undefined }
    | { readonly kind: 'nonLocalMountPath' }
    | {
        readonly kind: 'typeMismatch'
        readonly actualType: DiagnosticMountLabel
        readonly expectedType: DiagnosticMountLabel
      }
}

const KEY = 'validation:parentMountPathMismatch'

export function formatParentMountPathMismatch(
  t: Translate,
  { parentResourceId, parentModel, where, mountIssue }: ParentMountPathMismatch,
): string {
  const params = {
    paramName: where,
    parentResource: `${parentModel.service}::${parentModel.modelName}`,
    parentResourceId,
  }
  switch (mountIssue.kind) {
    case 'noMountPath': {
      const { expectedType } = mountIssue
      if (expectedType === undefined) return t(`${KEY}.noMountPath`, params)
      const expectedTypeName = formatDiagnosticMountLabel(t, expectedType)
      return t(`${KEY}.noMountPathExpected`, { ...params, expectedTypeName })
    }
    case 'nonLocalMountPath':
      return t(`${KEY}.nonLocalMountPath`, params)
    case 'typeMismatch':
      return t(`${KEY}.typeMismatch`, {
        ...params,
        actualTypeName: formatDiagnosticMountLabel(t, mountIssue.actualType),
        expectedTypeName: formatDiagnosticMountLabel(t, mountIssue.expectedType),
      })
    default:
      return assertNever(mountIssue)
  }
}
