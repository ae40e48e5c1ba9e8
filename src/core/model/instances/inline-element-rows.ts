import { COMPOSITE_KEY_DELIMITER } from '#core/model/domain-types/identity/composite-id-order.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { isStaticList, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import {
  type DomainTypeInstanceId,
  type InlineElementId,
  type PropertyId,
  RESERVED_ID,
} from '#core/values/names/identifiers.ts'
import {
  enumerateInlineElementIdentities,
  type InlineElementIdentityIssue,
  type InlineParentId,
  inlineMemberOf,
} from './inline-element-ids.ts'
import type { InlineElementPath, InlineElementSlot } from './inline-element-slot.ts'
import type { AuthoredDomainInstance, AuthoredValueRowKey } from './instance-records.ts'

/** An element's place in its list. */
export type InlineElementStep = { readonly listPropertyId: PropertyId; readonly index: number }

type InlineRowHost = {
  readonly type: PackageTypeKey
  readonly instanceId: DomainTypeInstanceId
  readonly rowKey: AuthoredValueRowKey
  /** From the host row down to the element. */
  readonly path: readonly InlineElementStep[]
}

type InlineRowAncestor = { readonly coordinate: RowSourceCoordinate; readonly id: InlineParentId }

type InlineRowParts = {
  readonly schema: InlineElementRow['schema']
  readonly id: InlineElementId
  readonly host: InlineRowHost
  /** Ids of the elements between the host row and this one, outermost first. */
  readonly enclosingIds: readonly InlineElementId[]
  readonly element: StaticObject
}

/** An element of an inline list, read as a row of its own. */
export class InlineElementRow {
  readonly kind = 'inlineElement'
  readonly schema: { readonly declaringHost: PackageTypeKey; readonly propertyPath: InlineElementPath }
  readonly id: InlineElementId
  readonly host: InlineRowHost
  /** The host row, then the elements down to the one that holds this list. */
  readonly ancestors: readonly InlineRowAncestor[]
  readonly #element: StaticObject

  constructor({ schema, id, host, enclosingIds, element }: InlineRowParts) {
    const { propertyPath } = schema
    const followsSchema =
      host.path.length === propertyPath.length &&
      enclosingIds.length === propertyPath.length - 1 &&
      host.path.every(({ listPropertyId }, level) => listPropertyId === propertyPath[level])
    if (!followsSchema) {
      invariantViolation(
        `Invariant violation: inline element ${id} has a host path that does not follow its schema path`,
      )
    }
    const chain: readonly InlineParentId[] = [host.instanceId, ...enclosingIds, id]
    const misnamed = chain.findIndex(
      (named, level) => level > 0 && !named.startsWith(`${chain[level - 1]}${COMPOSITE_KEY_DELIMITER}`),
    )
    if (misnamed !== -1) {
      const parent = chain[misnamed - 1]
      invariantViolation(`Invariant violation: inline element ${id} is not named under its parent ${parent}`)
    }
    this.schema = schema
    this.id = id
    this.host = host
    this.ancestors = ancestorsOf(host, schema, enclosingIds)
    this.#element = element
  }

  getValue(propertyId: PropertyId): StaticValue | undefined {
    return propertyId === RESERVED_ID ? this.id : inlineMemberOf(this.#element, propertyId)
  }
}

function ancestorsOf(
  host: InlineRowHost,
  { declaringHost, propertyPath: [first, ...further] }: InlineElementRow['schema'],
  enclosingIds: readonly InlineElementId[],
): readonly InlineRowAncestor[] {
  const { type: hostType } = host
  return [
    { coordinate: { kind: 'ordinary', type: hostType }, id: host.instanceId },
    ...enclosingIds.map((id, level): InlineRowAncestor => {
      const propertyPath: InlineElementPath = [first, ...further.slice(0, level)]
      return { coordinate: { kind: 'inlineElement', hostType, declaringHost, propertyPath }, id }
    }),
  ]
}

export type InlineRowIssue = InlineElementIdentityIssue & {
  /** The row or element that holds the list. */
  readonly hostInstanceId: InlineParentId
  readonly hostRowKey: AuthoredValueRowKey
  readonly rootHostInstanceId: DomainTypeInstanceId
  /** Down to the list of the issue. */
  readonly propertyPath: readonly PropertyId[]
  readonly parentPath: readonly InlineElementStep[]
}

type InlineElementRows = {
  readonly rows: readonly InlineElementRow[]
  readonly issues: readonly InlineRowIssue[]
}

/** The elements of a slot in one host row, depth first. An element without an id of its own gives an issue and no row. */
export function enumerateInlineElementRows(
  hostRow: Pick<AuthoredDomainInstance, 'type' | 'id' | 'rowKey' | 'values'>,
  slot: InlineElementSlot,
): InlineElementRows {
  if (!PackageTypeKey.equals(hostRow.type, slot.hostType)) {
    const [given, expected] = [hostRow.type, slot.hostType].map(PackageTypeKey.toKeyString)
    invariantViolation(`Invariant violation: row of type ${given} passed as a host row of ${expected}`)
  }
  const { steps, declaringHost, propertyPath } = slot
  const { type, id: instanceId, rowKey } = hostRow
  const schema = { declaringHost, propertyPath }
  const rows: InlineElementRow[] = []
  const issues: InlineRowIssue[] = []

  const visitInlineElementStep = (
    value: StaticValue | undefined,
    parentPath: readonly InlineElementStep[],
    enclosingIds: readonly InlineElementId[],
  ): void => {
    const level = parentPath.length
    const step = steps[level]
    if (step === undefined || !isStaticList(value)) return
    const parentId = enclosingIds.at(-1) ?? instanceId
    const found = enumerateInlineElementIdentities(parentId, step.elementKey, value)
    for (const issue of found.issues) {
      issues.push({
        ...issue,
        hostInstanceId: parentId,
        hostRowKey: rowKey,
        rootHostInstanceId: instanceId,
        propertyPath: propertyPath.slice(0, level + 1),
        parentPath,
      })
    }
    const next = steps[level + 1]
    for (const { index, id, element } of found.identified) {
      const path = [...parentPath, { listPropertyId: step.propertyId, index }]
      if (next === undefined) {
        rows.push(new InlineElementRow({ schema, id, host: { type, instanceId, rowKey, path }, enclosingIds, element }))
      } else {
        visitInlineElementStep(inlineMemberOf(element, next.propertyId), path, [...enclosingIds, id])
      }
    }
  }

  visitInlineElementStep(hostRow.values.get(propertyPath[0]), [], [])
  return { rows, issues }
}
