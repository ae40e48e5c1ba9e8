/*
 * Drives the deployment flow from start to finish against a simulated backend and a clock that
 * moves only when told, and checks what was sent, in which order, and what the user gets to see.
 * openFlow joins project, backend, clock and store; a test then calls actions and uses `until` to
 * wait for a phase or an entry state. What a colleague does is played by calling the backend
 * directly, between the review and the confirmation or while a package is watched. The plan is not
 * kept in the flow: the tests derive it from the current entries with planDeployment whenever they
 * need it.
 */
import { expect, test, vi } from 'vitest'
import type { DeployTarget } from '#core/contract/backend.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { Project } from '#core/model/project/project.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { createTestClock, type SimulatedAccidents, SimulatedDeployBackend } from '#fixtures/simulated-deployments.ts'
import { DeployAllEntries, type DeployAllEntry } from './deploy-entries.ts'
import { planDeployment } from './deploy-plan.ts'
import { deployAllActions } from './flow-actions.ts'
import { DeployAllFlowContext, type FlowOwner } from './flow-store.ts'

/**
 * The scope for a whole project. The tests of a single package pass `{ kind: 'package', packageId
 * }` instead.
 */
const ALL = { kind: 'all' } as const

/** Packages by their names, each with the namespaces that it has, and the packages on which it builds. */
type Packages = Readonly<Record<string, readonly string[]>>

/**
 * Each name becomes one namespace resource, so a test can describe a package by names alone. `{
 * shop: ['s', 'm'] }` gives the package shop two namespaces; an empty list gives a package without
 * resources. `on` may leave packages out, which then build on nothing.
 */
const projectOf = (packages: Packages, on: Packages = {}): Project =>
  buildProject(
    Object.fromEntries(
      Object.entries(packages).map(([id, names]) => [
        id,
        {
          on: on[id] ?? [],
          masterData: Object.fromEntries(
            names.map((name) => [name, { model: 'guild/Namespace', bindings: { name: `static ${name}` } }]),
          ),
        },
      ]),
    ),
  )

/**
 * Gives each test its own backend, clock and memory, so that nothing carries over from one test to
 * the next. Within a test they outlive a single deployment, which lets a second `start` meet the
 * stacks and the target of the first.
 */
function openFlow(project: Project, accidents: SimulatedAccidents = {}, gaps: readonly ProjectGap[] = []) {
  const backend = new SimulatedDeployBackend(accidents)
  const { clock, jump } = createTestClock()
  // Kept in an object because the owner reads it anew on each call: a test that sets `shown.tabId`
  // makes the owner inactive in the middle of a flow.
  const shown = { tabId: 'game' }
  const owner: FlowOwner = { tabId: 'game', isActive: () => shown.tabId === 'game' }
  // Stands in for what the application remembers between deployments. It starts out empty, and a
  // flow that is started again reads what the previous one has stored.
  let remembered: DeployTarget | undefined
  // By package, so a later arrival of the same package replaces the earlier one. The keys keep the
  // order of first arrival, on which the test of "Stop" relies.
  const arrivals = new Map<string, { readonly projectName: string; readonly yaml: string }>()
  const flow = new DeployAllFlowContext({
    account: backend.account,
    clock,
    catalog: () => realCatalog,
    captureOwner: () => owner,
    // Hands out the very array that was passed in, not a copy. A test can therefore empty it later
    // and have the next reading find a whole project.
    readProject: async () => ({ project, gaps }),
    // Computes without delay, so that preparing templates needs no jump of the clock.
    schedule: async (compute) => compute(),
    rememberedTarget: () => remembered,
    rememberTarget(_, target) {
      remembered = target
    },
    noteArrival: (_, { projectName }, { packageId, yaml }) => arrivals.set(packageId, { projectName, yaml }),
  })
  // Filled in place by the subscriber below. A test that wants to look only at what follows has to
  // empty this array, since a new one would not be written to.
  const phases: string[] = []
  flow.store.subscribe(({ phase }) => {
    // The store also reports changes that leave the phase as it is, such as those of entries. Only
    // a change of kind is noted, so previewing with ten updates appears once, while a phase that
    // is left and entered again appears twice.
    if (phases.at(-1) !== phase.kind) phases.push(phase.kind)
  })
  const actions = deployAllActions(flow)
  /** Lets everything happen that needs no time, then time pass until the condition holds. */
  async function until(isReached: () => boolean): Promise<void> {
    // The limit turns a flow that hangs into a failure that names its phase and plan, instead of a
    // test that runs into its timeout.
    for (let step = 0; step < 500; step += 1) {
      // Yields to the event loop first, so that pending promises settle before the condition is
      // read. Even a condition that already holds is therefore seen only after one such turn.
      await new Promise(setImmediate)
      if (isReached()) return
      // Comes after the check, so that time does not pass once the condition holds. A test can
      // thus halt at a short-lived state such as `polling`.
      jump()
    }
    expect.unreachable(`The flow stays in ${flow.phase.kind}: ${JSON.stringify(planDeployment(flow.entries))}`)
  }
  // Leads to a review on which the user could decide, and returns its plan. It always starts with
  // all packages; tests of a single one, or of a flow that is interrupted on the way, call `start`
  // themselves.
  async function review() {
    actions.start(ALL)
    // The phase is `previewing` while the comparisons still run, so the phase alone would be too
    // early: the plan would be blocked by `comparing` and would show no losses yet.
    await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
    // Ticked for all, so that warnings do not block the plan in tests that are about something
    // else.
    actions.setWarningsAcknowledged('all', true)
    return planDeployment(flow.entries)
  }
  return { flow, backend, actions, phases, until, review, shown, jump, arrivals }
}

