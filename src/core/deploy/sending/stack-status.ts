import type { StackEvent } from '#core/contract/backend.ts'

/** What a status text means for somebody who waits for the stack. */
type StackStatusClass = 'succeeded' | 'needsRollbackCollection' | 'failed' | 'empty' | 'inProgress'

/** The backend keeps the record of a stack that it has deleted. */
export const DELETED_STACK_STATUS = 'DELETE_COMPLETE'

const SETTLED_CLASSES: ReadonlyMap<string, StackStatusClass> = new Map([
  ['', 'empty'],
  ['CREATE_COMPLETE', 'succeeded'],
  ['UPDATE_COMPLETE', 'succeeded'],
  ['CLEAN_COMPLETE', 'succeeded'],
  ['ROLLBACK_COMPLETE', 'needsRollbackCollection'],
  // Nothing of a template arrived in a stack that was deleted meanwhile. Whoever deletes a stack waits for this text.
  [DELETED_STACK_STATUS, 'failed'],
])

export function classifyStackStatus(status: string): StackStatusClass {
  return SETTLED_CLASSES.get(status) ?? (isFailure(status) ? 'failed' : 'inProgress')
}

export function isFailureEvent({ type }: StackEvent): boolean {
  return isFailure(type)
}

function isFailure(text: string): boolean {
  return text.endsWith('_FAILED')
}
