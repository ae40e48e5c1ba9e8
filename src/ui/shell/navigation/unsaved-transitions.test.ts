/*
 * Exercises what happens when unsaved work would be lost, with the real stores, a scripted host
 * and mocked toasts. Tests register unfinished entries or open tabs with unsaved versions, then
 * request a navigation, a tab close or a window close. That either goes through at once or leaves
 * one pending question in the unsaved-changes store, which cancelTransition, goOn or saveAndGoOn
 * then settles. The stores are shared by all tests, so the question, the registered entries and
 * the open tabs are reset before each one.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { createTranslator } from '#core/messages/translator.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { createScriptedWindowHost } from '#fixtures/scripted-window-host.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { answerCloseRequest, requestGuardedAppClose } from './app-close.ts'
import { showTab } from './show-tab.ts'
import { cancelTransition, goOn, saveAndGoOn } from './transition-answers.ts'
import {
  registerUnsavedSource,
  requestNavigation,
  requestTabClose,
  useUnsavedChangesStore,
} from './unsaved-changes-store.ts'

vi.mock('#ui/kit/notices/toasts.tsx', () => ({ showError: vi.fn() }))

/** What the page has told the host, and whether the host still waits for it. */
const answers: unknown[] = []
/**
 * The host's reply to an answer. False plays a host that has already given up on the close
 * request.
 */
let isPending = true
const host = createScriptedWindowHost({
  respondToAppClose(payload) {
    // Read at the moment of the answer, since the permit is withdrawn soon afterwards and a later
    // look would find null.
    const permit = useUnsavedChangesStore.getState().appCloseUnloadPermit
    answers.push({ ...payload, mayUnload: permit !== null })
    return isPending
  },
})
vi.stubGlobal('document', { activeElement: null })
vi.stubGlobal('varnHost', host.varnHost)

/**
 * The name doubles as project id. A dirtyVersion of 0 counts as saved, 1 or more as unsaved.
 */
const tab = (projectName: string, dirtyVersion: number): TabSnapshot => ({
  ...TabSnapshot.opened({ projectId: projectName, projectPath: '', projectName, _project: null }),
  dirtyVersion,
})

/**
 * Replaces all tabs and their order but leaves activeTabId as it was, so a test that depends on
 * the active tab sets it itself.
 */
const openTabs = (...tabs: readonly TabSnapshot[]) =>
  useWorkspaceStore.setState({
    tabs: new Map(tabs.map((snapshot) => [snapshot.projectName, snapshot])),
    tabOrder: tabs.map(({ projectName }) => projectName),
  })

/**
 * A save that succeeds: null means no error, and emptying the workspace leaves no unsaved project
 * behind for a later check to find.
 */
const saveToDisk = async () => {
  openTabs()
  return null
}
const openQuestion = () => useUnsavedChangesStore.getState().pendingTransition
const discard = vi.fn()
/**
 * Without an apply function this entry can only be discarded, not saved. The call returns the
 * function that unregisters it.
 */
const enterUnfinished = () => registerUnsavedSource({ sourceId: 'price', label: 'Price', discard })
/** A draft that is refused for the reason. */
const editDraft = (reason?: string) => {
  // Undefined means the draft was accepted. A refusal is a list of functions, because the reasons
  // are only put into words once a translator is at hand.
  const apply = vi.fn(() => (reason === undefined ? undefined : [() => reason]))
  registerUnsavedSource({ sourceId: 'item', label: 'Item.id', discard, apply })
  return apply
}

/** A navigation whose end the test can see. */
function navigate(origin: string) {
  const navigation = { proceed: vi.fn(), reset: vi.fn() }
  requestNavigation(origin, navigation.proceed, navigation.reset)
  return navigation
}

const t = createTranslator('en')
const words = errorWordingIn({ translations: t })

beforeEach(() => {
  vi.clearAllMocks()
  answers.length = 0
  isPending = true
  useUnsavedChangesStore.setState({ pendingTransition: null, registeredSources: [] })
  openTabs()
})

