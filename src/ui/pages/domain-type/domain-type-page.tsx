import { type ReactNode, type SyntheticEvent, useCallback, useEffect, useRef, useState } from 'react'
import { Link, useParams } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import { DomainTypeId, type PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buttonClassName } from '#ui/kit/button.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { SplitPanes } from '#ui/kit/layout/split-panes.tsx'
import { MenuItem } from '#ui/kit/popups/menu.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { isRequestAnswered } from '#ui/pages/package/package-dialogs.tsx'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useRouteErrorNavigation } from '#ui/shell/hooks/use-route-error-navigation.ts'
import { ActionPropertyTransformsSection } from './actions/action-transforms.tsx'
import { DelegatedActionsSection } from './actions/delegated-actions.tsx'
import { DescriptionSection } from './description-section.tsx'
import { type DomainTypeEditorModel, useDomainTypeEditorModel } from './editor-model.ts'
import { IdentitySection } from './identity/identity-section.tsx'
import { type PropertyDialog, PropertyDialogs } from './opened-property-dialog.tsx'
import { OverlayHeader } from './overlay-header.tsx'
import { PropertiesSection } from './properties-section.tsx'
import { TypeName } from './type-name.tsx'
import { UsagePanel } from './usage/usage-panel.tsx'
import { useFirstFocus } from './use-first-focus.ts'
import { useIsLowPage } from './use-is-low-page.ts'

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
  return typeId === undefined ? null : <FoundType typeId={typeId} />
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

function DomainTypeEditor({ model }: { model: DomainTypeEditorModel }) {
  const t = useTranslate()
  const { pkg, isEditable } = usePackagePage()
  const language = languageOf(useLanguage())
  const { typeId, view, ownProperties, inheritedProperties } = model
  const ask = useAskFor()
  const packageName = usePackageDisplayNameLookup()(pkg.id) ?? pkg.name
  const rowsUrl = linkTo(AppRoutes.masterDataViewUrl(pkg.id, typeId))
  const isLow = useIsLowPage()
  const [selection, setSelection] = useState<{ readonly typeId: DomainTypeId; readonly propertyId: PropertyId }>()
  const selectedId = selection?.typeId === typeId ? selection.propertyId : undefined
  const select = useCallback(
    (propertyId: PropertyId | undefined) => setSelection(propertyId && { typeId, propertyId }),
    [typeId],
  )
  const selected = [...ownProperties, ...inheritedProperties.map(({ property }) => property)].find(
    ({ id }) => id === selectedId,
  )
  const canDelete = isEditable && isRequestAnswered('deleteDomainType')
  const pageKey = `${pkg.id}/${typeId}`
  const usageTitle = t('pages:domainTypeEditor.usage.title', { name: (selected ?? view).name })
  const usage = <UsagePanel subject={{ typeId, property: selected }} />
  const sections = (
    <TypeSections key={pageKey} model={model} isEditable={isEditable} selectedId={selectedId} onSelect={select}>
      {isLow && (
        <Section title={usageTitle} defaultCollapsed>
          {usage}
        </Section>
      )}
    </TypeSections>
  )
  return (
    <>
      <PageHeader
        back={{ label: packageName, to: AppRoutes.resolvePackageBackUrl(pkg.id) }}
        title={
          isEditable ? (
            <TypeName
              key={pageKey}
              packageId={pkg.id}
              typeId={typeId}
              name={view.name}
              isExtension={view.kind === 'overlay'}
            />
          ) : (
            view.name
          )
        }
        note={labelBeside(view.name, view.localizedDisplay, language)}
        marks={<TypeFindings model={model} />}
        actions={
          rowsUrl !== undefined && (
            <Link to={rowsUrl} data-testid="type-rows" className={buttonClassName('plain', 'small')}>
              {t('pages:domainTypeEditor.rows')}
            </Link>
          )
        }
        menu={
          canDelete ? (
            <MenuItem
              destructive
              onSelect={() => ask({ kind: 'deleteDomainType', domainTypeId: typeId })}
              testId="delete-type"
            >
              {t('pages:domainTypeEditor.delete')}
            </MenuItem>
          ) : undefined
        }
        testId="domain-type-header"
      />
      {/* The panes outlive a change of the type: to lay them out takes longer than what is in them. */}
      <main className="flex min-h-0 flex-1 flex-col">
        {isLow ? (
          sections
        ) : (
          <SplitPanes
            id="domain-type-editor-split"
            upper={sections}
            lower={<LowerPane title={usageTitle}>{usage}</LowerPane>}
          />
        )}
      </main>
    </>
  )
}

const LowerPane = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="min-h-0 flex-1 overflow-y-auto px-4 py-2">
    <h2 className="font-semibold">{title}</h2>
    {children}
  </section>
)

type TypeSectionsProps = {
  model: DomainTypeEditorModel
  isEditable: boolean
  selectedId: PropertyId | undefined
  onSelect: (id: PropertyId | undefined) => void
  children: ReactNode
}

function TypeSections({ model, isEditable, selectedId, onSelect, children }: TypeSectionsProps) {
  const sections = useRef<HTMLDivElement>(null)
  const [dialog, setDialog] = useState<PropertyDialog | null>(null)
  const openRecords = useCallback((propertyId: PropertyId) => setDialog({ kind: 'records', propertyId }), [])
  useFirstFocus(sections, model.view.kind === 'local' && model.ownProperties.length === 0, onSelect)
  /** Whoever goes on to something else of the page means the whole type again. */
  function leaveProperty({ target, currentTarget }: SyntheticEvent) {
    const isElsewhere = target instanceof Element && currentTarget.contains(target) && !target.closest('[data-row]')
    if (isElsewhere) onSelect(undefined)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears where the focus goes
    <div
      ref={sections}
      onFocus={leaveProperty}
      onPointerDown={leaveProperty}
      data-testid="domain-type-page"
      className="min-h-0 flex-1 overflow-y-auto"
    >
      <OverlayHeader model={model} isEditable={isEditable} />
      <PropertiesSection
        model={model}
        selectedId={selectedId}
        onSelect={onSelect}
        onOpenRecords={openRecords}
        onAskTexts={(propertyId) => setDialog({ kind: 'texts', propertyId })}
        onAskDeletion={(propertyId) => setDialog({ kind: 'deletion', propertyId })}
      />
      <IdentitySection model={model} isEditable={isEditable} />
      <DescriptionSection model={model} isEditable={isEditable} />
      <DelegatedActionsSection model={model} isEditable={isEditable} />
      <ActionPropertyTransformsSection model={model} isEditable={isEditable} />
      {children}
      <PropertyDialogs model={model} isEditable={isEditable} dialog={dialog} onClose={() => setDialog(null)} />
    </div>
  )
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
