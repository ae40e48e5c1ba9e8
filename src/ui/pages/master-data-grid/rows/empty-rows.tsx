import { type ClipboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { isMac } from '#ui/kit/is-mac.ts'
import { CenteredState } from '#ui/kit/layout/centered-state.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { type GridKeyCommand, gridCommandOf } from '#ui/pages/master-data-grid/selection/clipboard-keys.ts'

type EmptyRowsProps = {
  readonly typeName: string
  /** There when a filter hides all rows. */
  readonly onShowAll: (() => void) | undefined
  /** There when the package can have rows of its own. */
  readonly onAddRow: (() => void) | undefined
  readonly onCommand: (command: GridKeyCommand) => void
  readonly onClipboard: (event: ClipboardEvent<HTMLElement>) => void
  /** Whether to add a row is what comes next in the game; undefined where nobody is led through it. */
  readonly isNextStep?: boolean | undefined
  /** There are rows, and the keyboard was here. */
  readonly onLeft: () => void
}

/** Below the titles of columns without any row. It has the keys of the grid, whose cells have the keyboard otherwise. */
export function EmptyRows(props: EmptyRowsProps) {
  const { typeName, onShowAll, onAddRow, isNextStep, onCommand, onClipboard, onLeft } = props
  const t = useTranslate()
  const text =
    onShowAll === undefined
      ? t('pages:masterDataEditor.empty.noRows', { type: typeName })
      : t('pages:masterDataEditor.empty.noHits')
  const box = useRef<HTMLElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const latest = useRef(onLeft)
  useLayoutEffect(() => {
    const element = box.current
    return () => {
      if (element?.contains(document.activeElement)) latest.current()
    }
  }, [])
  useEffect(() => {
    // The last row went, and the keyboard with it.
    const target = isNextStep === undefined ? box.current : (button.current ?? box.current)
    if (document.activeElement === document.body && target !== null) moveFocus(target)
  }, [isNextStep])
  return (
    <section
      ref={box}
      aria-label={text}
      tabIndex={-1}
      data-region-entry
      className="absolute inset-x-0 top-8 bottom-0 outline-none"
      onPaste={onClipboard}
      onKeyDown={(event) => {
        const command = gridCommandOf(event.nativeEvent, isMac())
        if (command === undefined) return
        event.preventDefault()
        onCommand(command)
      }}
    >
      <CenteredState testId="no-rows">
        <p className="max-w-96">{text}</p>
        {onShowAll !== undefined ? (
          <Button onClick={onShowAll}>{t('pages:masterDataEditor.showAllRows')}</Button>
        ) : (
          onAddRow !== undefined && (
            <Button
              ref={button}
              variant={isNextStep === false ? 'plain' : 'primary'}
              testId="add-first-row"
              onClick={onAddRow}
            >
              {t('pages:masterDataEditor.addRow')}
            </Button>
          )
        )}
      </CenteredState>
    </section>
  )
}
