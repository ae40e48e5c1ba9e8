/*
 * Draws the section that links to what stands below a master data resource and offers what can be
 * added there. It merges two views: the package tree, which knows the stored resource, and
 * `listsInDraft`, which reads the resource as it is being edited. Rows from the tree come first,
 * then lists that only the draft offers, then those that wait for another field to be set. Lists
 * of actions are left out of all three, and `isNew` keeps a list that the tree already gave from
 * appearing twice.
 */
import { Plus } from 'lucide-react'
import { useContext } from 'react'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import { offeredChildren, waitingChildren } from '#core/rows/binding-analysis/offered-children.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { Button } from '#ui/kit/button.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { planArraySections } from '#ui/pages/package/tree/array-sections.ts'
import { usePackageTreeModel } from '#ui/pages/package/tree/tree-model.ts'
import type { TreeNode } from '#ui/pages/package/tree/tree-nodes.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldGuideContext } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ChildLink } from './child-links.tsx'

/** What stands below the resource, and what can be added there, as in the tree. Actions have rows of their own. */
export function BelowSection({ resource }: { resource: MasterDataResource }) {
  const { id: resourceId, location } = resource
  const t = useTranslate()
  const ask = useAskFor()
  const language = languageOf(useLanguage())
  const { pkg, isEditable } = usePackagePage()
  const { entries } = usePackageTreeModel(pkg.id)
  const catalog = useCatalogStore((state) => state.catalog)
  const guide = useContext(FieldGuideContext)
  const model = catalog.getModelFor(location)
  // Falls back to the raw name when the location has no model or the model lacks the property.
  const labelOf = (name: KvxPropertyName) => {
    const field = model?.getProperty(name)
    return field === undefined ? name : fieldText({ ...field, name }, language).label
  }
  const inDraft = listsInDraft(resource, catalog)
  const isForActions = (name: KvxPropertyName) =>
    model !== undefined && actionPropertyFieldOf(model, name) !== undefined
  const lists = (entries.get(resourceId)?.node.children ?? []).flatMap((node): readonly BelowList[] => {
    // Something to link to keeps a row in any case. Without that, a row needs something to add,
    // and the draft must not hide its list: an empty list whose field the draft has just ruled out
    // disappears, while the same list with one entry stays, so that the entry can still be
    // reached.
    const { arrayProperty, add } = node
    // An object that a choice asks for stands below that choice.
    if (isInObject(node, pkg, model)) return []
    const isAction = arrayProperty !== undefined && isForActions(arrayProperty)
    const things = thingsIn(node)
    const isExcluded = arrayProperty !== undefined && inDraft.excluded.has(arrayProperty)
    return isAction || ((add === undefined || isExcluded) && things.length === 0) ? [] : [{ node, things }]
  })
  // Nodes without a list of their own put undefined in here, which does no harm, as `isNew` asks
  // only for property names.
  const shown = new Set(lists.map(({ node }) => node.arrayProperty))
  const isNew = (name: KvxPropertyName) => !shown.has(name) && !isForActions(name)
  // Adding needs an editable package, whereas waiting lists are also shown to a reader, since
  // their button only points to the field to set first.
  const added = isEditable ? inDraft.offered.filter(({ arrayProperty }) => isNew(arrayProperty)) : []
  const waiting = waitingChildren(resource, catalog).filter(({ property }) => isNew(property))
  // No heading without rows beneath it.
  if (lists.length + added.length + waiting.length === 0) return null
  return (
    <Section title={t('pages:masterDataResourceEditor.below')} testId="below-section">
      {lists.map(({ node: { kind, nodeId, label, secondaryLabel, subject, arrayProperty, add }, things }) => (
        <FieldRow
          key={nodeId}
          field={{ path: arrayProperty ?? nodeId }}
          // A thing without a list of its own is called by what it is, before its name.
          label={(subject && secondaryLabel) ?? label}
          note={
            (kind === 'masterSection' || kind === 'userSection') && things.length === 0
              ? t(`pages:masterDataResourceEditor.sectionNote.${kind}`)
              : undefined
          }
        >
          <div className="flex flex-col items-start">
            {things.map(
              ({ nodeId: id, to, label: name }) => to !== undefined && <ChildLink key={id} to={to} label={name} />,
            )}
            {add !== undefined && <AddButton onAdd={() => ask(add)} />}
          </div>
        </FieldRow>
      ))}
      {added.map(({ arrayProperty, addLocation }) => (
        <FieldRow key={arrayProperty} field={{ path: arrayProperty }} label={labelOf(arrayProperty)}>
          <AddButton onAdd={() => ask({ kind: 'masterDataResource', location: addLocation })} />
        </FieldRow>
      ))}
      {waiting.map(({ property, waitsFor }) => (
        <FieldRow key={property} field={{ path: property }} label={labelOf(property)}>
          <button
            type="button"
            onClick={() => guide.show({ path: waitsFor })}
            className="w-fit py-1 text-left text-muted hover:underline"
          >
            {t('pages:masterDataResourceEditor.setFirst', { field: labelOf(waitsFor) })}
          </button>
        </FieldRow>
      ))}
    </Section>
  )
}

