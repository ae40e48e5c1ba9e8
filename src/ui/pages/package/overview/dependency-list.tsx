/*
 * Lists the dependencies of the shown package and offers the actions on them. The list component
 * owns the state: which dialog is open, and which row is being updated. Rows only report what was
 * asked for, through `onUpdate` and `onAsk`. An update runs straight from the row and ends in a
 * notice, while changing a version, reinstalling and deleting go through a dialog that is mounted
 * while its state is set. Adding has a menu of its own, whose project entry leads back to a dialog
 * of the list and whose other entries go to the additions hook.
 */
import { CircleArrowUp, type LucideIcon, PackageCheck, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { Button } from '#ui/kit/button.tsx'
import { FOCUS_FALLBACK } from '#ui/kit/dialogs/use-focus-return.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { showError, showSuccess } from '#ui/kit/notices/toasts.tsx'
import { Menu, MenuItem, MenuSeparator } from '#ui/kit/popups/menu.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { showAdditionWarnings } from '#ui/pages/packages/add/show-warnings.tsx'
import { type AddedOrigin, useAdditions } from '#ui/pages/packages/add/use-additions.tsx'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useExclusiveAsync } from '#ui/shell/hooks/use-exclusive-async.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { DeleteDependencyDialog } from './delete-dependency-dialog.tsx'
import { updateDependency } from './dependency-changes.ts'
import { DependencyVersionDialog, ProjectDependencyDialog, ReinstallDialog } from './dependency-dialogs.tsx'
import { type DependencyProblem, type DependencyRow, dependencyRows, usablePackages } from './dependency-rows.ts'
import { ADD_DEPENDENCY, dependencyTestId, useDependenciesOpen } from './dependency-section.ts'

/**
 * One value for all dialogs, so no two of them can be open at once. Except for `project`, each
 * carries its row as it was when the action was chosen.
 */
type OpenDialog =
  { readonly kind: 'project' } | { readonly kind: 'version' | 'reinstall' | 'delete'; readonly row: DependencyRow }

/** The packages that the shown one uses. */
export function DependencyList() {
  const t = useTranslate()
  const { tab, project, pkg, isEditable } = usePackagePage()
  const rows = dependencyRows(pkg, tab)
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  // The open state is kept per package and controlled from here.
  const [isOpen, setIsOpen] = useDependenciesOpen(pkg.id)
  // `busy` is the key given to `run`, here the package id of the row being updated, or null when
  // nothing runs.
  const { busy, run } = useExclusiveAsync()
  const close = () => setDialog(null)
  // Decides whether the menu has a project entry and also fills the choices of its dialog, so the
  // entry never leads to an empty list in the same render.
  const candidates = usablePackages(project, pkg)

  // Updates one row under its package id, which is how the list finds the row to mark as busy.
  const update = ({ packageId }: DependencyRow) =>
    run(packageId, async () => {
      // No range is passed on: the update stays within what the package declares.
      const updated = await updateDependency({ ownerId: pkg.id, packageId })
      if (updated?.kind === 'failure') return showError(updated.error)
      // Null is neither success nor failure, so it ends without a notice.
      if (updated === null) return
      // Warnings can come with a success, so they are shown before the notice and do not replace
      // it.
      showAdditionWarnings(updated.value)
      const { outcome } = updated.value
      // The wording is a function, so the notice gets its translator and names from the toast and
      // not from this render. Only an `updated` outcome has a lock entry to read the version from;
      // otherwise the outcome holds the version itself.
      showSuccess((now, { names }) => {
        const name = names.package({ packageId })
        return outcome.kind === 'updated'
          ? now('pages:packageOverview.dependencies.updated', { name, version: outcome.lockEntry.version })
          : now('pages:packageOverview.dependencies.alreadyCurrent', { name, version: outcome.version })
      })
    })
  // A count of zero is left out of the title. The "none" text is for read-only pages, since an
  // editable one shows the add button in that place.
  return (
    <Section
      title={t('pages:packageOverview.dependencies.title')}
      count={rows.length === 0 ? undefined : rows.length}
      expanded={isOpen}
      onToggle={setIsOpen}
      testId="dependencies"
    >
      <div className="flex max-w-4xl flex-col items-start">
        {rows.length === 0 && !isEditable && (
          <p className="py-1 text-muted">{t('pages:packageOverview.dependencies.none')}</p>
        )}
        {rows.length > 0 && (
          <ul
            aria-label={t('pages:packageOverview.dependencies.title')}
            data-testid="dependencies-list"
            className="w-full"
          >
            {rows.map((row) => (
              <Dependency
                key={row.packageId}
                row={row}
                isUpdating={busy === row.packageId}
                isAnyUpdating={busy !== null}
                isEditable={isEditable}
                onUpdate={() => update(row)}
                onAsk={(kind) => setDialog({ kind, row })}
              />
            ))}
          </ul>
        )}
        {isEditable && (
          <AddDependency hasCandidates={candidates.length > 0} onProject={() => setDialog({ kind: 'project' })} />
        )}
      </div>
      {dialog?.kind === 'project' && <ProjectDependencyDialog pkg={pkg} candidates={candidates} onClose={close} />}
      {dialog?.kind === 'version' && <DependencyVersionDialog pkg={pkg} row={dialog.row} onClose={close} />}
      {dialog?.kind === 'reinstall' && dialog.row.reinstallSource !== undefined && (
        <ReinstallDialog pkg={pkg} row={dialog.row} source={dialog.row.reinstallSource} onClose={close} />
      )}
      {dialog?.kind === 'delete' && (
        <DeleteDependencyDialog pkg={pkg} dependencyPackageId={dialog.row.packageId} onClose={close} />
      )}
    </Section>
  )
}

