/*
 * Turns one package into the nodes that its tree shows, and into an index that finds the line of a
 * thing and the lines to open above it. `usePackageTreeModel` collects the inputs from React and
 * caches the result; `packageTreeModel` takes them all as arguments and uses no hooks. It creates
 * one `offered` function and hands it to the builders of types, resources, transforms and
 * components, so the rule for what may be asked is kept in one place. The finished nodes pass
 * through `toldApart`, and the index is made from what that returns.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import { formatActionCategory } from '#core/messages/labels.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import type { Translate } from '#core/messages/translator.ts'
import { projectSnapshotReaderFor } from '#core/model/compiled-types/project-snapshot-reader.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { isRequestAnswered } from '#ui/pages/package/package-dialogs.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { resourceNodes } from './resource-nodes.ts'
import { type OfferedRequest, type TreeNode, thingIdOf, toldApart } from './tree-nodes.ts'

/** What a package holds, as its tree lists it. */
type PackageTreeModel = {
  /**
   * The categories, with everything else below them.
   */
  readonly nodes: readonly TreeNode[]
  /** By the id of the thing. */
  readonly entries: ReadonlyMap<string, TreeEntry>
  /** The things of one kind, in the order of the tree. */
  readonly thingsOf: (kind: ProblemSubject['kind']) => readonly TreeNode[]
}

export type TreeEntry = {
  /**
   * The same object as in `nodes`, so it already carries the `sharedStart` that `toldApart` worked
   * out.
   */
  readonly node: TreeNode
  /** The lines that have to be open for the thing to be seen, with the sections of a root. */
  readonly nodesToOpen: readonly string[]
}

/**
 * Lives outside the hook, so components that show the same package share one model.
 */
const models = new WeakChainCache<PackageTreeModel>()

/** The same model until something other than a row changes. */
export function usePackageTreeModel(packageId: PackageId): PackageTreeModel {
  const t = useTranslate()
  // Not among the keys of the cache below: a change of language reaches the model only through a
  // new `t`.
  const language = languageOf(useLanguage())
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  // The key is `project.structure` and the model is built from `project.withoutRows()`. The two
  // belong together: a model that read rows would go stale, since a changed row does not make a
  // new key.
  return cachedComputeWeakChain(models, [project.structure, catalog, t], packageId, () =>
    packageTreeModel({
      bound: requirePackage(project.withoutRows(), packageId),
      catalog,
      t,
      language,
      canAsk: isRequestAnswered,
    }),
  )
}

type PackageTree = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly t: Translate
  readonly language: Language
  /** Whether there is a dialog for such a request. */
  readonly canAsk: (kind: PackageDialogRequest['kind']) => boolean
}

export function packageTreeModel(tree: PackageTree): PackageTreeModel {
  const { bound, catalog, t, language, canAsk } = tree
  const { pkg } = bound
  // Gives `undefined` when the package is read-only or no dialog answers the request. Builders can
  // therefore assign the result to `add` or `deletion` without checking, and the line then shows
  // no button.
  const offered: OfferedRequest = (request) => (pkg.isEditable && canAsk(request.kind) ? request : undefined)
  const resources = resourceNodes({
    pkg: pkg.structure,
    catalog,
    language,
    labelOf: CatalogResourceDisplayLabeler.of(bound, catalog, t),
    offered,
    sectionLabels: { masterData: t('common:tree.masterData'), userData: t('common:tree.userData') },
  })
  // Has no `add` and no note for being empty, because it is left out below when there is nothing
  // to put in it.
  const unplaced: TreeNode = {
    kind: 'unplaced',
    nodeId: `unplaced-user-data:${pkg.id}`,
    label: t('common:tree.unplacedUserData'),
    children: resources.unplaced,
  }
  // Labels are compared among the children of one node, so this runs once over the complete tree.
  // It copies each node, hence anything that holds on to nodes has to be derived from the result
  // and not from the pieces built before.
  const nodes = toldApart([
    category({
      kind: 'domainModels',
      nodeId: `domain-models:${pkg.id}`,
      label: t('common:tree.domainModels'),
      children: typeNodes(tree, offered),
      add: offered({ kind: 'domainType' }),
    }),
    category({
      kind: 'kvxCategory',
      nodeId: pkg.id,
      label: t('common:tree.kvxResources'),
      children: resources.roots,
      add: offered({ kind: 'masterDataResource', location: { kind: 'root' } }),
    }),
    ...(resources.unplaced.length === 0 ? [] : [unplaced]),
    {
      kind: 'actionTransforms',
      nodeId: `action-transforms:${pkg.id}`,
      label: t('common:tree.actionTransforms'),
      children: CATEGORIES.map((group) => transformGroup(tree, offered, group)),
    },
    category({
      kind: 'uiComponents',
      nodeId: `ui-components:${pkg.id}`,
      label: t('common:tree.uiComponents'),
      children: componentNodes(tree, offered),
      add: offered({ kind: 'uiComponent' }),
    }),
  ])
  const entries = entriesOf(nodes)
  // A `Map` iterates in the order of insertion, and `entriesOf` inserts while walking from top to
  // bottom, so each group keeps the order of the tree. A thing with several lines counts once, by
  // its first.
  const byKind = Map.groupBy(
    Array.from(entries.values(), ({ node }) => node),
    ({ subject }) => subject?.kind,
  )
  return { nodes, entries, thingsOf: (kind) => byKind.get(kind) ?? [] }
}

