import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { HeldDelegatedAction } from '#core/model/project/types/resolved-type.ts'
import { upperFirst } from '#core/values/names/letter-case.ts'

/** Why the generated class cannot have a method of that name. */
export type MethodNameCollision =
  | { readonly kind: 'collidesWithBinderMember'; readonly memberName: string }
  | { readonly kind: 'duplicateInDomainType' }

/** What the generated class of a type has, whatever its properties are, and what C# gives to every class. */
export const GENERATED_CLASS_MEMBERS: ReadonlySet<string> = new Set([
  'AdoptSameRow',
  'ApplyMasterItem',
  'CreateAsync',
  'CreateModel',
  'CreateScopedAsync',
  'Dispose',
  'ElementIndex',
  'EnsureActionContext',
  'GetOwnedScopeHandle',
  'HasOwnedReference',
  'HasOwnedScope',
  'Ignore',
  'Invalidate',
  'MountAsync',
  'MountSurface',
  'MutableModel',
  'OwnedReferences',
  'OwnedScopeHandle',
  'ReadRequestValue',
  'RegisterOwnedScope',
  'ScopeRow',
  'Subscribe',
  'ThrowIfDisposed',
  'ThrowIfDisposedForNavigation',
  '__scopeNavigationOwnerAlive',
  '_changed',
  '_disposed',
  '_kvx',
  '_model',
  '_mountSurface',
  '_mounted',
  '_ownedScopes',
  '_session',
  '_unsubscribers',
  ...['Equals', 'Finalize', 'GetHashCode', 'GetType', 'MemberwiseClone', 'ReferenceEquals', 'ToString'],
])

/** What the generated class needs and would no longer find beside a method of that name. */
export const HIDDEN_BY_METHODS: ReadonlySet<string> = new Set([
  'Array',
  'Convert',
  'DateTimeOffset',
  'FormattableString',
  'GC',
  'JsonMapper',
  'StringComparer',
  'StringComparison',
  'System',
  'Task',
  'UnityEngine',
  'nameof',
])

/** Tells the collisions of each action with the class of its type and with the type's other actions. */
export function createMethodNameCheck(
  actions: readonly HeldDelegatedAction[],
  properties: Iterable<DomainTypeProperty>,
): (action: HeldDelegatedAction) => readonly MethodNameCollision[] {
  const propertyMembers = new Set(Array.from(properties, ({ name }) => upperFirst(name)))
  const actionsByName = Map.groupBy(actions, ({ authored }) => authored.methodName)
  return ({ authored: { methodName } }) => {
    const collisions: MethodNameCollision[] = []
    const isTaken =
      GENERATED_CLASS_MEMBERS.has(methodName) || HIDDEN_BY_METHODS.has(methodName) || propertyMembers.has(methodName)
    if (isTaken) {
      collisions.push({ kind: 'collidesWithBinderMember', memberName: methodName })
    }
    const { length } = actionsByName.get(methodName) ?? []
    if (length > 1) collisions.push({ kind: 'duplicateInDomainType' })
    return collisions
  }
}
