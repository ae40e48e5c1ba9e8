import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import { Button } from '#ui/kit/button.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { ButtonElsewhere } from '#ui/kit/popups/menu.tsx'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { commitOpenEditor } from '#ui/shell/navigation/frame-commands.ts'

type EnumValuesProps = {
  /** Nothing while it is closed. */
  values: readonly string[] | undefined
  /** At which it opens. */
  button: HTMLElement | null
  isOpen: boolean
  onClose: () => void
  /** Gives the reason when the values are refused. */
  update: (change: { readonly before: readonly string[]; readonly after: readonly string[] }) => LateText | undefined
}

/** The values of a choice as lines of text, so that a list from elsewhere can be pasted. */
export function EnumValues({ values, button, isOpen, onClose, update }: EnumValuesProps) {
  const t = useTranslate()
  function close() {
    // What was typed must be stored before its field goes.
    commitOpenEditor()
    onClose()
  }
  return (
    <Popover
      trigger={<ButtonElsewhere button={button} />}
      label={t('pages:propertyList.values.label')}
      open={isOpen}
      onOpenChange={close}
      className="w-64"
      testId="enum-values"
    >
      {values !== undefined && <ValuesField before={values} update={update} />}
      <Button size="small" onClick={close} testId="enum-values-close" className="mt-2">
        {t('common:button.close')}
      </Button>
    </Popover>
  )
}

function ValuesField({ before, update }: Pick<EnumValuesProps, 'update'> & { before: readonly string[] }) {
  const t = useTranslate()
  const { refusal, fieldProps } = useDraftField({
    value: before.join('\n'),
    commit: (text) => update({ before, after: linesOf(text) }),
  })
  return (
    <div className="flex flex-col gap-2">
      <p className="text-muted">{t('pages:propertyList.values.hint')}</p>
      <textarea
        {...fieldProps}
        aria-label={t('pages:propertyList.values.label')}
        rows={Math.min(Math.max(before.length + 2, 6), 16)}
        spellCheck={false}
        data-testid="enum-values-input"
        className="w-full resize-y rounded-md border border-control/60 bg-surface px-2 py-1"
      />
      {refusal !== undefined && <DiagnosticText severity="error">{refusal}</DiagnosticText>}
    </div>
  )
}

const linesOf = (text: string): readonly string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')

/** The values of a choice, or of a list of them. */
export function enumValuesOf(type: DomainPropertyType): readonly string[] {
  const element = type.kind === 'list' ? type.elementType : type
  return element.kind === 'enum' ? element.values : []
}
