import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { PackageStructure } from './package.ts'

/** The resource that a finding is about; nothing for other things, and when it is gone. */
export function resourceOfSubject(
  pkg: Pick<PackageStructure, 'masterDataResources' | 'userDataResources'> | undefined,
  subject: ProblemSubject,
) {
  if (subject.kind === 'masterDataResource') return pkg?.masterDataResources.get(subject.resourceId)
  return subject.kind === 'userDataResource' ? pkg?.userDataResources.get(subject.resourceId) : undefined
}
