import { X } from 'lucide-react'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** Takes a value away, at the end of its row. */
export function RemoveButton({ name, onRemove }: { readonly name: string; readonly onRemove: () => void }) {
  const t = useTranslate()
  const label = t('pages:masterDataResourceEditor.remove', { name })
  return (
    <Button variant="quiet" size="icon" aria-label={label} title={label} onClick={onRemove} testId="remove-element">
      <X aria-hidden="true" />
    </Button>
  )
}