/**
 * Asks the plan rather than the entries, so the tests wait for exactly what would keep a user from
 * confirming.
 */
const isComparing = (entries: readonly DeployAllEntry[]): boolean => {
  const plan = planDeployment(entries)
  return plan.kind === 'blocked' && plan.blocker.kind === 'comparing'
}

/**
 * Keyed by package name, so that the expectation does not depend on the order of entries. The
 * order of sending is checked separately, by `backend.sent`.
 */
const outcomes = (entries: readonly DeployAllEntry[]) =>
  Object.fromEntries(entries.map((entry) => [entry.packageName, DeployAllEntries.outcomeOf(entry)]))

/**
 * The name that the resource of a namespace has in its stack: `old` becomes
 * `Guild__Namespace__old`. The tables further down go the other way, by taking the part after the
 * last `__`.
 */
const namespace = (name: string): string => `Guild__Namespace__${name}`

/**
 * Produces a real template for the stacks that exist beforehand, through the same preparation that
 * the flow's templates can be compared with. The package is called `any` because the stack gets
 * its name only from `backend.deploy`.
 */
function templateOf(...names: readonly string[]): string {
  const project = projectOf({ any: names })
  const [pkg] = project
  if (pkg === undefined) return expect.unreachable()
  const { result } = prepareDeployTemplatePreview({ project, catalog: realCatalog, pkg })
  return Result.unwrap(result).yaml
}

// The project lists shop before items, yet items is sent first, because shop builds on it. The
// package without resources is never sent and ends as `skipped`, which does not keep the flow from
// completing.
test('packages are sent one after another, dependencies first, and the session is released', async () => {
  const { flow, backend, actions, phases, until, review } = openFlow(
    projectOf({ shop: ['shop'], items: ['items'], empty: [] }, { shop: ['items'] }),
  )
  expect(await review()).toMatchObject({ kind: 'ready', losses: [] })
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(backend.sent).toEqual(['items', 'shop'])
  expect(outcomes(flow.entries)).toEqual({ items: 'created', shop: 'created', empty: 'skipped' })
  // `preparing` comes twice, once on either side of acquiring the target.
  expect(phases).toEqual(['preparing', 'acquiringTarget', 'preparing', 'previewing', 'deploying', 'completed'])
  expect(backend.openSessions).toBe(0)
})

// `accidentOf` is asked per request and reads the variable each time, so switching `expires`
// changes the backend's behaviour in the middle of the flow.
test('a sign-in that expires in the review leads back to it, with comparisons of a fresh session', async () => {
  let expires = false
  const { flow, backend, actions, phases, until } = openFlow(projectOf({ items: ['items'], shop: ['shop'] }), {
    accidentOf: (request) => (expires && request === 'compare' ? 'AUTH_EXPIRED' : undefined),
  })
  expires = true
  actions.start(ALL)
  await until(() => flow.phase.kind === 'authenticating')
  // The session is given back as soon as the sign-in is asked for, not only once the form is
  // closed.
  expect(backend.openSessions).toBe(0)
  const { phase } = flow
  // Taken out before signing in, to be compared with the review that is shown afterwards.
  const review = phase.kind === 'authenticating' && phase.resume.kind === 'previewing' ? phase.resume.review : null
  // Emptied in place, because the subscriber goes on writing to this array.
  phases.length = 0
  expires = false
  await actions.signIn({ email: 'mei@example.com', password: 'secret' })
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  expect(phases).toEqual(['resuming', 'previewing'])
  // Compares by identity. An equal review that was built anew would pass a structural comparison,
  // but must not pass here.
  expect(flow.phase).toMatchObject({ review: expect.toSatisfy((shown) => shown === review) })
  expect(flow.entries.map(({ changeSetState }) => changeSetState.status)).toEqual(['loaded', 'loaded'])
  actions.dismiss()
  // Leaving the review has to reset the whole state, the owner's tab included, and release the
  // session. Spreading the state makes the test fail as well when a further field stays behind.
  expect({ ...flow.store.getState(), sessions: backend.openSessions }).toEqual({
    phase: { kind: 'idle' },
    entries: [],
    tabId: null,
    sessions: 0,
  })
})

// With two packages sent, a has arrived and b is on its way. Stopping therefore lets b finish as
// `created`, while c stays `pending` and counts as `waiting`.
test('"Stop" waits for the running package and sends no other; the rest can follow', async () => {
  const { flow, backend, actions, until, review, arrivals } = openFlow(projectOf({ a: ['a'], b: ['b'], c: ['c'] }))
  await review()
  actions.confirmDeployAll()
  await until(() => backend.sent.length === 2)
  actions.dismiss()
  // Read without waiting: the request to stop has to show at once, although the phase is still
  // `deploying`.
  expect(flow.phase).toMatchObject({ kind: 'deploying', isStopping: true })
  await until(() => flow.phase.kind === 'stopped')
  expect(outcomes(flow.entries)).toEqual({ a: 'created', b: 'created', c: 'waiting' })
  // What has arrived is remembered, although the rest has not.
  expect([...arrivals.keys()]).toEqual(['a', 'b'])
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  expect(backend.sent).toEqual(['a', 'b', 'c'])
  // All three packages have a template, so each contributes one text and index 2 is that of c, the
  // last one in the order of sending.
  expect(arrivals.get('c')).toMatchObject({
    yaml: flow.entries.flatMap((entry) => DeployAllEntries.toOperation(entry)?.yaml ?? [])[2],
  })
})

