/*
 * Draws the home button, a row of project tabs and the save button, and reports what is pressed
 * through callbacks. Which tab is active, unsaved or faulty comes in with the props, so a press
 * changes nothing here until the caller passes new ones. `TabBar` works out all labels together
 * and hands each `Tab` its own; the row around them takes arrow keys and the wheel for all tabs.
 */
import { House, X } from 'lucide-react'
import { Toolbar } from 'radix-ui'
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, type WheelEvent } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { StatusDot } from '#ui/kit/status/status-dot.tsx'
import { isKeyOfRow } from '#ui/kit/tables/use-row-focus.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { SaveButton, type SaveState } from './save-button.tsx'
import { shortcutText } from './shortcuts.ts'
import { tabLabels } from './tab-labels.ts'

type ProjectTab = {
  readonly id: string
  /** Of the project's folder. */
  readonly path: string
  /**
   * Puts a dot in place of the cross until the close button is hovered or focused, and changes the
   * name read out for the tab.
   */
  readonly isUnsaved: boolean
  /** Only for a project with errors, or which could not be deployed. */
  readonly verdict?: string | undefined
}

export type TabBarProps = {
  readonly tabs: readonly ProjectTab[]
  /** Null on the start page. */
  readonly activeTabId: string | null
  /** Of the active tab. */
  readonly saveState: SaveState
  readonly onGoHome: () => void
  readonly onSelect: (tabId: string) => void
  readonly onClose: (tabId: string) => void
  readonly onSave: () => void
}

const MIDDLE_BUTTON = 1

export function TabBar({ tabs, activeTabId, saveState, onGoHome, onSelect, onClose, onSave }: TabBarProps) {
  const t = useTranslate()
  // Needs all paths at once, because a label depends on the others: `/a/data` alone is "data", but
  // becomes "a/data" once `/b/data` is open too. The result has the order of `tabs`, so the index
  // pairs them.
  const labels = tabLabels(tabs.map(({ path }) => path))
  const isHome = activeTabId === null
  // On the start page the save button is made invisible rather than left out: it keeps its width,
  // so the tabs don't shift, and it cannot take the focus.
  return (
    <nav
      aria-label={t('common:projectTabs.label')}
      data-testid="tab-bar"
      data-region="tabs"
      className="flex h-9 shrink-0 bg-frame shadow-[inset_0_-1px] shadow-border"
    >
      <Tooltip content={t('common:projectTabs.home')} side="bottom">
        <button
          type="button"
          aria-label={t('common:projectTabs.home')}
          aria-current={isHome ? 'page' : undefined}
          data-testid="go-home"
          onClick={onGoHome}
          className={classNames(TAB_CLASSES, 'w-10 justify-center', isHome ? ACTIVE_CLASSES : INACTIVE_CLASSES)}
        >
          <House aria-hidden="true" className="size-4" />
        </button>
      </Tooltip>
      <Toolbar.Root
        aria-label={t('common:projectTabs.label')}
        onWheel={scrollSideways}
        onKeyDownCapture={moveAlong}
        className="flex min-w-0 flex-1 overflow-x-auto [scrollbar-width:none]"
      >
        {tabs.map((tab, index) => (
          <Tab
            key={tab.id}
            tab={tab}
            label={labels[index] ?? tab.path}
            isActive={tab.id === activeTabId}
            onSelect={() => onSelect(tab.id)}
            onClose={() => onClose(tab.id)}
          />
        ))}
      </Toolbar.Root>
      <div className={classNames('flex items-center px-2', isHome && 'invisible')}>
        <SaveButton state={saveState} onSave={onSave} />
      </div>
    </nav>
  )
}

/** In the moment of the key: the library does so in a later task, and a quick Enter would press the button before. */
function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
  if (step === undefined || !isKeyOfRow(event)) return
  // In document order, with two stops for each tab: its name, then its cross.
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const index = buttons.findIndex((button) => button.matches(':focus'))
  event.preventDefault()
  // Called in the capture phase, this keeps the key from the toolbar's own handler, which would
  // move the focus a second time.
  event.stopPropagation()
  // Wraps at both ends, since `at` counts negative indexes from the back. With four buttons, right
  // from 3 gives 4 % 4 = 0, the first; left from 0 gives -1, the last.
  buttons.at((index + step) % buttons.length)?.focus()
}

