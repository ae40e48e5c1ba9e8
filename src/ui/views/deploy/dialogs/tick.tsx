import { type ComponentProps, useId } from 'react'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'

/** A check box with its words behind it. */
export function Tick({ label, ...box }: ComponentProps<typeof CheckBox> & { label: string }) {
  const id = useId()
  return (
    <span className="inline-flex w-fit items-center gap-2">
      <CheckBox {...box} id={id} />
      <label htmlFor={id}>{label}</label>
    </span>
  )
}