describe('leaving a page', () => {
  test('goes on at once when nothing is unfinished', () => {
    // The project is unsaved, yet moving between pages does not lose it, so no question is due.
    openTabs(tab('duel', 1))
    expect(navigate('router').proceed).toHaveBeenCalledOnce()
  })

  test('drops the unfinished entries only when the user leaves', () => {
    enterUnfinished()
    const stayed = navigate('router')
    cancelTransition()
    expect([stayed.reset.mock.calls.length, discard.mock.calls.length]).toEqual([1, 0])

    // Cancelling left the entry registered, so the same navigation asks again. After goOn the
    // entry is gone, which is why the third navigation goes through without a question.
    const left = navigate('router')
    goOn()
    expect([left.proceed.mock.calls.length, discard.mock.calls.length]).toEqual([1, 1])
    expect(navigate('router').proceed).toHaveBeenCalledOnce()
  })

  test('asks nothing when the tab is chosen that is shown', () => {
    openTabs(tab('duel', 0), tab('ranking', 0))
    useWorkspaceStore.setState({ activeTabId: 'duel' })
    enterUnfinished()
    showTab('duel', vi.fn())
    expect(openQuestion()).toBeNull()
    showTab('ranking', vi.fn())
    expect(openQuestion()?.kind).toBe('navigation')
  })

  test('a newer navigation of the router takes the place of the older one, any other is given up', () => {
    enterUnfinished()
    const first = navigate('router')
    const second = navigate('router')
    const other = navigate('tabs')
    expect(other.reset).toHaveBeenCalledOnce()
    // Only one question is open at a time. The second router request replaced the first, so going
    // on runs its proceed alone, while the request from the tabs was reset at once and left the
    // question as it was.
    goOn()
    expect([first.proceed.mock.calls.length, second.proceed.mock.calls.length]).toEqual([0, 1])
  })
})

describe('a draft', () => {
  test('is applied before its page is left, and nothing of it is discarded', async () => {
    const apply = editDraft()
    const left = navigate('router')
    expect(await saveAndGoOn(saveToDisk)).toEqual([])
    expect([apply, left.proceed, discard].map((call) => call.mock.calls.length)).toEqual([1, 1, 0])
  })

  test.each([
    ['while it is refused', () => editDraft('The name is missing'), 'The name is missing'],
    ['while another entry of the page is unfinished', () => [enterUnfinished(), editDraft()], 'Price'],
  ])('keeps its page %s', async (_, edit, reason) => {
    // Both cases register a draft. In the second, the draft itself would be accepted, but the
    // entry beside it cannot be applied, so that entry's label is given as the reason.
    edit()
    const kept = navigate('router')
    const held = (await saveAndGoOn(saveToDisk)).at(-1)
    expect(held).toMatchObject({ kind: 'apply', label: 'Item.id' })
    // Reasons arrive as functions and are called here with the English translator to compare their
    // text.
    expect(held?.kind === 'apply' && held.reasons.map((late) => late(t, words))).toEqual([reason])
    expect([kept.proceed.mock.calls.length, openQuestion()?.kind]).toEqual([0, 'navigation'])
  })

  test('is saved with the project that it becomes a part of, when the tab closes', async () => {
    openTabs(tab('duel', 0))
    const close = vi.fn()
    // The tab has nothing to save until the draft is applied, which raises its version from 0 to
    // 1. The expected save of 'duel' can therefore not rest on the project's state when the
    // question was opened.
    editDraft().mockImplementation(() => {
      openTabs(tab('duel', 1))
      return undefined
    })
    requestTabClose({ tabId: 'duel', isActive: true, unsavedProject: () => null, close })
    const save = vi.fn(saveToDisk)
    await saveAndGoOn(save)
    expect([save.mock.calls, close.mock.calls.length]).toEqual([[['duel']], 1])
  })
})

test('work behind the pages is only asked about when its tab or the window closes', () => {
  // A tabId ties the source to that tab instead of the page shown. So the router passes, closing
  // 'ranking' passes, and closing 'duel' asks even though it is not the active tab.
  registerUnsavedSource({ sourceId: 'deploy', label: 'Guilds is being sent', discard, tabId: 'duel' })
  expect(navigate('router').proceed).toHaveBeenCalledOnce()
  const close = vi.fn()
  const closeTab = (tabId: string, isActive: boolean) =>
    requestTabClose({ tabId, isActive, unsavedProject: () => null, close })
  closeTab('ranking', true)
  expect(close).toHaveBeenCalledOnce()
  closeTab('duel', false)
  expect(openQuestion()?.sources).toMatchObject([{ kind: 'work', label: 'Guilds is being sent' }])
  cancelTransition()
  expect(requestGuardedAppClose('r1')).toBe(true)
})