type DependencyProps = {
  readonly row: DependencyRow
  readonly isUpdating: boolean
  /**
   * True for all rows while one of them updates, whereas `isUpdating` is true for that row alone.
   * It holds every update button, but not the other actions.
   */
  readonly isAnyUpdating: boolean
  readonly isEditable: boolean
  readonly onUpdate: () => void
  readonly onAsk: (kind: 'version' | 'reinstall' | 'delete') => void
}

/**
 * Shows one dependency with the actions that fit it. Updating and changing the version need a
 * remote package, reinstalling needs a source, and deleting is offered on any editable row. A
 * problem takes the place of the origin text.
 */
function Dependency({ row, isUpdating, isAnyUpdating, isEditable, onUpdate, onAsk }: DependencyProps) {
  const t = useTranslate()
  const { packageId, version, origin, isRemote, reinstallSource, problem } = row
  // Without a display name the id is shown as plain text instead of a link to the package's page.
  const name = usePackageDisplayNameLookup()(packageId)
  // The spinner follows this value and not `isUpdating` itself, while the update buttons are held
  // by `isAnyUpdating` straight away.
  const isSlow = useStillBusy(isUpdating)
  return (
    <li
      data-testid={dependencyTestId(packageId)}
      className="grid min-h-8 grid-cols-[minmax(0,14rem)_5rem_minmax(0,1fr)_auto] items-start gap-x-3 py-1 leading-6 @max-[672px]/page:grid-cols-[minmax(0,1fr)_auto]"
    >
      {name === undefined ? (
        <span className="wrap-anywhere">{packageId}</span>
      ) : (
        <Link
          to={AppRoutes.packageUrl(packageId)}
          className="wrap-anywhere justify-self-start rounded-sm hover:underline"
        >
          {name}
        </Link>
      )}
      <span className="text-muted tabular-nums @max-[672px]/page:col-start-1">{version}</span>
      {problem === undefined ? (
        <span className="text-muted @max-[672px]/page:col-start-1">
          {t(`pages:packageOverview.dependencies.origin.${origin}`)}
        </span>
      ) : (
        <Problem problem={problem} />
      )}
      {isEditable && (
        <span className="flex items-center gap-1 @max-[672px]/page:col-start-2 @max-[672px]/page:row-start-1">
          {isSlow && <LoadingSpinner variant="inline" />}
          {isRemote && (
            <>
              <IconAction
                icon={CircleArrowUp}
                label={t('pages:packageOverview.dependencies.update')}
                isHeld={isAnyUpdating}
                onSelect={onUpdate}
                testId={`dependency-update-${packageId}`}
              />
              <IconAction
                icon={Pencil}
                label={t('pages:packageOverview.dependencies.changeVersion')}
                onSelect={() => onAsk('version')}
                testId={`dependency-version-${packageId}`}
              />
            </>
          )}
          {reinstallSource !== undefined && (
            <IconAction
              icon={PackageCheck}
              label={t('pages:packageOverview.dependencies.reinstall')}
              onSelect={() => onAsk('reinstall')}
              testId={`dependency-reinstall-${packageId}`}
            />
          )}
          <IconAction
            icon={Trash2}
            label={t('pages:packageOverview.dependencies.delete')}
            isDestructive
            onSelect={() => onAsk('delete')}
            testId={`dependency-delete-${packageId}`}
          />
        </span>
      )}
    </li>
  )
}

