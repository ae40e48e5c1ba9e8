import { closestCenter, DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { type ReactNode, type RefObject, useLayoutEffect } from 'react'
import { DragHandleCell } from '#ui/kit/tables/drag-handle-cell.tsx'

type SortingAreaProps<Id extends string> = {
  ids: readonly Id[]
  onMove: (id: Id, over: Id) => void
  children: ReactNode
}

/** Nobody drags by ear: Alt and the arrows do the same. */
const SILENT = {
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
  screenReaderInstructions: { draggable: '' },
}

/** Around rows that change places by their handles. */
export function SortingArea<Id extends string>({ ids, onMove, children }: SortingAreaProps<Id>) {
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 4 } }))
  function onDragEnd({ active, over }: DragEndEvent) {
    const [moved, target] = [active.id, over?.id].map((id) => ids.find((known) => known === id))
    if (moved !== undefined && target !== undefined && moved !== target) onMove(moved, target)
  }
  return (
    <DndContext accessibility={SILENT} sensors={sensors} collisionDetection={closestCenter} onDragEnd={onDragEnd}>
      <SortableContext items={[...ids]} strategy={verticalListSortingStrategy}>
        {children}
      </SortableContext>
    </DndContext>
  )
}

/** Only drawn once the pointer has come to the table: what it needs would take longer to set up than the row. */
export function SortingHandle({ id, row }: { id: string; row: RefObject<HTMLElement | null> }) {
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } = useSortable({
    id,
  })
  useLayoutEffect(() => {
    setNodeRef(row.current)
    return () => setNodeRef(null)
  }, [setNodeRef, row])
  const offset = transform === null ? '' : `translateY(${transform.y}px)`
  useLayoutEffect(() => {
    if (row.current === null) return
    const { style } = row.current
    style.transform = offset
    style.transition = transition ?? ''
    style.zIndex = isDragging ? '10' : ''
  }, [row, offset, transition, isDragging])
  return (
    <DragHandleCell
      dragHandleProps={{ attributes: { ...attributes, tabIndex: -1 }, listeners, setActivatorNodeRef }}
      testId={`property-handle-${id}`}
    />
  )
}