test('a comparison before the sending that is not answered is shown, and "Stop" does not wait for it', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ a: ['a'], b: ['b'] }))
  await review()
  // A promise that the test alone settles, which keeps the comparison open for as long as the test
  // wants.
  const unanswered = Promise.withResolvers<void>()
  backend.comparing = unanswered.promise
  actions.confirmDeployAll()
  // Only the package whose turn it is awaits its comparison. The second one is plainly pending
  // until the first is done.
  expect(flow.entries.map(({ deployState }) => deployState)).toEqual([
    { status: 'pending', awaits: 'comparison' },
    { status: 'pending' },
  ])
  actions.dismiss()
  await until(() => flow.phase.kind === 'stopped')
  // `awaits` has to go when the flow stops, or the package would still be shown as waiting for an
  // answer that nobody needs any more.
  expect(flow.entries.map(({ deployState }) => deployState)).toEqual([{ status: 'pending' }, { status: 'pending' }])
  // The answer comes after the stop. The turn of the event loop that follows gives a late
  // continuation the chance to send something, and nothing may be sent.
  unanswered.resolve()
  await new Promise(setImmediate)
  expect(backend.sent).toEqual([])
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  expect(backend.sent).toEqual(['a', 'b'])
})

// The first `dismiss` asks the flow to stop, the second one closes it without waiting for the
// running package.
test('"Close" after "Stop" leaves the running package to the backend', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ a: ['a'], b: ['b'] }))
  await review()
  actions.confirmDeployAll()
  await until(() => backend.sent.length === 1)
  actions.dismiss()
  actions.dismiss()
  expect(flow.phase.kind).toBe('idle')
  await new Promise(setImmediate)
  // The package a cannot be called back, so it stays sent, but b must not follow and the session
  // must be free.
  expect({ sent: backend.sent, sessions: backend.openSessions }).toEqual({ sent: ['a'], sessions: 0 })
})

test('what a colleague has added meanwhile is named before it is deleted, and what was sent stays behind', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ chat: ['chat'], items: ['items'] }))
  // The stack holds `items` and `old`, while the package declares only `items`, so sending it
  // would delete `old`. That is the loss which the user confirms.
  backend.deploy('items', templateOf('items', 'old'))
  expect(await review()).toMatchObject({ losses: [{ item: { resourceName: namespace('old') } }] })
  // Adds a second resource after the review. The confirmation covered `old` alone, so the
  // comparison directly before the sending finds a loss that nobody has seen.
  backend.deploy('items', templateOf('items', 'old', 'new'))
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  // chat was unaffected and is sent before items is compared again. The way back to the review
  // does not undo that.
  expect(backend.sent).toEqual(['chat'])
  expect(flow.phase).toMatchObject({ outdatedPackage: 'items' })
  // The comparison of chat is dropped because chat has arrived: its changes must not be listed as
  // still to come, nor count for another package.
  expect(flow.entries.map(({ changeSetState }) => changeSetState.status)).toEqual(['skipped', 'loaded'])
  expect(planDeployment(flow.entries)).toMatchObject({
    losses: [{ item: { resourceName: namespace('new') } }, { item: { resourceName: namespace('old') } }],
  })
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(backend.sent).toEqual(['chat', 'items'])
  // After the second confirmation both resources of the stack that the package lacks are gone.
  expect(backend.resourcesOf('items')).toEqual([namespace('items')])
})

test('a stack that is being changed for a colleague is waited for by "Continue with the rest"', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  await review()
  // The stack stays in change for a few more reads, so it refuses the template at first and
  // settles while the flow waits for it.
  backend.deploy('items', templateOf('items'), { readsLeft: 2 })
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'stopped')
  expect(flow.phase).toMatchObject({ error: { code: 'DEPLOY_STACK_BUSY', params: { stack: 'items' } } })
  // A refusal because of somebody else's change is no failure of the package: it stays `pending`,
  // so the outcome is `waiting` and it can be continued.
  expect(outcomes(flow.entries)).toEqual({ items: 'waiting' })
  actions.continueDeploy()
  // Stops the flow while it waits for the colleague's change. The check of `next` below shows that
  // it did not wait for that change to end.
  actions.dismiss()
  await until(() => flow.phase.kind === 'stopped')
  expect(backend.stacks.get('items')).toMatchObject({ next: {} })
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  // The colleague has sent the same.
  expect(outcomes(flow.entries)).toEqual({ items: 'unchanged' })
})

// The template arrives, but its answer does not. When the flow continues, the stack may already
// exist, and a new comparison alone would call the package unchanged; the user is still told
// `created`, as it was announced.
test('a package is reported as what the comparison has announced, also when its answer got lost', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ a: ['a'], b: ['b'] }))
  await review()
  backend.accidents = { accidentOf: (request) => (request === 'send' ? 'lostAnswer' : undefined) }
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'stopped')
  backend.accidents = {}
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  expect(outcomes(flow.entries)).toEqual({ a: 'created', b: 'created' })
  // In a second deployment nothing differs, which shows that `created` belonged to the first one
  // and was not simply kept.
  await review()
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(outcomes(flow.entries)).toEqual({ a: 'unchanged', b: 'unchanged' })
})

