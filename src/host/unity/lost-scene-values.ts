/** Values that people have typed in Unity, for fields of generated scripts that have another name now. */

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { guidInMeta } from '#codegen/emit/layout/meta-text.ts'
import type { LostSceneValue } from '#core/contract/unity-channels.ts'
import { readMeta } from './generated-folder.ts'
import type { OfferedTexts } from './managed-files.ts'
import type { GeneratedFilesPlan, PlannedFile } from './plan-files.ts'
import { classNameOf, usersOfScripts } from './script-references.ts'

/** A script that stays, and those of its fields that do not. */
export type ScriptWithLostFields = { readonly path: string; readonly guid: string; readonly fields: readonly string[] }

/** Asked before anything is written: only the present scripts know their fields. */
export function* scriptsWithLostFields(
  { root, changed }: GeneratedFilesPlan,
  textOf: OfferedTexts,
): Generator<undefined, readonly ScriptWithLostFields[], void> {
  const found: ScriptWithLostFields[] = []
  for (const file of changed) {
    yield
    if (!file.path.endsWith('.cs') || file.text === undefined || file.text.keptIn !== undefined) continue
    const present = presentText(root, file)
    if (present === undefined) continue
    const kept = new Set(fieldsOf(textOf(file.text.hash) ?? ''))
    const fields = fieldsOf(present).filter((name) => !kept.has(name))
    if (fields.length > 0) found.push({ path: file.path, guid: file.guid, fields })
  }
  return found
}

function presentText(root: string, { path, guid, earlier }: PlannedFile): string | undefined {
  const place = [...earlier, path].find((one) => readMeta(root, one)?.includes(guid))
  return place && readText(root, place)
}

/** Nothing where that fails: the code is worth more than what is told beside it. */
function readText(root: string, path: string): string {
  try {
    return readFileSync(join(root, path), 'utf8')
  } catch {
    return ''
  }
}

const fieldsOf = (text: string): readonly string[] =>
  Array.from(text.matchAll(/\[SerializeField\] private [^;=]*?(\w+)(?: =[^;]*)?;/g), ([, name = '']) => name)

/** Unity keeps the values in a scene until somebody saves it. */
export function* lostSceneValues(
  root: string,
  scripts: readonly ScriptWithLostFields[],
): Generator<undefined, readonly LostSceneValue[], void> {
  const { users } = yield* usersOfScripts(root, scripts)
  const prefabs = [...new Set(Array.from(users.values(), (paths) => [...paths]).flat())].flatMap((path) => {
    const guid = path.endsWith('.prefab') ? guidInMeta(readMeta(root, path) ?? '') : undefined
    return guid === undefined ? [] : [{ path, guid }]
  })
  const usersOfPrefabs = (yield* usersOfScripts(root, prefabs)).users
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
    for (const prefab of prefabs.filter(({ path }) => direct.has(path))) {
      for (const asset of usersOfPrefabs.get(prefab.guid) ?? []) {
        yield
        note(asset, changedValuesIn(readText(root, asset), prefab.guid, script))
      }
    }
  }
  return lost
}

type FieldValue = { readonly field: string; readonly value: string }

/** What a field holds in which nobody has entered anything. */
const EMPTY_VALUES: ReadonlySet<string> = new Set(['', '0', '{fileID: 0}', '[]'])

function valuesIn(text: string, { guid, fields }: ScriptWithLostFields): readonly FieldValue[] {
  const components = text.split(/^--- /m).filter((one) => one.includes(`m_Script: {fileID: 11500000, guid: ${guid}`))
  return components.flatMap((component) =>
    fields
      .map((field) => ({ field, value: new RegExp(`^  ${field}: (.*)$`, 'm').exec(component)?.[1]?.trim() ?? '' }))
      .filter(({ value }) => !EMPTY_VALUES.has(value)),
  )
}

/** What a scene has changed in its copies of a prefab. */
const changedValuesIn = (text: string, prefab: string, { fields }: ScriptWithLostFields): readonly FieldValue[] =>
  Array.from(
    text.matchAll(new RegExp(`guid: ${prefab},[^}]*\\}\\s+propertyPath: (\\w+)\\s+value: (.*)`, 'g')),
    ([, field = '', value = '']) => ({ field, value: value.trim() }),
  ).filter(({ field, value }) => fields.includes(field) && !EMPTY_VALUES.has(value))

/** "_worldName" is "World Name" in Unity. */
const shownName = (field: string): string =>
  field
    .replace(/^_+/, '')
    .replace(/(?<=[a-z0-9])(?=[A-Z])/g, ' ')
    .replace(/^./, (letter) => letter.toUpperCase())
