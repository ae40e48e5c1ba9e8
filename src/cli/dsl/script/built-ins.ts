import { runInNewContext } from 'node:vm'

/** An object of the language, such as `JSON` or `Array.prototype`, as it was before any script ran. */
type BuiltIn = {
  readonly name: string
  readonly object: object
  readonly keys: readonly PropertyKey[]
  /** Nothing for what everybody may set. */
  readonly members: readonly (PropertyDescriptor | undefined)[]
  /** Scripts may add members of their own. */
  readonly isOpen?: true
}

// Whoever looks what a script has replaced must not call it.
const { getOwnPropertyDescriptor, getPrototypeOf, ownKeys, defineProperty, deleteProperty } = Reflect
const { is } = Object

let known: readonly BuiltIn[] | undefined

/** Why a script is refused that has changed the language, for itself and for the command that runs it. */
export class ReplacedBuiltIn extends Error {
  constructor(name: string) {
    super(`${name} was replaced, which a DSL cannot do`)
  }
}

/** To be called before the first script runs. */
export function rememberBuiltIns(): void {
  known ??= findBuiltIns()
}

/**
 * Gives all members of the language back that scripts have replaced, removed or added since, and names the first one.
 * KVX Varn builds and saves with the same functions: with another `JSON.stringify` it would write anything into the files.
 */
export function restoreBuiltIns(): string | undefined {
  let changed: string | undefined
  const builtIns = known ?? []
  for (let index = 0; index < builtIns.length; index += 1) {
    const builtIn = builtIns[index]
    const member = builtIn && restoreMembers(builtIn)
    if (builtIn !== undefined && member !== undefined) changed ??= `${builtIn.name}.${String(member)}`
  }
  return changed
}

function restoreMembers({ object, keys, members, isOpen }: BuiltIn): PropertyKey | undefined {
  let changed: PropertyKey | undefined
  for (let index = 0; index < keys.length; index += 1) {
    const [key, member] = [keys[index] ?? '', members[index]]
    if (member === undefined || isSameMember(getOwnPropertyDescriptor(object, key), member)) continue
    defineProperty(object, key, member)
    changed ??= key
  }
  const present = isOpen ? keys : ownKeys(object)
  // Only what was added can make them more.
  for (let index = 0; present.length > keys.length && index < present.length; index += 1) {
    const key = present[index] ?? ''
    let isKnown = false
    for (let other = 0; other < keys.length; other += 1) isKnown ||= keys[other] === key
    if (isKnown) continue
    deleteProperty(object, key)
    changed ??= key
  }
  return changed
}

const isSameMember = (present: PropertyDescriptor | undefined, known: PropertyDescriptor): boolean =>
  present !== undefined && is(present.value, known.value) && present.get === known.get && present.set === known.set

/** Scripts may ask for longer call stacks, and the system words them in its own way. */
const IS_FREE = /^Error\.(stackTraceLimit|prepareStackTrace)$/

/** What each world of the language begins with, and of this system what texts and files are made with. */
function findBuiltIns(): readonly BuiltIn[] {
  const all: readonly string[] = runInNewContext('Object.getOwnPropertyNames(globalThis)')
  const names = all.filter((name) => name !== 'globalThis' && name !== 'console')
  const found = new Map<object, BuiltIn>()
  const add = (name: string, object: unknown): void => {
    if ((typeof object !== 'object' && typeof object !== 'function') || object === null || found.has(object)) return
    const keys = ownKeys(object)
    const members = keys.map((key) =>
      IS_FREE.test(`${name}.${String(key)}`) ? undefined : getOwnPropertyDescriptor(object, key),
    )
    found.set(object, { name, object, keys, members })
    for (const [index, key] of keys.entries()) {
      const value = members[index]?.value
      if (typeof value === 'object' || Object.hasOwn(Object(value), 'prototype')) add(`${name}.${String(key)}`, value)
    }
    add(`the prototype of ${name}`, getPrototypeOf(object))
  }
  for (const name of names) add(name, Reflect.get(globalThis, name))
  for (const type of [Buffer, TextDecoder, TextEncoder, URL]) add(type.name, type)
  add('an iterator', getPrototypeOf([][Symbol.iterator]()))
  add('a generator', getPrototypeOf((function* () {})()))
  const members = names.map((name) => getOwnPropertyDescriptor(globalThis, name))
  return [...found.values(), { name: 'globalThis', object: globalThis, keys: names, members, isOpen: true }]
}
