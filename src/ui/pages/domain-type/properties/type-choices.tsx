import {
  buildPropertyTypeOptionGroups,
  canBeListOrSingle,
  choiceOfType,
  type PropertyTypeChoice,
  propertyTypeOfChoice,
} from '#core/editing/domain-type/views/property-type-options.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { PropertyTypeInput } from '#core/model/domain-types/properties/property-type-input.ts'
import { MenuChoices, MenuSeparator, MenuTick } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

type TypeChoicesProps = {
  type: DomainPropertyType
  excluded?: readonly PropertyTypeChoice[]
  isPlain?: boolean
  /** Without a choice only whether it is a list has changed. */
  onChoose: (type: PropertyTypeInput, choice?: PropertyTypeChoice) => void
}

/** The menu of types, for properties and parameters. */
export function TypeChoices({ type, excluded, isPlain = false, onChoose }: TypeChoicesProps) {
  const t = useTranslate()
  const present = choiceOfType(type)
  const isList = type.kind === 'list'
  return (
    <>
      {canBeListOrSingle(present) && (
        <>
          <MenuTick
            checked={isList}
            onToggle={() => onChoose(propertyTypeOfChoice(present, !isList))}
            testId="property-type-list"
          >
            {t('common:propertyTypeKind.list')}
          </MenuTick>
          <MenuSeparator />
        </>
      )}
      {buildPropertyTypeOptionGroups({ isPlain, ...(excluded && { excluded }) }).map(({ key, labelKey, options }) => (
        <MenuChoices
          key={key}
          label={t(labelKey)}
          value={present}
          choices={options.map((option) => ({
            value: option.value,
            label: option.labelKey === undefined ? option.value : t(option.labelKey),
            hint: option.hintKey && t(option.hintKey),
          }))}
          onChoose={(value) => {
            const chosen = options.find((option) => option.value === value)
            if (chosen === undefined) return
            onChoose(propertyTypeOfChoice(chosen.value, isList && canBeListOrSingle(present)), chosen.value)
          }}
          testId="property-type"
        />
      ))}
    </>
  )
}
