import { ChevronRight } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import type { PropertyOwner } from '#core/editing/domain-type/commands/properties.ts'
import { type PropertyView, propertyView } from '#core/editing/domain-type/views/read-view.ts'
import { BindingHintPolicy } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import { elementSchemaOf, type InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import { findingsInElements } from '#core/validation/types/type-editor-issues.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Dialog, DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { DeletePropertyDialog, PropertyTextsDialog } from '#ui/pages/domain-type/property-dialogs.tsx'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { PropertyTable } from './property-table.tsx'

type RecordsDialogProps = {
  model: DomainTypeEditorModel
  /** The list whose records are shown first. */
  list: PropertyView
  isEditable: boolean
  onClose: () => void
}

type Path = readonly [PropertyId, ...PropertyId[]]

/** The properties of the records in a list, and of the lists inside them. Open as long as it is mounted. */
export function RecordsDialog({ model, list, isEditable, onClose }: RecordsDialogProps) {
  const t = useTranslate()
  const [path, setPath] = useState<Path>([list.id])
  const lists = listsAlong(list, path)
  const shownPath = path.slice(0, lists.length) as unknown as Path
  const shown = lists.at(-1) ?? list
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        isWide
        title={t('pages:propertyList.records.title', { name: shown.name })}
        description={<Way lists={lists} onLeadBack={(length) => setPath([list.id, ...path.slice(1, length)])} />}
        testId="records-dialog"
      >
        <div className="@container/page min-h-64">
          <Records
            key={shownPath.join('/')}
            model={model}
            list={shown}
            path={shownPath}
            isEditable={isEditable}
            onOpenRecords={(id) => setPath([list.id, ...shownPath.slice(1), id])}
          />
        </div>
      </DialogContent>
    </Dialog>
  )
}

/** The lists from the first one down to that whose records are shown; one that is gone ends the way. */
function listsAlong(first: PropertyView, [, ...further]: Path): readonly PropertyView[] {
  const lists = [first]
  for (const id of further) {
    const next = elementSchemaOf(lists.at(-1)?.type ?? first.type)?.declared.get(id)
    if (next === undefined) break
    lists.push(propertyView(next))
  }
  return lists
}

type WayProps = { lists: readonly PropertyView[]; onLeadBack: (length: number) => void }

/** The lists that stand around the records, each of which leads back. */
function Way({ lists, onLeadBack }: WayProps) {
  const t = useTranslate()
  if (lists.length === 1) return t('pages:propertyList.records.hint')
  return (
    <span className="flex flex-wrap items-center gap-1">
      {lists.map(({ id, name }, index) => (
        <span key={id} className="flex items-center gap-1">
          {index > 0 && <ChevronRight aria-hidden="true" className="size-4" />}
          {index === lists.length - 1 ? (
            name
          ) : (
            <button
              type="button"
              onClick={() => onLeadBack(index + 1)}
              data-testid={`records-back-${name}`}
              className="rounded-sm text-accent-hover hover:underline"
            >
              {name}
            </button>
          )}
        </span>
      ))}
    </span>
  )
}

type RecordsProps = Omit<RecordsDialogProps, 'onClose'> & { path: Path; onOpenRecords: (id: PropertyId) => void }

type Asked = { readonly kind: 'texts' | 'deletion'; readonly id: PropertyId }

function Records({ model, list, path, isEditable, onOpenRecords }: RecordsProps) {
  const { packageId, typeId, refTargets, issues } = model
  const { setElementKeyMember } = useDomainTypeCommands(packageId)
  const [selectedId, select] = useState<PropertyId>()
  const [asked, setAsked] = useState<Asked | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the path is made anew with each drawing
  const owner = useMemo((): PropertyOwner => ({ typeId, propertyPath: path }), [typeId, path.join('/')])
  const toggleKey = useCallback(
    (propertyId: PropertyId, isMember: boolean) => {
      const { typeId: ownerId, propertyPath } = owner
      if (propertyPath !== undefined) setElementKeyMember({ typeId: ownerId, propertyPath, propertyId, isMember })
    },
    [setElementKeyMember, owner],
  )
  const schema = elementSchemaOf(list.type)
  const properties = useMemo(() => (schema?.declared.toArray() ?? []).map(propertyView), [schema])
  const elementKey = schema?.elementKey
  const findings = useMemo(
    () => findingsInElements(issues.byPart.properties, owner.propertyPath ?? []),
    [issues, owner],
  )
  const property = properties.find(({ id }) => id === asked?.id)
  const dialogProps = property && { packageId, owner, property, isEditable, onClose: () => setAsked(null) }
  return (
    <>
      <PropertyTable
        packageId={packageId}
        owner={owner}
        properties={properties}
        elementKey={elementKey ?? NO_KEY}
        onToggleKey={toggleKey}
        allowedHints={({ id, type }) =>
          BindingHintPolicy.allowedHints(type, BindingHintPolicy.roleInElement(id, elementKey))
        }
        targets={refTargets}
        findings={findings}
        isEditable={isEditable}
        isInDialog
        selectedId={selectedId}
        onSelect={select}
        onOpenRecords={onOpenRecords}
        onAskTexts={(id) => setAsked({ kind: 'texts', id })}
        onAskDeletion={(id) => setAsked({ kind: 'deletion', id })}
      />
      {dialogProps !== undefined && asked?.kind === 'texts' && <PropertyTextsDialog {...dialogProps} />}
      {dialogProps !== undefined && asked?.kind === 'deletion' && <DeletePropertyDialog {...dialogProps} />}
    </>
  )
}

const NO_KEY: NonNullable<InlineElementSchema['elementKey']> = []
