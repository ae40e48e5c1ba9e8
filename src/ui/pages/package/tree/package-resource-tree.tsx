import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import type { Package } from '#core/model/packages/package.ts'
import { ScrollArea } from '#ui/kit/layout/scroll-area.tsx'
import { TreeItem } from '#ui/kit/tree/tree-item.tsx'
import { TreeCategorySection } from '#ui/kit/tree/tree-section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** What the package holds, by name. A thing that has no page yet stands there as text. */
export function PackageResourceTree({ pkg }: { pkg: Package }) {
  const t = useTranslate()
  return (
    <ScrollArea label={t('common:tree.label')} className="h-full p-1.5" testId="package-resource-tree">
      <TreeItem label={t('common:tree.overview')} to={AppRoutes.packageUrl(pkg.id)} testId="tree-link-overview" />
      <TreeCategorySection label={t('common:tree.domainModels')} collapsible testId="tree-section-domain-types">
        {pkg.domainTypes.toArray().map(({ id, name }) => (
          <TreeItem
            key={id}
            label={name}
            to={linkTo(AppRoutes.domainTypeUrl(pkg.id, id))}
            testId={`tree-link-domain-type-${id}`}
          />
        ))}
      </TreeCategorySection>
    </ScrollArea>
  )
}
