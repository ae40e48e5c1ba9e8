import type { DraggableAttributes, DraggableSyntheticListeners } from '@dnd-kit/core'
import { GripVertical } from 'lucide-react'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** What a sortable row gives its handle. */
type DragHandleProps = {
  attributes: DraggableAttributes
  listeners: DraggableSyntheticListeners
  setActivatorNodeRef?: (element: HTMLElement | null) => void
}

type DragHandleCellProps = { dragHandleProps?: DragHandleProps; disabled?: boolean; testId?: string }

export function DragHandleCell({ dragHandleProps, disabled = false, testId }: DragHandleCellProps) {
  const t = useTranslate()
  if (dragHandleProps === undefined || disabled) return <span aria-hidden="true" className="inline-block w-6" />
  return (
    <button
      {...dragHandleProps.attributes}
      {...dragHandleProps.listeners}
      ref={dragHandleProps.setActivatorNodeRef}
      type="button"
      aria-label={t('pages:propertyList.dragToReorder')}
      data-testid={testId}
      onClick={(event) => event.stopPropagation()}
      className="inline-flex h-6 w-6 cursor-grab touch-none items-center justify-center rounded-sm text-muted transition-colors hover:bg-hover hover:text-foreground active:cursor-grabbing"
    >
      <GripVertical aria-hidden="true" className="size-4" />
    </button>
  )
}
