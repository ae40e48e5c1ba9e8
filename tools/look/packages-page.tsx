/*
 * Renders the package list or another page over a project held in memory, with scripted answers in
 * place of a real host. Short descriptions are restored into a Project, wrapped in a tab snapshot
 * and put into the workspace store. ShownPackages does this while rendering: it scripts the host,
 * fills the store if no tab is there yet, and draws the project frame around the page. The sheets
 * vary the project, the condition of its folder, the host's answer about features and the page
 * shown.
 */
import type { ReactNode } from 'react'
import { Route, Routes } from 'react-router'
import { APP_ROUTES, linkTo } from '#core/contract/app-routes.ts'
import type { FeatureCatalogReply } from '#core/contract/package-channels.ts'
import { PackageCollection } from '#core/model/packages/package.ts'
import { restorePackage } from '#core/model/packages/package-snapshot.ts'
import { Project } from '#core/model/project/project.ts'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { type ShortProject, storedPackage } from '#fixtures/project-builder.ts'
import type { HostAnswers } from '#fixtures/scripted-window-host.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { PackageOverviewPage } from '#ui/pages/package/overview/overview-page.tsx'
import { PackageLayout } from '#ui/pages/package/package-layout.tsx'
import { PackagesPage } from '#ui/pages/packages/packages-page.tsx'
import { buildAdvancedNavItems } from '#ui/shell/navigation/nav-items.ts'
import { ProjectFrame } from '#ui/shell/navigation/project-frame.tsx'
import { useProjectLine } from '#ui/shell/persistence/disk-changes-notice.ts'
import { NoticeDialogs } from '#ui/shell/persistence/notice-dialogs.tsx'
import { type FolderCondition, UNCHANGED_FOLDER } from '#ui/shell/workspace/folder-condition.ts'
import { type DependencyLoadFailure, TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { AppWindow, answerAsHost } from './start-page.tsx'

/**
 * Display names by package ID. An ID without an entry is shown as it is, such as package-1 in
 * MANY.
 */
const NAMES: Readonly<Record<string, string>> = {
  game: 'Quest of Dawn',
  guilds: 'Guilds',
  season: 'シーズン報酬',
  'season-pass': 'Season Pass',
  chat: 'Chat',
  ranking: '주간 랭킹',
  'weekly-quest-rewards-for-returning-players': 'Weekly quest rewards for returning players of the second season',
}

/**
 * types(2) gives Type0 and Type1, each with a string property that is also its key, and types(0)
 * gives none. The names start at Type0 on each call, so two results spread into one package would
 * overwrite each other.
 */
const types = (count: number) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [`Type${index}`, { key: ['code'], properties: { code: 'string' } }]),
  )

/**
 * The photographs open the action menus of guilds, season-pass and chat by ID, so these three have
 * to stay. Other packages refer to each of them: game and season to guilds, game and guilds to
 * season-pass, and season-pass to chat.
 */
const SAMPLE: ShortProject = {
  game: { on: ['guilds', 'season-pass'], types: types(12) },
  guilds: { on: ['season-pass', 'ranking'], types: types(3) },
  season: { on: ['guilds'], types: types(1) },
  'weekly-quest-rewards-for-returning-players': { types: types(104) },
  'season-pass': { from: 'npm', version: '1.4.0', on: ['chat'], types: types(4) },
  chat: { from: 'github', version: '0.9.2' },
  ranking: { from: 'localFile', types: types(2) },
}

/**
 * The number of types grows with the index, from none in package-1 to 39 in package-40. Every
 * third package, from package-3 to package-39, comes from npm; for the others the spread of false
 * adds nothing.
 */
const MANY: ShortProject = Object.fromEntries(
  Array.from({ length: 40 }, (_, index) => [
    `package-${index + 1}`,
    { types: types(index), ...(index % 3 === 2 && { from: 'npm' }) },
  ]),
)

/**
 * Each package is stored and restored the way the model does it, so the pages get real model
 * objects. storedPackage receives the whole description besides the ID. A package that cannot be
 * restored stops the sheet with an error that names it, instead of leaving it out of the picture.
 */
function buildNamedProject(short: ShortProject): Project {
  const packages = Object.keys(short).map((id) => {
    const restored = restorePackage({ ...storedPackage(id, short), name: NAMES[id] ?? id })
    if (restored.kind === 'failure') throw new Error(`The package ${id} cannot be restored`)
    return restored.value
  })
  return new Project(Result.unwrap(PackageCollection.from(packages)))
}

/**
 * openProject gives this finding to each tab it opens, whatever the project holds. The sheet
 * packages-problems also passes it twice as a load problem of the folder, to show a list with more
 * than one entry.
 */
