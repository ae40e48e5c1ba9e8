/*
 * Builds templates from small packages against the real catalog and checks what is sent, what is
 * left out with a warning and what is refused. A package description becomes a project, whose
 * package `core` goes into `buildDeployTemplate`. One test fixes the YAML to the letter; the
 * others that expect a template parse it and compare only the part they are about. The last two
 * tests expect a failure and so take the result before it is unwrapped.
 */
import { expect, test } from 'vitest'
import { parse } from 'yaml'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { GUILD_PACKAGE, guildProject, guildsWithRanks } from '#fixtures/guild-project.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { buildDeployTemplate } from './build-deploy-template.ts'

/**
 * Without `core` the fixture decides what the package holds; the first test shows the outcome, one
 * namespace with the guilds red and blue.
 */
function builtFrom(core?: ShortPackage) {
  const project = guildProject(core)
  const pkg = project.getPackage(PackageId.trusted('core'))
  // Narrows `pkg` for the call below, and stops a test at once when the fixture has no such
  // package.
  if (pkg === undefined) throw new Error('The project has the package')
  return buildDeployTemplate({ project, catalog, pkg })
}

/**
 * For tests that expect a template. A test of a refusal needs `builtFrom`, since it reads the
 * failure as a value.
 */
const templateOf = (core?: ShortPackage) => Result.unwrap(builtFrom(core))

/**
 * The text of one entry of `guildModels`, indented by ten spaces to stand under that key at eight.
 * The backslash swallows the first line break and the text ends with one, so that two guilds can
 * be joined with nothing between them.
 */
const guild = (name: string, title: string) => `\
          - name: "${name}"
            metadata: "${title}"
            defaultMaximumMemberCount: 10
            maximumMemberCount: 50
            guildMasterRole: "master"
            guildMemberDefaultRole: "member"
            roles:
              - name: "master"
                policyDocument: "{}"
              - name: "member"
                policyDocument: "{}"
`

test('a namespace is sent with the master data below it', () => {
  const { yaml, resourceCount, warnings } = templateOf()
  expect(warnings).toEqual([])
  // The guilds do not count: they travel inside `Settings` of the master data, which is one
  // resource beside the namespace.
  expect(resourceCount).toBe(2)
  // Compared as text, so order, quotes and indentation matter too. The master data stands before
  // the namespace that it needs; `DependsOn` carries that order, not the position in the text.
  expect(yaml).toBe(`\
KVXTemplateFormatVersion: "2019-05-01"
Resources:
  Guild__CurrentGuildMaster__guilds:
    Type: "KVX::Guild::CurrentGuildMaster"
    Properties:
      NamespaceName: "guilds"
      Settings:
        version: "2024-04-25"
        guildModels:
${guild('red', 'Red')}${guild('blue', 'Blue')}\
      Mode: "direct"
    DependsOn:
      - "Guild__Namespace__guilds"
  Guild__Namespace__guilds:
    Type: "KVX::Guild::Namespace"
    Properties:
      Name: "guilds"
      Description: |-
        line one
        line two
`)
})

/**
 * Only the path that `rolesByGuild` walks. `parse` returns `any`, so nothing checks this shape at
 * run time: a template of another shape fails where a property is read.
 */
type GuildTemplate = {
  readonly Resources: {
    readonly Guild__CurrentGuildMaster__guilds: {
      readonly Properties: {
        readonly Settings: {
          readonly guildModels: readonly {
            readonly name: string
            readonly roles: readonly { readonly name: string }[]
          }[]
        }
      }
    }
  }
}

/**
 * Gives the role names of each guild in the order of the template. Guilds are keyed by name, so of
 * two with the same name only the last would show.
 */
function rolesByGuild(core: ShortPackage): object {
  const { Resources }: GuildTemplate = parse(templateOf(core).yaml)
  const { guildModels } = Resources.Guild__CurrentGuildMaster__guilds.Properties.Settings
  return Object.fromEntries(guildModels.map(({ name, roles }) => [name, roles.map((role) => role.name)]))
}

test('children stand below the row that they refer to', () => {
  const core = guildsWithRanks({ clan: 'ref Clan' }, { r1: { clan: 'red' }, r2: { clan: 'red' }, r3: { clan: 'blue' } })
  // Checked apart from the roles, because `rolesByGuild` reads the YAML alone and would not show a
  // row that was left out with a warning.
  expect(templateOf(core).warnings).toEqual([])
  expect(rolesByGuild(core)).toEqual({ red: ['r1', 'r2'], blue: ['r3'] })
})

const { masterData } = GUILD_PACKAGE
const { Guilds, Clans } = masterData
/**
 * Bindings are written as expressions, hence the inner quotes: `named('inner')` gives `{ name:
 * 'static "inner"' }`. The name goes in unescaped, so it must not contain a quote itself.
 */
const named = (name: string) => ({ name: `static "${name}"` })
const script = (name: string) => ({ ...named(name), script: 'static "return 1"' })

