import { collectMasterLinkFindings } from '#core/model/bound-resources/master-links.ts'
import { DomainTypeSnapshotReader } from '#core/model/compiled-types/snapshot-reader.ts'
import { evaluateExistencePropertyIssue } from '#core/transforms/binding-checks/resources/existence-property.ts'
import { saveError } from '#core/transforms/saving/save-error.ts'
import { refusedPart, type UserDataQuestion, type UserDataSaveErrors } from './user-data-fault.ts'

const EXISTENCE_CODES = {
  mountMissing: 'userDataBinding.existenceMountMissing',
  mountUnresolved: 'userDataBinding.existenceMountUnresolved',
  propertyNotFound: 'existencePropertyNotFound',
  propertyNotBool: 'existencePropertyNotBool',
} as const

/** What is wrong with the rows, the master data and the flag that a resource names. */
export const resourceFieldErrors = (question: UserDataQuestion): UserDataSaveErrors => {
  const { resource, bound, catalog } = question
  const { linkedMasterResourceId, ownMountPath } = resource
  const isMountLost = ownMountPath !== undefined && bound.resolveMountPathToSite(ownMountPath) === undefined
  return [
    ...collectMasterLinkFindings(bound.pkg.structure, resource, catalog).map((finding) =>
      saveError({ kind: 'masterLink' as const, finding }, { code: finding.code }, linkedMasterResourceId),
    ),
    ...(isMountLost ? [refusedPart('userDataBinding.existenceMountUnresolved', {}, { ownMountPath })] : []),
    ...existenceErrors(question),
  ]
}

function existenceErrors({ resource, bound }: UserDataQuestion): UserDataSaveErrors {
  const { existencePropertyId: propertyId } = resource
  if (propertyId === undefined) return []
  const scope = DomainTypeSnapshotReader.forStructure(bound.project).scopeFor(bound.pkg)
  const issue = evaluateExistencePropertyIssue(resource, propertyId, scope)
  return issue === undefined ? [] : [refusedPart(EXISTENCE_CODES[issue.kind], {}, { propertyId })]
}