test('a row that goes is a loss like any other, and one that a colleague has added is not deleted unseen', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  // Appends rows to the text of the template, indented so that they belong to its last resource.
  // `withRows('old')` ends in `Rows:` followed by the single item `- name: "old"`.
  const withRows = (...names: readonly string[]) =>
    `${templateOf('items')}      Rows:\n${names.map((name) => `        - name: "${name}"\n`).join('')}`
  backend.deploy('items', withRows('old'))
  expect(await review()).toMatchObject({ losses: [{ row: { path: ['old'] } }] })
  backend.deploy('items', withRows('old', 'new'))
  actions.confirmDeployAll()
  // The row `new` was added after the review, so the confirmed deployment returns to it. Nothing
  // has been sent, because the difference is found beforehand.
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  expect(backend.sent).toEqual([])
  expect(planDeployment(flow.entries)).toMatchObject({
    losses: [{ row: { path: ['old'] } }, { row: { path: ['new'] } }],
  })
})

test('rows of which nobody can tell whether they go are shown before they are sent', async () => {
  const entries = { model: 'dictionary/EntryModel', parent: 'Book', mount: 'Monster', bindings: { name: 'Monster.id' } }
  const project = buildProject({
    book: {
      types: { Monster: {} },
      rows: { Monster: { slime: {} } },
      masterData: { Book: { model: 'dictionary/Namespace', bindings: { name: 'static book' } }, Entries: entries },
    },
  })
  const { flow, backend, actions, until, review } = openFlow(project)
  await review()
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  const { yaml = '' } = backend.stacks.get('book') ?? {}
  // Swaps a row in the stack's own template, so the stack has a row `dragon` that the project
  // lacks, and lacks the `slime` that the project has.
  backend.deploy('book', yaml.replace('"slime"', '"dragon"'))
  await review()
  // From here on the backend no longer gives out templates. The comparison before the sending can
  // therefore not tell which rows go, although the one in the review could.
  backend.accidents = { hidesTemplates: true }
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  // The single entry is from the first deployment. The second one has gone back to the review
  // without sending.
  expect(backend.sent).toEqual(['book'])
  // Templates are still hidden, so this confirms a review that already states the uncertainty. The
  // same uncertainty must not lead back a second time, or the package could never be sent.
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
})

test('a package without resources says so, and whether its stack is still there', async () => {
  const { flow, backend, until, review } = openFlow(projectOf({ empty: [], emptied: [], items: ['items'] }))
  backend.deploy('emptied', templateOf('old'))
  await review()
  const keeping = () => flow.entries.filter(({ keepsStack }) => keepsStack).map(({ packageName }) => packageName)
  // Whether a stack is left is looked up apart from the comparisons, so a finished review does not
  // mean that this is known.
  await until(() => keeping().length > 0)
  expect(keeping()).toEqual(['emptied'])
})

test('a session that comes after the user has gone to another project is released', async () => {
  const { flow, backend, actions, until, shown } = openFlow(projectOf({ items: ['items'] }))
  actions.start(ALL)
  // Set in the same turn as the start, before the backend can have answered. The session then
  // arrives for an owner that is no longer active.
  shown.tabId = 'other'
  await until(() => flow.phase.kind === 'idle')
  expect(backend.openSessions).toBe(0)
})

/** The one package that is deployed, or all. */
type PackageScopeOf = string | undefined

/**
 * `stacks` is what the backend has beforehand, `packages` what the project declares now, and `on`
 * their dependencies. Stacks and packages are both described by namespaces, which makes a move
 * between them visible.
 */
type Deployed = {
  readonly stacks: Packages
  readonly packages: Packages
  readonly on?: Packages
}

