import type { CliCommandGroup } from '#cli/frame/cli-command.ts'
import { PROJECT_OPTION_SPEC, PROJECT_OPTIONS, projectCommand } from '#cli/frame/project/project-options.ts'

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

  'dsl build': {
    spec: {
      ...PROJECT_OPTION_SPEC,
      valued: ['entry', 'ledger', ...PROJECT_OPTION_SPEC.valued],
      boolean: ['write-ledger'],
    },
    help: [
      'Runs a script and puts the package that it builds into the project, in the place of the one with its id.',
      '--entry <path>             the script (default: dsl/index.ts in the project)',
      '--ledger <path>            its id ledger (default: beside the script, index.ids.json)',
      '--write-ledger             record the ids of new things in the ledger',
    ],
    sharedOptions: [PROJECT_OPTIONS],
    run: async (parsed, host) => (await import('./dsl-build.ts')).dslBuildCommand(parsed, host),
  },

  'dsl surfaces': projectCommand({
    valued: ['out'],
    help: [
      'Writes names and ids of all packages, for scripts that build on them.',
      '--out <path>               the directory that takes them (default: dsl/surfaces in the project)',
    ],
    run: async (input) => (await import('./dsl-surfaces.ts')).dslSurfacesCommand(input),
  }),
}
