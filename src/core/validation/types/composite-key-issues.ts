import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { CompositeKeyResolvabilityIssue } from '#core/rows/identity/keys/composite-key-resolvability.ts'

/** What messages say in place of raw type keys, for the members that are references. */
type Labelled<Issue> = Issue extends { readonly code: 'compositeKeyRefTargetMissing' }
  ? Omit<Issue, 'refTarget'> & { readonly refTarget: DiagnosticTypeLabel }
  : Issue extends { readonly code: 'compositeKeyRefersCircular' }
    ? Omit<Issue, 'refTarget' | 'chain'> & {
        readonly refTarget: DiagnosticTypeLabel
        readonly chain: readonly DiagnosticTypeLabel[]
      }
    : Issue extends { readonly code: 'compositeKeyRefTargetUnset' }
      ? Omit<Issue, 'holderPackageId'> & { readonly holderPackage: PackageRef }
      : Issue

/** A member of a composite key gives no row an id, whatever the rows hold. */
export type CompositeKeyIssue = { readonly kind: 'compositeKeyUnresolvable' } & Labelled<CompositeKeyResolvabilityIssue>
