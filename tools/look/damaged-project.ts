import type { LoadReply } from '#core/contract/project-channels.ts'

const ROWS = 'packages/guilds/instances/authored/p-guilds/dt_GuildKind'
const folder = '/home/aya/games/quest-of-dawn'
const worded = (key: 'fileDamaged' | 'fileInvalid' | 'partUnreadable', path: string) => ({
  file: path,
  localization: { messageKey: `validation:adapters.project.load.${key}`, params: { path } } as const,
})
const invalid = (file: string, message: string) =>
  ({ kind: 'schema_mismatch', message, ...worded('fileInvalid', file) }) as const

/** What the host answers for a project with six damaged files. */
export const DAMAGED_PROJECT: LoadReply = {
  kind: 'failed',
  errors: [
    {
      kind: 'parse_error',
      ...worded('fileDamaged', `${ROWS}/row_clan.json`),
      message: `The instance ${folder}/${ROWS}/row_clan.json holds both sides of a merge conflict ("<<<<<<<"). Settle the conflict in this file, then open the project again.`,
    },
    {
      kind: 'parse_error',
      ...worded('fileDamaged', `${ROWS}/row_friends.json`),
      message: `The instance ${folder}/${ROWS}/row_friends.json is not valid JSON: Expected property name or '}' in JSON at position 1 (line 1 column 2)`,
    },
    {
      kind: 'restore_failed',
      ...worded('partUnreadable', 'packages/guilds/user-data/ud_joinedGuild.json'),
      message: `Failed to restore the user data resource ${folder}/packages/guilds/user-data/ud_joinedGuild.json: invalidField (expected="resource location", path="location")`,
      restore: {
        frame: { path: ['location'], problem: { kind: 'invalidField', expected: 'resource location' } },
        package: { packageId: 'guilds', packageName: 'Guilds' },
      },
    },
    invalid(
      'packages/roles/domain-types/dt_Role.json',
      `The domain type ${folder}/packages/roles/domain-types/dt_Role.json cannot be read: Schema validation failed: name: Invalid input: expected string, received number`,
    ),
    invalid(
      'packages/roles/instances/authored/p-roles/dt_Role/row_member.json',
      `The instance ${folder}/packages/roles/instances/authored/p-roles/dt_Role/row_member.json cannot be read: Schema validation failed: id: Invalid input: expected string, received number`,
    ),
    invalid(
      'packages/season/domain-types/dt_SeasonGuildKind.json',
      `The domain type ${folder}/packages/season/domain-types/dt_SeasonGuildKind.json cannot be read: Schema validation failed: (root): Invalid input: expected object, received array`,
    ),
  ],
  warnings: [],
}
