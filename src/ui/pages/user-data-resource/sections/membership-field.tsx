import { withFieldProjections } from '#core/editing/resources/user-data/replace-bindings.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { TargetRow } from '#ui/pages/user-data-resource/target-row.tsx'
import type { PlayerFieldProps } from './plain-fields.tsx'

/** A list of names, which switches a flag on in each row that it names. */
export function MembershipField({ editing, field: { slot, path, memberships } }: PlayerFieldProps<'list'>) {
  const t = useTranslate()
  const { isEditable, question, edit } = editing
  const { bound, resource } = question
  const field = { kind: 'arrayMembership', parameterName: slot.name } as const
  const chosen = resource.projectionBindings
    .ofKind('arrayMembership')
    .find(({ parameterName }) => parameterName === slot.name)
  const flagText = (): string | undefined => {
    if (chosen === undefined) return undefined
    const site = bound.resolveMountPathToSite(chosen.targetMountPath)
    const rows = site && mountedBindableProperties(site)
    const flag = rows?.properties.byId.get(chosen.targetPropertyId)
    return flag === undefined ? formatUnresolvedId(t, chosen.targetPropertyId) : `${rows?.sourceTypeName}.${flag.name}`
  }
  const property = flagText()
  return (
    <TargetRow
      slot={slot}
      path={path}
      isEditable={isEditable}
      target={
        property === undefined
          ? undefined
          : { key: chosen?.targetPropertyId, text: t('pages:userDataResourceEditor.membership', { property }) }
      }
      options={memberships.map(({ typeName, property: { id, name } }) => ({ value: id, label: `${typeName}.${name}` }))}
      onChoose={(id) => {
        const offered = memberships.find((membership) => membership.property.id === id)
        if (offered !== undefined) edit((shown) => withFieldProjections(shown, field, [offered.projection]))
      }}
      onRemove={() => edit((shown) => withFieldProjections(shown, field, []))}
    />
  )
}
