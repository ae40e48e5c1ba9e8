import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'

export type TreeNodeKind =
  | 'domainModels'
  | 'domainType'
  | 'kvxCategory'
  | 'rootResource'
  | 'masterSection'
  | 'userSection'
  | 'masterData'
  | 'arraySection'
  | 'userData'
  | 'userGroup'
  | 'unplaced'
  | 'actionTransforms'
  | 'actionTransformGroup'
  | 'actionTransform'
  | 'uiComponents'
  | 'uiComponent'

/** Said below a line, in place of what could stand there. */
export type TreeNote = 'empty' | 'catalogLoadError' | 'authoredByParent'

/** A line of the tree with all that stands below it. */
export type TreeNode = {
  readonly kind: TreeNodeKind
  /** Unique in the tree. */
  readonly nodeId: string
  readonly label: string
  readonly secondaryLabel?: string | undefined
  /** The label says from which properties the keys come, or names an action. */
  readonly icon?: 'boundKeys' | 'action' | undefined
  readonly children: readonly TreeNode[]
  readonly notes?: readonly TreeNote[]
  /** Of the page about the thing, if there is one. */
  readonly to?: string | undefined
  /** The thing that the line stands for. */
  readonly subject?: ProblemSubject
  /** Asks for something new in this place. */
  readonly add?: PackageDialogRequest | undefined
  /** Asks whether the thing is to be deleted. */
  readonly deletion?: PackageDialogRequest | undefined
}

/** What can be asked for; nothing in a package that can only be read. */
export type OfferedRequest = <Request extends PackageDialogRequest>(request: Request) => Request | undefined

export function treeLineTestId({ kind, nodeId, children, notes }: TreeNode): string {
  const idInPackage = nodeId.slice(nodeId.indexOf(':') + 1)
  const isLink = children.length === 0 && notes === undefined
  switch (kind) {
    case 'domainModels':
      return 'tree-section-domain-types'
    case 'kvxCategory':
      return `tree-section-kvx-resources-${nodeId}`
    case 'rootResource':
      return `tree-section-root-${idInPackage}`
    case 'masterSection':
      return `tree-section-master-${idInPackage}`
    case 'userSection':
      return `tree-section-user-${idInPackage}`
    case 'masterData':
      return `tree-${isLink ? 'link' : 'section'}-master-${idInPackage}`
    case 'userData':
      return isLink ? `tree-link-user-${idInPackage}` : `tree-section-user-resource-${idInPackage}`
    case 'domainType':
    case 'actionTransform':
    case 'uiComponent':
      return `tree-link-${nodeId.replace(':', '-')}`
    case 'arraySection':
    case 'userGroup':
    case 'unplaced':
    case 'actionTransforms':
    case 'actionTransformGroup':
    case 'uiComponents':
      return `tree-section-${nodeId.replaceAll(':', '-')}`
    default:
      return assertNever(kind)
  }
}

/** Tells the things of one package apart. */
export function thingIdOf(subject: ProblemSubject): string {
  switch (subject.kind) {
    case 'package':
      return subject.packageId
    case 'domainType':
      return subject.domainTypeId
    case 'masterDataResource':
    case 'userDataResource':
      return subject.resourceId
    case 'actionTransform':
      return subject.actionTransformId
    case 'uiComponent':
      return subject.definitionId
    default:
      return assertNever(subject)
  }
}
