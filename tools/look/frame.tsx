/*
 * Shows the frame around a project in fixed states, with one sheet for each. Frame keeps the
 * active tab itself, so choosing a tab and going home work, while closing, saving and the buttons
 * of the line only raise a toast. Page fills the frame with a header whose menu writes the choice
 * into an output.
 */
import { type ComponentType, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '#ui/kit/button.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { MenuItem, MenuSeparator } from '#ui/kit/popups/menu.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { buildAdvancedNavItems } from '#ui/shell/navigation/nav-items.ts'
import { ProjectFrame } from '#ui/shell/navigation/project-frame.tsx'
import type { ProjectNotice } from '#ui/shell/navigation/project-line.tsx'
import type { SaveState } from '#ui/shell/navigation/save-button.tsx'
import { AppWindow } from './start-page.tsx'

/**
 * A sheet takes its tabs from the front, so the order decides what it shows, and twelve tabs need
 * all of these. The second and third paths end in the same folder name, which puts both into the
 * sheet with three tabs.
 */
const PATHS = [
  '/home/aya/games/quest-of-dawn',
  '/home/aya/games/ranking/server-data',
  '/home/aya/games/shop/server-data',
  '/home/aya/games/weekly-quest-rewards-for-returning-players',
  '/home/aya/games/スタミナ検証',
  '/home/aya/games/길드전',
  '/home/aya/games/duel',
  '/home/aya/games/loot',
  '/home/aya/games/season-pass',
  '/home/aya/games/gacha',
  '/home/aya/games/mail',
  '/home/aya/games/friends',
]

type FrameState = {
  readonly tabs: number
  /**
   * Counts from 0. Null is the home page; only a value that is left out falls back to the first
   * tab.
   */
  readonly active?: number | null
  readonly saveState?: SaveState
  readonly notice?: ProjectNotice
  /**
   * Has an effect only together with a notice, as it is a part of that line.
   */
  readonly problem?: boolean
}

/**
 * The first tab is marked unsaved unless saveState is 'saved'. Of the others every fourth one is
 * marked: 3, 7 and 11 when there are twelve.
 */
function Frame({ tabs, active = 0, saveState = 'saved', notice, problem = false }: FrameState) {
  const t = useTranslate()
  // The prop is only the start; clicks change the state from then on. The ids of the tabs are
  // their indexes as text, which is why onSelect turns them back into numbers.
  const [shown, setShown] = useState(active)
  return (
    <AppWindow>
      <ProjectFrame
        tabs={PATHS.slice(0, tabs).map((path, index) => ({
          id: `${index}`,
          path,
          isUnsaved: index === 0 ? saveState !== 'saved' : index % 4 === 3,
        }))}
        activeTabId={shown === null ? null : `${shown}`}
        saveState={saveState}
        onGoHome={() => setShown(null)}
        onSelect={(id) => setShown(Number(id))}
        onClose={(id) => showSuccess(() => `closed ${id}`)}
        onSave={() => showSuccess(() => 'saved')}
        navItems={buildAdvancedNavItems(t)}
        line={
          notice === undefined
            ? null
            : {
                notice,
                ...(problem && {
                  problem: t('validation:adapters.project.load.fileDamaged', { path: 'project.json' }),
                }),
                isAtWork: false,
                onAction: () => showSuccess(() => 'action'),
                onClose: () => showSuccess(() => 'closed'),
              }
        }
      >
        <Page />
      </ProjectFrame>
    </AppWindow>
  )
}

function Page() {
  const { t } = useTranslation('look')
  // Takes the test id of whatever has the keyboard at the moment the first menu item is chosen, or
  // stays empty when that element has none. The other items write a fixed word.
  const [chosen, setChosen] = useState('')
  return (
    <PageHeader
      title={t('name')}
      marks={<output data-testid="chosen">{chosen}</output>}
      actions={
        <Button size="small" testId="raise" onClick={() => showSuccess(() => t('success'))}>
          {t('save')}
        </Button>
      }
      menu={
        <>
          <MenuItem onSelect={() => setChosen(document.activeElement?.getAttribute('data-testid') ?? '')}>
            {t('newPackage')}
          </MenuItem>
          <MenuItem disabled onSelect={() => setChosen('disabled')}>
            {t('exportAll')}
          </MenuItem>
          <MenuSeparator />
          <MenuItem destructive onSelect={() => setChosen('removed')}>
            {t('removeList')}
          </MenuItem>
        </>
      }
    />
  )
}

/**
 * The values are components without props, so the name of a sheet is enough to draw it. Sheets of
 * tabs vary the number, the active tab and the save state; sheets of lines keep two tabs and vary
 * the notice.
 */
export const FRAME_SHEETS: Readonly<Record<string, ComponentType>> = {
  'tabs-one': () => <Frame tabs={1} />,
  'tabs-three': () => <Frame tabs={3} saveState="unsaved" />,
  'tabs-twelve': () => <Frame tabs={12} active={10} saveState="saving" />,
  'tabs-home': () => <Frame tabs={3} active={null} />,
  'line-unreadable': () => (
    <Frame
      tabs={2}
      notice={{ kind: 'unreadable', file: 'packages/quests/domain-types/dt_Quest.json', isRepeated: false }}
      problem
    />
  ),
  'line-changed': () => <Frame tabs={2} saveState="unsaved" notice={{ kind: 'changedOnDisk' }} />,
  'line-hidden': () => <Frame tabs={2} saveState="unsaved" notice={{ kind: 'hiddenChanges', count: 3 }} />,
  'line-strays': () => <Frame tabs={2} notice={{ kind: 'strayFiles', files: 'game/notes.txt', count: 1 }} />,
  'line-problems': () => <Frame tabs={2} notice={{ kind: 'loadProblems', count: 2 }} />,
  'line-versions': () => <Frame tabs={2} saveState="unsaved" notice={{ kind: 'unrecordedVersions' }} />,
}
