import { type RefObject, useContext } from 'react'
import { flushSync } from 'react-dom'
import type { PropertyUpdate } from '#core/editing/domain-type/commands/properties.ts'
import type { PropertyTypeChoice } from '#core/editing/domain-type/views/property-type-options.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import type { Translate } from '#core/messages/translator.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { MenuChoices, MenuItem, MenuSeparator, SharedMenu } from '#ui/kit/popups/menu.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { cellElement } from './cell-keys.ts'
import { type OpenedCell, SimplePropertiesContext } from './table-context.ts'
import { TypeChoices } from './type-choices.tsx'

type PropertyMenuProps = {
  t: Translate
  opened: OpenedCell
  property: PropertyView | undefined
  /** What may carry the property. */
  allowedHints: (property: PropertyView) => readonly BindingHint[]
  update: (property: PropertyView, update: PropertyUpdate) => LateText | undefined
  open: (opened: OpenedCell) => void
  table: RefObject<HTMLElement | null>
  onOpenRecords: (id: PropertyId) => void
  onAskTexts: (id: PropertyId) => void
  onAskDeletion: (id: PropertyId) => void
}

/** One menu for all cells of a table. It stays there while it is closed, so that the cells get the focus back. */
export function PropertyMenu(props: PropertyMenuProps) {
  const { t, opened, property, open } = props
  const isMenu = opened.cell !== 'target' && opened.cell !== 'values'
  return (
    <SharedMenu
      button={isMenu ? opened.button : null}
      label={property?.name}
      open={opened.isOpen && isMenu}
      onOpenChange={(isOpen) => open({ ...opened, isOpen })}
      align={opened.cell === 'actions' ? 'end' : 'start'}
      testId="property-menu"
    >
      {property !== undefined && isMenu && <MenuOfCell {...props} t={t} property={property} />}
    </SharedMenu>
  )
}

function MenuOfCell(props: PropertyMenuProps & { property: PropertyView }) {
  const { t, opened, property, update, onAskTexts, onAskDeletion } = props
  switch (opened.cell) {
    case 'type':
      return <TypeMenu {...props} />
    case 'binding': {
      const allowed = props.allowedHints(property)
      const hints = BindingHint.kinds.filter((hint) => allowed.includes(hint) || hint === property.bindingHint)
      return (
        <MenuChoices
          label={t('pages:propertyList.tableHeader.binding')}
          value={property.bindingHint}
          choices={hints.map((value) => ({
            value,
            label: t(`common:bindingHint.${value}`),
            hint: t(`common:bindingHintMeaning.${value}`),
          }))}
          onChoose={(value) => {
            const bindingHint = hints.find((hint) => hint === value)
            if (bindingHint !== undefined) update(property, { bindingHint })
          }}
          testId="property-binding"
        />
      )
    }
    case 'requirement':
      return (
        <MenuChoices
          label={t('pages:propertyList.requirement.instead')}
          value={undefined}
          choices={(['always', 'never'] as const).map((value) => ({
            value,
            label: t(`pages:propertyList.requirement.${value}`),
          }))}
          onChoose={(value) =>
            update(property, { requirement: value === 'always' ? Requirement.always() : Requirement.never() })
          }
          testId="property-requirement"
        />
      )
    case 'actions':
      return (
        <>
          <MenuItem onSelect={() => onAskTexts(property.id)} testId="property-texts">
            {t('pages:propertyList.texts')}
          </MenuItem>
          <MenuSeparator />
          <MenuItem destructive onSelect={() => onAskDeletion(property.id)} testId="property-delete">
            {t('pages:propertyList.delete')}
          </MenuItem>
        </>
      )
    default:
      return null
  }
}

function TypeMenu(props: PropertyMenuProps & { property: PropertyView }) {
  const { property, update } = props
  return (
    <TypeChoices
      type={property.type}
      isPlain={useContext(SimplePropertiesContext) !== undefined}
      onChoose={(type, choice) => {
        if (choice === undefined) {
          update(property, { type })
          return
        }
        flushSync(() => update(property, { type }))
        openDetail(choice, props)
      }}
    />
  )
}

/** What a kind leaves open is asked next. */
function openDetail(
  choice: PropertyTypeChoice,
  { property: { id: propertyId }, table, open, onOpenRecords }: PropertyMenuProps & { property: PropertyView },
): void {
  const button = cellElement(table.current, propertyId, 'detail')
  if (choice === 'inlineElement') onOpenRecords(propertyId)
  if (choice === 'ref' || choice === 'inline') open({ cell: 'target', propertyId, button, isOpen: true })
  if (choice === 'enum') open({ cell: 'values', propertyId, button, isOpen: true })
}