// Each row gives a title, the state beforehand and the result. In the third one the stack `quests`
// holds q and r, which are now declared by story, so story keeps that stack and the new package
// quests has to take `quests-2`. A loss is given as a pair of the namespace and the package it
// moves to: `['m', 'shop']` is deleted from the stack items, and shop makes it anew. That requires
// items to be sent first, even where items builds on shop.
test.each<[string, Deployed, object]>([
  [
    'a renamed package keeps its stack',
    { stacks: { quests: ['q'] }, packages: { story: ['q'] } },
    { stacks: { quests: ['q'] }, sent: ['quests'], losses: [] },
  ],
  [
    'also when its name is none that a stack can have',
    { stacks: { quests: ['q'] }, packages: { 'my.story': ['q'] } },
    { stacks: { quests: ['q'] }, sent: ['quests'], losses: [] },
  ],
  [
    'a renamed package keeps its stack from a new one with its old name',
    { stacks: { quests: ['q', 'r'] }, packages: { story: ['q', 'r'], quests: ['n'] } },
    { stacks: { quests: ['q', 'r'], 'quests-2': ['n'] }, sent: ['quests-2', 'quests'], losses: [] },
  ],
  [
    'both find their stacks again the next time',
    { stacks: { quests: ['q', 'r'], 'quests-2': ['n'] }, packages: { story: ['q', 'r'], quests: ['n'] } },
    { stacks: { quests: ['q', 'r'], 'quests-2': ['n'] }, sent: ['quests-2', 'quests'], losses: [] },
  ],
  [
    'a moved namespace is deleted before it is made anew, against the order of dependencies',
    {
      stacks: { items: ['i', 'm'], shop: ['s'] },
      packages: { items: ['i'], shop: ['s', 'm'] },
      on: { items: ['shop'] },
    },
    { stacks: { items: ['i'], shop: ['s', 'm'] }, sent: ['items', 'shop'], losses: [['m', 'shop']] },
  ],
  [
    'and along with it',
    {
      stacks: { items: ['i', 'm'], shop: ['s'] },
      packages: { items: ['i'], shop: ['s', 'm'] },
      on: { shop: ['items'] },
    },
    { stacks: { items: ['i'], shop: ['s', 'm'] }, sent: ['items', 'shop'], losses: [['m', 'shop']] },
  ],
])('%s', async (_, { stacks, packages, on }, expected) => {
  const { flow, backend, actions, until, review } = openFlow(projectOf(packages, on))
  // Has to happen before the review, as the review matches packages with the stacks that it finds.
  for (const [name, namespaces] of Object.entries(stacks)) backend.deploy(name, templateOf(...namespaces))
  const plan = await review()
  if (plan.kind !== 'ready') return expect.unreachable(JSON.stringify(plan))
  // `movesTo` is undefined for a resource that no package takes over, so a real deletion would
  // differ from a move in the second place of the pair.
  const losses = plan.losses.map(({ item, movesTo }) => [item.resourceName.split('__').at(-1), movesTo?.packageName])
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  const present = [...backend.stacks.keys()].map((name) => [
    name,
    backend.resourcesOf(name).map((resource) => resource.split('__').at(-1)),
  ])
  // The order of resources within a stack carries no meaning, so the stacks are compared by
  // content. `sent` and `losses` are compared as they are, order included.
  expect({ stacks: Object.fromEntries(present), sent: backend.sent, losses }).toEqual({
    ...expected,
    stacks: expect.toSatisfy((found) => isSameContent(found, expected)),
  })
})

/**
 * Sorts the names within each stack and then the stacks themselves, so `{ shop: ['s', 'm'] }`
 * equals `{ shop: ['m', 's'] }`. A missing or additional stack still makes the texts differ.
 */
const isSameContent = (found: Packages, expected: object): boolean => {
  const sorted = (packages: Packages) =>
    JSON.stringify(
      Object.entries(packages)
        .map(([name, names]) => [name, names.toSorted()])
        .sort(),
    )
  return 'stacks' in expected && sorted(found) === sorted(Object(expected.stacks))
}

// The third column limits the deployment to one package. In the first row items gives up a and
// wants b, while shop gives up b and wants a: whichever is sent first would need a name that the
// other stack still holds. In the fourth row shop wants m from items, which is not sent this time,
// so the way out is to deploy all.
test.each<[string, Deployed, PackageScopeOf, object]>([
  [
    'packages that exchange namespaces',
    { stacks: { items: ['i', 'a'], shop: ['s', 'b'] }, packages: { items: ['i', 'b'], shop: ['s', 'a'] } },
    undefined,
    { kind: 'exchange', entries: [{ packageName: 'items' }, { packageName: 'shop' }] },
  ],
  [
    'a namespace of a stack that no package has any more',
    { stacks: { old: ['o', 'k'], shop: ['s'] }, packages: { shop: ['s', 'o'] } },
    undefined,
    { kind: 'heldResources', held: [{ stackName: 'old', help: { kind: 'deleteStack' } }] },
  ],
  [
    'a namespace that two packages declare',
    { stacks: { items: ['i'] }, packages: { items: ['i'], shop: ['s', 'i'] } },
    undefined,
    { kind: 'heldResources', held: [{ stackName: 'items', help: { kind: 'declaredTwice', packageName: 'items' } }] },
  ],
  [
    'a namespace that comes from a package which is not deployed this time',
    { stacks: { items: ['i', 'm'], shop: ['s'] }, packages: { items: ['i'], shop: ['s', 'm'] } },
    'shop',
    { kind: 'heldResources', held: [{ stackName: 'items', help: { kind: 'deployAll', packageName: 'items' } }] },
  ],
  [
    'a name that no stack can have',
    { stacks: {}, packages: { 'my.story': ['q'] } },
    undefined,
    { kind: 'stackNames', refusals: [{ problem: { kind: 'invalid' } }] },
  ],
  [
    'the name of the stack with the credentials',
    { stacks: {}, packages: { default: ['d'] } },
    undefined,
    { kind: 'stackNames', refusals: [{ problem: { kind: 'reserved' } }] },
  ],
])('nothing is sent because of %s', async (_, { stacks, packages }, only, blocker) => {
  const { flow, backend, actions, until } = openFlow(projectOf(packages))
  for (const [name, namespaces] of Object.entries(stacks)) backend.deploy(name, templateOf(...namespaces))
  actions.start(only === undefined ? ALL : { kind: 'package', packageId: PackageId.trusted(only) })
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  expect(planDeployment(flow.entries)).toMatchObject({ kind: 'blocked', blocker })
  // Confirming has to check the plan itself. The phase is read directly afterwards, so even a
  // short change to `deploying` would be noticed.
  actions.confirmDeployAll()
  expect(flow.phase.kind).toBe('previewing')
})

