/*
 * Lists the pictures to be taken and the steps that bring each sheet into the state to be seen.
 * Helpers such as press and fill take test IDs or texts and return a function of the Playwright
 * page, so building the list touches no browser; the steps run when an entry's prepare is called.
 * They rely on test IDs, roles and sample data of the sheets, and a step whose element never
 * appears fails on Playwright's timeout. Many steps end by waiting for an element, so that the
 * picture is not taken too early.
 */
import type { Page } from 'playwright-core'
import { WORDED_SAMPLES } from '#fixtures/findings/worded-samples.ts'

/**
 * The two flags are typed as true, so an entry either sets one or leaves it out.
 */
type Photograph = {
  readonly name: string
  readonly sheet: string
  /** The address of the page, for sheets that have several. */
  readonly address?: string
  /** A page is taken in windows of three sizes. */
  readonly isPage?: true
  /** Taken with all that stands below the window. */
  readonly isLong?: true
  /** Brings the sheet into the state that is to be seen. */
  readonly prepare?: (page: Page) => Promise<void>
}

/**
 * Repeats the order of COLUMNS in grid.tsx, because gridCell turns the position in this list into
 * a column index. The ID at position 0 gives 2 and price at position 3 gives 5. A name that is not
 * listed gives 1, the column before the data, and no error.
 */
const GRID_COLUMNS = ['id', 'name', 'rarity', 'price', 'isSold', 'rewards', 'previous', 'note', 'effect', 'place']

const press =
  (...testIds: readonly string[]) =>
  async (page: Page) => {
    // One after the other, since a later button may exist only once an earlier click has opened
    // its menu or dialog. Playwright's click waits for the element to appear, so no waits are
    // needed in between.
    for (const testId of testIds) await page.getByTestId(testId).click()
  }

/**
 * Opens a form, types into one field and confirms. The field has the focus after fill, which is
 * why Enter reaches it. Nothing is awaited after that, so a caller that needs the reaction has to
 * wait for it, as create-project-refused does.
 */
const fill = (opener: string, field: string, text: string) => async (page: Page) => {
  await press(opener)(page)
  await page.getByTestId(field).fill(text)
  await page.keyboard.press('Enter')
}

/**
 * The index counts from 0, and the first button of the entry is the one clicked. Without a test ID
 * to wait for, it stops as soon as a status is shown, which suits start-opening; the failed and
 * the missing project wait for open-failure instead.
 */
const openRecent = (index: number, shows?: string) => async (page: Page) => {
  await page.getByTestId('recent-projects').getByRole('listitem').nth(index).getByRole('button').first().click()
  if (shows === undefined) await page.getByRole('status').waitFor()
  else await page.getByTestId(shows).waitFor()
}

/**
 * What to wait for depends on the scripted host in packages-page.tsx: "season-pass" resolves but
 * is never fetched to the end, so addition-progress stays, while "season-pas" is not found and
 * leads to registry-error.
 */
const addFromRegistry = (name: string, shows: string) => async (page: Page) => {
  await press('add-package', 'add-registry')(page)
  await page.getByTestId('registry-name').fill(name)
  await page.keyboard.press('Enter')
  await page.getByTestId(shows).waitFor()
}

/** Rows count from 1, without the titles. */
export const gridCell = (page: Page, row: number, column: string) =>
  page.locator(`[role=row][aria-rowindex="${row + 1}"] [aria-colindex="${GRID_COLUMNS.indexOf(column) + 2}"]`)

/**
 * Types into the fourth row, which has index 3 in the generated data.
 */
const typeInGrid = (column: string, text: string) => async (page: Page) => {
  await gridCell(page, 4, column).click()
  // insertText sends the text as input without single key presses, so Japanese can be typed like
  // any other text.
  await page.keyboard.insertText(text)
  // Only a price is confirmed, because its refusal is what is to be seen. For previous the editor
  // stays open, so the choices that match the text remain on screen.
  if (column === 'price') await page.keyboard.press('Enter')
}

/** Both count as the grid counts for screen readers: with titles and row numbers. */
const openPane = (row: number, column: number) => async (page: Page) => {
  // The click makes the cell the active one, which the shortcut then acts on. In the list of panes
  // the column is the position plus 3: title at 0 gives column 3, reward gives 4 and opensAt at 6
  // gives 9, the same numbers that the faulty variants spell out. A property added in the middle
  // shifts all those after it.
  await page.locator(`[role=row][aria-rowindex="${row}"] [aria-colindex="${column}"]`).click()
  await page.keyboard.press('Alt+ArrowDown')
  await page.getByTestId('side-pane').waitFor()
}

/**
 * Waits for the first finding after opening the item, so it suits only items that have one; for
 * any other the wait would run into the timeout.
 */
