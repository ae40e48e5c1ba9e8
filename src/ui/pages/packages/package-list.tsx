import { Ellipsis } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { MenuItem, type MenuPoint, MenuSeparator, SharedMenu } from '#ui/kit/popups/menu.tsx'
import { isKeyOfRow, type RowFocusProps, rowElement, useRowFocus } from '#ui/kit/tables/use-row-focus.ts'
import { usePackageDisplayNameLookup, usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import { isMac } from '#ui/shell/navigation/shortcuts.ts'
import type { UIPackageModel } from '#ui/shell/stores/project-read-model.ts'

export type PackageAction = 'editDetails' | 'changeId' | 'delete'

type PackageListProps = {
  readonly packages: readonly UIPackageModel[]
  readonly usersOf: (packageId: PackageId) => readonly PackageRef[]
  readonly onAction: (action: PackageAction, pkg: UIPackageModel) => void
  /** Is new or has changed: it is brought into view and stands out. */
  readonly shownId?: PackageId | undefined
  readonly list: RefObject<HTMLTableElement | null>
}

/** Of the row whose menu was opened last. */
type OpenedMenu = {
  readonly pkg: UIPackageModel | undefined
  readonly button: HTMLElement | null
  readonly isOpen: boolean
  /** Under the pointer, after a right click on the row. */
  readonly at?: MenuPoint | undefined
}

const NO_MENU: OpenedMenu = { pkg: undefined, button: null, isOpen: false }

export function PackageList({ packages, usersOf, onAction, shownId, list }: PackageListProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const namesOf = usePackageNameList()
  const own = packages.filter(({ isEditable }) => isEditable)
  const added = packages.filter(({ isEditable }) => !isEditable)
  const { onKeyDown, rowProps } = useRowFocus([...own, ...added].map(({ id }) => id))
  const [menu, setMenu] = useState(NO_MENU)
  useEffect(() => {
    const row = rowElement(list.current, shownId)
    row?.scrollIntoView({ block: 'nearest' })
    // A closing dialog first gives the focus back to what opened it; another one may be open by now.
    if (row !== null) setTimeout(() => isFocusFree() && row.focus())
  }, [shownId, list])

  const rowsOf = (listed: readonly UIPackageModel[]) =>
    listed.map((pkg) => (
      <PackageRow
        key={pkg.id}
        t={t}
        pkg={pkg}
        name={nameOf(pkg.id) ?? pkg.name}
        users={namesOf(usersOf(pkg.id))}
        isShown={pkg.id === shownId}
        rowProps={rowProps(pkg.id)}
        isMenuOpen={menu.isOpen && menu.pkg?.id === pkg.id}
        onMenu={(isOpen, button, at) => setMenu({ pkg, button, isOpen, at })}
        onAction={(action) => onAction(action, pkg)}
      />
    ))
  return (
    <>
      <table
        ref={list}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its rows take the focus
        role="grid"
        aria-label={t('pages:packages.title')}
        data-testid="package-list"
        onKeyDown={onKeyDown}
        className="w-full table-fixed border-collapse"
      >
        <thead>
          <tr className="text-muted text-sm">
            <th scope="col" className={HEAD_CLASSES}>
              <span className="sr-only">{t('pages:packages.column.name')}</span>
            </th>
            <th scope="col" className={classNames(HEAD_CLASSES, NUMBER_CLASSES)}>
              {t('pages:packages.column.types')}
            </th>
            <th scope="col" className={classNames(HEAD_CLASSES, NUMBER_CLASSES)}>
              {t('pages:packages.column.resources')}
            </th>
            <th scope="col" className={classNames(HEAD_CLASSES, 'w-12')}>
              <span className="sr-only">{t('pages:packages.column.actions')}</span>
            </th>
          </tr>
        </thead>
        {own.length > 0 && <Section title={t('pages:packages.own')}>{rowsOf(own)}</Section>}
        {added.length > 0 && <Section title={t('pages:packages.added')}>{rowsOf(added)}</Section>}
      </table>
      <PackageMenu
        {...menu}
        name={(menu.pkg && nameOf(menu.pkg.id)) ?? ''}
        onOpenChange={(isOpen) => setMenu({ ...menu, isOpen })}
        onAction={(action) => menu.pkg !== undefined && onAction(action, menu.pkg)}
      />
    </>
  )
}

type PackageMenuProps = OpenedMenu & {
  readonly name: string
  readonly onOpenChange: (isOpen: boolean) => void
  readonly onAction: (action: PackageAction) => void
}

const isFocusFree = (): boolean => document.activeElement?.closest('[role$=dialog], [role=menu]') == null

function PackageMenu({ name, pkg, button, isOpen, at, onOpenChange, onAction }: PackageMenuProps) {
  const t = useTranslate()
  return (
    <SharedMenu
      button={button}
      label={t('pages:packages.actionsOf', { name })}
      open={isOpen}
      onOpenChange={onOpenChange}
      align="end"
      at={at}
      testId="package-menu"
    >
      {pkg?.isEditable && (
        <>
          <MenuItem onSelect={() => onAction('editDetails')} shortcut="F2" testId="package-edit-details">
            {t('pages:packages.action.editDetails')}
          </MenuItem>
          <MenuItem onSelect={() => onAction('changeId')} testId="package-change-id">
            {t('pages:packages.action.changeId')}
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      <MenuItem destructive onSelect={() => onAction('delete')} shortcut={DELETE_KEY} testId="package-delete">
        {t('pages:packages.action.delete')}
      </MenuItem>
    </SharedMenu>
  )
}

/** As the keyboard is labelled. */
const DELETE_KEY = isMac() ? '⌫' : 'Del'

const HEAD_CLASSES = 'sticky top-0 z-10 h-8 bg-background font-normal max-sm:h-5'
const NUMBER_CLASSES = 'w-24 px-3 text-right tabular-nums max-sm:hidden'

function Section({ title, children }: { title: string; children: ReactNode }) {
  const titleId = useId()
  return (
    <tbody aria-labelledby={titleId} className="not-first-of-type:before:block not-first-of-type:before:h-4">
      <tr>
        {/* More than the columns of a narrow window would add some. */}
        <th id={titleId} scope="rowgroup" colSpan={2} className="px-4 pb-1 text-left font-semibold">
          {title}
        </th>
      </tr>
      {children}
    </tbody>
  )
}

const RIGHT_BUTTON = 2

type PackageRowProps = {
  t: Translate
  pkg: UIPackageModel
  name: string
  /** Their names as one text; empty without any. */
  users: string
  isShown: boolean
  rowProps: RowFocusProps
  isMenuOpen: boolean
  onMenu: (isOpen: boolean, button: HTMLElement | null, at?: MenuPoint) => void
  onAction: (action: PackageAction) => void
}

function PackageRow({ t, pkg, name, users, isShown, rowProps, isMenuOpen, onMenu, onAction }: PackageRowProps) {
  const { id, domainTypeCount, resourceCount, isEditable } = pkg
  const menuButton = useRef<HTMLButtonElement>(null)
  const keys: Readonly<Record<string, () => void>> = {
    Enter: () => onMenu(true, menuButton.current),
    F2: () => isEditable && onAction('editDetails'),
    Delete: () => onAction('delete'),
    // What the key is called on a Mac.
    Backspace: () => onAction('delete'),
  }
  function onKeyDown(event: KeyboardEvent<HTMLTableRowElement>) {
    const act = keys[event.key]
    if (act === undefined || !isKeyOfRow(event)) return
    event.preventDefault()
    act()
  }
  function onPress(event: PointerEvent<HTMLButtonElement>) {
    if (event.button !== 0 || event.ctrlKey) return
    onMenu(!isMenuOpen, event.currentTarget)
    // Else the press would take the focus from the menu that it opens.
    if (!isMenuOpen) event.preventDefault()
  }
  /** Also comes from the keyboard, which has no point to open the menu at. */
  function onContextMenu(event: MouseEvent<HTMLTableRowElement>) {
    event.preventDefault()
    const button = menuButton.current
    const corner = button?.getBoundingClientRect()
    const isPointer = event.button === RIGHT_BUTTON && corner !== undefined
    onMenu(
      true,
      button,
      isPointer ? { right: event.clientX - corner.left, down: event.clientY - corner.bottom } : undefined,
    )
  }
  return (
    <tr
      {...rowProps}
      aria-label={name}
      data-testid={`package-${id}`}
      onKeyDown={onKeyDown}
      onContextMenu={onContextMenu}
      className={classNames(
        'select-none scroll-my-10 border-border border-t -outline-offset-2 transition-colors',
        isShown ? 'bg-selected' : 'hover:bg-hover focus:bg-hover',
        isMenuOpen && 'bg-hover',
      )}
    >
      <td className="py-1.5 pr-3 pl-4">
        <div title={name} className="truncate font-medium">
          {name}
        </div>
        <div
          title={pkg.source.kind === 'localFile' ? pkg.source.path : undefined}
          className="wrap-anywhere text-muted text-sm"
        >
          {packageFacts(t, pkg, users)}
        </div>
      </td>
      <td className={NUMBER_CLASSES}>{domainTypeCount}</td>
      <td className={NUMBER_CLASSES}>{resourceCount}</td>
      <td className="pr-3 text-right">
        <Button
          ref={menuButton}
          variant="quiet"
          size="icon"
          tabIndex={-1}
          aria-label={t('pages:packages.actionsOf', { name })}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          onPointerDown={onPress}
          // The keys are those of the row, so that it has the focus also when the menu or a dialog gives it back.
          onFocus={({ currentTarget }) => currentTarget.closest('tr')?.focus()}
          testId={`package-actions-${id}`}
        >
          <Ellipsis aria-hidden="true" />
        </Button>
      </td>
    </tr>
  )
}

/** What tells one package from another, and for an added one who wants it. */
function packageFacts(t: Translate, pkg: UIPackageModel, users: string): string {
  if (pkg.source.kind === 'project') return pkg.id
  const facts = [pkg.id, packageOrigin(t, pkg.version, pkg.source)]
  if (users !== '') facts.push(t('pages:packages.usedBy', { packages: users }))
  return facts.join(' · ')
}

const packageOrigin = (t: Translate, version: string, source: Exclude<PackageSource, { kind: 'project' }>): string =>
  source.kind === 'localFile'
    ? t('pages:packages.origin.localFile', { version, folder: sourceFolderName(source.path) })
    : t(`pages:packages.origin.${source.kind}`, { version })

/** Of the project that the package is from; its own folder is named like the package. */
function sourceFolderName(path: string): string {
  const names = path.split(/[\\/]/).filter((name) => name !== '' && name !== '..')
  return (names.at(-2) === 'packages' ? names.at(-3) : undefined) ?? names.at(-1) ?? path
}
