import type { DomainTypeName } from '#core/values/names/names.ts'
import type { DomainTypeMountPath, InlineElementMountPath } from '#core/values/paths/mount-path.ts'
import type { DiagnosticTypeLabel } from './type-labels.ts'

/** How findings name the rows that a resource or a binding reads. */
export type DiagnosticMountLabel =
  | { readonly kind: 'ordinary'; readonly mount: DomainTypeMountPath; readonly label: DiagnosticTypeLabel }
  | {
      readonly kind: 'inlineElement'
      readonly mount: InlineElementMountPath
      readonly hostLabel: DiagnosticTypeLabel
      /** Absent when the list does not resolve. */
      readonly schemaName?: DomainTypeName
    }

/** What a label adds to the identity of a finding: names for display may change. */
export const diagnosticMountLabelIdentity = ({
  kind,
  mount,
}: DiagnosticMountLabel): Pick<DiagnosticMountLabel, 'kind' | 'mount'> => ({ kind, mount })
