import type { DiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import { assertNever } from '#core/values/invariant.ts'
import { formatUnresolvedId } from './labels.ts'
import { NameList } from './name-list.ts'
import type { Translate } from './translator.ts'

export function formatDiagnosticTypeLabelForDisplay(t: Translate, label: DiagnosticTypeLabel): string {
  switch (label.kind) {
    case 'resolved':
      return label.name
    case 'unresolved':
      return formatUnresolvedId(t, label.typeId)
    case 'ambiguous':
      return t('common:label.ambiguousType', {
        id: label.typeId,
        packages: NameList.formatPackages(t, label.definerPackages),
      })
    default:
      return assertNever(label)
  }
}

/** For sentences that say themselves that the type is gone. */
export const nameOfGoneType = (label: DiagnosticTypeLabel): string =>
  label.kind === 'resolved' ? label.name : label.typeId

/** The rows of a type, or a list inside them. */
export function formatDiagnosticMountLabel(t: Translate, label: DiagnosticMountLabel): string {
  if (label.kind === 'ordinary') return formatDiagnosticTypeLabelForDisplay(t, label.label)
  const element = label.schemaName ?? label.mount.propertyPath.map((id) => formatUnresolvedId(t, id)).join('.')
  return `${formatDiagnosticTypeLabelForDisplay(t, label.hostLabel)}.${element}`
}
