import type { CliHost } from '#cli/frame/cli-command.ts'
import { CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import type { ConnectionOptions } from '#cli/frame/connection/connection-options.ts'
import { withDeployConnection } from '#cli/frame/connection/with-deploy-connection.ts'
import { DEFAULT_STACK_NAME } from '#core/model/package-sources/stack-name.ts'
import { Result } from '#core/values/result.ts'
import { readClientCredentials } from '#host/backend/client-credentials.ts'
import { writeUnityEnvironmentAsset } from '#host/unity/environment-file.ts'
import { readingOutputs } from './stack-commands.ts'
import { unityFolderRefusal } from './unity-folder-refusal.ts'

/** Writes into a Unity project with what its game signs in. The secret stands in that file and nowhere else. */
export async function codeEnvironmentCommand(
  connectionOptions: ConnectionOptions,
  folder: string | undefined,
  host: CliHost,
): Promise<CliOutcome> {
  if (!folder) {
    const message = 'No directory is given: pass --out with that of the Unity project'
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, 'out'))
  }
  const { projectName, region } = connectionOptions
  return withDeployConnection(connectionOptions, host, async ({ client }) => {
    const credentials = await readingOutputs(DEFAULT_STACK_NAME, () => readClientCredentials(client))
    if (credentials.kind === 'failure') return credentials
    if (credentials.value === undefined) {
      return Result.failure(unityFolderRefusal({ kind: 'credentialsMissing', stackName: DEFAULT_STACK_NAME }))
    }
    const written = await writeUnityEnvironmentAsset(folder, { name: projectName, region, ...credentials.value })
    if (written.kind === 'failure') return Result.failure(unityFolderRefusal(written.error))
    const file = written.value
    return Result.success({ data: { file }, lines: [file], diagnostics: [] })
  })
}
