/*
 * Shows one type of a package inside the project frame: a tree of types as the list, and beside it
 * a header with an editable name above a split pane whose upper part is a table of properties.
 * TypePage only lays the parts out and gives the frame callbacks that do nothing, so edits live in
 * component state and are gone after an unmount. The type name and the property names both pass
 * through useNameField, which checks the text before handing it on. Properties owns the table, and
 * its rows share a single kind menu.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '#ui/kit/button.tsx'
import { CheckBox } from '#ui/kit/fields/check-box.tsx'
import { QuietInput, QuietSelect } from '#ui/kit/fields/quiet-field.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { ListAndPage } from '#ui/kit/layout/list-and-page.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { SplitPanes } from '#ui/kit/layout/split-panes.tsx'
import { MenuChoices, MenuItem, MenuSeparator, MenuTick, SharedMenu } from '#ui/kit/popups/menu.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { Tree } from '#ui/kit/tree/tree.tsx'
import { TreeItem } from '#ui/kit/tree/tree-item.tsx'
import { TreeCategorySection } from '#ui/kit/tree/tree-section.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { buildAdvancedNavItems } from '#ui/shell/navigation/nav-items.ts'
import { ProjectFrame } from '#ui/shell/navigation/project-frame.tsx'
import { AppWindow } from './start-page.tsx'

/**
 * A new kind has to be added to SINGLE_KINDS or OTHER_KINDS as well, since the kind menu is built
 * from those two lists alone. Unless labelOf shows it by its code name, it also needs a text under
 * common:propertyTypeKind.
 */
type Kind = 'string' | 'int32' | 'bool' | 'ref' | 'enum' | 'localizedString'
/**
 * The name is the row's identity: it is the React key, the end of the test ids and what change
 * looks for, so it must be unique within the list.
 */
type Property = {
  readonly name: string
  readonly kind: Kind
  readonly isRequired: boolean
  /**
   * A translation key, not the text itself; the table passes it to t, and an empty one skips that
   * lookup.
   */
  readonly description: 'newPackageHint' | 'modelDescription' | 'longName' | ''
}

/**
 * Only the starting value of the state in Properties. Edits build new arrays, so this list stays
 * as it is and a fresh mount begins from it again.
 */
const PROPERTIES: readonly Property[] = [
  { name: 'title', kind: 'localizedString', isRequired: true, description: 'modelDescription' },
  { name: 'chapter', kind: 'ref', isRequired: true, description: 'newPackageHint' },
  { name: 'stage', kind: 'int32', isRequired: true, description: '' },
  { name: 'difficulty', kind: 'enum', isRequired: false, description: 'longName' },
  { name: 'completedByEveryMemberOfTheGuild', kind: 'bool', isRequired: false, description: '' },
]
const SINGLE_KINDS = ['string', 'int32', 'bool'] as const
const OTHER_KINDS = ['localizedString', 'enum', 'ref'] as const

/** The parts of the frame and the quiet fields, as a page of a package puts them together. */
export function TypePage() {
  const { t } = useTranslation('look')
  return (
    <AppWindow>
      <ProjectFrame
        tabs={[{ id: 'tab', path: '/home/aya/games/quest-of-dawn', isUnsaved: true }]}
        activeTabId="tab"
        saveState="unsaved"
        onGoHome={() => {}}
        onSelect={() => {}}
        onClose={() => {}}
        onSave={() => {}}
        navItems={buildAdvancedNavItems(useTranslate())}
        line={null}
      >
        <ListAndPage
          listLabel={t('name')}
          listHeader={
            <>
              <span className="min-w-0 truncate font-semibold">{t('name')}</span>
              <Badge variant="outline">{t('generating')}</Badge>
            </>
          }
          list={
            <Tree label={t('types')} className="h-full p-1.5">
              <TreeItem label={t('home')} to="/packages/guilds" />
              <TreeCategorySection label={t('types')} collapsible onAdd={() => {}}>
                <TreeItem label="Chapter" to="/a" />
                <TreeItem label="Quest" to="/b" diagnostic={{ severity: 'error', summary: t('error') }} />
              </TreeCategorySection>
            </Tree>
          }
        >
          <PageHeader
            back={{ label: t('name'), to: '/packages/guilds' }}
            title={<TypeName />}
            marks={<Findings />}
            actions={<Button size="small">{t('resources')}</Button>}
            menu={<MenuItem onSelect={() => {}}>{t('removeList')}</MenuItem>}
          />
          <SplitPanes id="look" upper={<Properties />} lower={<p className="p-4 text-muted">{t('empty')}</p>} />
        </ListAndPage>
      </ProjectFrame>
    </AppWindow>
  )
}

function Findings() {
  const { t } = useTranslation('look')
  return (
    <FindingsButton
      errorCount={1}
      warningCount={1}
      findings={['error', 'warning'] as const}
      lineOf={(severity) => ({
        key: severity,
        severity,
        message: t(severity),
        // Finds the name cell of the property called stage through the test id that NameCell
        // builds, for the error and the warning alike. If nothing matches, querySelector gives
        // null and the press does nothing.
        onSelect: () => document.querySelector<HTMLElement>('[data-testid=cell-name-stage]')?.focus(),
        testId: `finding-${severity}`,
      })}
    />
  )
}

/**
 * Holds the accepted name itself, starting at Quest. No other component receives it, so the Quest
 * entry in the tree keeps its fixed label after a rename.
 */
function TypeName() {
  const [name, setName] = useState('Quest')
  const { refusal, fieldProps } = useNameField(name, setName)
  const { t } = useTranslation('look')
  return <QuietInput {...fieldProps} aria-label={t('types')} refusal={refusal} fitsText />
}

