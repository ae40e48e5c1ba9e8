import { type ReactNode, useId, useState } from 'react'
import type { CompositeKeyUpdate } from '#core/editing/domain-type/commands/composite-key.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { Result } from '#core/values/result.ts'
import { CheckBox, Switch } from '#ui/kit/fields/check-box.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { type IdentityMode, keyUpdateOf, type ModeNote, modeControlOf } from './mode-control.ts'

type ModeProps = { model: DomainTypeEditorModel; isEditable: boolean }

/** Runs a command and keeps why the last one was refused. */
function useRefusal() {
  const { errorLine } = useErrorWording()
  const [refusal, setRefusal] = useState<DisplayError | null>(null)
  return {
    refusal: refusal === null ? undefined : errorLine(refusal),
    take(outcome: Result<unknown, DisplayError>): boolean {
      setRefusal(outcome.kind === 'failure' ? outcome.error : null)
      return outcome.kind === 'success'
    },
  }
}

export function SingleEntryMode({ model, isEditable }: ModeProps) {
  const { packageId, typeId, view } = model
  const { updateDomainType } = useDomainTypeCommands(packageId)
  const { refusal, take } = useRefusal()
  const isOn = view.singleEntry
  const control = modeControlOf({ availability: view.identityModeAvailability.singleEntry, isEditable, isOn })
  return (
    <div data-testid="domain-type-single-entry-section">
      <ModeSwitch
        mode="singleEntry"
        prefix="single-entry"
        isOn={isOn}
        isDisabled={control.isSwitchDisabled}
        note={control.note}
        refusal={refusal}
        onToggle={(singleEntry) => take(updateDomainType(typeId, { singleEntry }))}
      />
    </div>
  )
}

export function CompositeKeyMode({ model, isEditable }: ModeProps) {
  const t = useTranslate()
  const { packageId, typeId, view } = model
  const { updateCompositeKey } = useDomainTypeCommands(packageId)
  const { refusal, take } = useRefusal()
  const key = view.compositeKey ?? []
  const availability = view.identityModeAvailability.compositeKey
  /** Turned on, but no member is chosen yet. */
  const [isChoosing, setIsChoosing] = useState(false)
  const isOn = key.length > 0 || (isChoosing && isEditable && availability.kind !== 'blocked')
  const control = modeControlOf({ availability, isEditable, isOn })
  const candidates = view.heldProperties.filter(
    ({ isCompositeKeyAuthoringCandidate, state }) => isCompositeKeyAuthoringCandidate && state === 'effective',
  )
  const send = (update: CompositeKeyUpdate) => take(updateCompositeKey(typeId, update))
  function toggle(next: boolean) {
    // The source may have no key that could come back.
    setIsChoosing(next)
    const update = keyUpdateOf(next, { isMade: key.length > 0, origin: view.compositeKeyOrigin })
    if (update !== undefined) send(update)
  }
  return (
    <div data-testid="domain-type-composite-key-section">
      <ModeSwitch
        mode="compositeKey"
        prefix="composite-key"
        isOn={isOn}
        isDisabled={control.isSwitchDisabled}
        note={control.note}
        refusal={refusal}
        onToggle={toggle}
      >
        {isOn && (
          <fieldset className="mt-2 flex flex-wrap gap-x-5 gap-y-1">
            <legend className="sr-only">{t('pages:domainTypeEditor.compositeKeyMembers')}</legend>
            {candidates.length === 0 && (
              <p className="text-muted">{t('pages:domainTypeEditor.compositeKeyNoCandidates')}</p>
            )}
            {candidates.map(({ property: { id: propertyId, name } }) => (
              <label key={propertyId} htmlFor={`key-member-${propertyId}`} className="flex h-7 items-center gap-2">
                <CheckBox
                  id={`key-member-${propertyId}`}
                  checked={key.includes(propertyId)}
                  disabled={control.areMembersLocked}
                  onCheckedChange={(isMember) => {
                    // Without members the switch stays on, so that another one can be chosen.
                    setIsChoosing(true)
                    send({ kind: isMember ? 'addMember' : 'removeMember', propertyId })
                  }}
                  testId={`key-member-${name}`}
                />
                {name}
              </label>
            ))}
          </fieldset>
        )}
      </ModeSwitch>
    </div>
  )
}

type ModeSwitchProps = {
  mode: IdentityMode
  prefix: string
  isOn: boolean
  isDisabled: boolean
  note: ModeNote | undefined
  refusal: string | undefined
  onToggle: (isOn: boolean) => void
  children?: ReactNode
}

function ModeSwitch({ mode, prefix, isOn, isDisabled, note, refusal, onToggle, children }: ModeSwitchProps) {
  const t = useTranslate()
  const switchId = useId()
  const descriptionId = useId()
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-3">
      <span className="flex h-5 items-center">
        <Switch
          id={switchId}
          aria-describedby={descriptionId}
          checked={isOn}
          disabled={isDisabled}
          onCheckedChange={onToggle}
          testId={`${prefix}-switch`}
        />
      </span>
      <div className="min-w-0">
        <label htmlFor={switchId}>{t(`pages:domainTypeEditor.${mode}`)}</label>
        <div id={descriptionId} className="text-muted">
          <p>{t(`pages:domainTypeEditor.${mode}Description`)}</p>
          {note !== undefined && <Note mode={mode} prefix={prefix} note={note} />}
        </div>
        {refusal !== undefined && (
          <div data-testid={`${prefix}-command-failure`}>
            <DiagnosticText severity="error">{refusal}</DiagnosticText>
          </div>
        )}
        {children}
      </div>
    </div>
  )
}

function Note({ mode, prefix, note }: { mode: IdentityMode; prefix: string; note: ModeNote }) {
  const t = useTranslate()
  if (note.kind === 'readOnly') return <p>{t('pages:domainTypeEditor.identityMode.readOnly')}</p>
  if (note.kind === 'conflicting') {
    return (
      <div data-testid={`${prefix}-conflicting`}>
        <DiagnosticText severity="error">{t('pages:domainTypeEditor.identityMode.conflicting')}</DiagnosticText>
      </div>
    )
  }
  const { reason } = note
  return (
    <p data-testid={`${prefix}-blocked`} data-reason={reason}>
      {reason === 'otherModeOn'
        ? t(`pages:domainTypeEditor.identityMode.${mode}.otherModeOn`)
        : t('pages:domainTypeEditor.identityMode.inheritedFromSource')}
    </p>
  )
}
