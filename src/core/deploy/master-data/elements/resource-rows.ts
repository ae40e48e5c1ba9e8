import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { lowerActionElementEntries } from '#core/deploy/expansion/row-json/action-values.ts'
import type { DeclaredAction } from '#core/deploy/expansion/row-json/declared-action-values.ts'
import {
  buildPreparedInstanceJson,
  type InstanceJsonContext,
  type PreparedInstanceJson,
} from '#core/deploy/expansion/row-json/instance-json.ts'
import type { RowOmissionReason } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import { markUnsentFieldWarnings } from '#core/deploy/expansion/warnings/unsent-fields.ts'
import type { AssemblyInput } from '#core/deploy/master-data/assembly-input.ts'
import { sentSlotIssues } from '#core/deploy/master-data/binding-slot-issues.ts'
import type { ElementWarning, MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { ExpandedBinding, ExpandedFields } from '#core/deploy/reads/expanded-entry.ts'
import { filterEntriesByRowScope } from '#core/deploy/reads/row-filter/filter-entries.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { ActionValueIssue } from '#core/transforms/requests/request-issues.ts'
import { ResourceFieldSources } from '#core/transforms/resource-facts/field-sources/resource-field-sources.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import { type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import type { Steps } from '#core/values/steps.ts'
import type { ElementBuild, ElementRow, PreparedRows, RowMetadata } from './element-build.ts'

/** An element of the format as one resource fills it. */
type FilledElement = {
  readonly element: MasterDataElement
  readonly model: ModelCatalog | undefined
  readonly resource: MasterDataResource
}

/** The rows of a resource that stand at the place of the build, in the order of their entries. */
export function* buildResourceRows(filled: FilledElement, build: ElementBuild): Steps<readonly ElementRow[]> {
  const { resource, element, model } = filled
  const { input, warningLog, state, filterChain } = build
  const expanded = input.expandedBindings.get(resource.id)
  if (expanded === undefined) return []
  if (state.isFirst(JSON.stringify(['expansion', resource.id, element.name]))) {
    const warnings = markUnsentFieldWarnings(expanded, model, input.scope.catalog)
    warningLog.addDeduplicatedExpansionWarnings(warnings, { resourceId: resource.id, elementName: element.name })
  }
  if (expanded.kind === 'unmountedSingleEntry') {
    return preparedRowsOf(expanded.singleEntry, { kind: 'unmountedSingleEntry' }, filled, build)
  }
  const entries = filterEntriesByRowScope({
    entries: expanded.entries,
    resource,
    filterChain,
    effectiveMountPaths: input.effectiveMountPaths,
    validationScope: input.scope,
    instanceResolver: input.instanceResolver,
    warningLog: { push: (warning) => warningLog.record(warning) },
    elementName: element.name,
    rowScopeFilterState: state.rowScopeFilter,
  })
  const rows: ElementRow[] = []
  for (const entry of entries) {
    if (state.isTimeToPause()) yield
    const { rowId: instanceId, sourceRow } = entry
    const metadata: RowMetadata =
      sourceRow === undefined ? { kind: 'mounted', instanceId } : { kind: 'mounted', instanceId, sourceRow }
    for (const row of preparedRowsOf(entry, metadata, filled, build)) rows.push(row)
  }
  return rows
}

function preparedRowsOf(
  fields: ExpandedFields,
  metadata: RowMetadata,
  filled: FilledElement,
  build: ElementBuild,
): PreparedRows {
  // At the top each entry is written once.
  if (ParentRef.parentId(filled.resource.parent) === build.input.topLevelParentId) {
    return prepareRows(fields, metadata, filled, build)
  }
  const prepared = entryOf(build.state.prepared, filled.element, noRowsYet)
  const known = prepared.get(fields)
  if (known !== undefined) return known
  const rows = prepareRows(fields, metadata, filled, build)
  prepared.set(fields, rows)
  return rows
}

const noRowsYet = () => new Map<ExpandedFields, PreparedRows>()

const NO_ACTIONS: readonly DeclaredAction[] = []

/** A row that is being made, and where its faults are told. */
class PreparedRowContext implements InstanceJsonContext {
  readonly warningLog: ElementBuild['warningLog']
  readonly resourceId: MasterDataResourceId
  readonly elementName: string
  readonly instanceId: MountedRowId | undefined
  readonly #resource: MasterDataResource
  readonly #build: ElementBuild
  #invocations?: DeclaredAction[]

  constructor({ element, resource }: FilledElement, metadata: RowMetadata, build: ElementBuild) {
    this.warningLog = build.warningLog
    this.resourceId = resource.id
    this.elementName = element.name
    this.instanceId = metadata.kind === 'mounted' ? metadata.instanceId : undefined
    this.#resource = resource
    this.#build = build
  }

  get site() {
    const { resourceId, elementName, instanceId } = this
    return { resourceId, elementName, ...(instanceId === undefined ? {} : { instanceId }) }
  }

  get invocations(): readonly DeclaredAction[] {
    return this.#invocations ?? NO_ACTIONS
  }

  fieldSources(): ResourceFieldSources | undefined {
    return fieldSourcesOf(this.#resource, this.#build.input)
  }

  onAction(action: DeclaredAction): void {
    this.#invocations ??= []
    this.#invocations.push(action)
  }

  onInvalidAction(issue: ActionValueIssue): MasterDataBuildWarning {
    const warning: Extract<ElementWarning, { readonly kind: 'actionValueInvalid' }> = {
      kind: 'actionValueInvalid',
      ...this.site,
      issue,
    }
    this.#build.state.report(warning)
    return warning
  }
}

function prepareRows(
  fields: ExpandedFields,
  metadata: RowMetadata,
  filled: FilledElement,
  build: ElementBuild,
): PreparedRows {
  const { model, resource } = filled
  if (!isAction(model)) return prepareRow(fields.bindings, metadata, filled, build)
  const omit = (reason: RowOmissionReason<MasterDataBuildWarning>) => {
    if (metadata.kind !== 'mounted') return
    const { kind: _, ...row } = metadata
    build.trace.omissions.push({ resourceId: resource.id, ...row, reason })
  }
  const { entries, issues } = lowerActionElementEntries(fields, model)
  if (issues.length > 0) {
    const context = new PreparedRowContext(filled, metadata, build)
    omit({ kind: 'actionRefused', warnings: issues.map((issue) => context.onInvalidAction(issue)) })
    return []
  }
  const rows = entries.flatMap(({ bindings }) => prepareRow(bindings, metadata, filled, build))
  if (rows.length === 0) omit({ kind: 'noAction' })
  return rows
}

const isAction = (model: ModelCatalog | undefined): boolean =>
  model !== undefined && isTransactionActionModelRef(model.serviceName, model.name)

/** One row, or none when it lacks its action or a part of its key. */
function prepareRow(
  bindings: ExpandedFields['bindings'],
  metadata: RowMetadata,
  filled: FilledElement,
  build: ElementBuild,
): PreparedRows {
  const { model, resource } = filled
  const { input, state, trace } = build
  const context = new PreparedRowContext(filled, metadata, build)
  const built = buildPreparedInstanceJson(bindings, model, input.scope.catalog, context)
  const { json } = built
  if (isAction(model) && declaresNoTransactionAction(json)) return []
  const fieldName = model && missingKeyFieldOf(json, model)
  if (fieldName !== undefined) {
    trace.failures.push({ kind: 'missingKeyField', ...context.site, fieldName })
    return []
  }
  reportSlotIssues(resource, built, input, state)
  return [{ json, metadata, invocations: context.invocations }]
}

/** What is wrong with fixed values is the same in all rows that send the same fields; calculations vary by row. */
function reportSlotIssues(
  resource: MasterDataResource,
  built: PreparedInstanceJson,
  input: Pick<AssemblyInput, 'scope'>,
  state: ElementBuild['state'],
): void {
  const { json, sent } = built
  const last = state.lastSent.get(resource)
  const calculated = cachedCompute(calculatedFields, resource, calculatedFieldsOf)
  if (last !== undefined && sendsSameFields(last, sent, calculated)) return
  state.lastSent.set(resource, sent)
  const fields = sent.flatMap(({ parameterName, value }) => {
    if (value === null) return []
    return calculated.has(parameterName) ? [parameterName, JSON.stringify(value)] : [parameterName]
  })
  if (!state.isFirst([resource.id, ...fields].join('/'))) return
  const emittedStaticBindings = new Map(sent.map(({ parameterName, value }) => [parameterName, value]))
  for (const issue of sentSlotIssues(resource, { json, emittedStaticBindings }, input.scope)) state.report(issue)
}

const sendsSameFields = (
  a: readonly ExpandedBinding[],
  b: readonly ExpandedBinding[],
  calculated: ReadonlySet<string>,
): boolean =>
  a.length === b.length &&
  a.every(({ parameterName, value }, index) => {
    const other = b[index]
    if (other?.parameterName !== parameterName || (other.value === null) !== (value === null)) return false
    return other.value === value || !calculated.has(parameterName)
  })

const calculatedFields = new WeakMap<MasterDataResource, ReadonlySet<string>>()

function calculatedFieldsOf(resource: MasterDataResource): ReadonlySet<string> {
  const bindings = resource.declaredBindings.preferredBindings.toArray()
  return new Set(bindings.flatMap(({ kind, parameterName }) => (kind === 'expression' ? [parameterName] : [])))
}

export const fieldSourcesOf = (
  resource: MasterDataResource,
  { scope: { catalog, pkg, project } }: Pick<AssemblyInput, 'scope'>,
): ResourceFieldSources | undefined => ResourceFieldSources.of({ catalog, pkg, project, resource })

/** Its program gave nothing for the row. */
const declaresNoTransactionAction = ({ action }: StaticObject): boolean => CatalogRowEvaluation.isAbsentValue(action)

/** Also one that is blank, or no text where one belongs: it would stand for another row than before. */
function missingKeyFieldOf(json: StaticObject, model: ModelCatalog): string | undefined {
  for (const { fieldName } of model.keys) {
    const value = json[fieldName]
    const type = model.getProperty(fieldName)?.parsedType.terminal
    const isText = type?.kind === 'primitive' && type.primitiveType === 'string'
    if (StaticValue.isEmptyForRequiredCheck(value) || (isText && typeof value !== 'string')) return fieldName
  }
  return undefined
}
