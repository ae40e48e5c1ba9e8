/*
 * Turns the resources of a package into the nodes of its tree. Master data and player data are
 * each put into a forest by parent; each top-level master resource becomes a root with a section
 * for either kind. Below it, childNodes and masterDataNode call each other down the forest,
 * joining the saved children with the lists the catalog offers, while userDataNodes does the like
 * for player data. Sections that hold nothing, say nothing and take nothing are left out.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { MasterDataElementTree } from '#core/catalog/models/master-data-element-tree.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { firstLine } from '#core/messages/labels/catalog-names.ts'
import { type CatalogResourceDisplayLabeler, modelNameIn } from '#core/messages/labels/resource-labels.ts'
import type { Language } from '#core/messages/language.ts'
import { lettersOf } from '#core/messages/localized-entry.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { resolveAllUserDataRoots } from '#core/model/packages/user-data-roots.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { compareArrayElementPosition } from '#core/model/resources/resource-hierarchy.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { offeredChildren } from '#core/rows/binding-analysis/offered-children.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { planArraySections } from './array-sections.ts'
import { type ResourceForest, resourceForest } from './resource-forest.ts'
import type { OfferedRequest, TreeNode } from './tree-nodes.ts'

type ResourceNodesContext = {
  readonly pkg: PackageStructure
  readonly catalog: Catalog
  readonly language: Language
  readonly labelOf: CatalogResourceDisplayLabeler
  readonly offered: OfferedRequest
  readonly sectionLabels: { readonly masterData: string; readonly userData: string }
}

type ResourceNodes = {
  readonly roots: readonly TreeNode[]
  /** Player data that belongs to none of the roots. */
  readonly unplaced: readonly TreeNode[]
}

/** The resources of a package: below each root its master data and the player data that goes with it. */
export function resourceNodes(context: ResourceNodesContext): ResourceNodes {
  const { pkg } = context
  const masterData = resourceForest(pkg.masterDataResources)
  const rootOf = resolveAllUserDataRoots(pkg)
  // Player data without a root is grouped under undefined, which is what userDataOf reads when it
  // is called without an id.
  const userDataByRoot = Map.groupBy(pkg.userDataResources, ({ id }) => rootOf.get(id))
  // The last argument goes into the ids of group lines. Unplaced data has no root, so the id of
  // the package takes its place and keeps those ids apart from the groups below a root.
  const userDataOf = (rootId?: MasterDataResourceId) =>
    userDataNodes(context, resourceForest(userDataByRoot.get(rootId) ?? []), rootId ?? pkg.id)
  return {
    roots: masterData.topLevel.map((root) => rootNode(context, masterData, root, userDataOf(root.id))),
    unplaced: userDataOf(),
  }
}

/**
 * A root differs from other master data in that its children do not hang on it directly but in two
 * sections, so its own notes move to the master data section along with them.
 */
function rootNode(
  context: ResourceNodesContext,
  forest: ResourceForest<MasterDataResource>,
  root: MasterDataResource,
  userData: readonly TreeNode[],
): TreeNode {
  const { catalog, offered, sectionLabels } = context
  const { id: rootResourceId, location } = root
  const { service } = location
  const masterData = childNodes(context, forest, root)
  // Whether something can be added is asked of the service, not of what is saved: an empty section
  // still shows when the service has a top-level slot, or a player data model, for it.
  const takesMasterData = MasterDataElementTree.topLevelSlots(catalog, service).length > 0
  const takesUserData = catalog.getService(service)?.models.some(({ dataKind }) => dataKind === 'userData') ?? false
  const sections: readonly TreeNode[] = [
    {
      kind: 'masterSection',
      nodeId: `master-section:${rootResourceId}`,
      label: sectionLabels.masterData,
      ...masterData,
      add: takesMasterData
        ? offered({ kind: 'masterDataResource', location: { kind: 'directChild', parentResourceId: rootResourceId } })
        : undefined,
    },
    {
      kind: 'userSection',
      nodeId: `user-section:${rootResourceId}`,
      label: sectionLabels.userData,
      children: userData,
      add: takesUserData ? offered({ kind: 'userDataResource', rootResourceId }) : undefined,
    },
  ]
  // The kind has to come after the spread, which would otherwise leave it as ordinary master data.
  // The node id keeps the form it has for other master data.
  return { ...masterDataNode(context, root, { children: sections.filter(saysSomething) }), kind: 'rootResource' }
}

