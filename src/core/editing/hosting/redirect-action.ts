/*
 * Turns the resolved candidates for a host into the one thing that an editor does next. A single
 * candidate is taken at once, several need a choice, and without any the answer is to create a
 * package. The function only decides; adding dependencies is left to the caller.
 */
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { EditingTargetResolution, HostCandidate, HostingCycleRefusal } from './editing-targets.ts'

/** What an editor does with rows of a package that cannot be edited. */
type RedirectAction =
  /** Shows the type as the host declares it. */
  | { readonly kind: 'navigate'; readonly host: PackageId; readonly ownTypeId: DomainTypeId }
  /** Shows the rows in the host, which gets the dependencies that it needs with the first edit. */
  | { readonly kind: 'lazy-edit'; readonly host: PackageId }
  | { readonly kind: 'choose-host'; readonly options: readonly PackageId[] }
  | { readonly kind: 'blocked'; readonly reason: 'ambiguous' }
  | { readonly kind: 'create-local-package'; readonly refusals: readonly HostingCycleRefusal[] }

export function resolveHostingRedirectAction(
  resolution: EditingTargetResolution,
  selectedHostPackageId?: PackageId,
): RedirectAction {
  switch (resolution.kind) {
    case 'unique':
      return editIn(resolution.candidate)
    case 'multiple':
      return chosenOf(resolution.candidates, selectedHostPackageId)
    case 'none': {
      const { availableHosts } = resolution
      // Nobody is a candidate yet, so the available hosts are counted instead: none, one or
      // several.
      const [only, ...others] = availableHosts
      if (only === undefined) return { kind: 'create-local-package', refusals: [] }
      return others.length === 0 ? editIn(only) : chosenOf(availableHosts, selectedHostPackageId)
    }
    case 'blocked':
      return resolution
    case 'cycleRefused':
      return { kind: 'create-local-package', refusals: resolution.refusals }
    default:
      return assertNever(resolution)
  }
}

function chosenOf(candidates: readonly HostCandidate[], chosenId: PackageId | undefined): RedirectAction {
  // An id that is missing or not among the candidates finds nothing, which leads back to the
  // choice instead of an error.
  const chosen = candidates.find(({ hostPackageId }) => hostPackageId === chosenId)
  return chosen === undefined
    ? { kind: 'choose-host', options: candidates.map(({ hostPackageId }) => hostPackageId) }
    : editIn(chosen)
}

/**
 * A host with its own declaration of the type is opened there; any other gets the rows by a lazy
 * edit.
 */
const editIn = ({ hostPackageId: host, ownTypeId }: HostCandidate): RedirectAction =>
  ownTypeId === undefined ? { kind: 'lazy-edit', host } : { kind: 'navigate', host, ownTypeId }
