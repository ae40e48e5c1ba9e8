import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'

type ChoiceProps<Value extends string> = {
  label: string
  value: Value | undefined
  options: readonly { readonly value: Value; readonly label: string; readonly isDisabled?: boolean }[]
  placeholder?: string
  disabled: boolean
  onChoose: (value: Value) => void
  testId?: string
}

/** One of a few values, in a field without a label of its own. */
export function Choice<Value extends string>(props: ChoiceProps<Value>) {
  const { label, value, options, placeholder, disabled, onChoose, testId } = props
  return (
    <Select
      value={value ?? ''}
      disabled={disabled}
      onValueChange={(chosen) => {
        const option = options.find((known) => known.value === chosen)
        if (option !== undefined) onChoose(option.value)
      }}
    >
      <SelectTrigger aria-label={label} testId={testId}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {options.map((option) => (
          <SelectItem key={option.value} value={option.value} disabled={option.isDisabled}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
