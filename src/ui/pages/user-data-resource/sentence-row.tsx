import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { languageOf } from '#core/messages/language.ts'
import { Button } from '#ui/kit/button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { fieldText } from '#ui/pages/master-data-resource/fields/field-text.ts'
import { RemoveButton } from '#ui/pages/master-data-resource/fields/list-field.tsx'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'

type Addition = { readonly label: string; readonly onAdd: () => void }

type SentenceRowProps = {
  slot: Parameters<typeof fieldText>[0]
  path: string
  isEditable: boolean
  /** What becomes of the field; absent while nothing does. */
  sentence: string | undefined
  /** What can be done with the field. */
  additions: readonly Addition[]
  onRemove: () => void
  /** The parts of the sentence. */
  children: ReactNode
}

/** A field whose values take several steps into the rows: closed it is a sentence, open it shows its parts. */
export function SentenceRow(props: SentenceRowProps) {
  const { slot, path, isEditable, sentence, additions, onRemove, children } = props
  const t = useTranslate()
  const text = fieldText(slot, languageOf(useLanguage()))
  const [isOpen, setIsOpen] = useState(!isEditable)
  if (sentence === undefined) {
    return (
      <FieldRow field={{ path }} {...text}>
        {isEditable && additions.length > 0 ? (
          <div className="flex flex-wrap gap-1">
            {additions.map(({ label, onAdd }) => (
              <AddButton
                key={label}
                label={label}
                onAdd={() => {
                  onAdd()
                  setIsOpen(true)
                }}
              />
            ))}
          </div>
        ) : (
          <span className="py-1 text-muted">
            {t(isEditable ? 'pages:resource.property.none' : 'pages:userDataResourceEditor.notRead')}
          </span>
        )}
      </FieldRow>
    )
  }
  return (
    <>
      <FieldRow
        field={{ path }}
        {...text}
        group={{ isOpen, onToggle: setIsOpen }}
        end={isEditable && <RemoveButton name={text.label} onRemove={onRemove} />}
      >
        <span className="min-w-0 select-text break-words py-1">{sentence}</span>
      </FieldRow>
      {isOpen && children}
    </>
  )
}

export function AddButton({ label, onAdd }: Addition) {
  return (
    <Button variant="quiet" size="small" onClick={onAdd} testId="add-part">
      <Plus aria-hidden="true" />
      {label}
    </Button>
  )
}
