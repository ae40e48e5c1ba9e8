import { isPlainObject } from '#core/values/json/json-kind.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'

/** A backend action with its request, as a row stores it. */
export type ActionLiteral = { readonly action: string; readonly request: StaticObject }

/** An action that is still to be chosen. */
export const UNSET_ACTION_VALUE: ActionLiteral = { action: '', request: {} }

/** An action with its request, or only its name. Whether the catalog knows the action is judged elsewhere. */
export function isActionLiteralValue(value: unknown): value is ActionLiteral | KvxActionName {
  if (typeof value === 'string') return KvxActionName.create(value).kind === 'success'
  return isPlainObject(value) && typeof value.action === 'string' && value.action !== '' && isPlainObject(value.request)
}

/** No action chosen yet: nothing, an empty name, or a literal whose name is empty. */
export function isUnsetActionValue(value: unknown): boolean {
  if (value === null || value === undefined || value === '') return true
  return isPlainObject(value) && value.action === ''
}