// Each case gives a title, a package, the resource keys in order and the warnings in order. Two
// roots of the service `nowhere` give one warning, not two. Where rows share a key, the titles One
// and Two each clash once, so there are two warnings; the master data is then missing as a whole,
// while its namespace is still sent. In the last case `my-scripts` becomes `my_002dscripts` in the
// keys, the hyphen being written as its character code.
test.each<[string, ShortPackage, resources: readonly string[], warnings: readonly object[]]>([
  ['a package without resources', {}, [], []],
  [
    'a service that the catalog lacks',
    { masterData: { A: { model: 'nowhere/Namespace' }, B: { model: 'nowhere/Namespace' } } },
    [],
    [{ kind: 'noServiceCatalog', serviceName: 'nowhere' }],
  ],
  [
    'master data without a namespace',
    { masterData: { Roles: { model: 'guild/RoleModel' } } },
    [],
    [{ kind: 'unsupportedRootResource', resourceId: 'md_Roles' }],
  ],
  [
    'a namespace without a name',
    { ...GUILD_PACKAGE, masterData: { ...masterData, Guilds: { model: 'guild/Namespace' } } },
    [],
    [{ kind: 'namespaceMissingName', resourceId: 'md_Guilds' }],
  ],
  [
    'a namespace that reads a row which it does not have',
    { ...GUILD_PACKAGE, masterData: { Guilds: { model: 'guild/Namespace', bindings: { name: 'Clan.title' } } } },
    [],
    [{ kind: 'namespaceNonStaticBindings' }],
  ],
  [
    'a namespace with an action',
    {
      masterData: {
        Guilds: { ...Guilds, program: { action: 'KvxExperience:AddExperienceByUserId', request: {} } },
      },
    },
    [],
    [
      {
        kind: 'namespaceExpansionFailed',
        reason: {
          kind: 'expansionFailed',
          blockers: [{ resourceId: 'md_Guilds', cause: { kind: 'programPlacement' } }],
        },
      },
    ],
  ],
  ['a namespace without master data', { masterData: { Guilds } }, ['Guild__Namespace__guilds'], []],
  [
    'a namespace whose type has no rows to send below it',
    { ...GUILD_PACKAGE, rows: {} },
    ['Guild__Namespace__guilds'],
    [{ kind: 'namespaceWithoutMasterData', resourceId: 'md_Guilds' }],
  ],
  [
    'rows that share a key',
    {
      ...GUILD_PACKAGE,
      rows: { Clan: { a: { title: 'One' }, b: { title: 'One' }, c: { title: 'Two' }, d: { title: 'Two' } } },
      masterData: { ...masterData, Clans: { ...Clans, bindings: { ...Clans.bindings, name: 'Clan.title' } } },
    },
    ['Guild__Namespace__guilds'],
    [
      { kind: 'settingsBuildFailed', detail: { kind: 'structured', error: { kind: 'duplicateKey' } } },
      { kind: 'settingsBuildFailed', detail: { kind: 'structured', error: { kind: 'duplicateKey' } } },
    ],
  ],
  [
    'resources of their own below a namespace',
    {
      masterData: {
        Scripts: { model: 'script/Namespace', bindings: named('my-scripts') },
        Login: { model: 'script/Script', parent: 'Scripts', bindings: script('onLogin') },
        Inner: { model: 'script/Script', parent: 'Login', bindings: script('inner') },
        Nameless: { model: 'script/Script', parent: 'Scripts', bindings: { script: 'static "return 0"' } },
      },
    },
    ['Script__Namespace__my_002dscripts', 'Script__Script__my_002dscripts__onLogin'],
    [
      { kind: 'unsupportedNamespaceChildResource', resourceId: 'md_Inner' },
      { kind: 'namespaceChildMissingName', resourceId: 'md_Nameless', namespaceName: 'my-scripts' },
    ],
  ],
])('%s', (_, core, resources, warnings) => {
  const template = templateOf(core)
  // A package that sends nothing must still write `Resources` as an empty map; were it absent or
  // null, `Object.keys` would throw.
  const { Resources }: { readonly Resources: object } = parse(template.yaml)
  // The keys come in the order of the text, and `toEqual` compares that order as well.
  expect(Object.keys(Resources)).toEqual(resources)
  // The lists must be equally long, so one warning too many fails the case. Within a warning only
  // the fields named in the table are compared.
  expect(template.warnings).toMatchObject(warnings)
})

test('two namespaces of one name are refused before one takes the place of the other', () => {
  // `Others` repeats `Guilds`, so both have one service and one name. `Talk` has that name in
  // another service and must not appear among the ids of the failure: names clash only within a
  // service.
  const core = { masterData: { Guilds, Others: Guilds, Talk: { model: 'chat/Namespace', bindings: named('guilds') } } }
  expect(builtFrom(core)).toMatchObject({
    kind: 'failure',
    error: { code: 'deployTemplate.namespaceNameShared', context: { resourceIds: ['md_Guilds', 'md_Others'] } },
  })
})

// This fails the whole build, unlike the action on the namespace itself in the table above, which
// costs only a warning and that namespace.
test('an action below a namespace that takes none is refused', () => {
  const Login = {
    model: 'script/Script',
    parent: 'Scripts',
    bindings: script('onLogin'),
    program: { action: 'KvxExperience:AddExperienceByUserId' },
  }
  const core = { masterData: { Scripts: { model: 'script/Namespace', bindings: named('scripts') }, Login } }
  expect(builtFrom(core)).toMatchObject({ kind: 'failure', error: { code: 'deployTemplate.childHasAction' } })
})