/**
 * Ties a name to a draft field for both TypeName and NameCell. onName hears only of names that
 * pass the pattern; the refusal and the input props go back to the caller, which puts them on a
 * QuietInput.
 */
function useNameField(value: string, onName: (name: string) => void) {
  const { t } = useTranslation('look')
  return useDraftField({
    value,
    commit(text) {
      // One ASCII letter, then any number of ASCII letters, digits or underscores: quest_1 passes,
      // while 1quest, quest-1 and a blank field are refused. The refusal is a function, so the
      // rule is translated when that function is called rather than here.
      if (!/^[A-Za-z]\w*$/.test(text)) return () => t('rule')
      onName(text)
      return undefined
    },
  })
}

/**
 * Says which row the shared kind menu belongs to and which button it hangs on. Closing the menu
 * changes isOpen alone; name and button keep their last values.
 */
type OpenList = { readonly name: string; readonly button: HTMLElement | null; readonly isOpen: boolean }

/**
 * Each row reports its button through onToggle, list remembers the row and the button, and the one
 * SharedMenu below the table opens for them. A choice then goes through change to the row named in
 * list. Rows are keyed by name, so an accepted rename gives the row a new key and React mounts it
 * afresh.
 */
function Properties() {
  const { t } = useTranslation('look')
  const translate = useTranslate()
  const [properties, setProperties] = useState(PROPERTIES)
  const [list, setList] = useState<OpenList>({ name: '', button: null, isOpen: false })
  // The three plain kinds appear by their code names, int32 as int32; the others are looked up,
  // enum under common:propertyTypeKind.enum. The comparisons also narrow kind, which leaves just
  // ref, enum and localizedString for the key.
  const labelOf = (kind: Kind) =>
    kind === 'string' || kind === 'int32' || kind === 'bool' ? kind : translate(`common:propertyTypeKind.${kind}`)
  // Swaps the named property for a merged copy and keeps the other objects: change('stage', {
  // isRequired: false }) touches the third entry alone. A name that is not in the list changes
  // nothing. It starts from the properties of the current render, so one event should put all its
  // changes into one call.
  const change = (name: string, changes: Partial<Property>) =>
    setProperties(properties.map((property) => (property.name === name ? { ...property, ...changes } : property)))
  const choicesOf = (kinds: readonly Kind[]) => kinds.map((value) => ({ value, label: labelOf(value) }))
  // Looked up on each render instead of being stored in list, so the menu's value follows a kind
  // that was just chosen.
  const opened = properties.find(({ name }) => name === list.name)
  // Goes to both groups of the menu. For stage the value is int32, which is among SINGLE_KINDS, so
  // the second group holds no choice that matches it.
  const menuProps = {
    value: opened?.kind,
    // The cast relies on the choices coming from choicesOf, whose values are all of type Kind.
    onChoose: (kind: string) => change(list.name, { kind: kind as Kind }),
    testId: 'kind',
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <Section title={t('types')} count={properties.length} testId="properties">
        <table className="w-full table-fixed">
          <thead>
            <tr className="h-8 text-left text-muted">
              {[t('name'), t('model'), t('required'), t('modelDescription')].map((head, column) => (
                <th key={head} className={`truncate px-2 font-normal ${column === 2 ? 'w-20' : ''}`}>
                  {head}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {properties.map((property) => (
              <tr key={property.name} className="h-8">
                <td>
                  <NameCell name={property.name} onName={(name) => change(property.name, { name })} />
                </td>
                <td>
                  <QuietSelect
                    label={t('model')}
                    isOpen={list.isOpen && list.name === property.name}
                    onToggle={(isOpen, button) => setList({ name: property.name, button, isOpen })}
                    testId={`cell-type-${property.name}`}
                  >
                    {labelOf(property.kind)}
                  </QuietSelect>
                </td>
                <td className="px-2">
                  <CheckBox
                    quiet
                    aria-label={t('required')}
                    checked={property.isRequired}
                    onCheckedChange={(isRequired) => change(property.name, { isRequired })}
                  />
                </td>
                <td>
                  <QuietInput
                    aria-label={t('modelDescription')}
                    defaultValue={property.description && t(property.description)}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
        <Button variant="quiet" size="small">
          <Plus aria-hidden="true" />
          {t('addType')}
        </Button>
      </Section>
      <Section title={t('packageId')} summary={t('rule')} defaultCollapsed testId="identity">
        {t('rule')}
      </Section>
      <SharedMenu
        button={list.button}
        label={t('model')}
        open={list.isOpen}
        onOpenChange={(isOpen) => setList({ ...list, isOpen })}
        testId="kinds"
      >
        <MenuTick checked={false} onToggle={() => {}}>
          {translate('common:propertyTypeKind.list')}
        </MenuTick>
        <MenuSeparator />
        <MenuChoices {...menuProps} label={t('name')} choices={choicesOf(SINGLE_KINDS)} />
        <MenuChoices {...menuProps} label={t('more')} choices={choicesOf(OTHER_KINDS)} />
      </SharedMenu>
    </div>
  )
}

/**
 * The test id follows the current name: once stage is renamed to level, cell-name-stage becomes
 * cell-name-level.
 */
function NameCell({ name, onName }: { name: string; onName: (name: string) => void }) {
  const { t } = useTranslation('look')
  const { refusal, fieldProps } = useNameField(name, onName)
  return <QuietInput {...fieldProps} aria-label={t('name')} refusal={refusal} testId={`cell-name-${name}`} />
}
