import { type RefObject, useEffect, useRef, useState } from 'react'
import { Link, useLocation, useParams, useSearchParams } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { SplitPanes } from '#ui/kit/layout/split-panes.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'
import { type DomainTypeEditorModel, useDomainTypeEditorModel } from './editor-model.ts'
import { cellElement } from './properties/cell-keys.ts'
import { PropertiesSection } from './properties-section.tsx'
import { DeletePropertyDialog, PropertyTextsDialog } from './property-dialogs.tsx'
import { TypeName } from './type-name.tsx'
import { UsagePanel } from './usage/usage-panel.tsx'

/** The page of one type of a package. */
export function DomainTypeEditorPage() {
  const { pkg } = usePackagePage()
  const { domainTypeId: typed = '' } = useParams()
  const typeId = Result.valueOrUndefined(DomainTypeId.create(typed))
  const { notifyInvalidUrl } = useRouteErrorNavigation(pkg.id)
  const isInvalid = typeId === undefined
  useEffect(() => {
    if (isInvalid) notifyInvalidUrl('domainType')
  }, [isInvalid, notifyInvalidUrl])
  return typeId === undefined ? null : <FoundType key={`${pkg.id}/${typeId}`} typeId={typeId} />
}

function FoundType({ typeId }: { typeId: DomainTypeId }) {
  const { pkg } = usePackagePage()
  const model = useDomainTypeEditorModel(pkg.id, typeId)
  const { notifyMissing } = useRouteErrorNavigation(pkg.id)
  const isMissing = model.kind === 'failure'
  useEffect(() => {
    if (isMissing) notifyMissing('domainType')
  }, [isMissing, notifyMissing])
  return model.kind === 'failure' ? null : <DomainTypeEditor model={model.value} />
}

type PropertyDialog = { readonly kind: 'texts' | 'deletion'; readonly propertyId: PropertyId }

function DomainTypeEditor({ model }: { model: DomainTypeEditorModel }) {
  const t = useTranslate()
  const { pkg, isEditable } = usePackagePage()
  const { typeId, view, ownProperties, inheritedProperties } = model
  const packageName = usePackageDisplayNameLookup()(pkg.id) ?? pkg.name
  const rowsUrl = linkTo(AppRoutes.masterDataViewUrl(pkg.id, typeId))
  const sections = useRef<HTMLElement>(null)
  const [selectedId, select] = useState<PropertyId>()
  const [dialog, setDialog] = useState<PropertyDialog | null>(null)
  useFirstFocus(sections, ownProperties.length === 0, select)
  const held = [...ownProperties, ...inheritedProperties.map(({ property }) => property)]
  const selected = held.find(({ id }) => id === selectedId)
  const asked = ownProperties.find(({ id }) => id === dialog?.propertyId)
  const dialogProps = asked && {
    packageId: pkg.id,
    owner: { typeId },
    property: asked,
    isEditable,
    onClose: () => setDialog(null),
  }
  return (
    <>
      <PageHeader
        back={{ label: packageName, to: AppRoutes.resolvePackageBackUrl(pkg.id) }}
        title={isEditable ? <TypeName packageId={pkg.id} typeId={typeId} name={view.name} /> : view.name}
        marks={<TypeFindings model={model} />}
        actions={
          rowsUrl !== undefined && (
            <Link to={rowsUrl} data-testid="type-rows" className={buttonClassName('plain', 'small')}>
              {t('pages:domainTypeEditor.rows')}
            </Link>
          )
        }
        testId="domain-type-header"
      />
      <SplitPanes
        id="domain-type-editor-split"
        upper={
          <main ref={sections} data-testid="domain-type-page" className="min-h-0 flex-1 overflow-y-auto">
            <PropertiesSection
              model={model}
              selectedId={selectedId}
              onSelect={select}
              onOpenRecords={() => {}}
              onAskTexts={(propertyId) => setDialog({ kind: 'texts', propertyId })}
              onAskDeletion={(propertyId) => setDialog({ kind: 'deletion', propertyId })}
            />
          </main>
        }
        lower={
          <UsagePanel
            subject={{ packageId: pkg.id, typeId, typeName: view.name, ...(selected && { property: selected }) }}
          />
        }
      />
      {dialogProps !== undefined && dialog?.kind === 'texts' && <PropertyTextsDialog {...dialogProps} />}
      {dialogProps !== undefined && dialog?.kind === 'deletion' && <DeletePropertyDialog {...dialogProps} />}
    </>
  )
}

/** A type without properties wants some; else the address may name a property. */
function useFirstFocus(
  sections: RefObject<HTMLElement | null>,
  isEmpty: boolean,
  select: (id: PropertyId) => void,
): void {
  const { key } = useLocation()
  const [query] = useSearchParams()
  const asked = query.get('property')
  const isNew = useRef(isEmpty)
  // biome-ignore lint/correctness/useExhaustiveDependencies: who follows the same link again is led there again
  useEffect(() => {
    const target = cellElement(sections.current, asked ?? '+', 'name')
    const row = target?.closest('[data-row]')
    if (asked !== null) select(PropertyId.trusted(asked))
    if (target !== null && (asked !== null || isNew.current)) moveFocus(target)
    if (asked !== null) row?.scrollIntoView({ block: 'nearest' })
  }, [key, asked, sections, select])
}

function TypeFindings({ model: { findings } }: { model: DomainTypeEditorModel }) {
  const { lineIn } = useFindingWording()
  const countOf = (tier: string) => findings.filter((finding) => finding.tier === tier).length
  return (
    <FindingsButton
      errorCount={countOf('error')}
      warningCount={countOf('warning')}
      findings={findings}
      lineOf={lineIn('subject')}
    />
  )
}
