import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import type { Result } from '#core/values/result.ts'
import { focusPage } from '#ui/shell/navigation/focus-page.ts'
import { commitOpenEditor } from '#ui/shell/navigation/frame-commands.ts'
import { flushEntriesOfPage, requestNavigation } from '#ui/shell/navigation/unsaved-changes-store.ts'
import { sanitizeSnapshotLastRoute } from './last-route.ts'
import { type RouteTransition, useWorkspaceStore } from './workspace-store.ts'

/** The router's navigation. A tab is not a step in the history, so that "back" stays inside the project. */
type Navigate = (route: string, options: typeof AT_ONCE) => unknown

/** Drawn together with the change of the workspace: else an empty page would be painted in between. */
const AT_ONCE = { replace: true, flushSync: true } as const

const { getState, setState } = useWorkspaceStore

const towards = (target: string): RouteTransition => ({ kind: 'pending', target })

/** Closes a tab with all that is in it; whoever may lose work is asked before. */
export function handleCloseTab(tabId: string, navigate: Navigate): void {
  commitOpenEditor()
  const { tabs, tabOrder, activeTabId } = getState()
  const position = tabOrder.indexOf(tabId)
  if (position < 0) return
  const remainingOrder = tabOrder.filter((id) => id !== tabId)
  const remaining = new Map([...tabs].filter(([id]) => id !== tabId))
  const nextId = remainingOrder[position] ?? remainingOrder.at(-1)
  const next = nextId === undefined ? undefined : remaining.get(nextId)
  if (nextId === undefined || next === undefined) {
    setState({ activeTabId: null, tabs: new Map(), tabOrder: [], routeTransition: towards(WELCOME_ROUTE) })
    navigate(WELCOME_ROUTE, AT_ONCE)
  } else if (activeTabId === tabId) {
    const { lastRoute } = sanitizeSnapshotLastRoute(next)
    setState({ activeTabId: nextId, tabs: remaining, tabOrder: remainingOrder, routeTransition: towards(lastRoute) })
    navigate(lastRoute, AT_ONCE)
  } else {
    setState({ tabs: remaining, tabOrder: remainingOrder })
  }
}

export function handleSwitchTab(tabId: string, navigate: Navigate): void {
  commitOpenEditor()
  const { tabs, activeTabId } = getState()
  const tab = tabs.get(tabId)
  if (tab === undefined || activeTabId === tabId) return
  const { lastRoute } = sanitizeSnapshotLastRoute(tab)
  setState({ activeTabId: tabId, routeTransition: towards(lastRoute) })
  navigate(lastRoute, AT_ONCE)
}

/** The tabs stay open. */
export function handleSwitchToHome(navigate: Navigate): void {
  commitOpenEditor()
  if (getState().activeTabId !== null) setState({ activeTabId: null, routeTransition: towards(WELCOME_ROUTE) })
  navigate(WELCOME_ROUTE, AT_ONCE)
}

type EditAndMove<Value, Refusal> = {
  readonly edit: () => Result<Value, Refusal>
  /** The page that follows the edit. */
  readonly to: (value: Value) => string
  readonly navigate: Navigate
}

/** For the deletion of what the shown page is about. Its entries go along, unless the deletion is refused. */
export const deleteAndMoveOn = <Value, Refusal>({
  edit,
  ...move
}: EditAndMove<Value, Refusal>): Result<Value, Refusal> =>
  runAndMove({
    ...move,
    edit() {
      const outcome = edit()
      if (outcome.kind === 'success') for (const { discard } of flushEntriesOfPage()) discard()
      return outcome
    },
  })

/**
 * For another edit that takes away what the shown page is about. Asks first when unfinished entries would go with the
 * page; undefined when the user turns back. A refused edit leaves the page as it is.
 */
export const editAndMoveOn = <Value, Refusal>(
  move: EditAndMove<Value, Refusal>,
): Promise<Result<Value, Refusal> | undefined> =>
  new Promise((resolve) =>
    requestNavigation(
      'edit',
      () => resolve(runAndMove(move)),
      () => resolve(undefined),
    ),
  )

/** In one task, so that nobody sees the page without its subject. */
function runAndMove<Value, Refusal>({ edit, to, navigate }: EditAndMove<Value, Refusal>): Result<Value, Refusal> {
  const { routeTransition: before } = getState()
  setState({ routeTransition: towards('') })
  const outcome = edit()
  if (outcome.kind === 'failure') {
    setState({ routeTransition: before })
    return outcome
  }
  const target = to(outcome.value)
  setState({ routeTransition: towards(target) })
  navigate(target, AT_ONCE)
  // What had the focus went with its page.
  focusPage()
  return outcome
}