type Below = Pick<TreeNode, 'children' | 'notes'>

/** Whether a section holds something, or something can be added to it. */
const saysSomething = ({ children, notes, add }: TreeNode): boolean =>
  children.length > 0 || notes !== undefined || add !== undefined

function masterDataNode(
  context: ResourceNodesContext,
  resource: MasterDataResource,
  below: Below,
  isToldAbove = false,
): TreeNode {
  // Children and notes come ready from the caller, because a root passes its sections where other
  // resources pass the result of childNodes.
  const { pkg, offered } = context
  const { id: resourceId } = resource
  return {
    kind: 'masterData',
    nodeId: `master-data:${resourceId}`,
    ...resourceLabel(context, resource, isToldAbove),
    ...below,
    to: linkTo(AppRoutes.masterResourceUrl(pkg.id, resourceId)),
    subject: { kind: 'masterDataResource', packageId: pkg.id, resourceId },
    deletion: offered({ kind: 'deleteMasterDataResource', resourceId }),
  }
}

/** The name, and what it is where neither the name nor the line above says so. */
function resourceLabel(
  { catalog, language, labelOf }: ResourceNodesContext,
  resource: MasterDataResource | UserDataResource,
  isToldAbove = false,
) {
  const { location } = resource
  const { ownLabel: label, icon } = labelOf(resource)
  // All roots are namespaces; their services tell them apart.
  const kind = catalog.isRootModel(location)
    ? catalog.getService(location.service)?.displayName
    : modelNameIn(language, location, catalog)
  const letters = lettersOf(label)
  // The kind is left out when it adds nothing: the label "Item Model A" already contains the kind
  // "Item Model", and a label whose letters all stand together in the kind is covered too. For a
  // root the name of the service in the label is enough.
  const isTold =
    isToldAbove ||
    kind === undefined ||
    label.includes(kind) ||
    lettersOf(kind).includes(letters) ||
    (catalog.isRootModel(location) && letters.includes(lettersOf(location.service)))
  // The models of transaction actions get the action icon in place of the one that came with the
  // label.
  return {
    label,
    secondaryLabel: isTold ? undefined : kind,
    icon: isTransactionActionModelRef(location.service, location.modelName) ? ('action' as const) : icon,
  }
}

/** Single resources, then a section for each list. */
function childNodes(
  context: ResourceNodesContext,
  forest: ResourceForest<MasterDataResource>,
  resource: MasterDataResource,
): Below {
  const { id: parentResourceId } = resource
  const resolution = offeredChildren(resource, context.catalog)
  // The properties under which such an in-between object hangs. A child saved there counts as a
  // single resource, although its parent reference names a list.
  const holders = new Set(
    resolution.entries.flatMap((entry) =>
      entry.kind === 'conditionalIntermediate' ? entry.intermediatePropertyName : [],
    ),
  )
  // An object that stands between the resource and a list is a resource of its own, which then offers the list.
  const byList = Map.groupBy(forest.childrenOf(resource), ({ parent }) =>
    parent.kind === 'arrayElement' && !holders.has(parent.arrayProperty) ? parent.arrayProperty : undefined,
  )
  const single = byList.get(undefined) ?? []
  // Only children under a holder property can be array elements here, since the grouping above
  // sent the others to their lists. So these are the in-between objects that exist already.
  const madeHolders = new Set(
    single.flatMap(({ parent }) => (parent.kind === 'arrayElement' ? parent.arrayProperty : [])),
  )
  // Once the in-between object exists, its lists are offered below its own line. Keeping the entry
  // here would offer the same list a second time, and with it a second object.
  const entries = resolution.entries.filter(
    (entry) => entry.kind !== 'conditionalIntermediate' || !madeHolders.has(entry.intermediatePropertyName),
  )
  // Drops the undefined key, which stands for the single resources and is no list.
  const savedArrayProperties = [...byList.keys()].filter((arrayProperty) => arrayProperty !== undefined)
  const nodeOf = (child: MasterDataResource, isToldAbove: boolean) =>
    masterDataNode(context, child, childNodes(context, forest, child), isToldAbove)
  // Lists with saved children get a section even if the catalog does not offer them. Without a
  // holder in the plan, the list belongs to the model of the resource itself, which is where its
  // label is looked up.
  const sections = planArraySections({ parentResourceId, entries, savedArrayProperties }).map(
    ({ arrayProperty, holder = resource.location, maxItems, addLocation }): TreeNode => {
      const listed = (byList.get(arrayProperty) ?? []).toSorted(compareArrayElementPosition)
      // With three elements of one model the set has size 1 and their lines leave out the kind;
      // with two models among them its size is 2 and each line may name its own. An empty list
      // gives 0, which matters to no line.
      const isOneKind = new Set(listed.map(({ location }) => location.modelName)).size === 1
      const children = listed.map((child) => nodeOf(child, isOneKind))
      const isAuthored = isAuthoredByResource(resource, arrayProperty)
      // With a maximum of 3, the third child makes the list full and the offer to add goes. A list
      // without a maximum is never full.
      const isFull = maxItems !== undefined && children.length >= maxItems
      // An authored list takes no additions, but its note keeps the section visible even when it
      // has no children.
      return {
        kind: 'arraySection',
        nodeId: `array-section:${parentResourceId}:${arrayProperty}`,
        label: listLabel(context, holder, arrayProperty),
        arrayProperty,
        children,
        ...(isAuthored && { notes: ['authoredByParent'] }),
        add:
          addLocation && !isAuthored && !isFull
            ? context.offered({ kind: 'masterDataResource', location: addLocation })
            : undefined,
      }
    },
  )
  // The note is set beside the children and does not replace them, so saved resources stay in the
  // tree when resolving against the catalog fails.
  return {
    children: [...single.map((child) => nodeOf(child, false)), ...sections.filter(saysSomething)],
    ...(resolution.strict().kind === 'failure' && { notes: ['catalogLoadError'] }),
  }
}

