import type { ComponentType } from 'react'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { UNSET_ACTION_VALUE } from '#core/values/types/action-literal.ts'
import { type ElementListType, type ElementType, PropertyType } from '#core/values/types/property-type.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { AddElementButton, ListFrame } from './list-frame.tsx'
import type { PaneEditorProps } from './pane-editor.ts'

type ValueListProps = PaneEditorProps<ElementListType> & {
  readonly Editor: ComponentType<PaneEditorProps<ElementType>>
}

/** A list of single values. The last field is empty: what is entered there is added. */
export function ValueList({ Editor, ...props }: ValueListProps) {
  const t = useTranslate()
  const { type, label } = props
  const { elementType } = type
  const blank = blankElementOf(elementType)
  return (
    <ListFrame
      {...props}
      entersNew={blank !== undefined}
      drawElement={({ index, controls, isOpen: _isOpen, ...element }) => (
        <div className="flex min-w-0 items-start gap-1">
          <div className="min-w-0 flex-1">
            <Editor {...props} {...element} type={elementType} label={`${label} ${index + 1}`} isElement />
          </div>
          {controls}
        </div>
      )}
      drawAddition={(add) =>
        blank === undefined ? (
          <Editor
            {...props}
            type={elementType}
            label={`${label}: ${t('pages:masterDataEditor.addElement')}`}
            placeholder={t('pages:masterDataEditor.addElement')}
            isElement
            value={undefined}
            findings={[]}
            onChange={(element) => element !== null && add(element)}
          />
        ) : (
          <AddElementButton onAdd={() => add(blank)} />
        )
      }
    />
  )
}

/** What begins empty and is filled part by part; nothing for what is entered at once. */
function blankElementOf(type: ElementType): StaticValue | undefined {
  if (type.kind === 'inline') return {}
  return PropertyType.isAction(type) ? UNSET_ACTION_VALUE : undefined
}
