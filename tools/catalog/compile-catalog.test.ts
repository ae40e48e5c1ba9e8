/*
 * Runs the catalog compiler on a small service of doors that is kept in strings. One test compiles
 * it whole, and the tables then damage one spot at a time and expect a problem that names the
 * right file, and for service sources the right line. The remaining tests start the command line
 * as a process and write compiled files to a temporary folder. The cases find their spot by exact
 * wording, so an edit to `DOORS`, `SHUT` or `BIND` can silently move a case to another line.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findStaleFiles, writeCatalog } from './catalog-folders.ts'
import { compileCatalog } from './compile-catalog.ts'
import { formatProblem } from './problem.ts'

/**
 * The service leans on these entries: `Namespace` has no title of its own there, the value `on`
 * has no label, and the property `name` has no text.
 */
const COMMON = `
[models]
Namespace | Namespace | ネームスペース | 네임스페이스
[fields]
userId | User ID | ユーザーID | 사용자 ID
[properties]
name | {model} name | {model}名 | {model} 이름
> How the game calls it. | ゲームでの呼び名です。 | 게임에서 부르는 이름입니다.
[parameters]
namespaceName | Namespace name | ネームスペース名 | 네임스페이스 이름
[values]
on | On | オン | 켜짐
[names]
AWS
`
/**
 * `{service}` is replaced by the including service, so the type of `target` becomes `doors::Door`.
 */
const SETTINGS = `
* LogSetting | Log settings | ログ設定 | 로그 설정
 target {service}::Door | Door to watch | 見張るドア | 감시할 문
`
/**
 * The line `.speed` gives a text to fields of that name in this service, which is why the property
 * `speed` carries none. Other fields lack a text on purpose too, so that the common texts and the
 * titles made from types are exercised.
 */
const DOORS = `
 .speed | Speed of the hinge | 蝶番の速さ | 경첩의 속도

 * Namespace
  keys: namespaceName=name
  name string required

* Door in Namespace master listable | Door | ドア | 문  # of a house
  > Opens and closes. | 開閉します。 | 열리고 닫힙니다.
  parentKeys: namespaceName=name
  keys: doorName=name number:int64
  name string required
  number int64 required | House number | 番地 | 번지
  speed int32 default 3
  mode string default "on" | Mode | モード | 모드
   = on
   = off | Off | オフ | 꺼짐
  neighbor key::Door when \`{mode} == "on"\` | Next door | 隣のドア | 옆 문
  doors []doors::Door

 include: LogSetting

 * KvxDoors:OpenByUserId consume Door | Open a door | ドアを開ける | 문 열기
  namespaceName string required
  doorName key::Door required
`

/**
 * `files` is spread last, so a test can add a file or replace one of the defaults by using its
 * path.
 */
const compile = (doors: string, files: Record<string, string> = {}) =>
  compileCatalog(
    new Map(
      Object.entries({
        'common.txt': COMMON,
        'settings.txt': SETTINGS,
        'fixed/services.json': JSON.stringify({
          doors: { name: 'Doors', root: 'doors:Namespace', selectorVisibility: true },
        }),
        'services/doors.txt': doors,
        ...files,
      }),
    ),
  )

test('a service compiles into its models and actions, each with its texts', () => {
  const { files, problems } = compile(DOORS)
  // A file that was not compiled is read as an empty string, on which `JSON.parse` throws, so the
  // test fails at once.
  const read = (path: string) => JSON.parse(files.get(path) ?? '')
  const models = read('doors/models.json')
  const { speed, mode, neighbor, doors, name } = models.Door.properties

  expect(problems).toEqual([])
  // The fixed file comes first and without its `fixed/` prefix, followed by the compiled ones. The
  // manifest is not among them, since it is made when the catalog is written.
  expect([...files.keys()]).toEqual([
    'services.json',
    'doors/models.json',
    'doors/actions.json',
    'doors/transactions.json',
  ])
  expect(Object.keys(models)).toEqual(['Namespace', 'Door', 'LogSetting'])
  expect(models.Door).toMatchObject({
    description: { ja: 'ドア\n\n開閉します。', en: 'Door\n\nOpens and closes.', ko: '문\n\n열리고 닫힙니다.' },
    parent: 'Namespace',
    isMasterData: true,
    isUserData: false,
    listable: true,
    parentKeys: [{ external_name: 'namespaceName', field_name: 'name', type: 'string' }],
    keys: [
      { external_name: 'doorName', field_name: 'name', type: 'string' },
      { external_name: 'number', field_name: 'number', type: 'int64' },
    ],
  })
  // The common title `{model} 이름` with the model title `문` gives `문 이름`; the explanation follows
  // after a blank line.
  expect(name.description.ko).toBe('문 이름\n\n게임에서 부르는 이름입니다.')
  expect(speed).toEqual({
    type: 'int32',
    description: { ja: '蝶番の速さ', en: 'Speed of the hinge', ko: '경첩의 속도' },
    required: false,
    default: 3,
    condition: null,
  })
  // `on` gets its label from the common values, `off` from its own line.
  expect(mode.values).toEqual({ on: { ja: 'オン', en: 'On', ko: '켜짐' }, off: { ja: 'オフ', en: 'Off', ko: '꺼짐' } })
  expect(neighbor.condition).toBe('{mode} == "on"')
  // Neither the service nor the common texts know `doors`, so the title is made from its type:
  // `[]doors::Door` fills `{model} list` with `Door`.
  expect(doors.description.en).toBe('Door list')
  expect(models.LogSetting.properties.target.type).toBe('doors::Door')
  // The only action is of the category consume and goes to the transactions, yet the file of
  // operation actions is still written, as an empty object.
  expect(read('doors/actions.json')).toEqual({})
  expect(read('doors/transactions.json')['KvxDoors:OpenByUserId']).toMatchObject({
    category: 'consume',
    model: 'Door',
    parameters: { doorName: { type: 'key::Door', description: { en: 'Door name' }, required: true } },
  })
})

