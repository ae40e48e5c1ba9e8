import { expect, test } from 'vitest'
import type { DuplicateKeyRow, MasterDataBuildError } from '#core/deploy/build/build-errors.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import { typedValidationError } from '#core/values/errors/application-error.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeInstanceId, PackageId } from '#core/values/names/identifiers.ts'
import { CLANS, DEPLOY_WARNINGS } from '#fixtures/deploy-warnings.ts'
import { deployWarningLines, templateBuildRefusal } from './deploy-refusal.ts'

const failed = (error: MasterDataBuildError): DeployTemplateWarning => ({
  kind: 'settingsBuildFailed',
  ...CLANS,
  detail: { kind: 'structured', error },
})

const duplicate = (keyValues: Readonly<Record<string, StaticValue>>, ids: readonly string[]): DeployTemplateWarning =>
  failed({
    kind: 'duplicateKey',
    elementName: 'guildModels',
    keyValues: new Map(Object.entries(keyValues)),
    rows: ids.map(
      (id): DuplicateKeyRow => ({
        resourceId: CLANS.resourceId,
        resourceRefKey: 'masterData:md_clans',
        instanceId: DomainTypeInstanceId.trusted(id),
      }),
    ),
  })

const conflicted: DeployTemplateWarning = {
  kind: 'settingsBuildFailed',
  ...CLANS,
  detail: {
    kind: 'applicationError',
    error: typedValidationError({
      code: 'hostMapping.compositeKeyContested',
      context: { domainTypeName: 'Clan', packageNames: ['core', 'season'] },
    }),
  },
}

test.each<[string, DeployTemplateWarning, string]>([
  [
    'its rows',
    duplicate({ name: 'red' }, ['red', 'blue']),
    'two rows have the key "red"; give each its own. Rows: red, blue',
  ],
  [
    'five rows and how many more',
    duplicate({ name: 'red', level: 1 }, ['a', 'b', 'c', 'd', 'e', 'f', 'g']),
    '7 rows have the key name "red", level 1; give each its own. Rows: a, b, c, d, e and 2 more',
  ],
  [
    'no secret',
    duplicate({ token: 'abc' }, ['a', 'b']),
    'two rows have the key (hidden); give each its own. Rows: a, b',
  ],
  [
    'the row whose list is too short',
    failed({
      kind: 'itemCountBelowMinimum',
      elementName: 'roles',
      resourceId: CLANS.resourceId,
      instanceId: DomainTypeInstanceId.trusted('red'),
      actual: 0,
      minimum: 1,
      relatedWarnings: [],
    }),
    '"roles" needs at least one row and has 0; add rows. Rows: red',
  ],
  ['who disagrees', conflicted, 'the packages core, season give the type Clan different keys; keep one'],
])('a refusal names the resource and %s', (_, warning, text) => {
  expect(deployWarningLines([warning], { blocking: true })).toEqual([`guild GuildModel (md_clans): ${text}`])
})

test.each(Object.values(DEPLOY_WARNINGS))('$kind is said once, with what to do', (warning) => {
  const lines = [true, false].flatMap((blocking) => deployWarningLines([warning, warning], { blocking }))
  expect(lines).toHaveLength(1)
  expect(lines[0]).toMatch(/; [a-z]/)
  expect(lines[0]).not.toMatch(/undefined|\[object/)
})

const refused = { packageId: PackageId.trusted('core'), reasons: ['one', 'two'] }
const invalid = {
  packageId: PackageId.trusted('season'),
  reasons: ['two'],
  actionTransformRefusalCode: 'CLI_ACTION_TRANSFORM_INVALID',
} as const
const incomplete = { ...refused, actionTransformRefusalCode: 'CLI_ACTION_TRANSFORM_INCOMPLETE' } as const

test.each([
  ['CLI_TEMPLATE_BUILD_REFUSED', [refused, invalid]],
  ['CLI_ACTION_TRANSFORM_INVALID', [incomplete, invalid]],
  ['CLI_ACTION_TRANSFORM_INCOMPLETE', [incomplete]],
])('%s tells every reason once, with its packages', (code, refusals) => {
  const refusal = templateBuildRefusal(refusals)
  expect(refusal).toMatchObject({ kind: 'operation', code, detail: refusals.map(({ packageId }) => packageId) })
  const ids = refusals.map(({ packageId }) => packageId).join(', ')
  expect(refusal.message).toContain(`no template was written\n  core: one\n  ${ids}: two`)
})
