/*
 * Holds a complete reply of a failed load, so it takes no damaged files on disk to show one. Each
 * error says the same thing twice: as a finished English message with the full path, and as a
 * message key with params, from which a text in any language can be made. worded builds the second
 * form, and invalid builds a whole schema_mismatch around it.
 */
import type { LoadReply } from '#core/contract/project-channels.ts'
import type { TextBelow } from '#core/messages/text-key.ts'

const ROWS = 'packages/guilds/instances/authored/p-guilds/dt_GuildKind'
const folder = '/home/aya/games/quest-of-dawn'
type LoadText = TextBelow<'validation:adapters.project.load'>
/**
 * The path goes in twice, as the file of the error and as a param of its text, and is relative to
 * the project folder.
 */
const worded = (key: LoadText, path: string, params = {}) => ({
  file: path,
  localization: { messageKey: `validation:adapters.project.load.${key}`, params: { path, ...params } } as const,
})
/**
 * The text ends up only in the English message, while key and params carry the same fact for
 * translation, so the two have to be kept in step by hand. '"rowKey" is missing' goes with
 * field.missing and the field rowKey.
 */
const invalid = (subject: string, file: string, text: string, key: LoadText, params = {}) =>
  ({
    kind: 'schema_mismatch',
    message: `The ${subject} ${folder}/${file} cannot be read: ${text}`,
    ...worded(key, file, params),
  }) as const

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
      'domain type',
      'packages/roles/domain-types/dt_Role.json',
      '"name" must be a text, but is a number',
      'field.otherType',
      { field: 'name', expected: 'string', found: 'number' },
    ),
    invalid(
      'instance',
      'packages/roles/instances/authored/p-roles/dt_Role/row_member.json',
      '"rowKey" is missing',
      'field.missing',
      { field: 'rowKey' },
    ),
    invalid(
      'domain type',
      'packages/season/domain-types/dt_SeasonGuildKind.json',
      'it must be an object, but is a list',
      'fileInvalid',
    ),
  ],
  warnings: [],
}