const NOT_FETCHED: DependencyLoadFailure = {
  code: 'missing_reference',
  severity: 'warning',
  packageId: 'stamina-kit',
  message: '',
  messageKey: 'validation:adapters.project.load.remoteDependency.notCached',
  metadata: { packageId: 'stamina-kit', declarers: 'season' },
}

const text = (en: string, ja: string, ko: string) => ({ en, ja, ko })

/**
 * The document is JSON text, so the compiler does not check the features inside it against any
 * type. The photograph add-feature clicks gacha by its ID, and gacha in turn depends on items.
 */
const FEATURES: FeatureCatalogReply = {
  kind: 'success',
  revision: '1',
  document: JSON.stringify({
    features: [
      {
        id: 'items',
        role: 'core',
        label: text('Items', 'アイテム', '아이템'),
        description: text(
          'What players own, with slots.',
          'プレイヤーの持ち物と所持枠。',
          '플레이어가 가진 아이템과 보관함 칸.',
        ),
        install: { kind: 'bundled' },
      },
      {
        id: 'gacha',
        role: 'economy',
        label: text('Gacha', 'ガチャ', '뽑기'),
        description: text(
          'Draws items by chance, with prices and guaranteed results.',
          '確率でアイテムを引きます。価格と天井も設定できます。',
          '확률로 아이템을 뽑습니다. 가격과 확정 보상도 정할 수 있습니다.',
        ),
        dependsOn: ['items'],
        install: { kind: 'bundled' },
      },
      {
        id: 'guilds',
        role: 'social',
        label: text('Guilds', 'ギルド', '길드'),
        description: text('Players play together.', 'プレイヤー同士で一緒に遊べます。', '플레이어가 함께 놉니다.'),
        install: { kind: 'bundled' },
      },
      {
        id: 'arena',
        role: 'social',
        label: text('Arena', 'アリーナ', '아레나'),
        description: text('Players against players.', 'プレイヤー同士で戦います。', '플레이어끼리 겨룹니다.'),
        requiredVarn: '2027.1.0',
        install: { kind: 'bundled' },
      },
    ],
  }),
}

/** "season-pass" takes for ever to be fetched; nothing else is in the registry. */
const ANSWERS: HostAnswers = {
  fetchFeatureCatalog: FEATURES,
  // Whatever the sheet shows, loading answers with a project that holds just an empty game
  // package. As a function it builds the snapshot only when it is asked.
  loadProject: () => ({
    kind: 'loaded',
    project: toProjectSnapshotDto(buildNamedProject({ game: {} })),
    lockEntries: [],
    remoteCacheFetchedAtByPackageId: {},
    hasUnsavedLockEntries: false,
    errors: [],
    warnings: [],
  }),
  registryCancelOperation: true,
  // Only the exact npm name season-pass resolves. The photographs use both branches: "season-pass"
  // goes on to the fetch, and "season-pas" ends in the error. The name in the error is the package
  // name for npm and the repository for another source.
  registryResolveVersion: ({ source }) =>
    source.kind === 'npm' && source.packageName === 'season-pass'
      ? { kind: 'success', versionInfo: { resolutionId: '1', version: '1.4.0' } }
      : {
          kind: 'failure',
          error: {
            message: 'Not found',
            reason: {
              kind: 'packageNotFound',
              registry: 'npm',
              name: source.kind === 'npm' ? source.packageName : source.repo,
            },
          },
        },
  // The promise never settles, so the progress of an addition stays on screen for as long as the
  // picture takes.
  registryFetchPackage: () => new Promise(() => {}),
}

type ShownState = {
  readonly project: ShortProject
  /** What has become of the folder. */
  readonly folder?: Partial<FolderCondition>
  /** An unsaved package that was fetched. */
  readonly hasAddition?: boolean
  /**
   * Makes the host answer the request for the feature catalog with a failure; its other answers
   * stay the same.
   */
  readonly hasNoFeatureFile?: boolean
}

const NO_FEATURE_FILE: FeatureCatalogReply = {
  kind: 'failure',
  error: {
    message:
      "The feature catalog /opt/varn/features/catalog.json could not be read: ENOENT: no such file or directory, open '/opt/varn/features/catalog.json'",
  },
}

/** The list of packages, or another page. */
export function ShownPackages({ page = <PackagesPage />, ...state }: ShownState & { readonly page?: ReactNode }) {
  // Runs in the render itself, so the answers are in place before the page below can ask for
  // anything.
  answerAsHost(state.hasNoFeatureFile ? { ...ANSWERS, fetchFeatureCatalog: NO_FEATURE_FILE } : ANSWERS)
  const { tabs } = useWorkspaceStore()
  // Only an empty store is filled. Without this check each further render, such as the second one
  // that StrictMode makes in development, would put the sample back and discard what was done on
  // the page. It also means that the first project shown stays, even if the props change later.
  if (tabs.size === 0) openProject(state)
  return (
    <AppWindow>
      <ProjectFrame
        tabs={[{ id: 'tab', path: '/home/aya/games/quest-of-dawn', isUnsaved: false }]}
        activeTabId="tab"
        saveState="saved"
        onGoHome={() => {}}
        onSelect={() => {}}
        onClose={() => {}}
        onSave={() => {}}
        navItems={buildAdvancedNavItems(useTranslate()).filter(({ to }) => linkTo(to) !== undefined)}
        line={useProjectLine()}
      >
        {page}
        <NoticeDialogs />
      </ProjectFrame>
    </AppWindow>
  )
}