/**
 * Words what is wrong with a dependency. An installed version outside the range is named together
 * with the range, for example `^2.0.0` and `1.4.0`.
 */
function Problem({ problem }: { problem: DependencyProblem }) {
  const t = useTranslate()
  const wording = useErrorWording()
  const text = () => {
    if (problem.kind === 'outsideRange') {
      const { dependency, installedVersion: version } = problem.unmet
      return t('pages:packageOverview.dependencies.outsideRange', { range: dependency.versionRange, version })
    }
    const { failure } = problem
    // The other kind of problem may come with a failure that explains it. If it does not, the
    // dependency is simply reported as missing.
    return failure === undefined ? t('pages:packageOverview.dependencies.missing') : wording.diagnostic(failure)
  }
  return <span className="wrap-anywhere text-destructive @max-[672px]/page:col-span-2">{text()}</span>
}

type IconActionProps = {
  readonly icon: LucideIcon
  readonly label: string
  readonly isHeld?: boolean
  readonly isDestructive?: boolean
  readonly onSelect: () => void
  readonly testId: string
}

/**
 * The button shows only an icon, so the label serves both as its tooltip and as its name for
 * assistive technology. The icon itself is hidden from the latter, or it could be announced as
 * well.
 */
function IconAction({ icon: Icon, label, isHeld = false, isDestructive = false, onSelect, testId }: IconActionProps) {
  return (
    <Tooltip content={label}>
      <Button
        variant="quiet"
        size="icon"
        aria-label={label}
        held={isHeld}
        onClick={onSelect}
        testId={testId}
        className={isDestructive ? 'enabled:hover:text-destructive' : undefined}
      >
        <Icon aria-hidden="true" />
      </Button>
    </Tooltip>
  )
}

/**
 * The origins offered in any case, in menu order. `feature` is left out because it depends on
 * `offersFeatures`.
 */
const ORIGINS: readonly AddedOrigin[] = ['registry', 'github', 'folder']

/**
 * The project entry needs candidates and has a separator below it, so both appear or vanish
 * together.
 */
function AddDependency({ hasCandidates, onProject }: { hasCandidates: boolean; onProject: () => void }) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  // The hook brings its own dialogs. They are rendered beside the menu and not within it, so they
  // do not depend on the menu's content staying mounted.
  const { choose, offersFeatures, isAdding, dialogs } = useAdditions()
  // Passes the shown package as the one that receives the addition. While an addition is running,
  // these entries are disabled.
  const item = (origin: AddedOrigin) => (
    <MenuItem key={origin} onSelect={() => choose(origin, [pkg])} disabled={isAdding} testId={`dependency-${origin}`}>
      {t(`pages:packages.addMenu.${origin}`)}
    </MenuItem>
  )
  // The focus attribute's name is held in a constant, so it is spread from an object with a
  // computed key.
  return (
    <>
      <Menu
        testId="add-dependency-menu"
        trigger={
          <Button
            {...{ [FOCUS_FALLBACK]: '' }}
            variant="quiet"
            size="small"
            aria-busy={isAdding}
            testId={ADD_DEPENDENCY}
            className="-ml-2"
          >
            <Plus aria-hidden="true" />
            {t('pages:packageOverview.dependencies.add')}
          </Button>
        }
      >
        {hasCandidates && (
          <>
            <MenuItem onSelect={onProject} testId="dependency-project">
              {t('pages:packageOverview.dependencies.addFromProject')}
            </MenuItem>
            <MenuSeparator />
          </>
        )}
        {offersFeatures && item('feature')}
        {ORIGINS.map(item)}
      </Menu>
      {dialogs}
    </>
  )
}