const TAB_CLASSES =
  'flex shrink-0 select-none items-center border-border border-t-2 border-r -outline-offset-2 transition-colors'
/**
 * Both states only colour the upper border; its width comes from `TAB_CLASSES`, so a tab keeps its
 * height when it becomes active.
 */
const ACTIVE_CLASSES = 'border-t-accent bg-background text-foreground'
const INACTIVE_CLASSES = 'border-t-transparent text-muted hover:text-foreground'

type TabProps = {
  tab: ProjectTab
  label: string
  isActive: boolean
  onSelect: () => void
  onClose: () => void
}

function Tab({ tab: { id, path, isUnsaved, verdict }, label, isActive, onSelect, onClose }: TabProps) {
  const t = useTranslate()
  const closing = t('common:projectTabs.close', { name: label })
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // "nearest" scrolls no further than needed, and not at all when the tab is in full view.
    // Depending on `isActive` alone, a new label or verdict doesn't pull the row back after the
    // user has scrolled it.
    if (isActive) box.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  // `onAuxClick` also fires for the right button, hence the check of the button.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the middle button only repeats what the cross does
    <div
      ref={box}
      data-testid={`tab-${id}`}
      onMouseDown={keepFromScrolling}
      onAuxClick={({ button }) => button === MIDDLE_BUTTON && onClose()}
      className={classNames(TAB_CLASSES, 'min-w-24 max-w-56 shrink', isActive ? ACTIVE_CLASSES : INACTIVE_CLASSES)}
    >
      <Tooltip content={verdict === undefined ? path : `${path}\n${verdict}`} side="bottom">
        <Toolbar.Button
          aria-label={isUnsaved ? t('common:projectTabs.unsaved', { name: label }) : undefined}
          aria-current={isActive ? 'page' : undefined}
          onClick={onSelect}
          className="h-full min-w-0 flex-1 truncate pl-3 text-left -outline-offset-2"
        >
          {verdict !== undefined && (
            <span data-testid={`tab-error-${id}`} className="mr-1.5">
              <StatusDot status="error" />
            </span>
          )}
          {label}
        </Toolbar.Button>
      </Tooltip>
      <Tooltip
        content={isActive ? t('common:label.noted', { name: closing, note: shortcutText('closeProject') }) : closing}
        side="bottom"
      >
        <Toolbar.Button
          aria-label={closing}
          onClick={onClose}
          className="group relative mx-1.5 flex size-6 shrink-0 items-center justify-center rounded-md hover:bg-hover"
        >
          {isUnsaved && <span className={UNSAVED_DOT_CLASSES} />}
          <X
            aria-hidden="true"
            className={classNames('size-4', isUnsaved && 'hidden group-hover:block group-focus-visible:block')}
          />
        </Toolbar.Button>
      </Tooltip>
    </div>
  )
}

/** Makes room for the cross, but never goes. */
const UNSAVED_DOT_CLASSES =
  'size-2 rounded-full bg-current group-hover:absolute group-hover:top-0 group-hover:right-0 group-hover:size-1.5 ' +
  'group-focus-visible:absolute group-focus-visible:top-0 group-focus-visible:right-0 group-focus-visible:size-1.5'

/** The browser answers a press of the middle button with its own scrolling. */
function keepFromScrolling(event: MouseEvent): void {
  // Has to happen on the press, as `auxclick` comes only after the release. Other buttons keep
  // their default, which a left press needs to give focus.
  if (event.button === MIDDLE_BUTTON) event.preventDefault()
}

/** Most mice have only one wheel. */
function scrollSideways({ currentTarget, deltaX, deltaY }: WheelEvent): void {
  // A wheel step with `deltaY` 100 moves the row 100 to the right. A device that scrolls sideways
  // itself has a `deltaX` and is left to the browser.
  if (deltaX === 0) currentTarget.scrollLeft += deltaY
}