const openItem = (name: string) => async (page: Page) => {
  await page.getByTestId(`open-item-${name}`).click()
  await page.getByTestId('item-finding').first().waitFor()
}

/** They are judged after the page is there. */
const showsFindings = (page: Page) => page.waitForTimeout(1000)

/**
 * The value stands in quotes in the selector, so IDs with slashes such as domainType/game/dt_Item
 * work as well as plain ones such as gold.
 */
const clickCard = (card: string) => (page: Page) => page.locator(`[data-card="${card}"]`).click()

const showLevel = (level: string) => async (page: Page) => {
  // The graph has to be drawn once before the level is switched.
  await page.locator('[data-card]').first().waitFor()
  // With force Playwright skips its checks that the input is visible and not covered, which a
  // styled switch may fail. A level that is already chosen stays as it is.
  await page.getByTestId('level-switch').locator(`input[value=${level}]`).check({ force: true })
  await page.locator('[data-card]').first().waitFor()
}

/**
 * The addresses lead to the two routes in graph-pages.tsx. The cards to click come from its sample
 * shop, so renaming Item or gold there breaks relations-type or economy-gold.
 */
const GRAPHS: readonly Photograph[] = [
  { name: 'relations', sheet: 'graphs', address: '/relations', isPage: true, prepare: showLevel('package') },
  {
    name: 'relations-type',
    sheet: 'graphs',
    address: '/relations',
    isPage: true,
    prepare: clickCard('domainType/game/dt_Item'),
  },
  { name: 'relations-project', sheet: 'graphs', address: '/relations', isPage: true, prepare: showLevel('full') },
  { name: 'economy', sheet: 'graphs', address: '/economy', isPage: true, prepare: showLevel('instance') },
  { name: 'economy-gold', sheet: 'graphs', address: '/economy', isPage: true, prepare: clickCard('gold') },
  { name: 'economy-many', sheet: 'graphs-many', address: '/economy', isPage: true, prepare: showLevel('instance') },
]

