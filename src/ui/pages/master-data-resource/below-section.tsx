import { Plus } from 'lucide-react'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import { Button } from '#ui/kit/button.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackageTreeModel } from '#ui/pages/package/tree/tree-model.ts'
import type { TreeNode } from '#ui/pages/package/tree/tree-nodes.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ChildLink } from './child-links.tsx'

/** What stands below the resource, and what can be added there, as in the tree. Actions have rows of their own. */
export function BelowSection({ resource: { id: resourceId, location } }: { resource: MasterDataResource }) {
  const t = useTranslate()
  const ask = useAskFor()
  const { pkg } = usePackagePage()
  const { entries } = usePackageTreeModel(pkg.id)
  const model = useCatalogStore((state) => state.catalog).getModelFor(location)
  const lists = (entries.get(resourceId)?.node.children ?? []).flatMap((node): readonly BelowList[] => {
    const { arrayProperty, add } = node
    // An object that a choice asks for stands below that choice.
    if (isInObject(node, pkg, model)) return []
    const isAction = arrayProperty !== undefined && model && actionPropertyFieldOf(model, arrayProperty) !== undefined
    const things = thingsIn(node)
    return isAction || (add === undefined && things.length === 0) ? [] : [{ node, things }]
  })
  if (lists.length === 0) return null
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
            {add !== undefined && (
              <Button variant="quiet" size="small" onClick={() => ask(add)} className="-ml-2">
                <Plus aria-hidden="true" />
                {t('pages:masterDataResourceEditor.add')}
              </Button>
            )}
          </div>
        </FieldRow>
      ))}
    </Section>
  )
}

/** Whether the tree shows an object of a field that not every resource of the model has, or a list inside it. */
function isInObject({ add, subject }: TreeNode, { masterDataResources }: Package, model?: ModelCatalog): boolean {
  if (add?.kind === 'masterDataResource' && add.location.kind === 'intermediateArrayChild') return true
  const parent =
    subject?.kind === 'masterDataResource' ? masterDataResources.get(subject.resourceId)?.parent : undefined
  const field = parent?.kind === 'arrayElement' ? model?.getModelRef(parent.arrayProperty) : undefined
  return field?.arrayDepth === 0 && field.ref.condition !== undefined
}

type BelowList = { readonly node: TreeNode; readonly things: readonly TreeNode[] }

/** Headings between a list and its things say nothing more here. */
const thingsIn = (node: TreeNode): readonly TreeNode[] =>
  node.subject === undefined
    ? node.children.flatMap((child) => (child.subject === undefined ? thingsIn(child) : [child]))
    : [node]
