import type { PackageId } from '#core/values/names/identifiers.ts'

export type StackNameError = 'empty' | 'tooLong' | 'invalidCharacters'

export type StackCandidate = {
  readonly packageId: PackageId
  readonly packageName: string
  /** As it was written; the normalised name is sent. */
  readonly stackName: string
  readonly preparation: { readonly kind: string }
}

type StackPackage = Pick<StackCandidate, 'packageId' | 'packageName'>

export type StackNameRefusal = StackPackage & {
  readonly stackName: string
  readonly problem:
    | { readonly kind: 'invalid'; readonly error: StackNameError }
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

  /** Packages that are ready but must not be sent: two in one stack would delete each other's resources. */
  refusalsOf(candidates: Iterable<StackCandidate>): readonly StackNameRefusal[] {
    const ready = Array.from(candidates)
      .filter(({ preparation }) => preparation.kind === 'ready')
      .map((candidate) => ({ candidate, name: DeployStackName.normalize(candidate.stackName) }))
    const byName = Map.groupBy(ready, ({ name }) => name)
    return ready.flatMap(({ candidate, name }): StackNameRefusal[] => {
      const subject = { ...packageOf(candidate), stackName: candidate.stackName }
      const error = DeployStackName.errorOf(name)
      if (error !== undefined) return [{ ...subject, problem: { kind: 'invalid', error } }]
      const others = (byName.get(name) ?? []).filter((other) => other.candidate !== candidate)
      if (others.length === 0) return []
      return [{ ...subject, problem: { kind: 'shared', packages: others.map((other) => packageOf(other.candidate)) } }]
    })
  },
}

const packageOf = ({ packageId, packageName }: StackCandidate): StackPackage => ({ packageId, packageName })