// A row holds the name of the case, the text to look for, its replacement and the start of the
// expected message. The first occurrence in `DOORS` is the one replaced, so the text must be long
// enough to hit the intended line. A replacement may add lines only below the line that is
// expected to be named.
test.each([
  ['lacks a text', ' | Open a door | ドアを開ける | 문 열기', '', 'the action KvxDoors:OpenByUserId needs a title'],
  ['is a model without a title', ' | Door | ドア | 문', '', 'the model Door needs a title'],
  ['is a property without a text', ' | Next door | 隣のドア | 옆 문', '', 'Door.neighbor needs a text'],
  ['is a value without a label', ' | Off | オフ | 꺼짐', '', 'the value off of Door.mode needs a label'],
  ['lacks an explanation', '# of a house\n  >', '\n#', 'the master data model Door needs an explanation'],
  ['lacks a language', ' | 옆 문', '', 'needs the texts "en | ja | ko", has 2'],
  ['reads in the wrong language', '모드', 'Mode', 'ko: "Mode" is not written in that language'],
  ['repeats its name', 'Next door', 'neighbor', 'en: "neighbor" only repeats the name neighbor'],
  ['reads like another', 'Mode', 'Next door', 'Door.mode reads like neighbor'],
  ['has a placeholder', 'Next door', 'TODO', 'en: placeholder, identifier, link or stray blank in "TODO"'],
  ['has a full stop after a title', 'Next door', 'Next door.', 'en: a title or label has no closing full stop'],
  [
    'has an example that cannot be copied',
    '# of a house\n  > Opens and closes.',
    '\n  > {"open": true',
    'en: placeholder, identifier, link or stray blank in "{"open": true"',
  ],
  [
    'explains in half a sentence',
    '# of a house\n  > Opens and closes.',
    '\n  > Opens and closes',
    'en: an explanation is a full sentence',
  ],
  ['has a label twice', '꺼짐', '켜짐', 'the values on and off of Door.mode have the same label'],
  ['is none of the notation', 'default 3', 'default three', 'cannot read "speed int32 default three"'],
  ['has a key that is none', 'doorName=name', 'doorName==name', 'cannot read the key "doorName==name"'],
  ['labels two values', '= off |', '= off shut |', 'a value with a label of its own needs a line of its own'],
  [
    'stands where it says nothing',
    'namespaceName string',
    'keys: a\nb string',
    '"keys: a" belongs to nothing above it',
  ],
  ['stands twice', 'speed int32', 'name int32', 'name is declared twice'],
  ['has an unknown type', 'speed int32', 'speed integer', 'Door.speed has the type integer, which does not exist'],
  ['has a default of another type', 'default 3', 'default "3"', 'Door.speed has the default 3, which is no int32'],
  ['has a key without property', '=name number', '=nam number', 'the key doorName of Door is held by nam, which does'],
  ['is an action on no model', 'consume Door', 'consume Lid', 'the model Lid of KvxDoors:OpenByUserId does not exist'],
  ['names no model', '[]doors::Door', '[]doors::Lid', 'Door.doors has the type []doors::Lid, but there is no model'],
  ['has a parent that is none', 'Door in Namespace', 'Door in Space', 'the parent Space of Door is no model'],
  ['has lost its master data', 'listable |', 'listable from Lid |', 'the master data model Lid of Door is no model'],
  ['points without a format', '[]doors::Door', 'zuq::doors::Door', 'Door.doors needs its ZUQ format'],
  ['reads no sibling', '{mode}', '{mood}', 'Door.neighbor has a condition on mood, which does not exist'],
  ['has a default outside its values', 'default "on"', 'default "up"', 'Door.mode has the default up'],
  ['gives a text to nothing', '.speed', '.speeds', 'nothing is called speeds'],
  ['includes nothing', 'include: Log', 'include: Lock', 'settings.txt has no model LockSetting'],
])('a line that %s is named', (_, text, replacement, message) => {
  const line = DOORS.slice(0, DOORS.indexOf(text)).split('\n').length
  const { problems } = compile(DOORS.replace(text, replacement))
  // One damaged spot may cause further problems, so it is enough that the expected one is among
  // them.
  expect(problems.map(formatProblem).join('\n')).toContain(`services/doors.txt:${line}: ${message}`)
})

