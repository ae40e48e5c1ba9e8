import { Section } from '#ui/kit/layout/section.tsx'
import { refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { displayTextIn } from './display-text.ts'
import { DisplayTexts } from './display-texts.tsx'
import type { DomainTypeEditorModel } from './editor-model.ts'
import { useDomainTypeCommands } from './use-domain-type-commands.ts'

type DescriptionSectionProps = { model: DomainTypeEditorModel; isEditable: boolean }

/** Label and description of the type in all languages. */
export function DescriptionSection({ model, isEditable }: DescriptionSectionProps) {
  const t = useTranslate()
  const language = useLanguage()
  const { packageId, typeId, view, editedLocalizedDisplay } = model
  const { updateDomainType } = useDomainTypeCommands(packageId)
  const [isOpen, setIsOpen] = usePageState('domain-type.description', false)
  const { value, fallback } = displayTextIn(view.localizedDisplay, 'description', language)
  const description = value || fallback || t('pages:domainTypeEditor.description.none')
  return (
    <Section
      title={t('pages:domainTypeEditor.description.title')}
      summary={<span data-testid="domain-type-description">{description}</span>}
      expanded={isOpen}
      onToggle={setIsOpen}
      testId="description-section"
    >
      <div className="max-w-2xl">
        <DisplayTexts
          display={editedLocalizedDisplay}
          fields={['label', 'description']}
          isEditable={isEditable}
          update={(localizedDisplay) => refusalOf(updateDomainType(typeId, { localizedDisplay }))}
        />
      </div>
    </Section>
  )
}
