/** What the packages of a Unity project lack for the generated code. */
import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceFile } from '#host/files/replace-file.ts'
import type { RequiredUnityPackage } from './required-packages.ts'
import {
  changedManifestText,
  type ManifestChanges,
  parseUnityManifest,
  raiseUnityDependencyMinimums,
  type ScopedRegistry,
  UNITY_MANIFEST_FILE,
  type UnityManifest,
  type UnverifiedDependency,
} from './unity-manifest.ts'

export type ManifestPlan = ManifestChanges & {
  readonly unverified: readonly UnverifiedDependency[]
  /** The user has to add them in Unity. */
  readonly packagesToAdd: readonly string[]
  /** Absent where nothing changes. */
  readonly text?: string
}

export type PackageVersions = {
  readonly registry: string
  /** Nothing where the registry gives no answer. */
  latestVersion(packageName: string): Promise<string | undefined>
}

/** Asks the registry only for what is missing, and removes nothing. */
export async function planManifest(
  folder: string,
  manifest: UnityManifest,
  required: readonly RequiredUnityPackage[],
  versions: PackageVersions | undefined,
): Promise<ManifestPlan> {
  const names = required.map(({ packageName }) => packageName)
  const embedded = new Set(names.filter((name) => existsSync(join(folder, 'Packages', name, 'package.json'))))
  const minimums = raiseUnityDependencyMinimums(manifest.dependencies, required, embedded)
  const missing = names.filter((name) => !Object.hasOwn(manifest.dependencies, name) && !embedded.has(name))
  const found = await Promise.all(
    missing.map(async (packageName) => ({ packageName, version: await versions?.latestVersion(packageName) })),
  )
  const added = found.flatMap(({ packageName, version }) => (version === undefined ? [] : [{ packageName, version }]))
  const packagesToAdd = found.filter(({ version }) => version === undefined).map(({ packageName }) => packageName)
  const addedRegistry =
    versions &&
    registryToAdd(
      manifest,
      versions.registry,
      added.map((one) => one.packageName),
    )
  const changes = { ...minimums, added, packagesToAdd, ...(addedRegistry && { addedRegistry }) }
  const text = changedManifestText(manifest, changes)
  return text === manifest.text ? changes : { ...changes, text }
}

/** Nothing where the project has one already that gives them. */
function registryToAdd(
  { scopedRegistries }: UnityManifest,
  url: string,
  added: readonly string[],
): ScopedRegistry | undefined {
  const isCovered = (name: string) =>
    scopedRegistries.some(({ scopes }) => scopes.some((scope) => name === scope || name.startsWith(`${scope}.`)))
  const scopes = added.filter((name) => !isCovered(name))
  return scopes.length === 0 ? undefined : { name: 'KVX', url, scopes }
}

/** Unity may have changed the file since the plan was made. */
export async function writeManifest(folder: string, plan: ManifestPlan): Promise<void> {
  const path = join(folder, UNITY_MANIFEST_FILE)
  const present = parseUnityManifest(await readFile(path, 'utf8'))
  if (present.kind === 'failure') throw new Error(`${path} cannot be read any more: ${present.error.kind}`)
  const text = changedManifestText(present.value, plan)
  const { mode } = await stat(path)
  await replaceFile({ path, text, mode: mode & 0o777 })
}
