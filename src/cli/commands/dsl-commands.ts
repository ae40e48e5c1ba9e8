import type { CliCommandGroup } from '#cli/frame/cli-command.ts'
import { projectCommand } from '#cli/frame/project/project-options.ts'

/** Commands for packages that are written as scripts. What a command does is loaded when it runs. */
export const DSL_COMMANDS: CliCommandGroup = {
  'dsl init': projectCommand({
    valued: ['package'],
    help: [
      'Makes the folder "dsl" of a project, with a first script and what an editor needs to check it.',
      '--package <id>             the new package that the script builds; needed where there is no script yet',
    ],
    run: async (input) => (await import('./dsl-init.ts')).dslInitCommand(input),
  }),

  'dsl surfaces': projectCommand({
    valued: ['out'],
    help: [
      'Writes names and ids of all packages, for scripts that build on them.',
      '--out <path>               the directory that takes them (default: dsl/surfaces in the project)',
    ],
    run: async (input) => (await import('./dsl-surfaces.ts')).dslSurfacesCommand(input),
  }),
}
