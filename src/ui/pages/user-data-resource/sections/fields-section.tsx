import { useState } from 'react'
import { canBeRead, type PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { MoreSettings } from '#ui/pages/resource/more-settings.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { ActionsField } from './actions-field.tsx'
import { MembershipField } from './membership-field.tsx'
import { NameField } from './name-field.tsx'
import { NothingFits } from './nothing-fits.tsx'
import { KeyProjectionField, ObjectField, ValueField } from './plain-fields.tsx'
import { RecordsField } from './records-field.tsx'
import { StrayBindings } from './stray-bindings.tsx'

/** Into which properties the player's values go: what is set or can be set, then the rest on demand. */
export function FieldsSection({ editing }: { editing: PlayerEditing }) {
  const t = useTranslate()
  const { isEditable, fields, model, question } = editing
  const { resource } = question
  const isNeeded = (field: PlayerField) =>
    isSet(field, resource) || (isEditable && field.kind !== 'key' && canBeRead(field))
  // What is taken away stays where it is as long as the page is open.
  const [first, setFirst] = useState<ReadonlySet<string>>(
    () => new Set(fields.filter(isNeeded).map(({ path }) => path)),
  )
  const added = fields.filter((field) => !first.has(field.path) && isNeeded(field))
  if (added.length > 0) setFirst(new Set([...first, ...added.map(({ path }) => path)]))
  const shown = fields.filter(({ path }) => first.has(path))
  const others = fields.filter(({ path }) => !first.has(path))
  // They say what a property has to be, which is the next thing to know when none fits.
  const [showsOthers, setShowsOthers] = useState(isEditable && shown.length === 0)
  useHiddenFields(!showsOthers && others.length > 0, {
    holds: ({ path }) => others.some(({ slot }) => slot.name === topLevel(path)),
    open: () => setShowsOthers(true),
  })
  const rowOf = (field: PlayerField) => <PlayerFieldRow key={field.path} editing={editing} field={field} />
  return (
    <Section title={t('pages:masterDataResourceEditor.fields')} count={fields.length} testId="fields-section">
      {model === undefined && (
        <DiagnosticText severity="error" className="py-1">
          {t('pages:masterDataResourceEditor.modelGone', { model: resource.location.modelName })}
        </DiagnosticText>
      )}
      {isEditable && model !== undefined && shown.length === 0 && <NothingFits editing={editing} />}
      {shown.filter((field) => !isSpecial(field)).map(rowOf)}
      {shown.filter(isSpecial).map(rowOf)}
      <StrayBindings editing={editing} />
      {others.length > 0 && (
        <MoreSettings settings={others.map(({ slot }) => slot)} isOpen={showsOthers} onToggle={setShowsOthers} />
      )}
      {showsOthers && others.map(rowOf)}
    </Section>
  )
}

const topLevel = (path: string) => BindingParameterPath.topLevelName(BindingParameterPath.trusted(path))

const isSet = ({ kind, slot }: PlayerField, { declaredBindings, projectionBindings }: UserDataResource): boolean =>
  projectionBindings.toArray().some(({ parameterName }) => parameterName === slot.name) ||
  (kind !== 'key' && declaredBindings.toArray().some(({ parameterName }) => topLevel(parameterName) === slot.name))

/** Their values take several steps into the rows. */
const isSpecial = ({ kind }: PlayerField): boolean => kind !== 'value' && kind !== 'key' && kind !== 'object'

function PlayerFieldRow({ editing, field }: { editing: PlayerEditing; field: PlayerField }) {
  switch (field.kind) {
    case 'value':
      return <ValueField editing={editing} field={field} />
    case 'key':
      return <KeyProjectionField editing={editing} field={field} />
    case 'object':
      return <ObjectField editing={editing} field={field} />
    case 'records':
      return <RecordsField editing={editing} field={field} />
    case 'actions':
      return <ActionsField editing={editing} field={field} />
    case 'name':
      return <NameField editing={editing} field={field} />
    case 'list': {
      const { declaredBindings, projectionBindings } = editing.question.resource
      const marksRows =
        field.memberships.length > 0 ||
        projectionBindings.ofKind('arrayMembership').some(({ parameterName }) => parameterName === field.slot.name)
      const isCopied =
        field.targets.length > 0 || declaredBindings.getPreferredByParameterName(field.path) !== undefined
      return (
        <>
          {(isCopied || !marksRows) && <ValueField editing={editing} field={field} />}
          {marksRows && <MembershipField editing={editing} field={field} />}
        </>
      )
    }
  }
}
