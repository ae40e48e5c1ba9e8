import { createContext, useContext, useEffect, useMemo, useState } from 'react'
import type { FieldTarget } from '#core/contract/app-routes.ts'
import { fieldTarget } from '#core/messages/findings/finding-places.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { ArgumentPlace } from '#core/transforms/transform-checks/transform-validation-error.ts'
import type { Finding, TransformFinding } from '#core/validation/packages/findings.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import type { MasterDataProblemSource } from '#core/validation/resources/resource-problems.ts'
import type { UserDataFinding } from '#core/validation/resources/user-data-findings.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { type FieldGuide, fieldKey, isWithinField } from './finding-targets.ts'

/** A finding in words, at the field where it is mended. */
export type FieldFinding = {
  readonly key: string
  readonly severity: Severity
  readonly message: string
  readonly field: FieldTarget
}

/** The same object until what is found changes. */
export const FieldFindingsContext = createContext<readonly FieldFinding[]>([])

export function fieldOfFinding(finding: Finding): FieldTarget | undefined {
  const named =
    (finding.family === 'actionTransform' && transformField(finding.source)) || fieldTarget(placeOf(finding).inside)
  if (named === undefined) {
    const path = finding.family === 'userData' ? playerDataField(finding.source) : undefined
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

/** Without those that would say the same of the same field once more, such as each fault of a called transform. */
export function withoutRepetitions(
  findings: readonly Finding[],
  findingLine: (finding: Finding) => string,
): readonly Finding[] {
  const told = new Map<string, Finding>()
  for (const finding of findings) {
    const field = fieldOfFinding(finding)
    const key = `${field && fieldKey(field)}|${findingLine(finding)}`
    if (!told.has(key)) told.set(key, finding)
  }
  return told.size === findings.length ? findings : [...told.values()]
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
    return { path: IMPORTS_PATH }
  }
  if (error.kind !== 'structural') return undefined
  const issue = error.error
  if (issue.code === 'duplicateParameterName') return { path: issue.parameterName }
  return 'conditionIndex' in issue ? { scope: `output/${issue.outputIndex}`, path: CONDITIONS_PATH } : undefined
}

/** What is wrong with player data may stand at a choice that is no field of the record. */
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

/** In words, for the rows that hold their fields. */
export const findingsOfFields = (
  findings: readonly Finding[],
  findingLine: (finding: Finding) => string,
): readonly FieldFinding[] =>
  findings.flatMap((finding): readonly FieldFinding[] => {
    const field = fieldOfFinding(finding)
    if (field === undefined || finding.tier === 'notice') return []
    return [{ key: finding.key, severity: finding.tier, message: findingLine(finding), field }]
  })

type Leading = {
  readonly guide: FieldGuide
  /** The way to mend what no field of the page mends. */
  readonly mend?: ((finding: Finding) => (() => void) | undefined) | undefined
}

/** The line of a finding, which leads to its field on the page that is shown. */
export function lineToField(line: DiagnosticLine, finding: Finding, { guide, mend }: Leading): DiagnosticLine {
  const field = fieldOfFinding(finding)
  const onSelect = mend?.(finding) ?? (field && (() => guide.show(field)))
  return onSelect === undefined ? { ...line, to: undefined } : { ...line, to: undefined, onSelect }
}

const TYPING_PAUSE_MS = 500

type FieldFindings = {
  readonly findings: readonly FieldFinding[]
  /** Told by the row when the focus comes into it and leaves it. */
  readonly setTyping: (isTyping: boolean) => void
}

/**
 * What is wrong at a field, with all that stands inside it unless that has rows of its own. What is new appears only when
 * the field is left or nobody types, and what is mended goes at once.
 */
export function useFieldFindings(field: FieldTarget, hasRowsInside: boolean): FieldFindings {
  const all = useContext(FieldFindingsContext)
  const key = fieldKey(field)
  const present = useMemo(
    () =>
      all.filter((finding) =>
        hasRowsInside ? fieldKey(finding.field) === key : isWithinField(finding.field, readKey(key)),
      ),
    [all, key, hasRowsInside],
  )
  /** Those that may be shown while the field has the focus. */
  const [known, setKnown] = useState<ReadonlySet<string>>()
  const isNew = known !== undefined && present.some((finding) => !known.has(finding.key))
  useEffect(() => {
    if (!isNew) return
    const timer = setTimeout(() => setKnown(keysOf(present)), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [isNew, present])
  return {
    findings: known === undefined ? present : present.filter((finding) => known.has(finding.key)),
    setTyping: (isTyping) => setKnown(isTyping ? keysOf(present) : undefined),
  }
}

const keysOf = (findings: readonly FieldFinding[]): ReadonlySet<string> => new Set(findings.map(({ key }) => key))

function readKey(key: string): FieldTarget {
  const [scope = '', path = ''] = key.split('|')
  return { scope, path }
}
