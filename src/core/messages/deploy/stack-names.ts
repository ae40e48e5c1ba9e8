import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { type FindingText, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import { MAX_STACK_NAME_LENGTH, type StackNameRefusal } from '#core/model/package-sources/stack-name.ts'

type StackNameFault =
  | {
      readonly kind: Extract<StackNameRefusal['problem'], { readonly kind: 'invalid' }>['error']
      readonly stack: string
    }
  | (Exclude<StackNameRefusal['problem'], { readonly kind: 'invalid' }> & { readonly stack: string })

const STACK_NAMES: WordingTable<'findings:stackName', StackNameFault, 'kind'> = {
  empty: ['enterName'],
  tooLong: ['enterOtherName', () => ({ limit: MAX_STACK_NAME_LENGTH })],
  invalidCharacters: ['useStackSigns', ({ stack }) => ({ stack })],
  reserved: ['enterOtherName', ({ stack }) => ({ stack })],
  shared: [
    'enterOtherName',
    ({ stack, packages }, names) => ({ stack, packages: names.packages(packages), count: packages.length }),
  ],
}

const wordFault = wordedBy('findings:stackName', STACK_NAMES, ({ kind }: StackNameFault) => kind)

/** Why a package cannot be sent under the name that its stack was given. */
export function formatDeployStackNameRefusal(
  { stackName: stack, problem }: Pick<StackNameRefusal, 'stackName' | 'problem'>,
  names: FindingNames,
): FindingText {
  return wordFault(problem.kind === 'invalid' ? { kind: problem.error, stack } : { ...problem, stack }, names)
}
