import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import type { CatalogFinding } from '#core/validation/catalog-rules/catalog-findings.ts'
import {
  type CatalogRules,
  catalogRulesOf,
  collectCatalogRuleErrors,
} from '#core/validation/catalog-rules/catalog-rules.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { type ListElement, validateInlineListCells } from './inline-lists.ts'
import { lastingErrors } from './lasting-errors.ts'
import { type ErrorsInRow, type JudgedRows, rowsChangedByOthers, withoutRowKey } from './missing-values.ts'
import { type StoredRecord, storedValuesOf } from './row-findings.ts'
import type { InlineListPlan } from './row-plan.ts'
import { namedProperty } from './row-values.ts'

const NONE: readonly never[] = []

type ErrorsOfRecord = (record: StoredRecord) => readonly InstanceCellError[]

/** What the backend asks of the rows that the package stores, as far as the package can give it. */
export function catalogErrorsOf(judged: JudgedRows): ErrorsOfRecord {
  const rules = rulesOfRows(judged)
  const ofElements = elementErrors(judged)
  if (rules === undefined && ofElements === undefined) return () => NONE
  const changed = judged.composition && rowsChangedByOthers(judged.composition)
  const ofRow = (record: AuthoredDomainInstance): readonly InstanceCellError[] => {
    if (rules === undefined) return NONE
    const found = changed?.get(record.rowKey)
    const row = found?.authorPackageId === judged.pkg.id ? found : undefined
    return demandsOn(row?.instance ?? record, rules, judged).flatMap(({ finding, error }) =>
      row === undefined || isEndedHere(finding, row, rules, judged) ? [error] : [],
    )
  }
  return (record) => {
    const own = 'rowKey' in record ? ofRow(record) : NONE
    const inLists = ofElements?.(record) ?? NONE
    return inLists.length === 0 ? own : [...own, ...inLists]
  }
}

const rulesOfRows = ({ project, catalog, type, pkg, resolved }: JudgedRows): CatalogRules | undefined =>
  catalogRulesOf({
    project,
    catalog,
    rowSource: { kind: 'ordinary', type },
    reader: pkg.id,
    properties: resolved.effectiveProperties,
  })

type Demand = { readonly finding: CatalogFinding; readonly error: InstanceCellError }

const demandsOnRows = new WeakMap<CatalogRules, WeakMap<AuthoredDomainInstance, readonly Demand[]>>()
const lastErrors = new WeakMap<AuthoredDomainInstance, readonly InstanceCellError[]>()

const demandsOn = (sent: AuthoredDomainInstance, rules: CatalogRules, { plan }: JudgedRows): readonly Demand[] =>
  cachedComputeWeakPair(demandsOnRows, rules, sent, () => {
    const findings = collectCatalogRuleErrors(rules, MountedRow.of(sent))
    if (findings.length === 0) return NONE
    const { id: instanceId, rowKey } = sent
    const errors = findings.map((finding): InstanceCellError => {
      const { property, index } = finding
      const step = { listPropertyId: property.id, listPropertyName: property.name, index: index ?? 0 }
      return {
        kind: 'cell',
        instanceId,
        rowKey,
        ...namedProperty(property),
        ...(index !== undefined && { element: { path: [step] } }),
        cause: causeOf(finding, plan.rowPackageEditable),
      }
    })
    const lasting = lastingErrors(lastErrors, sent, errors)
    return findings.flatMap((finding, index) => {
      const error = lasting[index]
      return error === undefined ? [] : [{ finding, error }]
    })
  })

const causeOf = ({ demand }: CatalogFinding, rowPackageEditable: boolean): InstanceCellError['cause'] =>
  demand.kind === 'valueOutOfRange' || demand.kind === 'catalogRequiredUnbound'
    ? demand
    : { ...demand, rowPackageEditable }

