import type { BinderError, DecodeListRefusal } from '#codegen/binders/context/binder-errors.ts'
import type { ParentScopeUnavailableCause } from '#codegen/binders/context/settled-binders.ts'
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import { generationRefusal, type RefusalFacts } from '#codegen/emit/run/refusals.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { subjectOfResource } from '#core/validation/resources/resource-tree-checks.ts'
import { type TypedValidationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'

type FatalError = Extract<BinderError, { readonly isFatal: true }>

/** Refuses the package: to leave the type out would lose what its rows do. One for each thing to mend. */
export function fatalBinderRefusals({ typeName, reason }: FatalError): readonly BinderRefusal[] {
  switch (reason.kind) {
    case 'identityModeConflict': {
      const code = 'identityModeConflict'
      return [{ error: typedValidationError({ code, cause: { code, typeName } }) }]
    }
    case 'compositeKeyUnsupported': {
      const { issue: cause, propertyName, resource } = reason
      const facts = { typeName, cause, propertyName, ...(resource && plainResource(resource)) }
      // Only there another one can be chosen.
      const isOfRecords = cause === 'userListNoIdField'
      return [
        {
          error: generationRefusal('codegen.compositeKeyMemberUnresolvable', facts),
          ...(isOfRecords && resource ? { resource: subjectOf(resource) } : {}),
        },
      ]
    }
    case 'singleEntryNameInvalid':
    case 'singleEntryRootUnresolved': {
      const { kind: cause, ...root } = reason
      const rootTypeName = 'rootDefinitionName' in root ? root.rootDefinitionName : undefined
      const facts = { typeName, cause, ...(rootTypeName === undefined ? {} : { rootTypeName }) }
      return [{ error: generationRefusal('codegen.compositeKeyMemberUnresolvable', facts) }]
    }
    case 'delegatedActionBlocked': {
      const facts = { typeName, methodNames: reason.methodNames }
      return [{ error: generationRefusal('codegen.delegatedActionBlocked', facts) }]
    }
    case 'decodeListsUnresolvable':
      return reason.refusals.flatMap((refusal) => listRefusals(typeName, refusal))
    default:
      return assertNever(reason)
  }
}

/** Mended in the type, unless it is about a resource. */
type BinderRefusal = { readonly error: TypedValidationError; readonly resource?: ProblemSubject }

/** Lists of players' data are mended where they are bound. */
function listRefusals(typeName: string, refusal: DecodeListRefusal): readonly BinderRefusal[] {
  const resource = subjectOf(refusal.resource)
  const refused = (facts: Omit<RefusalFacts['codegen.listNotRestorable'], 'typeName'>): BinderRefusal => ({
    error: generationRefusal('codegen.listNotRestorable', { typeName, ...facts }),
    resource,
  })
  switch (refusal.kind) {
    case 'requiredNotCovered':
      return [refused({ cause: refusal.kind, fieldNames: refusal.properties })]
    case 'requiredAddedOutsideClosure': {
      const packageIds = [...new Set(refusal.addingDeclarations.map(({ packageId }) => packageId))]
      return [
        refused({ cause: refusal.kind, fieldNames: refusal.properties, packageIds }),
        ...(refusal.unmapped.length === 0
          ? []
          : [refused({ cause: 'requiredNotCovered', fieldNames: refusal.unmapped })]),
      ]
    }
    case 'unknownProperty':
      return [refused({ cause: refusal.kind, fieldNames: [refusal.propertyName] })]
    case 'notRestorable':
      return [refused({ cause: refusal.kind, fieldNames: [refusal.propertyName], reason: refusal.reason })]
    default:
      return assertNever(refusal)
  }
}

const plainResource = (resource: ExternalResourceRef) => ({
  resourceKey: ExternalResourceRef.keyOf(resource),
  packageId: resource.sourcePackageId,
})

export const parentScopeRefusal = (
  typeName: string,
  { kind: cause, ancestor }: ParentScopeUnavailableCause,
): TypedValidationError =>
  generationRefusal('codegen.parentScopeUnavailable', {
    typeName,
    cause,
    ...plainResource(ancestor),
  })

/** The resource above, where its key is wrong; else those that give values to its rows from below. */
export const resourcesOfParentScope = (
  { masters }: TypeToPlan,
  { kind, ancestor }: ParentScopeUnavailableCause,
): readonly ProblemSubject[] =>
  kind === 'parentKeyIsNoId'
    ? [subjectOf(ancestor)]
    : masters
        .map(({ bound }) => bound)
        .filter(({ ancestors }) => ancestors.ancestors.some((above) => above.id === ancestor.resourceId))
        .map(({ externalRef }) => subjectOf(externalRef))

const subjectOf = (resource: ExternalResourceRef): ProblemSubject =>
  subjectOfResource(resource.sourcePackageId, resource)
