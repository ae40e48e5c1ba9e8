import { Plus, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useLocation, useNavigationType } from 'react-router'
import { ActionKey } from '#core/catalog/actions/action-key.ts'
import type { ParameterOverrideChange } from '#core/editing/domain-type/commands/delegated-actions.ts'
import { classifyOverridableParameters } from '#core/editing/domain-type/views/action-targets.ts'
import type { DelegatedActionReadView, PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { ParameterOverride } from '#core/model/domain-types/actions/delegated-action.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { freeName } from '#core/values/names/suggested-names.ts'
import { Result } from '#core/values/result.ts'
import { Button } from '#ui/kit/button.tsx'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { QuietInput } from '#ui/kit/fields/quiet-field.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { Section } from '#ui/kit/layout/section.tsx'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { type LateText, refusalOf } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { type TargetActionCandidate, useDelegatedActionTargetCandidates } from './action-targets.ts'
import { EnteredValue } from './entered-values.ts'
import { splitDelegatedActionOverrides } from './override-drafts.ts'
import { DelegatedActionOverrideRow } from './override-row.tsx'

type DelegatedActionsProps = { model: DomainTypeEditorModel; isEditable: boolean }

/** For the `state` of a link that leads to the actions of a type, and not to its properties. */
export const TO_ACTIONS = { leadsTo: 'delegatedActions' } as const

function useIsSought(): boolean {
  const { state } = useLocation()
  return useNavigationType() === 'PUSH' && isPlainObject(state) && state.leadsTo === TO_ACTIONS.leadsTo
}

const beginIn = (element: HTMLElement | null) => element?.querySelector('button')?.focus()

/** The backend actions that the class of the type offers to the game as methods. */
export function DelegatedActionsSection({ model, isEditable }: DelegatedActionsProps) {
  const t = useTranslate()
  const { lineIn } = useFindingWording()
  const isSought = useIsSought()
  const [isOpen, setIsOpen] = usePageState('domain-type.delegated-actions', false)
  useEffect(() => {
    if (isSought) setIsOpen(true)
  }, [isSought, setIsOpen])
  const { view, issues } = model
  const findings = issues.byPart.delegatedActions
  const names = view.delegatedActions.map(({ authored }) => authored.methodName)
  return (
    <Section
      title={t('pages:domainTypeEditor.delegatedActions.title')}
      summary={names.length === 0 ? t('pages:domainTypeEditor.delegatedActions.none') : NameList.format(t, names)}
      expanded={isOpen}
      onToggle={setIsOpen}
      testId="delegated-actions-section"
    >
      <div ref={isSought ? beginIn : undefined} className="flex max-w-4xl flex-col gap-3">
        {findings.length > 0 && (
          <DiagnosticList
            label={t('common:severity.findings')}
            findings={findings}
            lineOf={(finding) => ({ ...lineIn('subject')(finding), to: undefined })}
          />
        )}
        <p className="text-muted">{t('pages:domainTypeEditor.delegatedActions.hint')}</p>
        <DelegatedActionList model={model} isEditable={isEditable} />
      </div>
    </Section>
  )
}

function DelegatedActionList({ model, isEditable }: DelegatedActionsProps) {
  const t = useTranslate()
  const { packageId, typeId, view } = model
  const candidates = useDelegatedActionTargetCandidates(packageId, typeId)
  const { addDelegatedAction } = useDomainTypeCommands(packageId)
  const { delegatedActions } = view
  const taken = new Set(delegatedActions.map(({ authored }) => authored.stableKey))
  const free = candidates.filter(({ stableKey }) => !taken.has(stableKey))
  function add(stableKey: string) {
    const target = free.find((candidate) => candidate.stableKey === stableKey)
    if (target === undefined) return
    const { actionKey: targetActionKey, identity: targetResource, actionLabel } = target
    const methodName = freeName(actionLabel, (name) =>
      delegatedActions.some(({ authored }) => authored.methodName === name),
    )
    addDelegatedAction(typeId, { methodName, targetActionKey, targetResource, parameterOverrides: [] })
  }
  return (
    <>
      {delegatedActions.map((action) => (
        <DelegatedActionCard
          key={action.authored.stableKey}
          model={model}
          action={action}
          candidates={candidates}
          isEditable={isEditable}
        />
      ))}
      {isEditable && candidates.length === 0 && (
        <p className="text-muted">{t('pages:domainTypeEditor.delegatedActions.noTargets')}</p>
      )}
      {isEditable && free.length > 0 && (
        <span className="w-72 max-w-full">
          <TargetSelect
            candidates={free}
            value={undefined}
            disabled={false}
            onChoose={add}
            testId="add-delegated-action"
          />
        </span>
      )}
    </>
  )
}

type TargetSelectProps = {
  candidates: readonly TargetActionCandidate[]
  value: string | undefined
  disabled: boolean
  onChoose: (stableKey: string) => void
  testId: string
}

function TargetSelect({ candidates, value, disabled, onChoose, testId }: TargetSelectProps) {
  const t = useTranslate()
  const unavailable = t('pages:domainTypeEditor.delegatedActions.loaderUnavailable')
  return (
    <SearchableSelect
      value={value}
      options={candidates.map(({ stableKey, actionText, actionLabel, resourceLabel, support }) => {
        const name = `${actionLabel} · ${resourceLabel}`
        return {
          value: stableKey,
          label: actionText,
          description: support === 'supported' ? name : t('common:label.noted', { name, note: unavailable }),
        }
      })}
      onValueChange={onChoose}
      placeholder={t('pages:domainTypeEditor.delegatedActions.add')}
      searchPlaceholder={t('pages:domainTypeEditor.delegatedActions.searchTargets')}
      emptyText={t('pages:domainTypeEditor.delegatedActions.noTargetFound')}
      aria-label={t('pages:domainTypeEditor.delegatedActions.target')}
      disabled={disabled}
      portaled
      testId={testId}
    />
  )
}

type CardProps = DelegatedActionsProps & {
  action: DelegatedActionReadView
  candidates: readonly TargetActionCandidate[]
}

function DelegatedActionCard({ model, action, candidates, isEditable }: CardProps) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const { errorLine } = useErrorWording()
  const { packageId, typeId, view } = model
  const { updateDelegatedAction, removeDelegatedAction } = useDomainTypeCommands(packageId)
  const { isInherited, authored } = action
  const { stableKey, methodName, targetActionKey } = authored
  const { editable, inherited, canRevert } = splitDelegatedActionOverrides(action)
  const parameters = useMemo(() => classifyOverridableParameters(catalog, targetActionKey), [catalog, targetActionKey])
  const [isAsking, setIsAsking] = useState(false)
  const [newRows, setNewRows] = useState<readonly string[]>([])
  /** Of parameters that were added here: the row stays the same one when it is stored, and keeps the focus. */
  const [addedRows, setAddedRows] = useState<ReadonlyMap<string, string>>(new Map())
  const nextRow = useRef(1)
  const takenNames = new Set<string>(editable.map(({ parameterName }) => parameterName))
  const hasFree =
    parameters.status === 'resolved' && parameters.overridableParameters.some(({ name }) => !takenNames.has(name))
  const present = candidates.find((candidate) => candidate.stableKey === stableKey)
  const update = (parameterOverrides: readonly ParameterOverrideChange[]) =>
    refusalOf(updateDelegatedAction(typeId, stableKey, { kind: 'overrides', parameterOverrides }))
  const rowProps = {
    methodName,
    parameters,
    takenNames,
    hostProperties: view.effectiveProperties.ordered,
    disabled: !isEditable,
    update,
  }
  return (
    <div
      data-testid={`delegated-action-${methodName}`}
      className="flex flex-col gap-2 rounded-md border border-border bg-surface p-2"
    >
      <div className="flex items-center gap-2">
        {isInherited || !isEditable ? (
          <span className="px-2 font-medium">{methodName}</span>
        ) : (
          <MethodName
            name={methodName}
            rename={(name) => refusalOf(updateDelegatedAction(typeId, stableKey, { kind: 'rename', methodName: name }))}
          />
        )}
        {isInherited && (
          <Badge variant="outline">{t('pages:domainTypeEditor.delegatedActions.inheritedFromSource')}</Badge>
        )}
        <span className="ml-auto w-72 min-w-0 max-w-1/2">
          {isInherited || !isEditable || present === undefined ? (
            <span className="block truncate text-right text-muted">{ActionKey.parts(targetActionKey).action}</span>
          ) : (
            <TargetSelect
              candidates={candidates}
              value={stableKey}
              disabled={false}
              onChoose={(chosen) => {
                const target = candidates.find((candidate) => candidate.stableKey === chosen)
                if (target === undefined) return
                const { identity: targetResource, actionKey } = target
                const retarget = { kind: 'retarget', targetResource, targetActionKey: actionKey } as const
                const outcome = updateDelegatedAction(typeId, stableKey, retarget)
                if (outcome.kind === 'failure') showError(outcome.error)
              }}
              testId={`delegated-action-target-${methodName}`}
            />
          )}
        </span>
        {isEditable && (!isInherited || canRevert || editable.length > 0) && (
          <Button
            variant="quiet"
            size="icon"
            aria-label={
              isInherited
                ? t('pages:domainTypeEditor.delegatedActions.revert')
                : t('pages:domainTypeEditor.delegatedActions.removeAction', { name: methodName })
            }
            onClick={() => setIsAsking(true)}
            testId={`delegated-action-remove-${methodName}`}
            className="hover:text-destructive!"
          >
            <Trash2 aria-hidden="true" />
          </Button>
        )}
      </div>
      {[
        ...editable.map((override) => ({
          id: addedRows.get(override.parameterName) ?? override.parameterName,
          override,
        })),
        ...newRows.map((id) => ({ id, override: undefined })),
      ].map(({ id, override }) => (
        <DelegatedActionOverrideRow
          key={id}
          {...rowProps}
          rowId={override?.parameterName ?? id}
          override={override}
          onSettled={(storedAs) => {
            if (!newRows.includes(id)) return
            setNewRows(newRows.filter((other) => other !== id))
            if (storedAs !== undefined) setAddedRows(new Map(addedRows).set(storedAs, id))
          }}
        />
      ))}
      <InheritedOverridesList overrides={inherited} properties={view.effectiveProperties.ordered} />
      {isEditable && hasFree && (
        <Button
          variant="quiet"
          size="small"
          onClick={() => {
            setNewRows([...newRows, `new-${nextRow.current}`])
            nextRow.current += 1
          }}
          testId={`delegated-action-override-add-${methodName}`}
          className="self-start"
        >
          <Plus aria-hidden="true" />
          {t('pages:domainTypeEditor.delegatedActions.overrides.add')}
        </Button>
      )}
      <ConfirmationDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={
          isInherited
            ? t('pages:domainTypeEditor.delegatedActions.revert')
            : t('pages:domainTypeEditor.delegatedActions.deletion.title', { name: methodName })
        }
        description={t(
          `pages:domainTypeEditor.delegatedActions.deletion.${isInherited ? 'revertDescription' : 'description'}`,
        )}
        targetKey={stableKey}
        testId="delete-delegated-action-dialog"
        confirmTestId="delete-delegated-action-confirm"
        onConfirm={() => Result.mapError(removeDelegatedAction(typeId, stableKey), errorLine)}
      >
        <p className="text-muted">{t('dialogs:impactList.cannotBeUndone')}</p>
      </ConfirmationDialog>
    </div>
  )
}