/** What rows of other packages lack because this one takes it away, or because its resources alone ask for it. */
export function catalogErrorsInRowsOfOthers(judged: JudgedRows): readonly ErrorsInRow[] {
  const { composition, pkg } = judged
  const rules = rulesOfRows(judged)
  if (composition === undefined || rules === undefined) return NONE
  const rows = rules.askedBy.has(pkg.id) ? composition.rows : [...rowsChangedByOthers(composition).values()]
  return rows.flatMap((row) => {
    if (row.authorPackageId === pkg.id) return []
    const demands = demandsOn(row.instance, rules, judged).filter(({ finding }) =>
      isEndedHere(finding, row, rules, judged),
    )
    return demands.length === 0 ? [] : [{ row, errors: demands.map(withoutRowKey) }]
  })
}

/** Whether the judged package is the one that can end it. */
function isEndedHere(
  { property, neededBy, demand }: CatalogFinding,
  { authorPackageId, overriddenBy, overlayWriterIds, instance }: ComposedRow,
  rules: CatalogRules,
  judged: JudgedRows,
): boolean {
  const { project, pkg } = judged
  const { dependencies } = project.structure
  const endedBy = (packageId: PackageId): boolean =>
    (dependencies.closureIncludes(packageId, neededBy) ? packageId : neededBy) === pkg.id
  const taker = overriddenBy.get(property.id)
  if (taker !== undefined) return endedBy(taker)
  const lastWriter = overlayWriterIds.at(-1)
  if (lastWriter === undefined) return endedBy(authorPackageId)
  // The author's own row may lack nothing.
  const stored = project.getPackage(authorPackageId)?.authoredInstances.get(instance.rowKey)
  const isOwn =
    stored === undefined ||
    demandsOn(stored, rules, judged).some(
      ({ finding }) => finding.property === property && finding.demand.kind === demand.kind,
    )
  return endedBy(isOwn ? authorPackageId : lastWriter)
}

type RulesOfList = ReadonlyMap<InlineListPlan, CatalogRules>

/** Nothing where no element can break a rule. */
function elementErrors(judged: JudgedRows): ErrorsOfRecord | undefined {
  const rules = rulesOfLists(judged.plan.lists, judged)
  if (rules.size === 0) return undefined
  return (record) => {
    const stored = storedValuesOf(record)
    const errors: InstanceCellError[] = []
    validateInlineListCells(stored, judged.plan, (element) => {
      const ofList = rules.get(element.list)
      if (ofList !== undefined) errors.push(...errorsInElement(element, ofList, record, judged))
    })
    return errors.length === 0 ? NONE : lastingErrors(lastElementErrors, record, errors)
  }
}

const lastElementErrors = new WeakMap<StoredRecord, readonly InstanceCellError[]>()

const rulesOfLists = (lists: readonly InlineListPlan[], judged: JudgedRows): RulesOfList =>
  new Map(
    lists.flatMap((list): (readonly [InlineListPlan, CatalogRules])[] => {
      const { elements, declaringHost, propertyPath } = list
      if (elements === undefined) return []
      const { project, catalog, type: hostType, pkg } = judged
      const rules = catalogRulesOf({
        project,
        catalog,
        rowSource: { kind: 'inlineElement', hostType, declaringHost, propertyPath },
        reader: pkg.id,
        properties: elements.properties,
      })
      return [...(rules === undefined ? [] : [[list, rules] as const]), ...rulesOfLists(elements.lists, judged)]
    }),
  )

function errorsInElement(
  { path, values, id }: ListElement,
  rules: CatalogRules,
  record: StoredRecord,
  { plan }: JudgedRows,
): readonly InstanceCellError[] {
  const [first] = path
  if (first === undefined) return NONE
  const { instanceId, rowKey } = storedValuesOf(record)
  const row = { id, getValue: (propertyId: PropertyId) => inlineMemberOf(values, propertyId) }
  return collectCatalogRuleErrors(rules, row).map((finding) => {
    const { property, index } = finding
    const step = { listPropertyId: property.id, listPropertyName: property.name, index: index ?? 0 }
    return {
      kind: 'cell',
      instanceId,
      ...(rowKey && { rowKey }),
      propertyId: first.listPropertyId,
      propertyName: first.listPropertyName,
      element: { path: index === undefined ? path : [...path, step], ...namedProperty(property) },
      cause: causeOf(finding, plan.rowPackageEditable),
    }
  })
}
