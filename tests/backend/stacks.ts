import { type Answer, errorAnswer, jsonAnswer } from './answers.ts'

type Event = { readonly type: string; readonly resourceName: string; readonly message: string }

type Stack = {
  readonly name: string
  readonly template: string
  readonly status: string
  /** Status that follows once the current one has been read often enough. */
  readonly next?: { readonly status: string; readonly afterReads: number }
  readonly events: readonly Event[]
}

type StackRequest = {
  readonly name: string
  readonly template: string
  readonly pageToken: string | undefined
}

export type StackOperation = 'list' | 'create' | 'read' | 'status' | 'update' | 'delete' | 'events' | 'outputs'

/** A stack of this name fails: its resources exist already. */
export const FAILING_STACK = 'rolls-back'

const FAILURE: readonly Event[] = [
  { type: 'CREATE_PROCESSING', resourceName: 'Namespace', message: '' },
  { type: 'CREATE_FAILED', resourceName: 'Namespace', message: 'The namespace already exists' },
]

/** Stacks of one project and region. A deleted stack stays listed, and its name can be created again. */
export function createStacks(settleAfterReads: number, pageSize: number) {
  const stacks = new Map<string, Stack>()

  function begin(name: string, template: string, action: 'CREATE' | 'UPDATE' | 'DELETE'): Answer {
    const fails = name === FAILING_STACK && action !== 'DELETE'
    stacks.set(name, {
      name,
      template,
      status: `${action}_PROCESSING`,
      next: { status: fails ? 'ROLLBACK_COMPLETE' : `${action}_COMPLETE`, afterReads: settleAfterReads },
      events: fails ? FAILURE : [{ type: `${action}_COMPLETE`, resourceName: 'Namespace', message: '' }],
    })
    return jsonAnswer({ item: { name } })
  }

  function statusOf(stack: Stack): Answer {
    if (stack.next !== undefined) {
      const { status, afterReads } = stack.next
      const settled = { ...stack, status, next: undefined }
      const current = afterReads === 0 ? settled : { ...stack, next: { status, afterReads: afterReads - 1 } }
      stacks.set(stack.name, current)
      return jsonAnswer({ status: current.status })
    }
    return jsonAnswer({ status: stack.status })
  }

  /** A page token is the number of the first item; the client sends the text "null" for none. */
  function page(items: readonly unknown[], pageToken: string | undefined): Answer {
    const start = Number(pageToken) || 0
    const end = start + pageSize
    return jsonAnswer({ items: items.slice(start, end), ...(end < items.length && { nextPageToken: String(end) }) })
  }

  return (operation: StackOperation, { name, template, pageToken }: StackRequest): Answer => {
    const stack = stacks.get(name)
    const exists = stack !== undefined && stack.status !== 'DELETE_COMPLETE'
    if (operation === 'list') {
      return page(
        [...stacks.values()].map((each) => ({ name: each.name, status: each.status, template: each.template })),
        pageToken,
      )
    }
    if (operation === 'create') {
      return exists
        ? errorAnswer(409, [{ component: 'stack', message: `The stack ${name} already exists` }])
        : begin(name, template, 'CREATE')
    }
    if (stack === undefined || (!exists && operation !== 'status' && operation !== 'read')) {
      return errorAnswer(404, [{ component: 'stack', message: `The stack ${name} was not found` }])
    }
    switch (operation) {
      case 'status':
        return statusOf(stack)
      case 'read':
        return jsonAnswer({ item: { name, status: stack.status, template: stack.template } })
      case 'update':
        return begin(name, template, 'UPDATE')
      case 'delete':
        return begin(name, stack.template, 'DELETE')
      case 'events':
        return page(stack.events, pageToken)
      case 'outputs':
        return page(
          [
            { name: 'NamespaceName', value: `${name}-namespace` },
            { name: 'Region', value: 'region-1' },
          ],
          pageToken,
        )
    }
  }
}