describe('closing a tab', () => {
  const close = vi.fn()
  const closeTab = (name: string | null, isActive = true) =>
    requestTabClose({
      tabId: 'duel',
      isActive,
      unsavedProject: () => (name === null ? null : { tabId: 'duel', name }),
      close,
    })

  test('asks only about what is in the tab', () => {
    enterUnfinished()
    // An entry belongs to the page shown, so closing a tab in the background does not touch it and
    // needs no question.
    closeTab(null, false)
    expect(close).toHaveBeenCalledOnce()
    closeTab('duel')
    expect(openQuestion()?.sources.map(({ kind }) => kind)).toEqual(['project', 'entry'])
  })

  test('waits until the project is saved', async () => {
    openTabs(tab('duel', 1))
    closeTab('duel')
    const error = DisplayError.adapter('DISK_FULL', 'The disk is full')
    // A failed save is handed back with its project, and the question stays open so that the same
    // answer can be tried again.
    expect(await saveAndGoOn(async () => error)).toMatchObject([{ project: { name: 'duel' }, error }])
    expect([close.mock.calls.length, openQuestion()?.kind]).toEqual([0, 'tabClose'])
    expect(await saveAndGoOn(saveToDisk)).toEqual([])
    expect([close.mock.calls.length, openQuestion()]).toEqual([1, null])
  })

  test('does not answer for the window, which may want to close meanwhile', async () => {
    openTabs(tab('duel', 1), tab('ranking', 1))
    closeTab('duel')
    // The window's request arrives while the tab's save is running and takes over the question.
    // When the save returns, it must neither answer the host nor clear the new question.
    await saveAndGoOn(async () => {
      requestGuardedAppClose('r1')
      return null
    })
    expect([answers, openQuestion()?.kind]).toEqual([[], 'appClose'])
  })
})

describe('closing the window', () => {
  test('needs no question when all is saved, and ends one about a page', () => {
    const unregister = enterUnfinished()
    const navigation = navigate('router')
    // The entry is finished while its question is still open. The close request then finds nothing
    // unsaved, returns false and resets the waiting navigation.
    unregister()
    openTabs(tab('duel', 0))
    expect(requestGuardedAppClose('r1')).toBe(false)
    expect([navigation.reset.mock.calls.length, openQuestion()]).toEqual([1, null])
  })

  test('waits for a running save, and asks about what that has not written', async () => {
    openTabs({ ...tab('duel', 1), runningOperations: 1 })
    // Both requests wait for the running operation, so there is neither an answer nor a question
    // yet. Once the tab is saved only 'r2', the newer, is answered.
    const closing = Promise.all([answerCloseRequest('r1'), answerCloseRequest('r2')])
    expect([answers, openQuestion()]).toEqual([[], null])
    openTabs(tab('duel', 0))
    await closing
    expect([answers.length, openQuestion()]).toEqual([1, null])
    expect(answers).toMatchObject([{ requestId: 'r2', decision: 'discard' }])

    // This time the operation ends with version 2 still unsaved, so waiting leads to a question
    // instead of an answer.
    openTabs({ ...tab('duel', 2), runningOperations: 1 })
    const refused = answerCloseRequest('r3')
    openTabs(tab('duel', 2))
    await refused
    expect(openQuestion()).toMatchObject({ kind: 'appClose', requestId: 'r3' })
  })

  test('is asked once and answered once, for the newest request', async () => {
    openTabs(tab('duel', 2), tab('ranking', 0))
    expect([requestGuardedAppClose('r1'), requestGuardedAppClose('r2')]).toEqual([true, true])
    expect(openQuestion()?.sources).toEqual([{ kind: 'project', tabId: 'duel', name: 'duel' }])
    goOn()
    // The answer is given asynchronously. Polling until the permit is withdrawn makes sure that it
    // has been recorded before it is compared.
    await expect.poll(() => useUnsavedChangesStore.getState().appCloseUnloadPermit).toBeNull()
    expect(answers).toEqual([{ requestId: 'r2', decision: 'discard', mayUnload: true }])
    expect(showError).not.toHaveBeenCalled()
  })

  test('says when the host no longer waits, unless the user has cancelled anyway', async () => {
    isPending = false
    openTabs(tab('duel', 1))
    // Neither answer finds the host waiting. After the cancel the window stays open as wished, so
    // only the discard for 'r2' has to report an error.
    requestGuardedAppClose('r1')
    cancelTransition()
    requestGuardedAppClose('r2')
    goOn()
    await expect.poll(() => showError).toHaveBeenCalledOnce()
    expect(showError).toHaveBeenCalledWith(
      expect.objectContaining({ message: 'The close request is no longer pending' }),
    )
    expect(answers).toMatchObject([{ decision: 'cancel', mayUnload: false }, { decision: 'discard' }])
  })
})
