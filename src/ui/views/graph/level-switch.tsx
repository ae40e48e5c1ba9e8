/*
 * Turns a list of levels into the modes of a `ModeStrip`, in the given order and with a label for
 * each. The caller holds the chosen level and hears of changes through `onChange`.
 */
import { ModeStrip } from '#ui/kit/fields/mode-strip.tsx'

type LevelSwitchProps<Level extends string> = {
  levels: readonly Level[]
  value: Level
  onChange: (level: Level) => void
  labels: Readonly<Record<Level, string>>
  ariaLabel: string
}

/** How closely a picture looks at the project. */
export function LevelSwitch<Level extends string>({
  levels,
  value,
  onChange,
  labels,
  ariaLabel,
}: LevelSwitchProps<Level>) {
  return (
    <ModeStrip
      label={ariaLabel}
      value={value}
      modes={levels.map((level) => ({ value: level, label: labels[level] }))}
      onChange={onChange}
      testId="level-switch"
    />
  )
}
