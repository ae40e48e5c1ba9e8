/** Values that people have typed in Unity, and that the game does not find any more: a field or a row has another name. */

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { listByRefHandlerName } from '#codegen/csharp-text/surface-names.ts'
import { guidInMeta } from '#codegen/emit/layout/meta-text.ts'
import { parseYamlString } from '#codegen/emit/unity-assets/yaml-text.ts'
import type { GeneratedFileEntry, LostSceneValue } from '#core/contract/unity-channels.ts'
import { readMeta } from './generated-folder.ts'
import type { OfferedTexts } from './managed-files.ts'
import { folderOf, type GeneratedFilesPlan, type PlannedFile } from './plan-files.ts'
import { classNameOf, usersOfScripts } from './script-references.ts'

/** A script that stays, with what the game does not find any more of that which scenes hold for it. */
export type OutdatedScript = {
  readonly path: string
  readonly guid: string
  /** Whole fields, or some of their values as scenes hold them, each with what it is called. */
  readonly fields: ReadonlyMap<string, 'all' | ReadonlyMap<string, string>>
}

/** Asked before anything is written: only the present files know what there was. */
export function* outdatedScripts(
  { root, changed, files }: GeneratedFilesPlan,
  textOf: OfferedTexts,
): Generator<undefined, readonly OutdatedScript[], void> {
  const found: OutdatedScript[] = []
  for (const file of changed) {
    yield
    if (file.text === undefined || file.text.keptIn !== undefined) continue
    const texts = { before: presentText(root, file), after: textOf(file.text.hash) ?? '' }
    if (file.path.endsWith('.cs')) {
      const kept = new Set(fieldsOf(texts.after))
      const gone = fieldsOf(texts.before).filter((name) => !kept.has(name))
      found.push({ path: file.path, guid: file.guid, fields: new Map(gone.map((name) => [name, 'all'])) })
    } else if (file.path.endsWith('.json')) {
      const manifests = { before: manifestOf(texts.before), after: manifestOf(texts.after) }
      if (manifests.before === undefined || manifests.after === undefined) continue
      const gone = goneValues(manifests.before, manifests.after)
      const folder = `${folderOf(file.path)}/`
      for (const { fileName: path, guid } of files.filter(({ fileName }) => fileName.startsWith(folder))) {
        const fields = path.endsWith('.cs') ? gone(classNameOf(path)) : undefined
        if (fields) found.push({ path, guid, fields })
      }
    }
  }
  return found.filter(({ fields }) => fields.size > 0)
}

const manifest = z.object({
  model: z.string(),
  handler: z.string(),
  keyValues: z.array(z.object({ fieldName: z.string(), values: z.array(z.string()) })),
  list: z
    .object({
      listHandler: z.string(),
      axes: z.array(z.object({ memberName: z.string(), value: z.number() })),
    })
    .optional(),
})

type Manifest = z.output<typeof manifest>