test('a service that the application would not know is named by its file', () => {
  expect(compile(DOORS, { 'services/lids.txt': '' }).problems.map(formatProblem)).toContain(
    'services/lids.txt: services.json has no such service',
  )
})

/**
 * The bind tests need an operation action, which `DOORS` lacks. `force` is no key of `Door`, so
 * the SDK method has to take it as a parameter, while the loader supplies the other two.
 */
const SHUT = `${DOORS}
 * KvxDoors:Shut operation Door | Shut a door | ドアを閉める | 문 닫기
  namespaceName string required
  doorName key::Door required
  force int32 | Force | 力 | 힘
`
const ezType = 'Kvx.Unity.KvxDoors.Model.EzDoor'
/**
 * The constructors list the parent key and then the keys of `Door`, in the order in which the
 * model declares them. Indenting spreads the names over separate lines, so that a problem can
 * point at one.
 */
const BIND = JSON.stringify(
  {
    service: 'doors',
    loaders: {
      Door: { standalone: { className: 'DoorLoader', ctor: ['namespaceName', 'doorName', 'number'], ezType } },
      'Door.doors': {
        parent: 'Door',
        element: 'Door',
        arrays: [{ className: 'DoorsLoader', ctor: ['namespaceName', 'doorName', 'number'], ezType }],
      },
    },
    actions: {
      'KvxDoors:Shut': { domainModel: 'Door', ezName: 'Shut', stampSheet: true, loader: 'Door', params: ['force'] },
    },
    unhostedActions: [],
  },
  null,
  1,
)

test.each([
  ['an action', 'KvxDoors:Shut', 'KvxDoors:Shu', 'KvxDoors:Shut has no SDK method'],
  ['a service', 'KvxDoors:Shut', 'KvxDoor:Shut', 'KvxDoor:Shut is an action of another service'],
  ['a parameter', '"force"', '"forc"', 'KvxDoors:Shut has no parameter forc'],
  ['an object', '"domainModel": "Door"', '"domainModel": "Dor"', 'KvxDoors:Shut is no method of Dor'],
  ['a model', '"Door"', '"Dor"', 'the loader Dor loads no model'],
  ['a list', '"Door.doors"', '"Door.door"', 'the loader Door.door leads to no list of Door'],
  ['a key', '"number"', '"numbr"', 'the loader Door takes numbr, which its records do not have'],
])('the misspelt name of %s in a file of the client SDK is named', (_, name, misspelt, message) => {
  const problemsWith = (bind: string) => compile(SHUT, { 'fixed/doors/bind.json': bind }).problems.map(formatProblem)
  // The correct file has to pass first; otherwise the message below might not stem from the
  // misspelling.
  expect(problemsWith(BIND)).toEqual([])
  // The name is replaced wherever it occurs, and the quotes in a row limit that: `"Door"` leaves
  // `"Door.doors"` alone. The message becomes part of a regular expression, so special characters
  // in a new row need escaping.
  expect(problemsWith(BIND.replaceAll(name, misspelt))).toContainEqual(
    expect.stringMatching(`^fixed/doors/bind.json(:\\d+)?: ${message}$`),
  )
})

test('an unknown option of the compiler is answered with those that it has', () => {
  // Runs as a process of its own because the exit status and the error output are what is tested.
  // The script path is relative, so the tests must be started from the root of the repository.
  const { status, stderr } = spawnSync(process.execPath, ['tools/catalog/run-catalog.ts', '--tood'], {
    encoding: 'utf8',
  })
  expect([status, stderr]).toEqual([1, 'Cannot read "--tood". Give --service NAME, --todo or nothing.\n'])
})

test('writing brings the folder to the compiled files and leaves a current one alone', () => {
  const folder = mkdtempSync(join(tmpdir(), 'catalog-'))
  // Registered before anything is written, so the folder is removed even when an expectation
  // fails.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { files } = compile(DOORS)
  const manifest = () => JSON.parse(readFileSync(join(folder, 'catalog-manifest.json'), 'utf8'))

  expect(writeCatalog(files, folder)).toEqual([...files.keys()])
  expect(manifest().files).toHaveLength(4)
  expect(findStaleFiles(files, folder)).toEqual([])

  // The JSON still means the same as the compiled `{}`, which shows that files are compared by
  // their text.
  writeFileSync(join(folder, 'doors/actions.json'), '{ }\n')
  // Nothing compiled has this path, so the file is stale merely by being there. The manifest still
  // lists four files after the next write.
  writeFileSync(join(folder, 'doors/bind.json'), '{}\n')
  expect(findStaleFiles(files, folder)).toEqual(['doors/actions.json', 'doors/bind.json'])
  expect(writeCatalog(files, folder)).toEqual(['doors/actions.json', 'doors/bind.json'])
  expect(manifest().files).toHaveLength(4)

  // A manifest that no longer fits is reported by itself, although the files it should list are
  // current.
  writeFileSync(join(folder, 'catalog-manifest.json'), '{}\n')
  expect(findStaleFiles(files, folder)).toEqual(['catalog-manifest.json'])
})
