import type { DelegatedActionDiagnostic } from '#core/model/compiled-types/delegated-actions/delegated-action-diagnostics.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ancestorsOf, ParentRef } from '#core/model/references/parent-ref.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { TransformValidationError } from '#core/transforms/transform-checks/transform-validation-error.ts'
import { isSameData } from '#core/values/json/static-value.ts'
import type { Fault } from './findings.ts'
import { placeOf } from './place-of.ts'
import { followsFromNamed } from './player-data-consequences.ts'

type ActionReason = Extract<DelegatedActionDiagnostic, { readonly code: 'delegatedActionUnresolved' }>['reason']

/** Whether the error tells of the same mistake as another one, which is nearer to where it is mended. */
export const isToldElsewhere = (fault: Fault, errors: readonly Fault[], bound: ProjectPackage): boolean =>
  repeatsArgument(fault, errors) ||
  repeatsLostResource(fault, errors) ||
  repeatsSharedKey(fault, errors) ||
  isOfWrongPlace(fault, errors) ||
  followsFromNamed(fault, errors, bound) ||
  isOfUnknownField(fault, errors) ||
  isOfFaultyTarget(fault, errors, bound) ||
  missesUnsent(fault, errors, bound)

/** The type whose rows the resource reads is gone. */
export const lacksRows = ({ family, source }: Fault): boolean =>
  family === 'masterData' && source.kind === 'mountPathUnresolved'

export const lacksModel = ({ family, source }: Fault): boolean =>
  family === 'masterData' && source.kind === 'bindingError' && source.issue.code === 'schemaUnresolved'

const lacksKey = ({ family, source }: Fault): boolean =>
  family === 'masterData' && source.kind === 'bindingError' && source.issue.code === 'keyBindingMissing'

const lacksParent = ({ family }: Fault): boolean => family === 'resourceTree'

/** An argument that is given twice is told at the argument. */
function repeatsArgument({ family, subject, source }: Fault, errors: readonly Fault[]): boolean {
  if (family !== 'masterData' || source.kind !== 'resourceStructure') return false
  const { error } = source
  const isOfArgument =
    error.code === 'actionProgramIssue' &&
    error.cause.code === 'actionTransformIssue' &&
    error.cause.cause.code === 'duplicateTransformArgument'
  return (
    isOfArgument && errors.some((other) => isOf(subject, other) && callErrorOf(other)?.kind === 'duplicateArgument')
  )
}

/** The warning about a chosen resource that is gone: where the build needs it, it is an error there. */
const repeatsLostResource = ({ family, subject, source }: Fault, errors: readonly Fault[]): boolean =>
  family === 'masterData' &&
  source.kind === 'bindingWarning' &&
  source.issue.kind === 'resourceWarning' &&
  source.issue.code === 'resourceRefUnresolved' &&
  errors.some((other) => isOf(subject, other) && isLostResource(other))

/** What a resource lacks below its parent, where it cannot stand there at all. */
const isOfWrongPlace = ({ family, subject, source }: Fault, errors: readonly Fault[]): boolean =>
  family === 'masterData' &&
  source.kind === 'bindingWarning' &&
  source.issue.kind === 'resourceWarning' &&
  OF_PARENTS.has(source.issue.code) &&
  errors.some((error) => isOf(subject, error) && isMisplaced(error))

const OF_PARENTS: ReadonlySet<string> = new Set([
  'arrayElementLocationMismatch',
  'arrayElementParentPropertyUnresolved',
  'listedParents',
])

const isMisplaced = ({ family, source }: Fault): boolean =>
  family === 'deployment' &&
  source.cause.kind === 'report' &&
  (source.cause.report.kind === 'directChildResourceDropped' ||
    source.cause.report.kind === 'arrayElementResourceDropped')

/** Resources with the same values, of which the backend takes only one: the error says so, and this only which can go. */
function repeatsSharedKey({ family, source }: Fault, errors: readonly Fault[]): boolean {
  if (family !== 'package' || source.kind !== 'duplicateResources') return false
  const resources = new Set<string>(source.resources.map(({ resourceId }) => resourceId))
  return errors.some((error) => resourcesWithOneKey(error).some((id) => resources.has(id)))
}

function resourcesWithOneKey({ family, subject, source }: Fault): readonly string[] {
  if (family === 'masterData' && source.kind === 'deployProblem' && source.code === 'duplicateNamespaceName') {
    return subject.kind === 'masterDataResource' ? [subject.resourceId] : []
  }
  const error = family === 'deployment' && source.cause.kind === 'buildError' ? source.cause.error : undefined
  return error?.kind === 'duplicateKey' ? error.rows.map(({ resourceId }) => resourceId) : []
}

