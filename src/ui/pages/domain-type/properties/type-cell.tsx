import { type ReactNode, useEffect, useRef } from 'react'
import { withElementType } from '#core/editing/domain-type/views/property-type-options.ts'
import { typeDetailText, typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import type { RefTargetChoice } from '#core/editing/domain-type/views/ref-target-choices.ts'
import { type Language, languageOf } from '#core/messages/language.ts'
import { labelBeside } from '#core/messages/localized-entry.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { QuietSelect } from '#ui/kit/fields/quiet-field.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { useModeTranslate } from '#ui/shell/hooks/use-mode-translate.ts'
import type { OpeningCell, PropertyTableContext } from './table-context.ts'
import { useNameOfTarget } from './use-name-of-target.ts'

type TypeCellProps = {
  context: PropertyTableContext
  property: PropertyView
  /** Of the type that a reference points at. */
  targetName: string | undefined
  /** There while the list of targets is open. */
  targets: readonly RefTargetChoice[] | undefined
  openCell: OpeningCell | undefined
  tabIndex: number
  isInvalid: boolean
}

/** The kind, and behind it what belongs to it. */
export function TypeCell({ context, property, targetName, targets, openCell, tabIndex, isInvalid }: TypeCellProps) {
  const { t, open, openRecords } = context
  const { id: propertyId, name, type } = property
  const detail = typeDetailText(type, targetName)
  const kind = (type.kind === 'list' ? type.elementType : type).kind
  const opens = kind === 'enum' ? 'values' : 'target'
  const invalidProps = isInvalid && { 'aria-invalid': true }
  return (
    <>
      <span className={detail === undefined ? 'min-w-0 flex-1' : 'max-w-3/5 shrink-0'}>
        <QuietSelect
          {...(detail === undefined && invalidProps)}
          label={t('pages:propertyList.tableHeader.type')}
          data-cell="type"
          hasArrow={detail === undefined}
          tabIndex={tabIndex}
          isOpen={openCell === 'type'}
          onToggle={(isOpen, button) => open({ cell: 'type', propertyId, button, isOpen })}
          testId={`property-type-${name}`}
        >
          {typeText(t, type, context.isSimple)}
        </QuietSelect>
      </span>
      {detail !== undefined && (
        <DetailPlace isChoosingTarget={targets !== undefined}>
          {targets === undefined ? (
            <QuietSelect
              {...invalidProps}
              label={t(`pages:propertyList.${DETAIL_LABELS[kind] ?? 'values.label'}`)}
              popup={kind === 'inlineElement' || kind === 'enum' ? 'dialog' : 'menu'}
              data-cell="detail"
              tabIndex={tabIndex}
              isOpen={openCell === opens}
              onToggle={(isOpen, button) =>
                kind === 'inlineElement' ? openRecords(propertyId) : open({ cell: opens, propertyId, button, isOpen })
              }
              testId={`property-type-detail-${name}`}
              className="text-muted"
            >
              {detail || t(`pages:propertyList.${EMPTY_DETAILS[kind] ?? 'values.add'}`)}
            </QuietSelect>
          ) : (
            <TargetSelect
              name={name}
              type={type}
              targets={targets}
              isInDialog={context.isInDialog}
              onChoose={(targetTypeId) => {
                if (kind !== 'ref' && kind !== 'inline') return
                context.update(property, { type: withElementType(type, { kind, targetTypeId }) })
              }}
              onClose={() => open({ cell: 'target', propertyId, button: null, isOpen: false })}
            />
          )}
        </DetailPlace>
      )}
    </>
  )
}

type TypeKind = PropertyType['kind'] | 'inlineElement'

const DETAIL_LABELS: { readonly [Kind in TypeKind]?: 'target.label' | 'values.label' | 'records.label' } = {
  ref: 'target.label',
  inline: 'target.label',
  enum: 'values.label',
  inlineElement: 'records.label',
}

const EMPTY_DETAILS: { readonly [Kind in TypeKind]?: 'target.choose' | 'values.add' | 'records.add' } = {
  ref: 'target.choose',
  inline: 'target.choose',
  enum: 'values.add',
  inlineElement: 'records.add',
}

/** Takes the focus back from the list of targets, which goes with its button. */
function DetailPlace({ isChoosingTarget, children }: { isChoosingTarget: boolean; children: ReactNode }) {
  const place = useRef<HTMLSpanElement>(null)
  const wasChoosing = useRef(false)
  useEffect(() => {
    const hasClosed = wasChoosing.current && !isChoosingTarget
    wasChoosing.current = isChoosingTarget
    if (hasClosed && document.activeElement === document.body) place.current?.querySelector('button')?.focus()
  }, [isChoosingTarget])
  return (
    <span ref={place} className="min-w-0 flex-1">
      {children}
    </span>
  )
}

type TargetSelectProps = {
  name: string
  type: DomainPropertyType
  targets: readonly RefTargetChoice[]
  isInDialog?: boolean
  onChoose: (targetTypeId: DomainTypeId) => void
  onClose: () => void
}

/** The type whose rows a reference names. It appears because its list is wanted. */
export function TargetSelect({ name, type, targets, isInDialog = false, onChoose, onClose }: TargetSelectProps) {
  const t = useModeTranslate()
  const language = useLanguage()
  const nameOfTarget = useNameOfTarget()
  return (
    <SearchableSelect
      value={PropertyType.referencedTypeId(type, { includeInline: true })}
      options={targetOptions(targets, nameOfTarget, languageOf(language))}
      onValueChange={(id) => {
        const chosen = targets.find((target) => target.id === id)
        if (chosen !== undefined) onChoose(chosen.id)
      }}
      placeholder={t('pages:propertyList.target.choose')}
      searchPlaceholder={t('pages:propertyList.target.search')}
      emptyText={t('pages:propertyList.target.none')}
      aria-label={t('pages:propertyList.target.label')}
      defaultOpen
      portaled={!isInDialog}
      onClose={onClose}
      testId={`property-target-${name}`}
    />
  )
}

/** By what people call a type, too. */
const targetOptions = (
  targets: readonly RefTargetChoice[],
  nameOf: (target: RefTargetChoice) => string,
  language: Language,
): readonly SearchableOption[] =>
  targets.map((target) => {
    const { id, name, displayName, localizedDisplay } = target
    const label = nameOf(target)
    if (label !== displayName) return { value: id, label, synonyms: displayName }
    const besides = [name === displayName ? undefined : name, labelBeside(displayName, localizedDisplay, language)]
    const description = besides.filter(Boolean).join(' · ')
    return { value: id, label, ...(description !== '' && { description }) }
  })
