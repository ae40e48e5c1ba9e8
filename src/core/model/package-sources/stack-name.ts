import type { PackageId } from '#core/values/names/identifiers.ts'

/**
 * The stack that the backend creates with every project; it publishes the game's client credentials. The name is taken
 * from no document of the backend and has to be confirmed before the first real use.
 */
export const DEFAULT_STACK_NAME = 'default'

type StackNameError = 'empty' | 'tooLong' | 'invalidCharacters'

export type StackCandidate = {
  readonly packageId: PackageId
  readonly packageName: string
  /** As it was written; the normalised name is sent. */
  readonly stackName: string
}

type StackPackage = Pick<StackCandidate, 'packageId' | 'packageName'>

export type StackNameRefusal = StackPackage & {
  readonly stackName: string
  readonly problem:
    | { readonly kind: 'invalid'; readonly error: StackNameError }
    /** The template of no package holds the credentials of the game, so that an update would delete them. */
    | { readonly kind: 'reserved' }
    /** The other packages that would be sent to the same stack. */
    | { readonly kind: 'shared'; readonly packages: readonly StackPackage[] }
}

export const MAX_STACK_NAME_LENGTH = 128

export const DeployStackName = {
  /** A stack is named after its package, with hyphens for white space. */
  normalize: (text: string): string => text.trim().replace(/\s+/g, '-'),

  /** What keeps the backend from taking a normalised name. */
  errorOf(name: string): StackNameError | undefined {
    if (name === '') return 'empty'
    if (!/^[A-Za-z0-9_-]+$/.test(name)) return 'invalidCharacters'
    return name.length > MAX_STACK_NAME_LENGTH ? 'tooLong' : undefined
  },

  /**
   * Packages that must not be sent to their stacks: two in one stack would delete each other's resources. `others` are
   * not sent now; their stacks count as well, whatever keeps them from it.
   */
  refusalsOf(sent: Iterable<StackCandidate>, others: Iterable<StackCandidate> = []): readonly StackNameRefusal[] {
    const candidates = [...sent]
    const nameOf = ({ stackName }: StackCandidate): string => DeployStackName.normalize(stackName)
    const byName = Map.groupBy([...candidates, ...others], nameOf)
    return candidates.flatMap((candidate): StackNameRefusal[] => {
      const name = nameOf(candidate)
      const refusedFor = (problem: StackNameRefusal['problem']): StackNameRefusal[] => [
        { ...packageOf(candidate), stackName: candidate.stackName, problem },
      ]
      const error = DeployStackName.errorOf(name)
      if (error !== undefined) return refusedFor({ kind: 'invalid', error })
      if (name === DEFAULT_STACK_NAME) return refusedFor({ kind: 'reserved' })
      const sharing = (byName.get(name) ?? []).filter((other) => other !== candidate)
      return sharing.length === 0 ? [] : refusedFor({ kind: 'shared', packages: sharing.map(packageOf) })
    })
  },

  /**
   * The same for stacks that are called like their packages. A name that no stack can have is no fault of the package:
   * whoever sends it chooses another one, which the backend knows from then on.
   */
  conflictsOf: (sent: Iterable<StackCandidate>, others: Iterable<StackCandidate>): readonly StackNameRefusal[] =>
    DeployStackName.refusalsOf(sent, others).filter(({ problem }) => problem.kind !== 'invalid'),
}

const packageOf = ({ packageId, packageName }: StackCandidate): StackPackage => ({ packageId, packageName })