function manifestOf(text: string): Manifest | undefined {
  try {
    return manifest.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}

/** By the name of a class: rows and lists that its fields name, and that are no longer there. */
function goneValues(
  before: Manifest,
  { model, handler, keyValues, list }: Manifest,
): (className: string) => OutdatedScript['fields'] | undefined {
  const ids = goneIds(before.keyValues, keyValues)
  const present = new Set(list?.axes.map(({ value }) => value))
  const axes = (before.list?.axes ?? []).filter(({ value }) => !present.has(value))
  const ofLists = new Map([...ids, [AXIS_FIELD, new Map(axes.map((one) => [String(one.value), one.memberName]))]])
  const [listByRef = '', ending = ''] = listByRefHandlerName(model, ' ').split(' ')
  return (className) => {
    if (className === handler) return ids
    const isList = className === list?.listHandler || (className.startsWith(listByRef) && className.endsWith(ending))
    return isList ? ofLists : undefined
  }
}

/** Which list a component shows. */
const AXIS_FIELD = '_axis'

/** Ids that rows no longer have. Where no values are known now, nothing can be said. */
function goneIds(
  before: Manifest['keyValues'],
  after: Manifest['keyValues'],
): ReadonlyMap<string, ReadonlyMap<string, string>> {
  const present = new Map(after.map(({ fieldName, values }) => [fieldName, new Set(values)]))
  const gone = before.map(({ fieldName, values }): [string, ReadonlyMap<string, string>] => {
    const known = present.get(fieldName)
    return [fieldName, new Map(known && values.filter((value) => !known.has(value)).map((value) => [value, value]))]
  })
  return new Map(gone.filter(([, values]) => values.size > 0))
}

function presentText(root: string, { path, guid, earlier }: PlannedFile): string {
  const place = [...earlier, path].find((one) => readMeta(root, one)?.includes(guid))
  return place === undefined ? '' : readText(root, place)
}

/** Nothing where that fails: the code is worth more than what is told beside it. */
function readText(root: string, path: string): string {
  try {
    return readFileSync(join(root, path), 'utf8')
  } catch {
    return ''
  }
}

/** Also packages of strangers bring C#, so that no text may take long. */
const fieldsOf = (text: string): readonly string[] =>
  text.split(';').flatMap((statement) => {
    const [, declared] = /\[SerializeField\] private ([^=]*)/.exec(statement) ?? []
    return declared?.trim().split(/\s+/).at(-1) ?? []
  })

/** Unity keeps the values in a scene until somebody saves it. The generated files hold none of them. */
export function* lostSceneValues(
  root: string,
  scripts: readonly OutdatedScript[],
  generated: readonly GeneratedFileEntry[],
): Generator<undefined, readonly LostSceneValue[], void> {
  if (scripts.length === 0) return []
  const ignored = new Set(generated.map(({ fileName }) => fileName))
  const { users } = yield* usersOfScripts(root, scripts, ignored)
  const usersOfPrefabs = yield* prefabsWithUsers(root, users, ignored)
  const lost: LostSceneValue[] = []
  for (const script of scripts) {
    const className = classNameOf(script.path)
    const note = (asset: string, values: readonly FieldValue[]) =>
      lost.push(...values.map(({ field, value }) => ({ asset, className, field: shownName(field), value })))
    const direct = users.get(script.guid) ?? new Set()
    for (const asset of direct) {
      yield
      note(asset, valuesIn(readText(root, asset), script))
    }
    // Grows while it is gone through.
    const places = new Set(direct)
    for (const place of places) {
      const prefab = usersOfPrefabs.get(place)
      if (prefab === undefined || prefab.users.size === 0) continue
      const otherComponents = otherComponentsIn(readText(root, place), script)
      for (const asset of prefab.users) {
        yield
        places.add(asset)
        note(asset, changedValuesIn(readText(root, asset), { guid: prefab.guid, otherComponents }, script))
      }
    }
  }
  return lost
}

type UsedPrefab = { readonly guid: string; readonly users: ReadonlySet<string> }

/** Each level takes a search through all assets, and people nest far fewer. */
const MOST_LEVELS = 20

/** By path: the prefabs among the users, and those that are made of such prefabs or hold them. */
function* prefabsWithUsers(
  root: string,
  users: ReadonlyMap<string, ReadonlySet<string>>,
  ignored: ReadonlySet<string>,
): Generator<undefined, ReadonlyMap<string, UsedPrefab>, void> {
  const found = new Map<string, UsedPrefab>()
  let last = users
  for (let level = 0; last.size > 0 && level < MOST_LEVELS; level += 1) {
    const paths = new Set(Array.from(last.values(), (some) => [...some]).flat())
    const prefabs = [...paths].flatMap((path) => {
      const guid = path.endsWith('.prefab') && !found.has(path) ? guidInMeta(readMeta(root, path) ?? '') : undefined
      return guid === undefined ? [] : [{ path, guid }]
    })
    last = (yield* usersOfScripts(root, prefabs, ignored)).users
    for (const { path, guid } of prefabs) found.set(path, { guid, users: last.get(guid) ?? new Set() })
  }
  return found
}

type FieldValue = { readonly field: string; readonly value: string }

/** What a field holds in which nobody has entered anything. */
const EMPTY_VALUES: ReadonlySet<string> = new Set(['', '0', '{fileID: 0}', '[]'])

const isComponentOf = (text: string, { guid }: OutdatedScript): boolean =>
  text.includes(`m_Script: {fileID: 11500000, guid: ${guid}`)

const valuesIn = (text: string, script: OutdatedScript): readonly FieldValue[] =>
  text
    .split(/^--- /m)
    .filter((one) => isComponentOf(one, script))
    .flatMap((component) => Array.from(component.matchAll(/^ {2}(\w+): (.*)$/gm), fieldValue))
    .flatMap((one) => lostOf(script.fields, one))

/** Ids of the components of other scripts in a prefab. Those of prefabs inside it do not stand in its text. */
const otherComponentsIn = (text: string, script: OutdatedScript): ReadonlySet<string> =>
  new Set(
    text
      .split(/^--- /m)
      .flatMap((one) => (isComponentOf(one, script) ? [] : (/^!u!114 &(-?\d+)/.exec(one)?.[1] ?? []))),
  )

type CopiedPrefab = { readonly guid: string; readonly otherComponents: ReadonlySet<string> }

/** What a scene has changed in its copies of a prefab. Behind the GUID stands only a type, which keeps the search short. */
const changedValuesIn = (
  text: string,
  { guid, otherComponents }: CopiedPrefab,
  { fields }: OutdatedScript,
): readonly FieldValue[] =>
  Array.from(
    text.matchAll(
      new RegExp(`fileID: (-?\\d+),\\s+guid: ${guid},[^}]{0,99}\\}\\s+propertyPath: (\\w+)\\s+value: (.*)`, 'g'),
    ),
  ).flatMap(([, component = '', ...change]) =>
    otherComponents.has(component) ? [] : lostOf(fields, fieldValue(['', ...change])),
  )

const fieldValue = ([, field = '', value = '']: readonly string[]): FieldValue => ({
  field,
  value: parseYamlString(value.trim()),
})

/** As people know it: scenes hold lists as numbers. */
function lostOf(fields: OutdatedScript['fields'], { field, value }: FieldValue): readonly FieldValue[] {
  const gone = fields.get(field)
  if (gone === 'all') return EMPTY_VALUES.has(value) ? [] : [{ field, value }]
  const name = gone?.get(value)
  return name === undefined ? [] : [{ field, value: name }]
}

/** "_worldName" is "World Name" in Unity. */
const shownName = (field: string): string =>
  field
    .replace(/^_+/, '')
    .replace(/(?<=[a-z0-9])(?=[A-Z])/g, ' ')
    .replace(/^./, (letter) => letter.toUpperCase())
