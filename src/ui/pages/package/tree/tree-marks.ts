import type { Finding } from '#core/validation/packages/findings.ts'
import type { PackageValidationDetails } from '#core/validation/packages/package-details.ts'
import type { TreeNode } from './tree-nodes.ts'

export type TreeMarks = {
  /** By line, the errors of the thing itself. */
  readonly errors: ReadonlyMap<string, readonly Finding[]>
  /** Lines below which something has an error. */
  readonly errorBelow: ReadonlySet<string>
}

export const NO_MARKS: TreeMarks = { errors: new Map(), errorBelow: new Set() }

/** Warnings have no marks: a column of them would hide the errors. */
export function treeMarks(nodes: readonly TreeNode[], { findingsOf }: PackageValidationDetails): TreeMarks {
  const errors = new Map<string, readonly Finding[]>()
  const errorBelow = new Set<string>()
  function hasError({ nodeId, subject, children }: TreeNode): boolean {
    const own = subject === undefined ? [] : findingsOf(subject).filter(({ tier }) => tier === 'error')
    if (own.length > 0) errors.set(nodeId, own)
    // Each is asked, so that all lines on the way get their mark.
    const below = children.filter(hasError).length > 0
    if (below) errorBelow.add(nodeId)
    return below || own.length > 0
  }
  for (const node of nodes) hasError(node)
  return { errors, errorBelow }
}
