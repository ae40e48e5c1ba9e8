import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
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
  /** See `TreeItem`. */
  readonly sharedStart?: number
  readonly secondaryLabel?: string | undefined
  /** The label says from which properties the keys come, or names an action. */
  readonly icon?: 'boundKeys' | 'action' | undefined
  readonly children: readonly TreeNode[]
  readonly notes?: readonly TreeNote[]
  /** Of the page about the thing, if there is one. */
  readonly to?: string | undefined
  /** The thing that the line stands for. */
  readonly subject?: ProblemSubject
  /** The field of the resource above, for a list that stands in one. */
  readonly arrayProperty?: KvxPropertyName
  /** Asks for something new in this place. */
  readonly add?: PackageDialogRequest | undefined
  /** Asks whether the thing is to be deleted. */
  readonly deletion?: PackageDialogRequest | undefined
}

/** What can be asked for; nothing in a package that can only be read. */
export type OfferedRequest = <Request extends PackageDialogRequest>(request: Request) => Request | undefined

/** Shorter beginnings leave enough of the rest to be seen. */
const LONG_START = 10

/** The lines and all below them, each knowing how much of its label a line beside it begins with as well. */
export function toldApart(nodes: readonly TreeNode[]): readonly TreeNode[] {
  const inOrder = nodes.toSorted((a, b) => (a.label < b.label ? -1 : 1))
  const starts = new Map(
    inOrder.map((node, place) => {
      const beside = [inOrder[place - 1], inOrder[place + 1]]
      return [node, Math.max(...beside.map((other) => sharedLength(node.label, other?.label ?? '')))]
    }),
  )
  return nodes.map((node) => {
    const sharedStart = starts.get(node) ?? 0
    const isLong = sharedStart >= LONG_START && sharedStart < node.label.length
    return { ...node, children: toldApart(node.children), ...(isLong && { sharedStart }) }
  })
}

/** Whole words, where the label has any. */
function sharedLength(label: string, other: string): number {
  let length = 0
  while (length < label.length && label[length] === other[length]) length += 1
  const words = /^.*(?:\s|(?<=\p{Ll})(?=\p{Lu}))/su.exec(label.slice(0, length + 1))?.[0].length
  return Math.min(words ?? length, length)
}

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
