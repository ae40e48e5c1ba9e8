import { type ReactNode, type RefObject, useEffect, useId } from 'react'
import type { Translate } from '#core/messages/translator.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { type RowAction, runRowActionOfKey } from '#ui/kit/popups/row-actions.ts'
import {
  isRowMenuOpen,
  openRowMenu,
  RowMenu,
  RowMenuButton,
  type RowMenuState,
  useRowMenu,
} from '#ui/kit/popups/row-menu.tsx'
import { type RowFocusProps, rowElement, useRowFocus } from '#ui/kit/tables/use-row-focus.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup, usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import type { UIPackageModel } from '#ui/shell/stores/project-read-model.ts'
import { PackageErrorBadge } from './package-error-badge.tsx'
import { packageOrigin } from './package-origin.ts'

export type PackageAction = 'editDetails' | 'changeId' | 'delete'

type PackageListProps = {
  readonly packages: readonly UIPackageModel[]
  readonly usersOf: (packageId: PackageId) => readonly PackageRef[]
  readonly onOpen: (packageId: PackageId) => void
  readonly onAction: (action: PackageAction, pkg: UIPackageModel) => void
  /** Is new or has changed: it is brought into view and stands out. */
  readonly shownId?: PackageId | undefined
  readonly list: RefObject<HTMLTableElement | null>
}

export function PackageList({ packages, usersOf, onOpen, onAction, shownId, list }: PackageListProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const namesOf = usePackageNameList()
  const own = packages.filter(({ isEditable }) => isEditable)
  const added = packages.filter(({ isEditable }) => !isEditable)
  const { onKeyDown, rowProps } = useRowFocus([...own, ...added].map(({ id }) => id))
  const menu = useRowMenu()
  const menuPackage = packages.find(({ id }) => id === menu.rowKey)
  useEffect(() => {
    const row = rowElement(list.current, shownId)
    row?.scrollIntoView({ block: 'nearest' })
    // A closing dialog first gives the focus back to what opened it; another one may be open by now.
    if (row !== null) queueMicrotask(() => isFocusFree() && row.focus())
  }, [shownId, list])

  const actionsOf = (pkg: UIPackageModel): readonly RowAction[] => [
    {
      key: 'Enter',
      text: t('pages:packages.action.open'),
      run: () => onOpen(pkg.id),
      isAllowed: true,
      testId: 'package-open',
    },
    {
      key: 'F2',
      text: t('pages:packages.action.editDetails'),
      run: () => onAction('editDetails', pkg),
      isAllowed: pkg.isEditable,
      testId: 'package-edit-details',
    },
    {
      text: t('pages:packages.action.changeId'),
      run: () => onAction('changeId', pkg),
      isAllowed: pkg.isEditable,
      testId: 'package-change-id',
    },
    {
      key: 'Delete',
      text: t('pages:packages.action.delete'),
      run: () => onAction('delete', pkg),
      isAllowed: true,
      isDestructive: true,
      testId: 'package-delete',
    },
  ]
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
        menu={menu}
        actions={() => actionsOf(pkg)}
        onOpen={() => onOpen(pkg.id)}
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
      <RowMenu
        menu={menu}
        actions={menuPackage === undefined ? [] : actionsOf(menuPackage)}
        label={t('pages:packages.actionsOf', { name: (menuPackage && nameOf(menuPackage.id)) ?? '' })}
        testId="package-menu"
      />
    </>
  )
}

const isFocusFree = (): boolean => document.activeElement?.closest('[role$=dialog], [role=menu]') == null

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

type PackageRowProps = {
  t: Translate
  pkg: UIPackageModel
  name: string
  /** Their names as one text; empty without any. */
  users: string
  isShown: boolean
  rowProps: RowFocusProps
  menu: RowMenuState
  /** Made when a key is pressed: their texts for all rows would hold up the page. */
  actions: () => readonly RowAction[]
  onOpen: () => void
}

function PackageRow({ t, pkg, name, users, isShown, rowProps, menu, actions, onOpen }: PackageRowProps) {
  const { id, domainTypeCount, resourceCount } = pkg
  return (
    <tr
      {...rowProps}
      aria-label={name}
      data-testid={`package-${id}`}
      onKeyDown={(event) => runRowActionOfKey(event, actions())}
      onClick={({ target }) => {
        if (target instanceof Element && target.closest('button') === null) onOpen()
      }}
      onContextMenu={(event) => openRowMenu(menu, id, event)}
      className={classNames(
        'select-none scroll-my-10 border-border border-t -outline-offset-2 transition-colors',
        isShown ? 'bg-selected' : 'hover:bg-hover focus:bg-hover',
        isRowMenuOpen(menu, id) && 'bg-hover',
      )}
    >
      <td className="py-1.5 pr-3 pl-4">
        <div className="flex items-center gap-2">
          <span title={name} className="min-w-0 truncate font-medium">
            {name}
          </span>
          <PackageErrorBadge packageId={id} />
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
        <RowMenuButton
          menu={menu}
          rowKey={id}
          label={t('pages:packages.actionsOf', { name })}
          testId={`package-actions-${id}`}
        />
      </td>
    </tr>
  )
}

/** What tells one package from another, and for an added one who wants it. */
function packageFacts(t: Translate, pkg: UIPackageModel, users: string): string {
  const origin = packageOrigin(t, pkg)
  if (origin === undefined) return pkg.id
  const facts = [pkg.id, origin]
  if (users !== '') facts.push(t('pages:packages.usedBy', { packages: users }))
  return facts.join(' · ')
}
