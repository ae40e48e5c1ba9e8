import { type DiagnosticTypeLabel, diagnosticTypeLabelIdentity } from '#core/model/canonical-types/type-labels.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

type PlainRecord = Readonly<Record<string, unknown>>

/** Weights, advice, worded texts and counts: they change while the fault stays the same. */
const TOLD_BESIDES: ReadonlySet<string> = new Set([
  'tier',
  'counted',
  'repair',
  'message',
  'expression',
  'count',
  'rowCount',
  'matchCount',
  'candidateCount',
  'refCount',
  'users',
  'editable',
  'rowPlaces',
  'inRows',
])

/** Names that only tell people which thing is meant. */
const SHOWN_NAMES: ReadonlySet<string> = new Set([
  'typeLabel',
  'schemaName',
  'hostName',
  'holderTypeName',
  'holderPropertyName',
  'keyPropertyName',
  'typePackageName',
  'viewPackageName',
  'authorPackageName',
  'writerPackageName',
  'declaringPackageNames',
  'causedByPackageNames',
])

/** Names that may be all that tells two faults apart, with the members that name the same thing for good. */
const NAMES_BESIDE_IDS: Readonly<Record<string, readonly string[]>> = {
  name: ['id'],
  packageName: ['packageId'],
  dependentName: ['dependentId'],
  typeName: ['typeId', 'domainTypeId', 'packageId', 'resource', 'service', 'refusingResources'],
  childTypeName: ['resource'],
  parentTypeName: ['parentResource', 'resource'],
  propertyName: ['propertyId'],
  propertyNames: ['propertyId', 'propertyPath'],
  listPropertyName: ['listPropertyId'],
  memberName: ['memberPropertyId'],
  sourcePropertyName: ['propertyId', 'parameterName'],
  declaredPropertyName: ['propertyId'],
  firstOverlayName: ['firstOverlayId'],
  duplicateOverlayName: ['duplicateOverlayId'],
}

const textOfRecord = new WeakMap<object, string>()

/**
 * The same text for the same fault, whatever packages, types and properties are called. What is not known to be told
 * besides stays in it: two faults never share a key, though one may get a new key.
 */
export const findingKey = (subject: ProblemSubject, record: object): string =>
  `${textOf(subject)}${cachedCompute(textOfRecord, record, () => textOf(record) ?? '')}`

/** Nothing for what is no plain data, and for a type that has a name. */
function textOf(value: unknown): string | undefined {
  if (Array.isArray(value)) return `[${value.map((item: unknown) => textOf(item) ?? 'null').join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  if (!isPlainObject(value)) return undefined
  if (isTypeLabel(value)) {
    return value.kind === 'resolved' ? undefined : textOfMembers(diagnosticTypeLabelIdentity(value))
  }
  return textOfMembers(value)
}

function textOfMembers(record: PlainRecord): string {
  const members = Object.keys(record).flatMap((member) => {
    const text = isToldBesides(member, record) ? undefined : textOf(record[member])
    return text === undefined ? [] : [`${JSON.stringify(member)}:${text}`]
  })
  return `{${members.sort().join(',')}}`
}

const isToldBesides = (member: string, record: PlainRecord): boolean =>
  TOLD_BESIDES.has(member) ||
  SHOWN_NAMES.has(member) ||
  (Object.hasOwn(NAMES_BESIDE_IDS, member) && NAMES_BESIDE_IDS[member]?.some((id) => record[id] !== undefined) === true)

const isTypeLabel = (record: PlainRecord): record is DiagnosticTypeLabel => {
  const members = Object.keys(record).length
  switch (record.kind) {
    case 'resolved':
      return members === 2 && typeof record.name === 'string'
    case 'unresolved':
      return members === 2 && typeof record.typeId === 'string'
    case 'ambiguous':
      return Array.isArray(record.definerPackages)
    default:
      return false
  }
}
