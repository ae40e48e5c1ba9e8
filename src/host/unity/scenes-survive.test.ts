/*
 * Generates code for small projects, writes it into a temporary Unity folder, then changes the
 * project and updates the folder again, to check what scenes still find. GUIDs are the measure:
 * textsByGuid and guidOf read them back from disk, and after an edit the same GUID must lead to
 * the matching script or asset. Where a link or a value cannot survive, hand-written scenes and
 * prefabs hold it and the reply must name it. The tests note GUIDs after a first update and before
 * the edit, since the edit may change the names by which a file is found.
 */
import { mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { generatedTextHash } from '#codegen/emit/layout/file-layout.ts'
import { guidInMeta, withGuid } from '#codegen/emit/layout/meta-text.ts'
import { executeGeneration } from '#codegen/emit/run/generation-run.ts'
import type { GeneratedFilesReply } from '#core/contract/unity-channels.ts'
import { EditablePackage } from '#core/model/packages/editable-package.ts'
import { editProjectPackage } from '#core/model/project/edits/project-package-edits.ts'
import { renameLocalPackage } from '#core/model/project/edits/project-revisions.ts'
import type { Project } from '#core/model/project/project.ts'
import { emptyUiComponentItem } from '#core/model/ui-components/component-item.ts'
import { DomainTypeId, DomainTypeInstanceId, PackageId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { buildPackages, buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { namedResource } from '#fixtures/short-form/resources.ts'
import { type UpdateConsequences, type UpdateQuestions, updateGeneratedFolder } from './update-folder.ts'

/**
 * Root of the Unity project of the running test. The helpers below read it when they are called,
 * so they work only inside a test, after the hook has set it.
 */
let folder = ''
beforeEach(() => {
  // The temporary directory may itself lie behind a symbolic link, as on macOS. Resolving it first
  // gives the folder one spelling without links.
  folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'varn-unity-')))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * A failed generation throws, because no test here expects one, while a refusal by the folder
 * comes back as a reply. Tests that expect a refusal therefore call this and not update.
 */
async function write(project: Project, questions?: UpdateQuestions): Promise<GeneratedFilesReply> {
  const outcome = executeGeneration({ project, catalog: realCatalog, syntax, templateParser: undefined })
  if (outcome.kind === 'failure') throw new Error(JSON.stringify(outcome.error))
  const texts = new Map<string, string>()
  // The update gets hashes in place of contents and asks for a text through textOf. Two files with
  // equal content share one entry in the map, which does no harm since the hash stands for the
  // same text.
  const files = outcome.artifacts.managedFiles.map(({ fileName, guid, file: { content } }) => {
    const hash = generatedTextHash(content)
    texts.set(hash, content)
    return { fileName, guid, hash }
  })
  return updateGeneratedFolder({ folder, files, textOf: (hash) => texts.get(hash), ...(questions && { questions }) })
}

/**
 * Fails the test at once when the folder refuses, so later steps do not examine a folder that was
 * never updated. The reply is handed on for tests that look at what it tells.
 */
async function update(project: Project, questions?: UpdateQuestions): Promise<GeneratedFilesReply> {
  const reply = await write(project, questions)
  expect(reply).toMatchObject({ kind: 'success' })
  return reply
}

/** What a scene finds behind its GUIDs. */
function textsByGuid(): ReadonlyMap<string, string> {
  const root = join(folder, 'Assets/VarnGenerated')
  // Asks for an extension before ".meta": "Hero.cs.meta" passes, "game.meta" does not. The latter
  // stands beside a folder, which could not be read as a text below.
  const metas = readdirSync(root, { recursive: true, encoding: 'utf8' }).filter((name) => /\.\w+\.meta$/.test(name))
  return new Map(
    metas.map((name) => [
      guidInMeta(readFileSync(join(root, name), 'utf8')) ?? '',
      readFileSync(join(root, name.replace(/\.meta$/, '')), 'utf8'),
    ]),
  )
}

/**
 * Finds a file by its content, because its path may change with the names in the project. Exactly
 * one file has to match: a second one fails at the check of the others, and none fails at the end.
 * Marks often end in a space so that a longer class name does not match as well.
 */
const guidOf = (mark: RegExp): string => {
  const [found, ...others] = Array.from(textsByGuid()).filter(([, text]) => mark.test(text))
  expect(others).toEqual([])
  return found?.[0] ?? expect.unreachable(`No file holds ${mark}`)
}

/** A component that shows the title. */
const shownBy = (componentClassName: string) => ({
  Guild: [
    {
      ...emptyUiComponentItem('label', UiComponentItemId.trusted('item_title')),
      componentClassName,
      source: { kind: 'property', propertyId: 'prop_title' },
    },
  ],
})

/**
 * Two rows, so that a test can rename "red" while "blue" keeps its id and shows that unchanged
 * rows are left out of the reply.
 */
const GAME: ShortProject[string] = {
  types: { Guild: { properties: { title: { type: 'string', bindingHint: 'assetDelivery' } } } },
  rows: { Guild: { red: { title: 'Red' }, blue: { title: 'Blue' } } },
  components: shownBy('Title'),
}
const id = PackageId.trusted

/**
 * Changes the name and leaves the type id alone. Since the type is looked up by that id, calls can
 * follow each other: "Clan" and then "Band" both reach dt_Guild.
 */
const withTypeCalled = (project: Project, name: string, typeId = 'dt_Guild', packageId = 'social') =>
  editProjectPackage(project, id(packageId), (pkg) => {
    const type = pkg.domainTypes.get(DomainTypeId.trusted(typeId))
    // Covers a missing type as well as one of another kind, and narrows the type for the update
    // below.
    if (type?.kind !== 'local') throw new Error('the package declares the type')
    return EditablePackage.updateDomainType(pkg, { ...type, name: DomainTypeName.trusted(name) })
  })

/**
 * Looks for the row "red" in the package "social", so it works once per project and only while the
 * package still has that id. A second call would find no such row and throw.
 */
const withRowCalled = (project: Project, name: string) =>
  editProjectPackage(project, id('social'), (pkg) => {
    const row = pkg.authoredInstances.toArray().find((one) => one.id === 'red')
    if (row === undefined) throw new Error('the type has rows')
    const rows = [{ ...row, id: DomainTypeInstanceId.trusted(name) }]
    return Result.success(EditablePackage.restoreInstanceRows(pkg, { rows, removed: [], overlays: [] }))
  })

// Each case gives the edit and what must then stand behind the old GUIDs of the entry script and
// of the row's asset. The last two cases ignore the project they are handed and build another, so
// nothing but the folder links the two runs.
test.each<[string, (project: Project) => Project, RegExp, RegExp]>([
  [
    'the type',
    (project) => Result.unwrap(withTypeCalled(project, 'Clan')),
    /class ClanEntry /,
    /_rawInstanceId: red$/m,
  ],
  ['the row', (project) => Result.unwrap(withRowCalled(project, 'crimson')), /class GuildEntry /, /Id: crimson$/m],
  [
    'the package',
    (project) => Result.unwrap(renameLocalPackage(project, id('social'), id('a-guilds'))),
    /class GuildEntry /,
    /_rawInstanceId: red$/m,
  ],
  [
    'the UI component',
    () => buildProject({ social: { ...GAME, components: shownBy('Headline') } }, 'Game'),
    /class GuildEntry /,
    /_rawInstanceId: red$/m,
  ],
  [
    'nothing, but a package came in front',
    () => buildProject({ another: { types: { Hero: {} } }, social: GAME }, 'Game'),
    /class GuildEntry /,
    /_rawInstanceId: red$/m,
  ],
])('a scene keeps its scripts and assets when %s has another name', async (_, edit, classText, assetText) => {
  const project = buildProject({ social: GAME }, 'Game')
  await update(project)
  // Noted before the edit: after it, "class GuildEntry " may match nothing, as when the type is
  // called "Clan".
  const runtime = guidOf(/class KvxHolderRuntimeContextProvider/)
  const entry = guidOf(/class GuildEntry /)
  const asset = guidOf(/_rawInstanceId: red$/m)
  const component = guidOf(/class GuildTitle /)
  await update(edit(project))
  const texts = textsByGuid()
  expect(texts.get(runtime)).toMatch(/class KvxHolderRuntimeContextProvider/)
  expect(texts.get(entry)).toMatch(classText)
  expect(texts.get(asset)).toMatch(assetText)
  // The class name joins the type and the component, so renaming the type gives ClanTitle and
  // renaming the component gives GuildHeadline. The other cases leave GuildTitle.
  expect(texts.get(component)).toMatch(/class (GuildTitle|ClanTitle|GuildHeadline) /)
  // The asset itself names its script by GUID. Keeping both files' GUIDs would not help if this
  // link inside the asset pointed elsewhere.
  expect(texts.get(asset)).toContain(`guid: ${entry}, type: 3`)
})

test('a scene keeps them through all of these, one after the other', async () => {
  const [first] = buildPackages({ 'a-first': { types: { Hero: {} }, rows: { Hero: { red: {} } } } })
  // The order matters. Edits of types and rows look for the package "social", so they come before
  // it is renamed, and the last step starts from the id that the step before it has given.
  const steps: readonly ((project: Project) => Result<Project, unknown>)[] = [
    (project) => withTypeCalled(project, 'Clan'),
    (project) => withRowCalled(project, 'crimson'),
    (project) => (first ? project.withAddedPackage(first) : expect.unreachable()),
    (project) => withTypeCalled(project, 'Band'),
    (project) => renameLocalPackage(project, id('social'), id('zz-social')),
    (project) => renameLocalPackage(project, id('zz-social'), id('editor')),
  ]
  let project = buildProject({ social: GAME }, 'Game')
  await update(project)
  // Taken while the project has one package. Once "a-first" is there, its row "red" and its own
  // handler match these marks too, and guidOf would fail on the second match.
  const scene = [/class KvxLocale/, /class \w+Handler : /, /class \w+Title /, /: (red|crimson)$/m].map((mark) => ({
    mark,
    guid: guidOf(mark),
  }))
  for (const step of steps) {
    project = Result.unwrap(step(project))
    await update(project)
    const texts = textsByGuid()
    // Checked after each step, so that a GUID lost on the way and regained later does not go
    // unnoticed.
    for (const { mark, guid } of scene) expect(texts.get(guid)).toMatch(mark)
  }
  // Names without a dot are the folders. Those of "social" and "zz-social" must be gone, and the
  // package "editor" lies in "editor-package": Unity treats a folder called Editor as code for the
  // editor alone.
  expect(readdirSync(join(folder, 'Assets/VarnGenerated')).filter((name) => !name.includes('.'))).toEqual([
    'Runtime',
    'a-first',
    'editor-package',
  ])
})

/**
 * One component as Unity saves it, tied to its script by GUID alone. The values are appended as
 * they are, so each needs its indentation and line end. The id must differ between components of
 * one file, since overrides aim at it.
 */
const component = (script: string, values: string, id = 1) =>
  `--- !u!114 &${id}\nMonoBehaviour:\n  m_Script: {fileID: 11500000, guid: ${script}, type: 3}\n${values}`

/**
 * The first line marks the file as text; the search in script-references.ts counts a scene or
 * prefab without it as unread. Parts are joined with nothing between them, so each has to end its
 * own last line.
 */
const writeAsset = (name: string, ...parts: readonly string[]) =>
  writeFileSync(join(folder, 'Assets', name), `%YAML 1.1\n${parts.join('')}`)

test('values that scenes hold for a key are told of when the key has another name', async () => {
  // The parameter is the name of one key property, while "size" stays. Going from "color" to "hue"
  // thus takes away one field of the handler and keeps the other.
  const gems = (color: string) =>
    buildProject({
      game: { types: { Gem: { properties: { [color]: 'string', size: 'int32' }, key: ['size', color] } } },
    })
  await update(gems('color'))
  const handler = guidOf(/class GemHandler : /)
  const [prefab, other, variant] = ['a'.repeat(32), 'b'.repeat(32), 'c'.repeat(32)]
  // A value that a scene overrides in a prefab. It names the prefab and not the script, and the
  // reference breaks across two lines, so a search line by line would not see it whole.
  const changed = (source: string, value: string) =>
    `    - target: {fileID: 5, guid: ${source},\n        type: 3}\n      propertyPath: _color\n      value: ${value}\n`
  writeAsset('Gem.prefab', component(handler, '  _color: \n'))
  writeFileSync(join(folder, 'Assets/Gem.prefab.meta'), `fileFormatVersion: 2\nguid: ${prefab}\n`)
  // A prefab made from Gem.prefab. An override aimed at it reaches the handler in two steps: from
  // the variant to its source, and from there to the script.
  writeAsset('Large Gem.prefab', `  m_SourcePrefab: {fileID: 100100000, guid: ${prefab}, type: 3}\n`)
  writeFileSync(join(folder, 'Assets/Large Gem.prefab.meta'), `fileFormatVersion: 2\nguid: ${variant}\n`)
  // Four holders of a color: the handler itself, a foreign script, an override of the prefab and
  // one of its variant. "blue" belongs to the foreign script and must not be reported, nor the
  // size, whose field remains.
  writeAsset(
    'Main.unity',
    component(handler, '  _color: dark red\n  _size: 3\n'),
    component(other, '  _color: blue\n'),
    changed(prefab, 'green'),
    changed(variant, '"\\u9752"'),
  )
  // With unchanged names nothing is lost, and the reply then lacks the property instead of holding
  // an empty list.
  expect(await update(gems('color'))).not.toHaveProperty('lostSceneValues')
  const lost = { asset: 'Assets/Main.unity', className: 'GemHandler', field: 'Color' }
  expect(await update(gems('hue'))).toMatchObject({
    lostSceneValues: [
      { ...lost, value: 'dark red' },
      { ...lost, value: 'green' },
      { ...lost, value: '青' },
    ],
  })
})

test('a scene that shows a row is told of when the row has another id', async () => {
  const project = buildProject({ social: GAME }, 'Game')
  await update(project)
  const handler = guidOf(/class GuildHandler : /)
  writeAsset('Main.unity', component(handler, '  _id: red\n'), component(handler, '  _id: blue\n'))
  // The list has to match in length, so the component that shows "blue" must not appear: its row
  // still exists.
  expect(await update(Result.unwrap(withRowCalled(project, 'crimson')))).toMatchObject({
    lostSceneValues: [{ asset: 'Assets/Main.unity', className: 'GuildHandler', field: 'Id', value: 'red' }],
  })
})

test('what a scene has changed in a prefab is told of the component that has the field', async () => {
  const clans = { types: { Clan: {} }, rows: { Clan: { red: {} } } }
  const project = buildProject({ social: GAME, war: clans }, 'Game')
  await update(project)
  const prefab = 'a'.repeat(32)
  const [guild, clan] = [guidOf(/class GuildHandler : /), guidOf(/class ClanHandler : /)]
  // Both components have a field of the same name, so the id within the prefab has to tell them
  // apart: 7 is the guild, 8 the clan.
  writeAsset('Badge.prefab', component(guild, '  _id: \n', 7), component(clan, '  _id: \n', 8))
  writeFileSync(join(folder, 'Assets/Badge.prefab.meta'), `fileFormatVersion: 2\nguid: ${prefab}\n`)
  const changed = (id: number, value: string) =>
    `    - target: {fileID: ${id}, guid: ${prefab},\n        type: 3}\n      propertyPath: _id\n      value: ${value}\n`
  // Both scenes set "red", but the rename concerns "social" alone. The override on 8 still finds
  // the clan's row, so War.unity stays out of the reply; the one on 7 has lost its guild.
  writeAsset('War.unity', changed(8, 'red'))
  writeAsset('Peace.unity', changed(7, 'red'))
  const reply = await update(Result.unwrap(withRowCalled(project, 'crimson')))
  expect(reply).toMatchObject({ lostSceneValues: [{ asset: 'Assets/Peace.unity', className: 'GuildHandler' }] })
})

test.each<[string, (prefab: string) => void]>([
  [
    'scenes that name a prefab without end',
    (prefab) => writeAsset('Endless.unity', `{fileID: 1, guid: ${prefab}, `.repeat(40_000)),
  ],
  [
    'a thousand prefabs, each made of the one before',
    (prefab) => {
      // Makes a chain that starts at Badge.prefab, each link naming the GUID before it. The
      // padding gives distinct GUIDs of 32 characters: count 7 becomes thirty-one times "b" and
      // then "7".
      let source = prefab
      for (let count = 0; count < 1000; count += 1) {
        const guid = String(count).padStart(32, 'b')
        writeAsset(`${count}.prefab`, `  m_SourcePrefab: {fileID: 1, guid: ${source}, type: 3}\n`)
        writeFileSync(join(folder, `Assets/${count}.prefab.meta`), `fileFormatVersion: 2\nguid: ${guid}\n`)
        source = guid
      }
    },
  ],
])('%s hold up no update', async (_, writeAssets) => {
  const project = buildProject({ social: GAME }, 'Game')
  await update(project)
  const prefab = 'a'.repeat(32)
  writeAsset('Badge.prefab', component(guidOf(/class GuildHandler : /), '  _id: \n'))
  writeFileSync(join(folder, 'Assets/Badge.prefab.meta'), `fileFormatVersion: 2\nguid: ${prefab}\n`)
  writeAssets(prefab)
  // Started after the assets are written and the first update is done, so the time covers just the
  // update that has to search them.
  const start = performance.now()
  await update(Result.unwrap(withRowCalled(project, 'crimson')))
  // A search that starts anew at each of them takes half a minute or more.
  expect(performance.now() - start).toBeLessThan(10_000)
})

test('a scene is told of a renamed row also when a copy of its package has come in front', async () => {
  await update(buildProject({ social: GAME }, 'Game'))
  const handler = guidOf(/class GuildHandler : /)
  writeAsset('Main.unity', component(handler, '  _id: red\n'))
  const copies = buildProject({ clubs: { ...GAME, components: {} }, social: GAME }, 'Game')
  // The copy's type gets another name so that a single file holds "class GuildHandler : ", as
  // guidOf demands. The row is then renamed in "social", not in the copy.
  const renamed = Result.unwrap(withTypeCalled(copies, 'Club', 'dt_Guild', 'clubs'))
  expect(await update(Result.unwrap(withRowCalled(renamed, 'crimson')))).toMatchObject({
    lostSceneValues: [{ asset: 'Assets/Main.unity', className: 'GuildHandler', value: 'red' }],
  })
  // The original keeps its GUID although the copy, with the same type id, comes first in the
  // project.
  expect(guidOf(/class GuildHandler : /)).toBe(handler)
})

test('a scene that uses a type is told of when it goes, and another type gets its name', async () => {
  await update(buildProject({ social: { types: { Guild: {}, Clan: {} } } }))
  writeAsset('Main.unity', component(guidOf(/class GuildHandler : /), ''))
  const clans = buildProject({ social: { types: { Clan: {} } } })
  // A GuildHandler exists again after this update, but it belongs to dt_Clan. An equal class name
  // must not hide that the script the scene used is gone.
  expect(await update(Result.unwrap(withTypeCalled(clans, 'Guild', 'dt_Clan')))).toMatchObject({
    removedScriptReferences: { scripts: [{ className: 'GuildHandler', referencedBy: ['Assets/Main.unity'] }] },
  })
})

test('a scene whose list is gone is told of with the name of the list', async () => {
  // Gives each name a namespace and a model mounted on Hero, and so one list of heroes per name.
  // Leaving out a name on the next call removes its list.
  const lists = (...names: readonly string[]) => {
    const masterData = names.flatMap((name) => [
      [name, namedResource('stamina/Namespace', name)] as const,
      [
        `${name}Models`,
        {
          model: 'stamina/StaminaModel',
          parent: name,
          mount: 'Hero',
          bindings: { name: 'Hero.id', recoverIntervalMinutes: 'static 1', initialCapacity: 'static 1' },
        },
      ] as const,
    ])
    const types = { Hero: { properties: { home: 'ref Realm' } }, Realm: {} }
    return buildProject({ game: { types, masterData: Object.fromEntries(masterData) } }, 'Game')
  }
  await update(lists('days', 'nights'))
  // The numbers that scenes store for the lists are read from the generated manifest, so the test
  // does not depend on how they are chosen.
  const manifest = JSON.parse(readFileSync(join(folder, 'Assets/VarnGenerated/game/Hero.components.json'), 'utf8'))
  const shown = manifest.list.axes.map((axis: { memberName: string; value: number }) => axis)
  expect(shown).toHaveLength(2)
  const fields = (index: number) => `  _axis: ${shown[index].value}\n`
  // The first component shows "days" and must stay unmentioned when "nights" goes. The other two
  // hold the number of "nights", and the reply has to give the name of that list, since the number
  // alone would tell nobody anything.
  writeAsset(
    'Main.unity',
    component(guidOf(/class HeroListHandler : /), fields(0)),
    component(guidOf(/class HeroListHandler : /), fields(1)),
    component(guidOf(/class HeroListByHomeHandler : /), fields(1)),
  )
  expect(await update(lists('days', 'nights'))).not.toHaveProperty('lostSceneValues')
  const lost = { asset: 'Assets/Main.unity', field: 'Axis', value: 'NightsStaminaModelMasterData' }
  expect(await update(lists('days'))).toMatchObject({
    lostSceneValues: [
      { ...lost, className: 'HeroListHandler' },
      { ...lost, className: 'HeroListByHomeHandler' },
    ],
  })
})

const HEROES = { types: { Hero: {} } }
const [HANDLER, FOREIGN] = ['Assets/VarnGenerated/game/HeroHandler.cs', 'c'.repeat(32)]

/** As a Unity project gets the scripts when nobody has committed what stands beside them. */
function renewMetas(): void {
  const root = join(folder, 'Assets/VarnGenerated/game')
  for (const [index, name] of readdirSync(root)
    .filter((one) => one.endsWith('.cs.meta'))
    .entries()) {
    // HeroHandler gets a GUID that the tests know, so a scene can refer to it. The others are
    // numbered by their place in hexadecimal, which keeps them distinct: place 10 ends in "a".
    const guid = name === 'HeroHandler.cs.meta' ? FOREIGN : index.toString(16).padStart(32, '0')
    writeFileSync(join(root, name), withGuid(readFileSync(join(root, name), 'utf8'), guid))
  }
}

/**
 * Collects what the update asks. The questions object keeps hold of this one array, so the hook
 * below empties it instead of replacing it.
 */
const asked: UpdateConsequences[] = []
const questions: UpdateQuestions = {
  isNeeded: false,
  async agreesTo(consequences) {
    asked.push(consequences)
    return true
  },
}
beforeEach(() => {
  asked.length = 0
})

test('a scene gets a script back that it knows by a GUID of Unity, and nobody is asked for others', async () => {
  const project = buildProject({ game: HEROES }, 'Game')
  await update(project)
  // Read before the metas are renewed, because afterwards the same file answers with the foreign
  // GUID.
  const own = guidOf(/class HeroHandler : /)
  renewMetas()
  const reply = await update(project, questions)
  expect(reply).toMatchObject({ renewedMetas: { count: expect.any(Number), replacedGuids: [] } })
  expect(asked).toEqual([])

  // The update above has put the generator's GUIDs back, so they must be replaced once more. This
  // time a scene names one of them, and that alone makes the difference between no question and
  // one.
  renewMetas()
  writeAsset('Main.unity', component(FOREIGN, ''))
  const replaced = { file: HANDLER, from: FOREIGN, to: own, referencedBy: ['Assets/Main.unity'] }
  expect(await update(project, questions)).toMatchObject({ renewedMetas: { replacedGuids: [replaced] } })
  expect(asked).toMatchObject([{ replacedGuids: [replaced], removedFiles: [] }])
  expect(guidOf(/class HeroHandler : /)).toBe(own)
  // The folder is in order by now, so a further run has no meta to renew.
  expect(await update(project, questions)).not.toHaveProperty('renewedMetas')
})

test('generated files that differ and have lost their GUIDs are named as such, and stay as they are', async () => {
  await update(buildProject({ game: HEROES }, 'Game'))
  const own = guidOf(/class HeroHandler : /)
  renewMetas()
  writeAsset('Main.unity', component(FOREIGN, ''))
  const before = textsByGuid()
  const types = { Hero: { properties: { size: 'int32' } } }
  // The added property and the other project name make the new texts differ from those on disk.
  // With neither a known GUID nor the same text, the files count as being in the way.
  const reply = await write(buildProject({ game: { types } }, 'Other'))
  expect(reply).toMatchObject({
    kind: 'refused',
    refusal: {
      kind: 'filesInTheWay',
      files: [],
      generated: expect.arrayContaining([HANDLER]),
      replacedGuids: [{ file: HANDLER, from: FOREIGN, to: own, referencedBy: ['Assets/Main.unity'] }],
    },
  })
  // A refusal must leave the folder untouched, foreign GUIDs included, so that scenes find what
  // they found before.
  expect(textsByGuid()).toEqual(before)
})

/** The package "social", and copies of it with a type of another name, as for the next season. */
function withCopies(copies: Readonly<Record<string, string>>): Project {
  // Keys are package ids and values are type names. The packages are alike down to the type id
  // dt_Guild and differ in the name given to it below.
  const social = { types: { Guild: {} } }
  const project = buildProject(Object.fromEntries(Object.keys(copies).map((packageId) => [packageId, social])))
  return Object.entries(copies).reduce((edited, [packageId, name]) => {
    const renamed = editProjectPackage(edited, id(packageId), (pkg) => {
      const type = pkg.domainTypes.get(DomainTypeId.trusted('dt_Guild'))
      if (type?.kind !== 'local') throw new Error('the package declares the type')
      return EditablePackage.updateDomainType(pkg, { ...type, name: DomainTypeName.trusted(name) })
    })
    return Result.unwrap(renamed)
  }, project)
}

// Each case has the packages before and after, and the type whose handler the scene uses. Both
// projects are built separately, so the update learns nothing of a rename: in the third case
// "social" is simply gone and "x" is there with the same type.
test.each<[string, readonly Readonly<Record<string, string>>[], string]>([
  ['comes before its original', [{ social: 'Guild' }, { clubs: 'Club', social: 'Guild' }], 'Guild'],
  ['stays without its original', [{ social: 'Guild', teams: 'Team' }, { teams: 'Team' }], 'Team'],
  [
    'stays in front of its renamed original',
    [
      { social: 'Guild', teams: 'Team' },
      { teams: 'Team', x: 'Guild' },
    ],
    'Guild',
  ],
  [
    'gets another type name',
    [
      { social: 'Guild', teams: 'Team' },
      { social: 'Guild', teams: 'Crew' },
    ],
    'Team',
  ],
])('a scene keeps its scripts when the copy of a package %s', async (_, [before = {}, after = {}], name) => {
  await update(withCopies(before))
  const handler = guidOf(new RegExp(`class ${name}Handler : `))
  // Twice, since the folder then holds what the first run has kept.
  for (const copies of [after, after]) await update(withCopies(copies))
  // Where the type name still exists, the GUID must lead to its handler. In the last case "Team"
  // is gone, and the script goes on as that of "Crew".
  const expected = Object.values(after).includes(name) ? name : 'Crew'
  expect(textsByGuid().get(handler)).toContain(`class ${expected}Handler : `)
})
