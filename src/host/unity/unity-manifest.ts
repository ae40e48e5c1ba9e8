/** The list of packages that a Unity project uses, which Unity keeps as JSON. */
import { compare, valid } from 'semver'
import type { UnityManifestProblem } from '#core/contract/unity-channels.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { Result } from '#core/values/result.ts'
import { withAddedValue, withValue } from './json-layout.ts'
import type { RequiredUnityPackage } from './required-packages.ts'

export const UNITY_MANIFEST_FILE = 'Packages/manifest.json'

export type ScopedRegistry = { readonly name: string; readonly url: string; readonly scopes: readonly string[] }

export type UnityManifest = {
  readonly text: string
  readonly content: Readonly<Record<string, unknown>>
  /** A version of each package, or where else it comes from. */
  readonly dependencies: Readonly<Record<string, string>>
  readonly scopedRegistries: readonly ScopedRegistry[]
}

export function parseUnityManifest(text: string): Result<UnityManifest, UnityManifestProblem> {
  // Some editors begin a file with a byte order mark.
  const content = parseJson(text.replace(/^\uFEFF/, ''))
  if (content === undefined) return Result.failure({ kind: 'notJson' })
  if (!isPlainObject(content)) return Result.failure({ kind: 'notObject' })
  const { dependencies } = content
  if (!isPlainObject(dependencies)) return Result.failure({ kind: 'dependenciesNotObject' })
  const sources: Record<string, string> = {}
  for (const [packageName, source] of Object.entries(dependencies)) {
    if (typeof source !== 'string') return Result.failure({ kind: 'dependencySourceInvalid', packageName })
    sources[packageName] = source
  }
  return Result.map(parseScopedRegistries(content.scopedRegistries), (scopedRegistries) => ({
    text,
    content,
    dependencies: sources,
    scopedRegistries,
  }))
}

/** Registries that give packages whose names begin with one of their scopes. */
function parseScopedRegistries(value: unknown): Result<readonly ScopedRegistry[], UnityManifestProblem> {
  if (value === undefined) return Result.success([])
  if (!Array.isArray(value)) return Result.failure({ kind: 'scopedRegistriesNotArray' })
  const registries = value.map(scopedRegistryOf)
  const index = registries.indexOf(undefined)
  return index === -1
    ? Result.success(registries.filter((one) => one !== undefined))
    : Result.failure({ kind: 'scopedRegistryInvalid', index })
}

function scopedRegistryOf(value: unknown): ScopedRegistry | undefined {
  if (!isPlainObject(value)) return undefined
  const { name, url, scopes } = value
  const isComplete = typeof name === 'string' && typeof url === 'string' && Array.isArray(scopes)
  return isComplete && scopes.every((scope) => typeof scope === 'string') ? { name, url, scopes } : undefined
}

type RaisedDependency = { readonly packageName: string; readonly from: string; readonly to: string }

/** Its version cannot be compared: it comes from a folder, a repository or a range. */
export type UnverifiedDependency = {
  readonly packageName: string
  readonly source: string
  readonly minimumVersion: string
}

type RaisedMinimums = {
  readonly raised: readonly RaisedDependency[]
  readonly unverified: readonly UnverifiedDependency[]
}

/** Raises what is too old, and adds nothing. Packages that lie in the project itself are left alone. */
export function raiseUnityDependencyMinimums(
  dependencies: Readonly<Record<string, string>>,
  required: readonly RequiredUnityPackage[],
  leftAlone: ReadonlySet<string>,
): RaisedMinimums {
  const listed = required.flatMap(({ packageName, minimumVersion }) => {
    const source = Object.hasOwn(dependencies, packageName) ? dependencies[packageName] : undefined
    return source === undefined || leftAlone.has(packageName) ? [] : [{ packageName, source, minimumVersion }]
  })
  const raised = listed.flatMap(({ packageName, source: from, minimumVersion: to }) =>
    valid(from) !== null && valid(to) !== null && compare(from, to) < 0 ? [{ packageName, from, to }] : [],
  )
  return { raised, unverified: listed.filter(({ source }) => valid(source) === null) }
}

export type ManifestChanges = {
  readonly raised: readonly RaisedDependency[]
  readonly added: readonly { readonly packageName: string; readonly version: string }[]
  /** Gives the added packages; absent where one of the project's registries does. */
  readonly addedRegistry?: ScopedRegistry
}

/** The new text of the file, in which only the changed lines differ. */
export function changedManifestText(
  { text, content }: UnityManifest,
  { raised, added, addedRegistry }: ManifestChanges,
): string {
  const withRaised = raised.reduce(
    (edited, { packageName, to }) => withValue(edited, ['dependencies', packageName], to),
    text,
  )
  const withAdded = added.reduce(
    (edited, { packageName, version }) => withAddedValue(edited, ['dependencies'], packageName, version),
    withRaised,
  )
  if (addedRegistry === undefined) return withAdded
  return content.scopedRegistries === undefined
    ? withAddedValue(withAdded, [], 'scopedRegistries', [addedRegistry])
    : withAddedValue(withAdded, ['scopedRegistries'], undefined, addedRegistry)
}