test('a package that another one keeps back is not the one to correct', async () => {
  const rates = { model: 'exchange/RateModel', parent: 'Shop', mount: 'Rate', bindings: { name: 'Rate.id' } }
  const project = buildProject({
    shop: {
      types: { Rate: {} },
      masterData: { Shop: { model: 'exchange/Namespace', bindings: { name: 'static shop' } }, Rates: rates },
    },
    event: { rows: { 'shop.Rate': { axe: {} } } },
  })
  // event adds a row to a table of shop, so the blocker names event alone. shop is refused too,
  // but its `toCorrect` does not contain itself, which is what waitsForOthers looks for.
  const { flow, review } = openFlow(project)
  expect(await review()).toMatchObject({ blocker: { kind: 'refusedPackages', packageIds: ['event'] } })
  expect(flow.entries.filter(DeployAllEntries.waitsForOthers).map(({ packageId }) => packageId)).toEqual(['shop'])
})

test('an edited stack name voids the comparison at once, and the new one is compared after a pause', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'], shop: ['shop'] }))
  await review()
  const shop = PackageId.trusted('shop')
  // Edits in quick succession, as from typing. Only the last name may be compared, and in its
  // normalized form: `baz ar` is asked for as `baz-ar`.
  for (const name of ['b', 'ba', 'baz', 'baz ar']) actions.updateStackName(shop, name)
  // Checked before any time passes: the old comparison must not count during the pause, or the
  // user could confirm it for another stack.
  expect(isComparing(flow.entries)).toBe(true)
  await until(() => !isComparing(flow.entries))
  expect(backend.comparedStacks).toEqual(['items', 'shop', 'baz-ar'])
  // The name of the stack that the other package uses already. Two packages in one stack would
  // overwrite each other.
  actions.updateStackName(shop, 'items')
  expect(planDeployment(flow.entries)).toMatchObject({ blocker: { kind: 'stackNames' } })
  // Also once the other package is in its stack.
  const sent = DeployAllEntries.updateIn(flow.entries, PackageId.trusted('items'), () => ({
    deployState: { status: 'completed', effect: 'created' },
  }))
  expect(planDeployment(sent)).toMatchObject({ blocker: { kind: 'stackNames' } })
})

test('a stack that a colleague deletes right before the sending is told as made anew', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  backend.deploy('items', templateOf('old', 'items'))
  await review()
  // Uses the accident as a hook: the stack is deleted at the moment of sending, after the last
  // comparison, and the returned `undefined` lets the request itself succeed. The comparison saw
  // an existing stack, so its effect has to be corrected to `created`.
  backend.accidents = {
    accidentOf(request) {
      if (request === 'send') backend.stacks.delete('items')
      return undefined
    },
  }
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(outcomes(flow.entries)).toEqual({ items: 'created' })
})

test('a comparison that failed can be repeated, or left out where one package is deployed alone', async () => {
  let fails = true
  const { flow, actions, until, review } = openFlow(projectOf({ items: ['items'], shop: ['shop'] }), {
    accidentOf: (request) => (fails && request === 'compare' ? 'REQUEST_REJECTED' : undefined),
  })
  const items = PackageId.trusted('items')
  // The two empty objects check that exactly two packages are listed, without regard to their
  // content.
  expect(await review()).toMatchObject({ blocker: { kind: 'notCompared', entries: [{}, {}] } })
  // Has no effect here, because the comparison may be left out only where one package is deployed
  // alone. Both packages still block the plan.
  actions.setPreviewWaived(items, true)
  expect(planDeployment(flow.entries)).toMatchObject({ blocker: { kind: 'notCompared', entries: [{}, {}] } })
  fails = false
  actions.refetchChangeSet('all')
  await until(() => !isComparing(flow.entries))
  expect(planDeployment(flow.entries).kind).toBe('ready')

  fails = true
  actions.dismiss()
  actions.start({ kind: 'package', packageId: items })
  await until(() => flow.phase.kind === 'previewing' && !isComparing(flow.entries))
  actions.setPreviewWaived(items, true)
  actions.setWarningsAcknowledged('all', true)
  expect(planDeployment(flow.entries)).toMatchObject({ notCompared: [{ packageId: items }] })
  // A new comparison takes back the earlier consent. It fails again, so the plan is blocked until
  // the user waives it once more.
  actions.refetchChangeSet(items)
  await until(() => !isComparing(flow.entries))
  expect(planDeployment(flow.entries)).toMatchObject({ blocker: { kind: 'notCompared' } })
  actions.setPreviewWaived(items, true)
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(outcomes(flow.entries)).toEqual({ items: 'created' })
})

test('a package that has settled while the computer slept is completed without a question', async () => {
  const { flow, backend, actions, phases, until, review, jump } = openFlow(projectOf({ items: ['items'] }))
  await review()
  actions.confirmDeployAll()
  await until(() => flow.entries[0]?.deployState.status === 'polling')
  await new Promise(setImmediate)
  backend.deploy('items', templateOf('items'))
  // Eight hours in milliseconds, passed in one step. A limit on waiting that only looks at the
  // clock would stop the flow here, although the stack has long settled.
  jump(8 * 3_600_000)
  await until(() => flow.phase.kind === 'completed')
  expect(phases).not.toContain('stopped')
})

test('a project that is not whole is refused before anybody signs in', async () => {
  const diagnostic = { code: 'remote_dependency_unavailable', severity: 'warning', message: '' } as const
  const { flow, backend, actions, until } = openFlow(projectOf({ items: ['items'] }), {}, [{ diagnostic }])
  // Makes the order visible: if the backend were asked first, the flow would end up in
  // `authenticating` instead of `refused`.
  backend.isSignedIn = false
  actions.start(ALL)
  await until(() => flow.phase.kind === 'refused')
  expect(flow.phase).toMatchObject({ gaps: [{ diagnostic }] })
})