/** Each is taken in both schemes and in all languages. */
export const PHOTOGRAPHS: readonly Photograph[] = [
  { name: 'controls', sheet: 'controls' },
  { name: 'select', sheet: 'controls', prepare: press('select') },
  { name: 'searchable-select', sheet: 'controls', prepare: press('model-select') },
  { name: 'popover', sheet: 'controls', prepare: press('popover-trigger') },
  { name: 'statuses', sheet: 'statuses', prepare: (page) => page.getByTestId('badge-error').focus() },
  { name: 'states', sheet: 'states' },
  { name: 'type-page', sheet: 'type-page', isPage: true },
  { name: 'type-page-findings', sheet: 'type-page', prepare: press('header-severity-blocked') },
  {
    name: 'type-page-kinds',
    sheet: 'type-page',
    isPage: true,
    // Waits until the entry for references has the focus, not merely until it exists, so the list
    // is open and its marked entry is settled when the picture is taken.
    async prepare(page) {
      await page.getByTestId('cell-type-chapter').click()
      await page.locator('[data-testid=kind-ref]:focus').waitFor()
    },
  },
  {
    name: 'type-page-refused',
    sheet: 'type-page',
    async prepare(page) {
      await page.getByTestId('cell-name-chapter').fill('9 lives')
      await page.keyboard.press('Enter')
    },
  },
  {
    name: 'master-data-resource',
    sheet: 'resources',
    address: '/packages/game/master/md_Prices',
    isPage: true,
    prepare: showsFindings,
  },
  ...['Owned', 'Completed', 'Progress', 'Counted', 'Letters'].map(
    (name): Photograph => ({
      name: `player-data-${name.toLowerCase()}`,
      sheet: 'resources',
      address: `/packages/game/user/ud_${name}`,
      isPage: true,
      prepare: showsFindings,
    }),
  ),
  ...GRAPHS,
  { name: 'tree', sheet: 'tree' },
  { name: 'calendars', sheet: 'calendars' },
  { name: 'grid', sheet: 'grid', isPage: true },
  { name: 'grid-refused', sheet: 'grid', prepare: typeInGrid('price', '1,5') },
  { name: 'grid-choices', sheet: 'grid', prepare: typeInGrid('previous', 'ほのお') },
  {
    name: 'grid-range',
    sheet: 'grid',
    // Selects from name in row 3 to isSold in row 7, a range of five rows by four columns: name,
    // rarity, price and isSold.
    async prepare(page) {
      await gridCell(page, 3, 'name').click()
      await gridCell(page, 7, 'isSold').click({ modifiers: ['Shift'] })
      // Scrolls 180 pixels to the right, so the picture shows the range running underneath the
      // pinned columns ID and name.
      await page.getByRole('grid').evaluate((box) => box.scrollTo(180, 0))
    },
  },
  { name: 'value-editors', sheet: 'value-editors', isLong: true },
  ...['title', 'reward', 'tags', 'items', 'steps', 'price', 'opensAt', 'note'].map(
    (property, column): Photograph => ({
      name: `pane-${property}`,
      sheet: 'rows',
      prepare: openPane(2, column + 3),
      ...(property === 'reward' && { isPage: true }),
    }),
  ),
  { name: 'pane-reward-faulty', sheet: 'rows', prepare: openPane(3, 4) },
  { name: 'pane-reward-new', sheet: 'rows', prepare: openPane(4, 4) },
  { name: 'pane-opensAt-faulty', sheet: 'rows', prepare: openPane(3, 9) },
  { name: 'form-dialog', sheet: 'dialogs', prepare: refusedForm },
  { name: 'form-dialog-model', sheet: 'dialogs', prepare: press('open-form', 'form-model') },
  { name: 'confirmation', sheet: 'dialogs', prepare: press('open-refused', 'delete-confirm') },
  { name: 'confirmation-checking', sheet: 'dialogs', prepare: press('open-checking') },
  { name: 'deletion', sheet: 'deletions', isPage: true, prepare: press('delete-affected') },
  { name: 'deletion-refused', sheet: 'deletions', prepare: press('delete-refused') },
  { name: 'deletion-free', sheet: 'deletions', prepare: press('delete-free') },
  { name: 'reading-dialog', sheet: 'dialogs', prepare: press('open-reading') },
  { name: 'toasts', sheet: 'toasts', prepare: press('raise') },
  { name: 'tabs-one', sheet: 'tabs-one', isPage: true },
  { name: 'tabs-three', sheet: 'tabs-three', isPage: true },
  { name: 'tabs-twelve', sheet: 'tabs-twelve', isPage: true },
  { name: 'tabs-home', sheet: 'tabs-home' },
  { name: 'line-unreadable', sheet: 'line-unreadable', isPage: true },
  { name: 'line-changed', sheet: 'line-changed' },
  { name: 'line-hidden', sheet: 'line-hidden' },
  { name: 'line-strays', sheet: 'line-strays' },
  { name: 'line-problems', sheet: 'line-problems', prepare: press('raise') },
  { name: 'line-versions', sheet: 'line-versions', isPage: true },
  { name: 'unsaved', sheet: 'unsaved', isPage: true, prepare: press('close-one') },
  { name: 'unsaved-saving', sheet: 'unsaved', prepare: press('close-slow', 'unsaved-save') },
  { name: 'unsaved-refused', sheet: 'unsaved', isPage: true, prepare: press('close-all', 'unsaved-save') },
  { name: 'unsaved-several', sheet: 'unsaved', prepare: press('close-all') },
  { name: 'unsaved-entries', sheet: 'unsaved', prepare: press('close-entries') },
  { name: 'unsaved-leaving', sheet: 'unsaved', prepare: press('navigate') },
  { name: 'unsaved-draft', sheet: 'unsaved', prepare: press('leave-draft') },
  { name: 'unsaved-draft-refused', sheet: 'unsaved', prepare: press('leave-draft', 'unsaved-save') },
  { name: 'unsaved-work', sheet: 'unsaved', prepare: press('close-work') },
  { name: 'menu', sheet: 'tabs-one', prepare: press('open-page-menu') },
  { name: 'start', sheet: 'start', isPage: true },
  { name: 'start-none', sheet: 'start-none', isPage: true },
  { name: 'start-many', sheet: 'start-many', isPage: true },
  { name: 'start-opening', sheet: 'start', isPage: true, prepare: openRecent(1) },
  { name: 'start-failed', sheet: 'start', isPage: true, prepare: openRecent(0, 'open-failure') },
  { name: 'start-gone', sheet: 'start', isPage: true, prepare: openRecent(2, 'open-failure') },
  { name: 'create-project', sheet: 'start', prepare: press('create-project') },
  {
    name: 'create-project-refused',
    sheet: 'start',
    isPage: true,
    // fill ends with Enter and does not wait for the outcome, hence the wait for the folder line
    // before the picture.
    async prepare(page) {
      await fill('create-project', 'create-project-name', 'duel')(page)
      await page.getByTestId('create-project-folder').waitFor()
    },
  },
  { name: 'transform', sheet: 'transform', isPage: true },
  {
    name: 'transform-sources',
    sheet: 'transform',
    // Takes the last source field of the first output, so the picture depends on how many fields
    // that output has.
    prepare: (page) => page.getByTestId('output-0').getByTestId('field-source').last().click(),
  },
  { name: 'component', sheet: 'component', isPage: true, prepare: openItem('startable') },
  { name: 'component-gauge', sheet: 'component', isPage: true, prepare: openItem('stage') },
  { name: 'component-text', sheet: 'component', prepare: openItem('cost') },
  { name: 'component-button', sheet: 'component', prepare: openItem('start') },
  { name: 'component-kinds', sheet: 'component', prepare: press('add-item') },
  { name: 'packages', sheet: 'packages', isPage: true },
  { name: 'package-overview', sheet: 'package-overview', isPage: true },
  { name: 'package-overview-menu', sheet: 'package-overview', prepare: press('open-page-menu') },
  { name: 'package-overview-added', sheet: 'package-overview-added' },
  { name: 'package-begin', sheet: 'package-begin', isPage: true },
  {
    name: 'package-new-type',
    sheet: 'package-begin',
    isPage: true,
    prepare: fill('new-type', 'create-type-name', '9 lives'),
  },
  { name: 'package-findings', sheet: 'package-findings', isPage: true },
  { name: 'package-things', sheet: 'package-findings', prepare: press('count-domainType') },
  { name: 'packages-new', sheet: 'packages-new', isPage: true },
  { name: 'packages-none', sheet: 'packages-none', isPage: true },
  { name: 'packages-many', sheet: 'packages-many', isPage: true },
  { name: 'packages-missing', sheet: 'packages-missing', isPage: true },
  { name: 'packages-add', sheet: 'packages', isPage: true, prepare: press('add-package') },
  { name: 'packages-actions', sheet: 'packages', isPage: true, prepare: press('package-actions-guilds') },
  {
    name: 'package-create',
    sheet: 'packages',
    isPage: true,
    // The ID guilds is already used in SAMPLE, so the form is submitted with an ID that is taken.
    // The ID is filled after the name, and fill replaces what a field holds, so it stays guilds
    // even if typing the name has put something there.
    async prepare(page) {
      await press('add-package', 'add-create')(page)
      await page.getByTestId('create-package-name').fill('Season Pass')
      await page.getByTestId('create-package-id').fill('guilds')
      await page.getByTestId('create-package-submit').click()
    },
  },
  { name: 'package-details', sheet: 'packages', prepare: press('package-actions-guilds', 'package-edit-details') },
  { name: 'package-id', sheet: 'packages', prepare: press('package-actions-guilds', 'package-change-id') },
  { name: 'package-delete-own', sheet: 'packages', prepare: press('package-actions-guilds', 'package-delete') },
  { name: 'package-delete-added', sheet: 'packages', prepare: press('package-actions-season-pass', 'package-delete') },
  { name: 'package-delete-needed', sheet: 'packages', prepare: press('package-actions-chat', 'package-delete') },
  {
    name: 'add-registry',
    sheet: 'packages',
    isPage: true,
    prepare: addFromRegistry('season-pass', 'addition-progress'),
  },
  { name: 'add-registry-refused', sheet: 'packages', prepare: addFromRegistry('season-pas', 'registry-error') },
  { name: 'add-github', sheet: 'packages-new', prepare: press('add-package', 'add-github') },
  { name: 'add-folder', sheet: 'packages-added', prepare: press('add-package', 'add-folder') },
  {
    name: 'add-feature',
    sheet: 'packages',
    isPage: true,
    prepare: press('add-package', 'add-feature', 'feature-gacha'),
  },
  { name: 'add-feature-failed', sheet: 'packages-no-features', prepare: press('add-package', 'add-feature') },
  { name: 'disk-hidden', sheet: 'packages-hidden', isPage: true, prepare: press('project-line-action') },
  { name: 'disk-choice', sheet: 'packages-changed', isPage: true, prepare: press('project-line-action') },
  { name: 'load-problems', sheet: 'packages-problems', isPage: true, prepare: press('project-line-action') },
  {
    name: 'start-menu',
    sheet: 'start',
    isPage: true,
    // Opens the first menu of the menu bar, found by role and position rather than by a test ID.
    prepare: (page) => page.getByRole('menubar').getByRole('menuitem').first().click(),
  },
  ...Object.keys(WORDED_SAMPLES).map(
    (set): Photograph => ({ name: `findings-${set}`, sheet: `findings-${set}`, isLong: true }),
  ),
  { name: 'finding-tip', sheet: 'findings-cells', prepare: (page) => page.getByTestId('tip-missingRef').hover() },
]

/**
 * PHOTOGRAPHS refers to this function while the module is still being evaluated, further up. That
 * works because function declarations are hoisted; as a const down here it would throw on load.
 * The wait for the alert makes sure that the refusal is on screen.
 */
async function refusedForm(page: Page): Promise<void> {
  await page.getByTestId('open-form').click()
  await page.getByTestId('form-id').fill('quest-rewards')
  await page.getByTestId('form-submit').click()
  await page.getByRole('alert').waitFor()
}