function AddButton({ onAdd }: { onAdd: () => void }) {
  const t = useTranslate()
  return (
    <Button variant="quiet" size="small" onClick={onAdd} className="-ml-2 w-fit">
      <Plus aria-hidden="true" />
      {t('pages:masterDataResourceEditor.add')}
    </Button>
  )
}

/** What the tree tells of the stored resource is not yet, or no longer, true of the draft. */
function listsInDraft(resource: MasterDataResource, catalog: Catalog) {
  // Only lists that depend on a condition can differ between the draft and the stored resource
  // here, so other kinds of entry are dropped. No saved lists are passed to the plan; `isNew` in
  // `BelowSection` removes what the tree already shows. Plans without a place to add to are
  // skipped as well.
  const entries = offeredChildren(resource, catalog).entries.filter(({ kind }) => kind === 'conditionalArray')
  const plans = planArraySections({ parentResourceId: resource.id, entries, savedArrayProperties: [] })
  const { location, declaredBindings, resourceLinks } = resource
  return {
    offered: plans.flatMap(({ arrayProperty, addLocation }) => (addLocation ? [{ arrayProperty, addLocation }] : [])),
    excluded: staticallyHiddenModelFields({
      catalog,
      location,
      declaredBindings,
      zuqMounts: resourceLinks.zuqMounts,
    }),
  }
}

/** Whether the tree shows an object of a field that not every resource of the model has, or a list inside it. */
function isInObject({ add, subject }: TreeNode, { masterDataResources }: Package, model?: ModelCatalog): boolean {
  // An object still to be added is recognised by its location alone, as there is no resource yet
  // whose parent could be asked.
  if (add?.kind === 'masterDataResource' && add.location.kind === 'intermediateArrayChild') return true
  const parent =
    subject?.kind === 'masterDataResource' ? masterDataResources.get(subject.resourceId)?.parent : undefined
  // From here on an existing resource is judged by the field that its parent names. Without a
  // model, a resource or such a parent, `field` is undefined and the answer is false.
  const field = parent?.kind === 'arrayElement' ? model?.getModelRef(parent.arrayProperty) : undefined
  // Both must hold: depth 0, which means a single object and not a list, and a condition on the
  // reference. A list with a condition keeps its row in the section.
  return field?.arrayDepth === 0 && field.ref.condition !== undefined
}

/**
 * For a list node, `things` are the nearest nodes with a subject: a heading over A, followed by B,
 * gives A and B. A node that has a subject itself is its own only thing.
 */
type BelowList = { readonly node: TreeNode; readonly things: readonly TreeNode[] }

/** Headings between a list and its things say nothing more here. */
const thingsIn = (node: TreeNode): readonly TreeNode[] =>
  node.subject === undefined
    ? node.children.flatMap((child) => (child.subject === undefined ? thingsIn(child) : [child]))
    : [node]