test('a package whose stack is gone while it is watched is sent again', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  await review()
  actions.confirmDeployAll()
  await until(() => flow.entries[0]?.deployState.status === 'polling')
  // Deleted while the flow watches it, so the next read finds no stack. Watching it further would
  // be pointless, and continuing has to send the template again.
  backend.stacks.delete('items')
  await until(() => flow.phase.kind === 'stopped')
  expect(flow.phase).toMatchObject({ error: { code: 'NOT_FOUND' } })
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  expect(backend.sent).toEqual(['items', 'items'])
})

test('an account that may do nothing can be left for another one', async () => {
  const { flow, backend, actions, until } = openFlow(projectOf({ items: ['items'] }), {
    accidentOf: () => 'PERMISSION_DENIED',
  })
  actions.start(ALL)
  await until(() => flow.phase.kind === 'stopped')
  // Cleared before the change of account, so that only the refused account, and not the new one,
  // meets the denial.
  backend.accidents = {}
  actions.useAnotherAccount()
  expect([flow.phase.kind, backend.isSignedIn]).toEqual(['authenticating', false])
  await actions.signIn({ email: 'jun@example.com', password: 'secret' })
  await until(() => flow.phase.kind === 'previewing')
})

test('a status that cannot be read for a while is asked for again, and one that stays unknown is continued', async () => {
  let troubles = 5
  const { flow, backend, actions, phases, until, review } = openFlow(projectOf({ items: ['items'] }), {
    // Counts down only for status requests, because `&&` skips the rest for others. With 5, five
    // reads fail while the count goes from 5 to 0, and the sixth gets its answer.
    accidentOf: (request) => (request === 'status' && troubles-- > 0 ? 'NETWORK' : undefined),
  })
  await review()
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'completed')
  expect(phases).not.toContain('stopped')

  // More failures than the flow puts up with, so this time it gives up asking and stops.
  troubles = 1000
  await review()
  actions.confirmDeployAll()
  await until(() => flow.phase.kind === 'stopped')
  // The template has arrived, so the state must not fall back to `pending`, which would have it
  // sent again.
  expect(flow.entries[0]?.deployState.status).toBe('polling')
  troubles = 0
  actions.continueDeploy()
  await until(() => flow.phase.kind === 'completed')
  // One sending for each of the two deployments. A third would mean that continuing had sent the
  // template again instead of watching on.
  expect(backend.sent).toEqual(['items', 'items'])
})

test('a sign-in never leads back to the target that the user has just left', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  const signInAgain = async () => {
    await until(() => flow.phase.kind === 'authenticating')
    await actions.signIn({ email: 'mei@example.com', password: 'secret' })
  }
  await review()
  backend.projects = ['harbour', 'staging']
  // Signed out before the change of project, so the sign-in interrupts exactly that step. It has
  // to resume with the choice, not with the review of the target that was left.
  backend.isSignedIn = false
  actions.changeProject()
  await signInAgain()
  await until(() => flow.phase.kind === 'selectingProject')
  // The same between the choice and the review: here the sign-in has to lead on to staging.
  backend.isSignedIn = false
  actions.selectProject({ projectName: 'staging', region: 'region-1' })
  await signInAgain()
  await until(() => flow.phase.kind === 'previewing')
  expect(flow.phase).toMatchObject({ review: { target: { projectName: 'staging' } } })
})

test('a sign-in that was given up ends no later one', async () => {
  const { flow, backend, actions, until } = openFlow(projectOf({ items: ['items'] }))
  const credentials = { email: 'mei@example.com', password: 'secret' }
  const slow = Promise.withResolvers<Result<never, DisplayError>>()
  // Only the first call gets the slow promise. The second sign-in reaches the simulated account
  // and succeeds while the first is still open.
  vi.spyOn(backend.account, 'signIn').mockReturnValueOnce(slow.promise)
  backend.isSignedIn = false
  actions.start(ALL)
  await until(() => flow.phase.kind === 'authenticating')
  const givenUp = actions.signIn(credentials)
  actions.dismiss()
  actions.start(ALL)
  await until(() => flow.phase.kind === 'authenticating')
  await actions.signIn(credentials)
  // The given-up attempt fails last. Its result belongs to a form that is closed, so it must not
  // sign out the account that has come in since.
  slow.resolve(Result.failure(DisplayError.adapter('AUTH_EXPIRED', '')))
  await givenUp
  expect(backend.isSignedIn).toBe(true)
})

test('no session is left behind by a package that is gone, another target or another project', async () => {
  const { flow, backend, actions, phases, until, review } = openFlow(projectOf({ items: ['items'] }))
  // The project has no package of that name. The flow does acquire a target before it ends, so
  // there is a session to be released, as the check of the phases confirms.
  actions.start({ kind: 'package', packageId: PackageId.trusted('gone') })
  await until(() => flow.phase.kind === 'idle')
  expect(phases).toContain('acquiringTarget')
  expect(backend.openSessions).toBe(0)

  await review()
  actions.changeProject()
  await until(() => flow.phase.kind === 'selectingProject')
  expect(backend.openSessions).toBe(0)
  actions.selectProject({ projectName: 'harbour', region: 'region-1' })
  await until(() => flow.phase.kind === 'previewing')
  // Exactly one: the session of the new target, with none left from the target before.
  expect(backend.openSessions).toBe(1)
  actions.dismiss()
  expect(backend.openSessions).toBe(0)
})

