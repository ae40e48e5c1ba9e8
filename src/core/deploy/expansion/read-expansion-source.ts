import { resolveBindingSource } from '#core/deploy/reads/source-reads/binding-source-read.ts'
import type { SourceReadContext, SourceReadResult } from '#core/deploy/reads/source-reads/source-read-context.ts'
import { bindingReadOutsideDeployView, type MissedRead } from '#core/deploy/rows/views/outside-view-inspector.ts'
import type { ConcreteProgram } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { DomainPropertyBinding } from '#core/model/bindings/value-binding.ts'
import type { MasterDataProgramSlot } from '#core/model/resources/master-data/program-scopes.ts'
import type { IdNumberField } from '#core/rows/binding-analysis/id-numbers.ts'
import {
  type AuthoredMount,
  storedMasterModelBindingMount,
  storedMasterProgramBindingMount,
} from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import type { RowBindingContext } from './expansion-context.ts'

type ReadWarning = SourceReadResult['warnings'][number]

const NO_PARENTS: ReadonlySet<never> = new Set()

type ReadOptions = Pick<RowBindingContext, 'programRead'> & Pick<SourceReadContext, 'idField'>

/** What a source gives for a row. A property that the rows are not sent with is told as such. */
export function resolveExpansionSource(
  context: RowBindingContext,
  parameterName: string,
  source: BindingSource,
  { programRead = context.programRead, idField }: ReadOptions = {},
): SourceReadResult {
  const { scope, resource } = context.expansion
  const { authoredResource } = resource
  const result = resolveBindingSource(source, { ...sourceReadContext(context, parameterName), idField })
  const { missingTerminal: missing } = result
  if (programRead === undefined || missing === undefined) return result
  const { pkg, project } = scope
  return withOutsideView(result, { pkg, project, resource: authoredResource, read: programRead, source, missing })
}

/** Where a read for the row begins. */
export function sourceReadContext(
  { expansion, row, parentInstanceOverrides }: RowBindingContext,
  parameterName: string,
): SourceReadContext {
  const { resource, scope, instanceView, instanceResolver } = expansion
  return {
    instance: row.instance,
    instanceOrigin: row.origin,
    cells: row,
    sourceResource: resource.authoredResource,
    instanceView,
    scope,
    parameterName,
    visitedParentResourceIds: NO_PARENTS,
    parentInstanceOverrides,
    instanceResolver,
  }
}

function withOutsideView(result: SourceReadResult, missed: MissedRead): SourceReadResult {
  const outsideView = bindingReadOutsideDeployView(missed)
  if (outsideView === undefined) return result
  const { slot } = missed.read
  const site = slot === 'modelBindings' ? { bindingSite: slot } : {}
  return annotated(result, (warning) =>
    warning.kind === 'sourcePathInvalid' ? { ...warning, outsideView, ...site } : warning,
  )
}

/** Where a binding stands: among those of the model, or in the request of a program. */
export type BindingSite = 'modelBindings' | { readonly slot: MasterDataProgramSlot; readonly program: ConcreteProgram }

/** What a binding reads for a row. A mount that leads nowhere is told as a person wrote it. */
export function resolveExpansionBinding(
  context: RowBindingContext,
  binding: DomainPropertyBinding,
  site: BindingSite,
  idField?: IdNumberField,
): SourceReadResult {
  const slot = site === 'modelBindings' ? site : site.slot
  const result = resolveExpansionSource(context, binding.parameterName, binding.source, {
    programRead: { owner: binding, slot },
    idField,
  })
  if (result.warnings.length === 0) return result
  return annotated(result, (warning) => {
    if (warning.kind !== 'sourcePathInvalid' || warning.issue.kind !== 'mountPathUnresolvable') return warning
    const authored = authoredMountOf(context, binding, site)
    const authoredMount = authored === undefined ? {} : { authoredMount: authored }
    if (site === 'modelBindings') return { ...warning, ...authoredMount, bindingSite: site }
    return authored === undefined ? warning : { ...warning, ...authoredMount }
  })
}

function authoredMountOf(
  { expansion: { resource, scope } }: RowBindingContext,
  binding: DomainPropertyBinding,
  site: BindingSite,
): AuthoredMount | undefined {
  const stored = { resourceId: resource.id, binding, bound: scope.bound }
  return site === 'modelBindings'
    ? storedMasterModelBindingMount(stored)
    : storedMasterProgramBindingMount({ ...stored, ...site })
}

function annotated(result: SourceReadResult, annotate: (warning: ReadWarning) => ReadWarning): SourceReadResult {
  if (result.warnings.length === 0) return result
  const warnings = mapIfChanged(result.warnings, annotate)
  return warnings === result.warnings ? result : { ...result, warnings }
}
