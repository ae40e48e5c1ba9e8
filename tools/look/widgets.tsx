/*
 * Renders the interface kit's widgets in various states, grouped into sheets that WIDGET_SHEETS
 * maps from a name to a component. The sheets do not depend on each other and keep what state they
 * need to themselves; they share only the constant lists and the small helpers near the top. Many
 * callbacks write into local state that an output element prints, so the effect of a press can be
 * read from the page. Most texts come from the look translations.
 */
import { Box, CalendarDays, Database, Package, Table2, Zap } from 'lucide-react'
import { type ComponentType, type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { z } from 'zod'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import { Button } from '#ui/kit/button.tsx'
import { ConfirmationDialog, type ImpactCheck } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { Dialog, DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { ExportAllButton } from '#ui/kit/export-all-button.tsx'
import { Calendar } from '#ui/kit/fields/calendar.tsx'
import {
  FormControl,
  FormDescription,
  FormField,
  FormItem,
  FormLabel,
  FormMessage,
} from '#ui/kit/fields/form-field.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { CenteredStateCard } from '#ui/kit/layout/centered-state-card.tsx'
import { CenteredStateMessage } from '#ui/kit/layout/centered-state-message.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { showError, showNotice, showSuccess, showWarning } from '#ui/kit/notices/toasts.tsx'
import { Popover } from '#ui/kit/popups/popover.tsx'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { ErrorFallbackCard } from '#ui/kit/status/error-fallback-card.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { StatusDot } from '#ui/kit/status/status-dot.tsx'
import { DragHandleCell } from '#ui/kit/tables/drag-handle-cell.tsx'
import { Tree } from '#ui/kit/tree/tree.tsx'
import { TreeItem } from '#ui/kit/tree/tree-item.tsx'
import { TreeCategorySection, TreeSectionHeader } from '#ui/kit/tree/tree-section.tsx'
import { Card } from './card.tsx'

/**
 * StatusAlert and StatusDot are given these four, while the diagnostic widgets get the shorter
 * list without success. Each entry is also a React key and a translation key, so a new one needs a
 * text in look.
 */
const STATUSES = ['error', 'warning', 'info', 'success'] as const
const SEVERITIES = ['error', 'warning', 'info'] as const
/**
 * Fills the searchable selects of Controls and Dialogs and the lines of the resources card. Each
 * name is a React key in that card, so it must not occur twice.
 */
const MODELS = [
  'InventoryModel',
  'ItemModel',
  'ItemSet',
  'QuestModel',
  'QuestGroupModel',
  'RankingModel',
  'StaminaModel',
]

/**
 * Being a hook, it has to be called unconditionally at the top of a component. It hands back t
 * alone, which is why Calendars calls useTranslation once more to reach i18n.
 */
const useTexts = () => useTranslation('look').t
/** Long enough for a disabled button to lose the focus. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve, 50))
/**
 * Takes a text that is already translated. Such an error keeps the language it was made in,
 * whereas the functions given to showSuccess can be translated again each time they are called.
 */
const failure = (message: string): DisplayError => ({ kind: 'adapterError', code: 'LOOK', message })

function Row({ children }: { children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-3">{children}</div>
}

/**
 * Sets enabled, disabled and invalid variants side by side. Of the save buttons, only the one in
 * the page header has a handler. The three export buttons are one enabled, one disabled with a
 * reason and one disabled without.
 */
function Controls() {
  const t = useTexts()
  // Starts on a name from MODELS, so the select has an option that matches it. Only the first
  // searchable select reads this state; the disabled one is fixed at undefined and stays without a
  // choice.
  const [model, setModel] = useState<string | undefined>('ItemModel')
  // Each option carries the same description here, while the select in Dialogs builds its options
  // without one.
  const options = MODELS.map((value) => ({ value, label: value, description: t('modelDescription') }))
  // Spread into both selects ahead of their own props, so a prop written there, such as value or
  // disabled, wins over an entry of the same name added here.
  const searchable = {
    options,
    placeholder: t('chooseModel'),
    searchPlaceholder: t('searchModel'),
    emptyText: t('noModel'),
  }
  // Counts the presses of the header's save button and is printed in the first card: after two
  // presses, one after the other, it reads 2.
  const [presses, setPresses] = useState(0)
  return (
    <>
      <PageHeader
        title={t('name')}
        actions={
          <>
            <Button>{t('more')}</Button>
            <Button variant="primary" testId="save" onClick={() => setPresses(presses + 1)}>
              {t('save')}
            </Button>
          </>
        }
      />
      <div className="grid grid-cols-2 gap-4 p-4">
        <Card title={t('name')} description={t('rule')} actions={<Button size="small">{t('more')}</Button>}>
          <Row>
            <Button variant="primary">{t('save')}</Button>
            <Button>{t('more')}</Button>
            <Button variant="destructive">{t('removeList')}</Button>
            <Button variant="quiet">{t('more')}</Button>
          </Row>
          <Row>
            <Button variant="primary" disabled>
              {t('save')}
            </Button>
            <Button disabled>{t('more')}</Button>
            <Button size="small">{t('more')}</Button>
            <Tooltip content={t('rule')}>
              <Button size="small" testId="tooltip-trigger">
                {t('packageId')}
              </Button>
            </Tooltip>
          </Row>
          <Row>
            <Badge variant="destructive">{t('generating')}</Badge>
            <Badge variant="outline">{t('generating')}</Badge>
            <output data-testid="presses">{presses}</output>
          </Row>
        </Card>
        <Card title={t('model')}>
          <Input aria-label={t('packageId')} placeholder={t('packageId')} />
          <Input aria-label={t('packageId')} defaultValue="quest rewards" aria-invalid />
          <Input aria-label={t('packageId')} defaultValue="quest-rewards" disabled />
          <Select defaultValue="warning">
            <Tooltip content={t('rule')} testId="select-tooltip">
              <SelectTrigger aria-label={t('model')} testId="select">
                <SelectValue placeholder={t('chooseModel')} />
              </SelectTrigger>
            </Tooltip>
            <SelectContent testId="select-content">
              <SelectItem value="error">{t('error')}</SelectItem>
              <SelectItem value="warning">{t('warning')}</SelectItem>
              <SelectItem value="info" disabled>
                {t('info')}
              </SelectItem>
              <SelectItem value="success">{t('success')}</SelectItem>
            </SelectContent>
          </Select>
          <SearchableSelect
            {...searchable}
            aria-label={t('model')}
            value={model}
            onValueChange={setModel}
            portaled
            testId="model-select"
          />
          <SearchableSelect
            {...searchable}
            aria-label={t('model')}
            value={undefined}
            onValueChange={setModel}
            disabled
          />
        </Card>
        <Card title={t('types')}>
          <ul>
            {[t('name'), t('longName')].map((name) => (
              <li key={name} className="flex items-center gap-2 border-border border-b py-1">
                <DragHandleCell dragHandleProps={{ attributes: SORTABLE, listeners: undefined }} />
                <span className="min-w-0 flex-1 truncate">{name}</span>
              </li>
            ))}
            <li className="flex items-center gap-2 py-1">
              <DragHandleCell />
              <span className="flex-1 text-muted">{t('name')}</span>
            </li>
          </ul>
          <ExportAllButton label={t('exportAll')} onExportAll={() => showSuccess(() => t('success'))} />
          <ExportAllButton
            label={t('exportAll')}
            disabled
            disabledReason={t('noSignIn')}
            onExportAll={() => showSuccess(() => t('success'))}
            testId="export-refused"
          />
          <ExportAllButton label={t('exportAll')} disabled onExportAll={() => {}} testId="export-disabled" />
        </Card>
        <Card title={t('resources')}>
          {MODELS.map((name) => (
            <p key={name}>
              {name}: {t('modelDescription')}
            </p>
          ))}
          <Row>
            <Popover trigger={<Button testId="popover-trigger">{t('more')}</Button>} label={t('more')} testId="popover">
              <div className="flex w-64 flex-col gap-2">
                <p>{t('rule')}</p>
                <Input aria-label={t('packageId')} defaultValue="quest-rewards" />
              </div>
            </Popover>
          </Row>
        </Card>
      </div>
    </>
  )
}

/**
 * Handed to the first two drag handles as their attributes, with listeners undefined, so they are
 * marked up as sortable without any drag handlers; the third handle gets no props at all. The
 * constant stands below Controls but is read only while Controls renders, after the module has run
 * to its end. Reading it at module level further up would throw.
 */
const SORTABLE = {
  role: 'button',
  tabIndex: 0,
  'aria-disabled': false,
  'aria-pressed': undefined,
  'aria-roledescription': 'sortable',
  'aria-describedby': '',
}

/**
 * Each alert shows a different extra: error has a description and items, warning has lines with
 * their own actions, info has one action, and success has the title alone. The first three
 * diagnostic texts pass announce={false}; the fourth leaves that prop out. The badges' count of 12
 * is a fixed number and is not derived from their two details.
 */
function Statuses() {
  const t = useTexts()
  // Holds the severity of the finding chosen last. Only error and warning can set it, because the
  // info finding gets no onSelect.
  const [selected, setSelected] = useState('')
  return (
    <div className="grid grid-cols-2 gap-4 p-4">
      <div className="flex flex-col gap-3">
        {STATUSES.map((status) => (
          <StatusAlert
            key={status}
            severity={status}
            title={t(status)}
            description={status === 'error' ? t('failedHint') : undefined}
            items={status === 'error' ? [t('detail'), t('stillUsed')] : undefined}
            lines={
              status === 'warning'
                ? [t('error'), t('detail')].map((text) => ({ text, action: { label: t('more'), onSelect: () => {} } }))
                : undefined
            }
            action={status === 'info' ? { label: t('removeList'), onSelect: () => {} } : undefined}
          />
        ))}
      </div>
      <div className="flex flex-col gap-4">
        <div>
          {SEVERITIES.map((severity) => (
            <DiagnosticText key={severity} severity={severity} announce={false}>
              {t(severity)}
            </DiagnosticText>
          ))}
          <DiagnosticText severity="error" testId="announced">
            {t('error')}
          </DiagnosticText>
        </div>
        <Row>
          {SEVERITIES.map((severity) => (
            <DiagnosticBadge
              key={severity}
              severity={severity}
              count={12}
              summary={t(severity)}
              details={[t('detail'), t('stillUsed')]}
              testId={`badge-${severity}`}
            />
          ))}
          {STATUSES.map((status) => (
            <StatusDot key={status} status={status} />
          ))}
          <LoadingSpinner variant="inline" />
        </Row>
        <Card title={t('types')}>
          <DiagnosticList
            label={t('types')}
            findings={SEVERITIES}
            lineOf={(severity) => ({
              key: severity,
              severity,
              message: t(severity),
              onSelect: severity === 'info' ? undefined : () => setSelected(severity),
              testId: `finding-${severity}`,
            })}
          />
          <output data-testid="selected">{selected}</output>
        </Card>
      </div>
    </div>
  )
}

/**
 * Six states fill a grid of two columns and three rows. The lines between them are the container's
 * border colour showing through gaps of one pixel, since each direct child is painted with the
 * background colour. A wrapper around several states would take a single cell, and a seventh state
 * would start a fourth row.
 */
function States() {
  const t = useTexts()
  return (
    <div className="grid h-screen grid-cols-2 grid-rows-3 gap-px bg-border [&>*]:bg-background">
      <CenteredStateMessage>{t('empty')}</CenteredStateMessage>
      <CenteredStateMessage tone="destructive" role="alert" details={[t('detail'), t('stillUsed')]} testId="state">
        {t('checkFailed')}
      </CenteredStateMessage>
      <CenteredStateCard
        title={t('empty')}
        description={t('emptyHint')}
        actions={<Button variant="primary">{t('newPackage')}</Button>}
      />
      <ErrorFallbackCard
        title={t('failed')}
        description={t('failedHint')}
        action={<Button className="w-full">{t('home')}</Button>}
      />
      <LoadingSpinner variant="panel" />
      <CenteredStateMessage>{t('longName')}</CenteredStateMessage>
    </div>
  )
}

/**
 * Nesting is given twice: by placing items inside one another and by the level prop, which each
 * item states for itself. QuestModel is at level 1 and its two quests at level 2, so moving an
 * item to another depth means changing its level as well.
 */
function Trees() {
  const t = useTexts()
  // Goes up by one when the add button of the types section is used and back to 0 when the item
  // with the long name is deleted. The resources section has an add handler too, but it leaves
  // this number alone.
  const [added, setAdded] = useState(0)
  // Has three values on purpose of the last tree item: undefined, which is the start and amounts
  // to passing no expanded prop, then true and false. The buttons below set each of them, with
  // String(next) for key and label, because React renders neither undefined nor booleans as text.
  const [expanded, setExpanded] = useState<boolean>()
  return (
    <>
      <Tree label={t('resources')} className="w-72 border-border border-r bg-surface p-2" testId="tree">
        <TreeItem label={t('home')} icon={Package} to="/packages/guilds" testId="tree-link-overview" />
        <TreeSectionHeader
          label={t('types')}
          icon={Box}
          onAdd={() => setAdded(added + 1)}
          addAriaLabel={t('addType')}
          testId="tree-types"
        >
          <TreeItem
            label={t('name')}
            icon={Table2}
            level={1}
            to="/a"
            diagnostic={{ severity: 'error', summary: t('error') }}
          />
          <TreeItem label={t('longName')} icon={Table2} level={1} to="/b" onDelete={() => setAdded(0)} />
          <TreeItem label="QuestGroup" icon={Table2} level={1} to="/c" secondaryLabel={t('generating')} highlighted />
        </TreeSectionHeader>
        <TreeCategorySection label={t('resources')} collapsible testId="tree-resources" onAdd={() => {}}>
          <TreeItem label="QuestGroupModel" icon={Database} to="/d" expandable testId="tree-root">
            <TreeSectionHeader label="QuestModel" level={1} expanded onToggle={() => {}}>
              <TreeItem label="quest_0001" prefixIcon={Zap} icon={Database} level={2} to="/e" />
              <TreeItem
                label="quest_0002"
                icon={Database}
                level={2}
                diagnostic={{ severity: 'warning', summary: t('warning') }}
              />
            </TreeSectionHeader>
          </TreeItem>
          <TreeItem label="RankingModel" icon={Database} to="/f" expandable defaultCollapsed hasChildError>
            <TreeItem label="ranking_0001" icon={Database} level={1} to="/g" />
          </TreeItem>
        </TreeCategorySection>
        <TreeCategorySection label={t('model')} collapsible={false}>
          <TreeItem label={t('empty')} />
        </TreeCategorySection>
        <TreeItem label={t('longName')} expandable defaultCollapsed expanded={expanded} testId="tree-controlled">
          <TreeItem label={t('empty')} level={1} />
        </TreeItem>
      </Tree>
      <output data-testid="added">{added}</output>
      {[undefined, true, false].map((next) => (
        <Button key={String(next)} size="small" testId={`expanded-${next}`} onClick={() => setExpanded(next)}>
          {String(next)}
        </Button>
      ))}
    </>
  )
}

/**
 * Three calendars each keep a date of their own and share only the locale: an ordinary day, one in
 * a very early year and one that is not a date at all.
 */
function Calendars() {
  const t = useTexts()
  // Supplies the current language as the locale, so the calendars are rendered with the new one
  // after a language change.
  const { i18n } = useTranslation()
  // Midnight in UTC, as the trailing Z says. The output uses toISOString, which is also in UTC, so
  // it first reads 2026-11-20T00:00:00.000Z in every time zone. It is blank when day is undefined.
  const [day, setDay] = useState<Date | undefined>(new Date('2026-11-20T00:00:00Z'))
  // The ISO form needs four digits for the year, hence the leading zero; this is read as the year
  // 794.
  const [early, setEarly] = useState<Date | undefined>(new Date('0794-10-22T00:00:00Z'))
  // Parsing fails without throwing and gives an Invalid Date, whose getTime is NaN. Its
  // toISOString would throw a RangeError, so it cannot be printed in the way day is.
  const [unread, setUnread] = useState(new Date('no date'))
  return (
    <div className="flex gap-4 p-4">
      <Card title={t('packageId')} actions={<CalendarDays aria-hidden="true" className="size-4" />}>
        <Calendar locale={i18n.language} selected={day} onSelect={setDay} testId="calendar" />
        <output data-testid="day">{day?.toISOString()}</output>
      </Card>
      <Card title={t('name')}>
        <Calendar locale={i18n.language} selected={early} onSelect={setEarly} testId="early-calendar" />
      </Card>
      <Card title={t('empty')}>
        <Calendar locale={i18n.language} selected={unread} onSelect={setUnread} testId="unread-calendar" />
      </Card>
    </div>
  )
}

/**
 * Holds three dialogs behind five buttons: the form, one ConfirmationDialog that serves delete,
 * refused and checking, and a dialog for reading. The form trims the id before its length check,
 * so an id of three spaces counts as missing. Both the form and the confirmation report their
 * success through created.
 */
function Dialogs() {
  const t = useTexts()
  // A single value for all dialogs, so no two of them can be open at once; null means that none
  // is.
  const [shown, setShown] = useState<'form' | 'delete' | 'refused' | 'checking' | 'reading' | null>(null)
  const [created, setCreated] = useState('')
  // Dialogs may only close themselves through this. A call with true is ignored, because it would
  // not say which dialog to show; opening is left to the buttons.
  const close = (open: boolean) => {
    if (!open) setShown(null)
  }
  // Lives outside the form, whose schema and default values know only id. The choice is therefore
  // not among the values of onSubmit, and it is still there when the form is opened again.
  const [model, setModel] = useState<string>()
  // Looked up by shown. Only checking and refused have an entry; for delete, and while nothing is
  // shown, the lookup gives undefined and the dialog falls back to a ready check without impact.
  // The Record type does not reveal that gap, so the fallback has to stay.
  const checks: Record<string, ImpactCheck> = {
    checking: { kind: 'loading' },
    refused: { kind: 'failed', error: failure(t('detail')) },
  }
  return (
    <div className="flex flex-wrap gap-2 p-4">
      <Button testId="open-form" onClick={() => setShown('form')}>
        {t('newPackage')}
      </Button>
      <Button testId="open-delete" onClick={() => setShown('delete')}>
        {t('deleteTitle')}
      </Button>
      <Button testId="open-refused" onClick={() => setShown('refused')}>
        {t('checkFailed')}
      </Button>
      <Button testId="open-checking" onClick={() => setShown('checking')}>
        {t('checking')}
      </Button>
      <Button testId="open-reading" onClick={() => setShown('reading')}>
        {t('more')}
      </Button>
      <output data-testid="created">{created}</output>
      <FormDialog
        open={shown === 'form'}
        onOpenChange={close}
        title={t('newPackage')}
        description={t('newPackageHint')}
        testId="form-dialog"
        schema={z.object({ id: z.string().trim().min(1, t('required')) })}
        defaultValues={{ id: '' }}
        requireDirty
        submitTestId="form-submit"
        errorTestId="form-error"
        onSubmit={async ({ id }, { refuse }) => {
          // Each ending comes only after this wait, so the form spends at least a moment
          // submitting, even when the id is refused.
          await aMoment()
          // Naming the field ties the refusal to id, the one field of the form.
          if (id === 'quest-rewards') return refuse(failure(t('taken')), 'id')
          // No field is named here, so this refusal concerns the form as a whole.
          if (id === 'broken') return refuse(failure(t('failed')))
          // Any other id is accepted: quest-2 is returned as it is, and onSuccess is setCreated,
          // which fills the created output.
          return id
        }}
        onSuccess={setCreated}
        fields={(form) => (
          <>
            <FormField form={form} name="id">
              <FormItem>
                <FormLabel>{t('packageId')}</FormLabel>
                <FormControl>
                  <Input
                    value={form.values.id}
                    onChange={(event) => form.setValue('id', event.target.value)}
                    testId="form-id"
                  />
                </FormControl>
                <FormDescription>{t('rule')}</FormDescription>
                <FormMessage />
              </FormItem>
            </FormField>
            <SearchableSelect
              aria-label={t('model')}
              options={MODELS.map((value) => ({ value, label: value }))}
              placeholder={t('chooseModel')}
              searchPlaceholder={t('searchModel')}
              emptyText={t('noModel')}
              value={model}
              onValueChange={setModel}
              testId="form-model"
            />
          </>
        )}
      />
      <ConfirmationDialog
        open={shown === 'delete' || shown === 'refused' || shown === 'checking'}
        onOpenChange={close}
        title={t('deleteTitle')}
        description={t('deleteText')}
        testId="delete-dialog"
        confirmTestId="delete-confirm"
        targetKey={shown ?? ''}
        impact={{
          check: checks[shown ?? ''] ?? { kind: 'ready', impact: null },
          loadingMessage: t('checking'),
          failedTitle: t('checkFailed'),
        }}
        onConfirm={async () => {
          await aMoment()
          // shown is the value from the render that made this handler, so closing the dialog
          // during the wait does not change the answer. A failure carries the reason, and
          // undefined stands for success.
          return shown === 'refused' ? Result.failure(t('stillUsed')) : undefined
        }}
        onConfirmed={() => setCreated('deleted')}
      />
      <Dialog open={shown === 'reading'} onOpenChange={close}>
        <DialogContent title={t('types')} testId="reading-dialog">
          <DiagnosticList
            label={t('types')}
            findings={SEVERITIES}
            lineOf={(severity) => ({ key: severity, severity, message: t(severity) })}
          />
          <Button testId="raise" onClick={() => showSuccess(() => t('success'))}>
            {t('save')}
          </Button>
        </DialogContent>
      </Dialog>
    </div>
  )
}

/**
 * One press raises four notices together, one through each of the show functions, and answer
 * records which of their buttons was used last.
 */
function Toasts() {
  const t = useTexts()
  const [answer, setAnswer] = useState('')
  return (
    <div className="flex gap-2 p-4">
      <Button
        testId="raise"
        onClick={() => {
          // The text is passed as a function, so it can be translated when the toast is drawn and
          // not just at the press.
          showSuccess(() => t('success'))
          // The label of the action is a function as well, like the message. Using the action sets
          // answer to more.
          showWarning(() => t('warning'), { action: { label: () => t('more'), onClick: () => setAnswer('more') } })
          // Takes a DisplayError where the calls above take a text function, which is why the
          // message is wrapped by failure.
          showError(failure(t('error')))
          // Takes rendered nodes instead of functions, along with a fixed id that is the same at
          // each press.
          showNotice({
            id: 'new-version',
            message: <>{t('newVersion')}</>,
            description: <>{t('currentVersion')}</>,
            actionLabel: <>{t('download')}</>,
            onAction: () => setAnswer('action'),
            // Kept apart from onAction, so answer tells a dismissal from a press of the download
            // button.
            onDismiss: () => setAnswer('dismissed'),
          })
        }}
      >
        {t('more')}
      </Button>
      <output data-testid="answer">{answer}</output>
    </div>
  )
}

/** Every widget in its states, some to a sheet. */
export const WIDGET_SHEETS: Readonly<Record<string, ComponentType>> = {
  controls: Controls,
  statuses: Statuses,
  states: States,
  tree: Trees,
  calendars: Calendars,
  dialogs: Dialogs,
  toasts: Toasts,
}