/**
 * Puts one tab into the workspace store, built from the short project. The given folder condition
 * is laid over an unchanged folder, so a sheet names only what differs.
 */
function openProject({ project, folder, hasAddition = false }: ShownState): void {
  const _project = buildNamedProject(project)
  const opened = TabSnapshot.opened({
    projectId: 'quest-of-dawn',
    projectPath: '/home/aya/games/quest-of-dawn',
    projectName: 'quest-of-dawn',
    _project,
    dependencyLoadFailures: [NOT_FETCHED],
    folder: { ...UNCHANGED_FOLDER, ...folder },
  })
  // One journal entry makes the tab hold an edit. Its state before the edit is the very project
  // that is shown, so the packages on the page are the same with or without it.
  const tab = hasAddition ? { ...opened, editJournal: [{ dirtyVersion: 1, replay: null, before: _project }] } : opened
  // The ID "tab" has to agree in all three fields and with the tab that ShownPackages hands to the
  // frame.
  useWorkspaceStore.setState({ tabs: new Map([['tab', tab]]), tabOrder: ['tab'], activeTabId: 'tab' })
}

const GUILDS = {
  packageId: Result.unwrap(PackageId.create('guilds')),
  packageName: Result.unwrap(PackageName.create('Guilds')),
}
/**
 * Describes a change to one cell of a GuildKind row. The sheet packages-hidden lists two of these
 * next to a change of the package's metadata and an entry that names nothing but the package, so
 * three shapes of entry are seen together.
 */
const changedCell = (rowId: string, propertyName: string) => ({
  package: GUILDS,
  row: { typeName: 'GuildKind', rowId, propertyName },
})

/** As the router puts them together. */
const PACKAGE_PAGES = (
  <Routes>
    <Route element={<PackageLayout />}>
      <Route path={APP_ROUTES.packageOverview} element={<PackageOverviewPage />} />
    </Route>
  </Routes>
)

/**
 * The keys are the sheet names that the photographs and the address use. The sheets with
 * PACKAGE_PAGES all contain a package called guilds, because look.tsx starts at /packages/guilds
 * unless the address names another page.
 */
export const PACKAGES_SHEETS = {
  'package-overview': () => <ShownPackages project={SAMPLE} page={PACKAGE_PAGES} />,
  'package-overview-added': () => (
    <ShownPackages project={{ guilds: { from: 'npm', version: '1.4.0', types: types(30) } }} page={PACKAGE_PAGES} />
  ),
  'package-begin': () => <ShownPackages project={{ guilds: {} }} page={PACKAGE_PAGES} />,
  'package-findings': () => (
    <ShownPackages
      project={{
        guilds: {
          on: ['stamina-kit', 'ranking'],
          types: { Guild: { key: ['code'] }, ...types(2) },
          overlays: { Rank: { of: 'ranking.Gone' } },
        },
        ranking: { from: 'localFile', types: types(2) },
      }}
      page={PACKAGE_PAGES}
    />
  ),
  'packages-hidden': () => (
    <ShownPackages
      project={SAMPLE}
      folder={{
        hiddenChanges: [
          changedCell('festival', 'maxMembers'),
          changedCell('clan', 'startMembers'),
          { package: GUILDS, metadata: { member: 'name', onDisk: 'Clans' } },
          { package: GUILDS },
        ],
      }}
      hasAddition
    />
  ),
  'packages-changed': () => <ShownPackages project={SAMPLE} folder={{ foreignChanges: 'guarded' }} hasAddition />,
  'packages-problems': () => <ShownPackages project={SAMPLE} folder={{ loadProblems: [NOT_FETCHED, NOT_FETCHED] }} />,
  packages: () => <ShownPackages project={SAMPLE} />,
  'packages-no-features': () => <ShownPackages project={{ game: {} }} hasNoFeatureFile />,
  'packages-new': () => <ShownPackages project={{ game: {} }} />,
  'packages-none': () => <ShownPackages project={{}} />,
  'packages-added': () => <ShownPackages project={{ ranking: { from: 'localFile' } }} />,
  'packages-many': () => <ShownPackages project={MANY} />,
  'packages-missing': () => <ShownPackages project={{ ...SAMPLE, season: { on: ['stamina-kit', 'loot'] } }} />,
}
