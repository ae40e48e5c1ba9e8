import { type ComponentProps, useContext } from 'react'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { NameEditor } from '#ui/pages/value-editors/name-editor.tsx'

type NameValueProps = Pick<ComponentProps<typeof NameEditor>, 'location' | 'value' | 'onChange' | 'commitOn'>

/** The name of an entry of master data, in a row of a form. */
export const NameValue = (props: NameValueProps) => (
  <NameEditor {...props} {...useContext(FieldRowContext)} pkg={usePackagePage().pkg} />
)
