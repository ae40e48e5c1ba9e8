import type {
  EditingTargetResolution,
  HostCandidate,
  HostingCycleRefusal,
} from '#core/editing/hosting/editing-targets.ts'
import type { HostUnavailable, TableIssue } from '#core/messages/rows/hosting.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type MasterDataEditorRequest, resolveMasterDataEditorRouteContext } from './editor-routes.ts'

/** Who keeps changes of the rows where their own package cannot, and why nobody does. */
type IndexTableEditing = { readonly host?: HostCandidate; readonly issue?: TableIssue }

const EDITABLE: IndexTableEditing = {}

/** Asks whether rows can be edited, and composes none. */
export function resolveIndexTableEditing(request: MasterDataEditorRequest): IndexTableEditing {
  const context = resolveMasterDataEditorRouteContext(request)
  if (context.kind === 'blocked') return { issue: context.reason }
  return context.mode === 'ensure-redirect' ? hostedEditing(context.editingTargetResolution) : EDITABLE
}

function hostedEditing(resolution: EditingTargetResolution): IndexTableEditing {
  switch (resolution.kind) {
    case 'unique':
      return { host: resolution.candidate }
    case 'multiple':
      return EDITABLE
    case 'none':
      return resolution.availableHosts.length > 0 ? EDITABLE : { issue: { kind: 'noOwnPackage' } }
    case 'blocked':
      return { issue: { kind: resolution.reason } }
    case 'cycleRefused':
      return { issue: cycleIssue(resolution.refusals) }
    default:
      return assertNever(resolution)
  }
}

/** Why none of the project's own packages can keep changes. */
export const cycleIssue = ([refusal]: readonly HostingCycleRefusal[]): HostUnavailable =>
  refusal === undefined ? { kind: 'noOwnPackage' } : { kind: 'ownPackagesNeeded', packageId: refusal.dependency }