// Two ways of leaving a running deployment, to be followed by the same silence. They act on the
// flow directly instead of through the actions, so no polite stop comes first.
test.each<[string, (flow: DeployAllFlowContext, owner: FlowOwner) => void]>([
  ['a new one begins', (flow, owner) => flow.begin(owner, { kind: 'preparing', scope: ALL, progress: null })],
  ['it ends', (flow) => flow.end()],
])('once %s, nothing of a deployment goes on', async (_, leave) => {
  const { flow, backend, actions, until, review, jump, shown } = openFlow(projectOf({ a: ['a'], b: ['b'] }))
  await review()
  actions.confirmDeployAll()
  await until(() => flow.entries[0]?.deployState.status === 'polling')
  // Taken while the deployment runs. The returned function has to answer for that time, so it
  // turns false even when a new flow has begun in the same tab.
  const isWanted = flow.watchLifecycle()
  // The new owner is active, so that the old work ends because it was left, and not because its
  // tab is hidden.
  leave(flow, { tabId: shown.tabId, isActive: () => true })
  // Nothing is expected to happen, so there is no condition to wait for. Twenty turns with time
  // passing give leftover work ample opportunity to poll, or to send b.
  for (let step = 0; step < 20; step += 1) {
    await new Promise(setImmediate)
    jump()
  }
  expect({ isWanted: isWanted(), sent: backend.sent, sessions: backend.openSessions, entries: flow.entries }).toEqual({
    isWanted: false,
    sent: ['a'],
    sessions: 0,
    entries: [],
  })
})

test('a stack that somebody has named is not exchanged for the earlier one of a renamed package', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ story: ['q'] }))
  // The stack holds q, which story declares, so the review takes over the name `quests`. Without
  // this first step there would be no earlier stack to fall back to.
  backend.deploy('quests', templateOf('q', 'r'))
  await review()
  expect(flow.entries).toMatchObject([{ stackName: 'quests' }])
  actions.updateStackName(PackageId.trusted('story'), 'mine')
  // Waits for the comparison with the new name, since that is when a matching with existing stacks
  // could replace the name again.
  await until(() => !isComparing(flow.entries))
  expect(flow.entries).toMatchObject([{ stackName: 'mine', stackNameFrom: 'user' }])
})

test('a target that was chosen counts until the deployment ends, and another one can be asked for', async () => {
  const { flow, backend, actions, until, review } = openFlow(projectOf({ items: ['items'] }))
  backend.projects = ['harbour', 'staging']
  actions.start(ALL)
  await until(() => flow.phase.kind === 'selectingProject')
  actions.selectProject({ projectName: 'staging', region: 'region-1' })
  await until(() => flow.phase.kind === 'previewing')
  actions.dismiss()
  // The choice ends with the deployment. The next review still goes to staging, by way of the
  // target that was remembered.
  expect(flow.targetChoice).toBeUndefined()
  await review()
  expect(flow.phase).toMatchObject({ review: { target: { projectName: 'staging' } } })
  actions.dismiss()
  // Asks for a target although one is remembered, which would otherwise be taken without a
  // question.
  actions.start(ALL, { choosesTarget: true })
  await until(() => flow.phase.kind === 'selectingProject')
  actions.useAnotherAccount()
  expect(flow.phase.kind).toBe('authenticating')
})

test('the account of a form that was closed is signed out again', async () => {
  const { flow, backend, actions, until } = openFlow(projectOf({ items: ['items'] }))
  backend.isSignedIn = false
  actions.start(ALL)
  await until(() => flow.phase.kind === 'authenticating')
  const signedIn = actions.signIn({ email: 'mei@example.com', password: 'secret' })
  // Closes the form while the sign-in is under way. It still succeeds at the backend, so the flow
  // has to undo it, or the user would be signed in after giving up.
  actions.dismiss()
  await signedIn
  expect([backend.isSignedIn, flow.phase.kind]).toEqual([false, 'idle'])
})

test('an address that was entered, or a project that was completed, leads on', async () => {
  // Kept in a variable because readProject hands out this same array. Emptying it below is what
  // makes the project whole.
  const gaps = [{ diagnostic: { code: 'remote_dependency_unavailable', severity: 'warning', message: '' } as const }]
  const { flow, backend, actions, until } = openFlow(projectOf({ items: ['items'] }), {}, gaps)
  actions.start(ALL)
  await until(() => flow.phase.kind === 'refused')
  gaps.length = 0
  // Lets the project pass but keeps the backend out of reach, so the flow stops at a point where
  // another address can help.
  backend.accidents = { accidentOf: () => 'NETWORK' }
  actions.retryAndContinue()
  await until(() => flow.phase.kind === 'stopped')
  backend.accidents = {}
  expect(await actions.enterAddress('https://kvx.example.com')).toBeUndefined()
  await until(() => flow.phase.kind === 'previewing')
  // There is nothing to continue in a review, so a further address is accepted without an error
  // and leaves the phase alone.
  expect(await actions.enterAddress('https://other.example.com')).toBeUndefined()
  expect(flow.phase.kind).toBe('previewing')
})
