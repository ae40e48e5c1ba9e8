import { AppRoutes, type FieldTarget, linkTo } from '#core/contract/app-routes.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { InstanceCellCause, InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { CellPlace } from '#core/rows/checks/finding-place.ts'
import type { ArgumentPlace } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { BuiltCause } from '#core/validation/deployment/built-fault.ts'
import { takenNameIn } from '#core/validation/packages/consequences.ts'
import type { TransformFinding } from '#core/validation/packages/findings.ts'
import { type PlacedValue, placeOf, valuePlace, type WordedFinding } from '#core/validation/packages/place-of.ts'
import type { MasterDataProblemSource } from '#core/validation/resources/resource-problems.ts'
import type { UserDataFinding } from '#core/validation/resources/user-data-findings.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import type { FindingNames } from './finding-names.ts'
import { elementSteps, fieldTarget, placeUrl, rowsUrl, subjectUrl, textStep } from './finding-places.ts'

/** The page on which the finding is mended, with the focus on the very control; nothing as long as there is none. */
export function findingUrl(finding: WordedFinding, names: Pick<FindingNames, 'isAdded'>): string | undefined {
  const hiddenRow = finding.family === 'cell' ? hiddenRowUrl(finding.source.cause, names) : undefined
  if (hiddenRow !== undefined) return hiddenRow
  if (isMendedInType(finding)) return subjectUrl(finding.subject)
  return (
    (finding.family === 'deployment' ? rowsUrl(finding.source.place, finding.source.rowPlaces) : undefined) ??
    namesakesUrl(finding) ??
    idleChangesUrl(finding) ??
    placeUrl(placeOf(finding), fieldOfFinding(finding), languageOfText(finding))
  )
}

/** The table above which changes of rows can be deleted that have no row there. */
function idleChangesUrl({ subject, family, source }: WordedFinding): string | undefined {
  const isIdle = family === 'typeIssue' && ['overlayRowUnmatched', 'overlayOnSuppressedRow'].includes(source.kind)
  return isIdle && subject.kind === 'domainType'
    ? linkTo(AppRoutes.masterDataViewUrl(subject.packageId, subject.domainTypeId))
    : undefined
}

const languageOfText = ({ family, source }: WordedFinding): string | undefined =>
  family === 'cell' ? languageIn(source) : undefined

/** The cell itself shows the text of one language alone. */
function languageIn({ cause }: InstanceCellError): string | undefined {
  const issue = cause.kind === 'localizedTextInvalid' ? cause.issue : undefined
  return issue && 'locale' in issue ? issue.locale : undefined
}

/** From a cell to the element or the text that is wrong in it, as addresses name it. */
export function stepsToFault(error: InstanceCellError): readonly string[] {
  const language = languageIn(error)
  return [...elementSteps(CellPlace.of(error).path), ...(language === undefined ? [] : [textStep(language)])]
}

/** The page of the type computes all its ids anew, and no cell does. */
export const isMendedInType = ({ subject, family, source }: WordedFinding): boolean =>
  family === 'cell' && source.cause.kind === 'compositeKeyIdDrift' && subject.kind === 'domainType'

/** Where the properties with one name stand of which a resource wants to read the second; no field of its own mends it. */
export function namesakesUrl({ family, source }: WordedFinding): string | undefined {
  const taken = family === 'masterData' ? takenNameIn(source) : undefined
  if (taken === undefined) return undefined
  const { declaration, propertyId } = taken
  return linkTo(AppRoutes.domainTypeUrl(declaration.packageId, declaration.domainTypeId, propertyId))
}

/** The table in which a row that a reference needs can be shown again; nothing when its packages cannot be edited. */
function hiddenRowUrl(cause: InstanceCellCause, { isAdded }: Pick<FindingNames, 'isAdded'>): string | undefined {
  if (cause.kind !== 'missingRef' && cause.kind !== 'refTargetNotSent') return undefined
  const hiders =
    cause.kind === 'missingRef'
      ? (cause.hiddenBy ?? [])
      : cause.withheldBy.filter(({ withholds }) => withholds.includes('hides'))
  const { refId: row, targetRowType: type } = cause
  const [hider] = hiders
  if (hider === undefined || type === undefined || hiders.some(({ packageId }) => isAdded(packageId))) return undefined
  return linkTo(AppRoutes.masterDataViewUrl(hider.packageId, type.domainTypeId, { owner: type.packageId, row }))
}

/** On the page of a resource or a transform. */
export function fieldOfFinding(finding: WordedFinding): FieldTarget | undefined {
  if (finding.family === 'fixedValue') return fieldOfValue(finding.source)
  const named =
    (finding.family === 'actionTransform' && transformField(finding.source)) || fieldTarget(placeOf(finding).inside)
  if (named === undefined) {
    const path = choiceWithFault(finding)
    return path === undefined ? undefined : { path }
  }
  const call = finding.family === 'masterData' ? placeInCall(finding.source) : undefined
  if (call === undefined) return named
  return argumentField({ ...named, scope: callScopeOf(named.scope ?? '', call.entryIndex) }, call.names)
}