/**
 * Also the order of the groups on screen. All three are listed even when no transform belongs to
 * them, so each can offer its plus.
 */
const CATEGORIES: readonly ActionCategory[] = ['verify', 'consume', 'acquire']

/**
 * Only adds the note and keeps `add`, so a package without types still shows a line to create one.
 */
const category = (node: TreeNode): TreeNode => (node.children.length === 0 ? { ...node, notes: ['empty'] } : node)

function typeNodes({ bound, t, language }: PackageTree, offered: OfferedRequest): readonly TreeNode[] {
  const { pkg, project } = bound
  // Display labels come from the compiled snapshots, not from the type as written. A type without
  // a snapshot gets an empty record, so the lookup still works.
  const snapshots = projectSnapshotReaderFor(project).getCompiledSnapshots(pkg)
  return pkg.domainTypes.toArray().map(({ id: domainTypeId, kind, name }) => {
    return {
      kind: 'domainType',
      nodeId: `domain-type:${domainTypeId}`,
      label: kind === 'overlay' ? t('common:tree.extension', { name }) : name,
      secondaryLabel: labelBeside(name, snapshots.get(domainTypeId)?.localizedDisplay ?? {}, language),
      children: [],
      to: linkTo(AppRoutes.domainTypeUrl(pkg.id, domainTypeId)),
      subject: { kind: 'domainType', packageId: pkg.id, domainTypeId },
      deletion: offered({ kind: 'deleteDomainType', domainTypeId }),
    }
  })
}

/**
 * The request to add carries the same category by which the transforms are filtered, so the dialog
 * knows from which group it was opened.
 */
function transformGroup({ bound: { pkg }, t }: PackageTree, offered: OfferedRequest, group: ActionCategory): TreeNode {
  const transforms = pkg.actionTransforms.toArray().filter((transform) => transform.category === group)
  return {
    kind: 'actionTransformGroup',
    nodeId: `action-transforms:${pkg.id}:${group}`,
    label: formatActionCategory(t, group),
    children: transforms.map(({ id: transformId, name }) => ({
      kind: 'actionTransform',
      nodeId: `action-transform:${transformId}`,
      label: name,
      children: [],
      to: linkTo(AppRoutes.transformUrl(pkg.id, transformId)),
      subject: { kind: 'actionTransform', packageId: pkg.id, actionTransformId: transformId },
      deletion: offered({ kind: 'deleteActionTransform', transformId }),
    })),
    add: offered({ kind: 'actionTransform', category: group }),
  }
}

/**
 * Components are labelled by their `target`, while their ids serve the address, the subject and
 * the deletion.
 */
const componentNodes = ({ bound, t }: PackageTree, offered: OfferedRequest): readonly TreeNode[] =>
  bound.pkg.uiComponents.toArray().map(({ id: definitionId, target }) => ({
    kind: 'uiComponent',
    nodeId: `ui-component:${definitionId}`,
    label: componentLabel(target, bound.pkg.id, bound.project, t),
    children: [],
    to: linkTo(AppRoutes.uiComponentUrl(bound.pkg.id, definitionId)),
    subject: { kind: 'uiComponent', packageId: bound.pkg.id, definitionId },
    deletion: offered({ kind: 'deleteUiComponent', definitionId }),
  }))

/** The first line of a thing counts. */
function entriesOf(nodes: readonly TreeNode[]): ReadonlyMap<string, TreeEntry> {
  const entries = new Map<string, TreeEntry>()
  // Visits a node before its children. `above` holds the node ids from the category down to the
  // parent, and a fresh array is made for each line, so the stored paths do not affect one
  // another.
  function visit(node: TreeNode, above: readonly string[]): void {
    const { kind, nodeId, subject, children } = node
    const path = [...above, nodeId]
    const id = subject && thingIdOf(subject)
    // Sections and categories have no subject: they get no entry of their own but remain part of
    // the path. A later line of a known thing is skipped, but its children are still visited.
    if (id !== undefined && !entries.has(id)) {
      // The children of a root are its sections. Opening only the root would show their closed
      // headers, so a root with two sections gets its path plus both section ids.
      const sections = kind === 'rootResource' ? children.map((section) => section.nodeId) : []
      entries.set(id, { node, nodesToOpen: [...path, ...sections] })
    }
    for (const child of children) visit(child, path)
  }
  for (const node of nodes) visit(node, [])
  return entries
}
