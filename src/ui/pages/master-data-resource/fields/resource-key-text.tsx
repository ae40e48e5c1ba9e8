/*
 * Shows the value that the editing context has for the path with a muted note that it comes from
 * the resource, or a different note alone when there is no value.
 */
import { useContext } from 'react'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { BindingEditingContext } from './binding-editing.ts'

/** What a field gets from the resource that its action refers to. */
export function ResourceKeyText({ path }: { readonly path: BindingParameterPath }) {
  const t = useTranslate()
  const { keyValues } = useContext(BindingEditingContext)
  // Missing keyValues and a missing key give the same result.
  const value = keyValues?.[path]
  return (
    <span className="min-w-0 break-words px-2 py-0.75">
      {value !== undefined && `${value} `}
      <span className="text-muted">
        {t(`pages:masterDataResourceEditor.${value === undefined ? 'filledByResource' : 'fromResource'}`)}
      </span>
    </span>
  )
}