/** The list is filled by the resource's own bindings, beside which the backend takes no resources. */
function isAuthoredByResource(resource: MasterDataResource, arrayProperty: KvxPropertyName): boolean {
  // Action properties the resource authors itself decide at once; only for other lists does the
  // declared binding count.
  if (MasterDataResource.listAuthoredActionProperties(resource).includes(arrayProperty)) return true
  // A list without a binding, or with one of kind skip, is free for resources. Any other binding
  // claims it, except a static null.
  const binding = resource.declaredBindings.getPreferredByParameterName(arrayProperty)
  // Null says that there is nothing, and goes when something comes.
  return binding !== undefined && binding.kind !== 'skip' && !(binding.kind === 'static' && binding.value === null)
}

function listLabel(
  { catalog, language }: ResourceNodesContext,
  holder: CatalogModelLocation,
  arrayProperty: KvxPropertyName,
): string {
  // Falls back to the name of the property when the model or the field is not in the catalog, or
  // the description gives no line.
  const field = catalog.getModelFor(holder)?.getProperty(arrayProperty)
  return (field && firstLine(field.description, language)) ?? arrayProperty
}

/** Where several models stand side by side, those with several resources have a heading. */
function userDataNodes(
  context: ResourceNodesContext,
  forest: ResourceForest<UserDataResource>,
  holderId: string,
  resources: readonly UserDataResource[] = forest.topLevel,
): readonly TreeNode[] {
  const { pkg, catalog, language, offered } = context
  // Calls back into userDataNodes for the children with this resource as holder, so models are
  // grouped anew at each level and equal groups under different resources get different ids.
  const nodeOf = (resource: UserDataResource): TreeNode => {
    const { id: resourceId } = resource
    return {
      kind: 'userData',
      nodeId: `user-data:${resourceId}`,
      ...resourceLabel(context, resource),
      children: userDataNodes(context, forest, resourceId, forest.childrenOf(resource)),
      to: linkTo(AppRoutes.userResourceUrl(pkg.id, resourceId)),
      subject: { kind: 'userDataResource', packageId: pkg.id, resourceId },
      deletion: offered({ kind: 'deleteUserDataResource', resourceId }),
    }
  }
  // Grouped by the name that is shown, so models that read the same share one heading.
  const byModel = Map.groupBy(resources, ({ location }) => modelNameIn(language, location, catalog))
  // With two resources of model A and one of model B, A gets a heading with two lines below it and
  // B stands alone. If there were only A, both would stand without a heading.
  return Array.from(byModel).flatMap(([modelName, ofModel]): readonly TreeNode[] => {
    const children = ofModel.map(nodeOf)
    return byModel.size === 1 || children.length === 1
      ? children
      : [
          {
            kind: 'userGroup',
            nodeId: `user-group:${holderId}:${ofModel[0]?.location.modelName}`,
            label: modelName,
            children,
          },
        ]
  })
}
