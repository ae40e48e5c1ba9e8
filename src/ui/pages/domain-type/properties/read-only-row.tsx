import { memo, type ReactNode } from 'react'
import { typeDetailText, typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { displayTextIn, titleIn } from '#ui/pages/domain-type/display-text.ts'
import { cellClassesOf, rowClassesOf } from './property-cells.tsx'
import { PropertyMark, type PropertyMarks } from './property-marks.tsx'
import type { PropertyTableContext } from './table-context.ts'

type ReadOnlyRowProps = {
  context: PropertyTableContext
  property: PropertyView
  marks?: PropertyMarks | undefined
  /** Why the game does not get the value. */
  targetName: string | undefined
  isSelected: boolean
  /** Only given for properties of records. */
  isKeyMember?: boolean | undefined
  /** In place of the plain name. */
  name?: ReactNode
}

const TEXT_CLASSES = 'block truncate px-[9px]'

/** Plain text, which can be marked and copied. */
export const ReadOnlyRow = memo(function ReadOnlyRow({
  context,
  property,
  marks,
  targetName,
  isSelected,
  isKeyMember,
  name: nameField,
}: ReadOnlyRowProps) {
  const { t, language, select, openRecords, isSimple } = context
  const { id, type, requirement, bindingHint, localizedDisplay } = property
  const isId = id === RESERVED_ID
  const { value, fallback } = displayTextIn(localizedDisplay, 'description', language)
  const description = value || fallback || (isId ? t('pages:propertyList.uniqueIdentifierDescription') : '')
  const detail = typeDetailText(type, targetName)
  const cells = cellClassesOf(context)
  const isRecords = type.kind === 'list' && type.elementType.kind === 'inlineElement'
  return (
    <tr
      data-testid={`property-${property.name}`}
      data-row={id}
      onFocus={() => select(id)}
      className={`${rowClassesOf(context, isKeyMember !== undefined)} min-h-8 rounded-md text-muted ${isSelected ? 'bg-hover/60' : ''}`}
      {...(!isId && { onClick: () => select(id) })}
    >
      <td />
      <td className={`${cells.name} flex items-center gap-1`}>
        {nameField ?? (
          <span title={property.name} className={`${TEXT_CLASSES} select-text text-foreground`}>
            {isSimple ? titleIn(property, language) : property.name}
          </span>
        )}
        {marks !== undefined && <PropertyMark marks={marks} tabIndex={0} />}
      </td>
      <td className={cells.type}>
        <span className="truncate px-[9px]">
          {typeText(t, type, isSimple)}
          {isRecords ? (
            <button
              type="button"
              onClick={() => openRecords(id)}
              className="ml-3 rounded-sm text-accent-hover hover:underline"
            >
              {detail || t('common:tree.noneYet')}
            </button>
          ) : (
            detail && (
              <span title={detail} className="pl-3">
                {detail}
              </span>
            )
          )}
        </span>
      </td>
      {!isSimple && (
        <td className={cells.binding}>
          {!isId && <span className={TEXT_CLASSES}>{t(`common:bindingHint.${bindingHint}`)}</span>}
        </td>
      )}
      <td className={cells.requirement}>{!isId && requirementText(requirement, t)}</td>
      {isKeyMember !== undefined && <td className={cells.key}>{isKeyMember && '✓'}</td>}
      <td className={`${cells.description} ${isId ? '@max-[672px]/page:hidden' : ''}`}>
        <span title={description} className={TEXT_CLASSES}>
          {description}
        </span>
      </td>
      <td />
    </tr>
  )
})

function requirementText(requirement: PropertyView['requirement'], t: PropertyTableContext['t']): string {
  if (requirement.kind !== 'conditional') return requirement.kind === 'always' ? '✓' : ''
  const names = [...new Set(propertyNamesOf(requirement.condition))].join(', ')
  return t('pages:propertyList.requirement.dependsOn', { names })
}
