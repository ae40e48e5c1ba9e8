/*
 * Maps the words of a command line to the code that runs for them: making, checking and searching,
 * and changing what a package depends on. An entry holds the options it accepts, its help lines
 * and a run function that imports the command's module, so building this table or reading its help
 * loads none of those modules. Entries that go through projectCommand receive one input from that
 * wrapper, while create and search state their spec themselves and get the parsed words and the
 * host.
 */
import type { CliCommandGroup } from '#cli/frame/cli-command.ts'
import { DEFAULT_PACKAGE_ID, projectCommand } from '#cli/frame/project/project-options.ts'

/** Commands that work on projects and their packages. What a command does is loaded when it runs. */
export const PROJECT_COMMANDS: CliCommandGroup = {
  'project create': {
    spec: { valued: ['name', 'package-id'] },
    help: [
      'Makes a project and prints its directory.',
      '<parent-dir>               the directory in which the project gets its own',
      '--name <name>              its name, and that of its directory',
      `--package-id <id>          the id of its first package (default: ${DEFAULT_PACKAGE_ID})`,
    ],
    // No project exists yet at this point, so this entry takes the parsed command line itself
    // instead of going through projectCommand.
    run: (parsed, host) =>
      // The lock of the new directory is released in any case: an interruption waits for the save.
      host.interruptible(async () => (await import('./project-create.ts')).projectCreateCommand(parsed)),
  },

  'project check': projectCommand({
    boolean: ['strict'],
    help: [
      'Tells all that is wrong with a project, and ends with 1 when there are errors.',
      '--strict                   end with 1 for warnings too',
    ],
    run: async (input) => (await import('./project-check.ts')).projectCheckCommand(input),
  }),

  'package add': projectCommand({
    valued: ['github', 'npm', 'version-range', 'commit', 'target-package'],
    boolean: ['pin-only'],
    help: [
      'Installs a package and lets one of the project depend on it.',
      '--npm <name>               a package of the registry',
      '--github <place>           a package on GitHub: <owner>/<repo> or <owner>/<repo>/<subdirectory>',
      '--version-range <range>    which versions to take, such as ^1.2.0',
      '--commit <sha>             exactly this commit on GitHub',
      '--pin-only                 without what the package depends on; needs --commit',
      `--target-package <id>      the package that is to depend on it (default: ${DEFAULT_PACKAGE_ID})`,
    ],
    run: async (input) => (await import('./package-add.ts')).packageAddCommand(input),
  }),

  'package remove': projectCommand({
    valued: ['package', 'target-package'],
    help: [
      'Takes back a dependency, and takes out of the project what nothing needs any more.',
      '--package <id>             the dependency',
      `--target-package <id>      the package that depends on it (default: ${DEFAULT_PACKAGE_ID})`,
    ],
    run: async (input) => (await import('./package-remove.ts')).packageRemoveCommand(input),
  }),

  'package search': {
    spec: {},
    help: ['Lists the packages that match all words, or every package.', '<words>                    what to look for'],
    // The bare words arrive as positional, and the list is empty when none are typed.
    async run({ positional }, { applicationRoot }) {
      // Both functions come from the same late import: the features are looked up from the
      // application root, which the host supplies and the command line does not.
      const { packageSearchCommand, shippedFeatures } = await import('./package-search.ts')
      return packageSearchCommand(positional, shippedFeatures(applicationRoot))
    },
  },
}