const isLostResource = ({ family, source }: Fault): boolean =>
  family === 'deployment' && source.cause.kind === 'blocker' && source.cause.cause.kind === 'resourceRefUnresolved'

function callErrorOf({ family, source }: Fault): TransformValidationError | undefined {
  if (family !== 'masterData' || source.kind !== 'bindingError') return undefined
  return 'transformError' in source.issue ? source.issue.transformError : undefined
}

/** What a transform enters for a field that the action does not have. */
function isOfUnknownField(fault: Fault, errors: readonly Fault[]): boolean {
  const error = mappingErrorOf(fault)
  return (
    error !== undefined &&
    error.kind !== 'unknownActionParameter' &&
    errors.some((other) => {
      const unknown = isOf(fault.subject, other) ? mappingErrorOf(other) : undefined
      return (
        unknown?.kind === 'unknownActionParameter' &&
        unknown.where.outputIndex === error.where.outputIndex &&
        unknown.where.requestParameter === error.where.requestParameter
      )
    })
  )
}

type MappingError = Extract<TransformValidationError, { readonly where: { readonly kind: 'mapping' } }>

function mappingErrorOf({ family, source }: Fault): MappingError | undefined {
  const error = family === 'actionTransform' && source.kind === 'issue' ? source.issue.error : undefined
  return error !== undefined && isOfMapping(error) ? error : undefined
}

const isOfMapping = (error: TransformValidationError): error is MappingError => error.where.kind === 'mapping'

/** What is wrong with the resource of an action that a type offers, or with one above it. */
const CAUSES: Partial<Record<ActionReason['kind'], (error: Fault) => boolean>> = {
  TargetKeyUnresolvable: lacksKey,
  TargetModelMismatch: lacksModel,
  TargetModelNotInCatalog: lacksModel,
  TargetNotMountingDomainType: lacksRows,
  TargetParentChainBroken: lacksParent,
}

function isOfFaultyTarget({ family, source }: Fault, errors: readonly Fault[], { pkg }: ProjectPackage): boolean {
  if (family !== 'typeIssue' || !('diagnostic' in source) || !('code' in source.diagnostic)) return false
  const { diagnostic } = source
  if (diagnostic.code !== 'delegatedActionUnresolved' || !('resourceId' in diagnostic.reason)) return false
  const { kind, resourceId } = diagnostic.reason
  const target = pkg.masterDataResources.toArray().find(({ id }) => id === resourceId)
  const isCause = CAUSES[kind]
  if (target === undefined || isCause === undefined) return false
  const involved = new Set([target, ...ancestorsOf(pkg.masterDataResources, target).ancestors].map(({ id }) => id))
  return errors.some(
    (error) => error.subject.kind === 'masterDataResource' && involved.has(error.subject.resourceId) && isCause(error),
  )
}

/**
 * Nothing is there with the names that are missed, because the list of these things lacks rows, or they their names. What
 * is no name at all is told at its field.
 */
function missesUnsent(fault: Fault, errors: readonly Fault[], { pkg }: ProjectPackage): boolean {
  const { family, source } = fault
  if (family !== 'masterData' || source.kind !== 'deployProblem' || source.code !== 'missingTargets') return false
  const { holder, location, field } = source
  const hasList = pkg.masterDataResources
    .toArray()
    .some((one) => ParentRef.parentId(one.parent) === holder.resourceId && isSameData(one.location, location))
  return errors.some((error) => {
    const { subject } = error
    if (isOf(fault.subject, error) && isSameData(placeOf(error).inside, field)) return true
    if (subject.kind !== 'masterDataResource' || subject.packageId !== holder.packageId) return false
    if (subject.resourceId === holder.resourceId) return lacksRowsInList(error) || (!hasList && lacksField(error))
    const resource = pkg.masterDataResources.get(subject.resourceId)
    return resource !== undefined && isSameData(resource.location, location) && isOfName(error)
  })
}

function isOfName(error: Fault): boolean {
  const { inside } = placeOf(error)
  return inside?.kind === 'field' && inside.parameterName === 'name' && inside.program === undefined
}

const lacksRowsInList = ({ family, source }: Fault): boolean =>
  family === 'deployment' && source.cause.kind === 'buildError' && source.cause.error.kind === 'itemCountBelowMinimum'

const lacksField = ({ family, source }: Fault): boolean =>
  family === 'masterData' && source.kind === 'bindingWarning' && source.issue.kind === 'requiredPropertyMissing'

/** Asked of all errors, of which thousands may stand in rows: a key is made only where it can be the same. */
const isOf = (subject: ProblemSubject, other: Fault): boolean =>
  subject.kind === other.subject.kind &&
  ProblemSubject.toKeyString(subject) === ProblemSubject.toKeyString(other.subject)