/** Which call of a program is wrong, and in it which argument. */
function placeInCall(source: MasterDataProblemSource) {
  if ('issue' in source && 'transformError' in source.issue) {
    const { entryIndex, transformError } = source.issue
    return { entryIndex, names: transformError.where.kind === 'parameter' ? namesOfArgument(transformError.where) : [] }
  }
  const cause =
    source.kind === 'resourceStructure' && source.error.code === 'actionProgramIssue' ? source.error.cause : undefined
  if (cause?.code !== 'actionTransformIssue') return undefined
  return { entryIndex: cause.entryIndex, names: ('argumentPath' in cause.cause && cause.cause.argumentPath) || [] }
}

/** The condition or argument in which a fixed value stands. */
export function fieldOfValue(value: PlacedValue): FieldTarget | undefined {
  const { place, parameter } = value
  const holder = fieldTarget(valuePlace(value))
  if (place.kind === 'transformCondition') return { ...holder, path: CONDITIONS_PATH }
  if (holder === undefined || place.kind !== 'masterDataCall' || parameter === undefined) return holder
  const scope = callScopeOf(holder.scope ?? '', place.entryIndex)
  return argumentField({ ...holder, scope }, [...place.around, TransformParameterName.trusted(parameter)])
}

/** As rows name a call of a program, which may have several. */
export const callScopeOf = (program: string, entryIndex = 0): string =>
  entryIndex === 0 ? program : `${program}/${entryIndex}`

/** The field in which an argument stands. The names are those of the arguments around it and its own. */
export const argumentField = (
  { scope = '', path }: FieldTarget,
  names: readonly TransformParameterName[],
): FieldTarget => ({ scope: [scope, ...names.slice(0, -1)].join('/'), path: names.at(-1) ?? path })

export const namesOfArgument = ({ parameter, nestedPath = [] }: ArgumentPlace): readonly TransformParameterName[] => [
  parameter,
  ...nestedPath,
]

const EXISTENCE_CODES: ReadonlySet<unknown> = new Set([
  'existencePropertyNotFound',
  'existencePropertyNotBool',
  'userDataBinding.existenceMountMissing',
] satisfies ValidationCode[])

/** The conditions of an output on the page of its transform. */
export const CONDITIONS_PATH = '$conditions'

/** The resources of other packages on the page of a transform. */
export const IMPORTS_PATH = '$imports'

/** What is wrong with a transform may stand at a part of it that is no field of a request. */
function transformField(source: TransformFinding): FieldTarget | undefined {
  if (source.kind === 'gap') {
    // Where outputs are added.
    return source.gap.kind === 'outputMissing' ? { scope: 'output/0', path: ACTION_PROGRAM_PATH } : undefined
  }
  const { error } = source.issue
  if (error.kind === 'unsetDelegationBinding' || error.kind === 'requiredTargetParameterUnbound') {
    return { scope: `output/${error.where.outputIndex}`, path: error.parameterName }
  }
  if (error.kind === 'importedResourceNotResolvable' || error.kind === 'dependencyResourceNotResolvable') {
    const { chosenIn } = error
    return chosenIn === undefined
      ? { path: IMPORTS_PATH }
      : { scope: `output/${chosenIn.outputIndex}`, path: chosenIn.requestParameter ?? 'resourceRef' }
  }
  if (error.kind !== 'structural') return undefined
  const issue = error.error
  if (issue.code === 'duplicateParameterName') return { path: issue.parameterName }
  return 'conditionIndex' in issue ? { scope: `output/${issue.outputIndex}`, path: CONDITIONS_PATH } : undefined
}

/** What is wrong with a resource may stand at a choice that is no field of its model. */
function choiceWithFault({ family, source }: WordedFinding): string | undefined {
  // What the component shows.
  if (family === 'uiComponent') return 'target'
  if (family === 'userData') return playerDataField(source)
  if (family === 'deployment') return choosesRowsWrongly(source.cause) ? 'rowSelection' : undefined
  const isOfRows =
    family === 'masterData' &&
    source.kind === 'bindingWarning' &&
    source.issue.kind === 'resourceWarning' &&
    (source.issue.code === 'listedParents' || source.issue.code === 'rowScopeUnresolvable')
  return isOfRows ? 'rowSelection' : undefined
}

/** Which rows belong to a resource is chosen at it. */
function choosesRowsWrongly(cause: BuiltCause): boolean {
  if (cause.kind === 'error') return 'field' in cause.error && cause.error.field === 'elementSource'
  return (
    cause.kind === 'report' &&
    ['ambiguousAncestorRef', 'rowScopeUnresolved', 'parentScopeUnresolved', 'parentInstanceIdsMixed'].includes(
      cause.report.kind,
    )
  )
}

function playerDataField(source: UserDataFinding): string | undefined {
  switch (source.kind) {
    case 'validationRefused':
      return 'code' in source.refusal && EXISTENCE_CODES.has(source.refusal.code) ? 'existencePropertyId' : undefined
    case 'masterLink':
      return 'linkedMasterResourceId'
    case 'mountsUnresolved':
      return source.ownMount ? 'ownMountPath' : source.parameterNames[0]
    case 'arrayMembershipUnadopted':
      return source.membership.flags[0]
    default:
      return undefined
  }
}
