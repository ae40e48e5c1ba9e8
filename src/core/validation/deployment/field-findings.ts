import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { FieldPlace, FindingPlace } from '#core/rows/checks/finding-place.ts'
import { blocksAssembledRows } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import { masterDataFaults } from '#core/validation/resources/master-data-checks.ts'
import { isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

/** Why the field is not filled, as the resource itself shows it: at the field, around it or inside it. */
export function fieldFindingsAt(
  { subject, inside }: FindingPlace,
  { project, catalog }: Pick<DeployedPackage, 'project' | 'catalog'>,
): readonly Fault[] {
  if (inside?.kind !== 'field') return []
  const subjectKey = ProblemSubject.toKeyString(subject)
  return masterDataFaults({ bound: requirePackage(project, subject.packageId), catalog }).filter((fault) => {
    if (!tellsCause(fault) || ProblemSubject.toKeyString(fault.subject) !== subjectKey) return false
    const found = placeOf(fault).inside
    return found?.kind === 'field' && areRelated(found, inside)
  })
}

/** Fields without a value merely warn: not each of them needs one in every row. */
const tellsCause = ({ family, tier, source }: Fault): boolean =>
  tier === 'error' ||
  (family === 'masterData' &&
    source.kind === 'bindingWarning' &&
    (blocksAssembledRows(source.issue) ||
      ('reason' in source.issue && source.issue.reason === 'mountPathRequired') ||
      (source.issue.kind === 'sourceStateWarning' && source.issue.code === 'bindingSourceUnresolvable')))

const areRelated = (a: FieldPlace, b: FieldPlace): boolean =>
  propertyOf(a.program) === propertyOf(b.program) &&
  (isSameOrDescendantPropertyPath(a.parameterName, b.parameterName) ||
    isSameOrDescendantPropertyPath(b.parameterName, a.parameterName))

const propertyOf = (program: ProgramScope | undefined): string | undefined =>
  program?.kind === 'actionProperty' ? program.propertyName : undefined