function MethodName({ name, rename }: { name: string; rename: (name: string) => LateText | undefined }) {
  const t = useTranslate()
  const { refusal, drop, fieldProps } = useDraftField({ value: name, commit: rename })
  useUnfinishedEntry({ label: `${name}: ${fieldProps.value}`, isUnfinished: refusal !== undefined, discard: drop })
  return (
    <QuietInput
      {...fieldProps}
      aria-label={t('pages:domainTypeEditor.delegatedActions.methodName')}
      refusal={refusal}
      fitsText
      className="font-medium"
      testId={`delegated-action-name-${name}`}
    />
  )
}

type InheritedOverridesProps = { overrides: readonly ParameterOverride[]; properties: readonly PropertyView[] }

/** What the source of an extension hands to the parameters that the extension leaves as they are. */
function InheritedOverridesList({ overrides, properties }: InheritedOverridesProps) {
  const t = useTranslate()
  if (overrides.length === 0) return null
  const valueText = ({ source }: ParameterOverride): string => {
    if (source.kind === 'domainProperty') {
      return properties.find(({ id }) => id === source.propertyId)?.name ?? source.propertyId
    }
    return EnteredValue.of(source.kind === 'listEntries' ? JSON.parse(JSON.stringify(source.entries)) : source.value)
      .text
  }
  return (
    <figure className="px-2">
      <figcaption className="text-muted">{t('pages:domainTypeEditor.delegatedActions.overrides.inherited')}</figcaption>
      <dl className="grid grid-cols-[minmax(0,4fr)_minmax(0,8fr)] gap-x-2">
        {overrides.map((override) => (
          <div key={override.parameterName} className="contents">
            <dt>{override.parameterName}</dt>
            <dd className="whitespace-pre-wrap text-muted">{valueText(override)}</dd>
          </div>
        ))}
      </dl>
    </figure>
  )
}
