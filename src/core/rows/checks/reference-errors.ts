import type { DiagnosticTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ComposedRow } from '#core/rows/composition/row-composition.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import { CompositeIdentityContext, type RefMatch } from '#core/rows/identity/references/composite-identity-context.ts'
import { targetLabelOf } from '#core/rows/identity/references/key-targets.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'
import { assertNever } from '#core/values/invariant.ts'
import {
  type DomainTypeId,
  DomainTypeInstanceId,
  type PackageId,
  type PropertyId,
} from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import type { InstanceCellCause, ReadBy, ReferenceCause } from './cell-causes.ts'
import { type ProjectCompositionFailure, projectRowIdentityDisabledFailure } from './composition-failure.ts'
import { instanceValidationTierOf, REF_SEVERITY } from './validation-tiers.ts'

/** A property whose cells hold references. */
export type RefProperty = {
  readonly kind: 'ref' | 'list'
  readonly id: PropertyId
  readonly name: PropertyName
  readonly targetTypeId: DomainTypeId
  readonly declaration: PackageTypeKey
}

/** Those that people fill in on rows, in the order of the properties. */
export const collectRefProperties = (
  properties: Iterable<DomainTypeProperty>,
  declarationOf: (property: DomainTypeProperty) => PackageTypeKey,
): readonly RefProperty[] =>
  Array.from(properties).flatMap((property): RefProperty[] => {
    const { id, name, type, bindingHint } = property
    const element = type.kind === 'list' ? type.elementType : type
    if (element.kind !== 'ref' || element.targetTypeId === undefined) return []
    if (!BindingHint.isAuthoredOnMasterRows(bindingHint)) return []
    const kind = type.kind === 'list' ? 'list' : 'ref'
    return [{ kind, id, name, targetTypeId: element.targetTypeId, declaration: declarationOf(property) }]
  })

type HiddenTarget = Pick<Extract<InstanceCellCause, { readonly kind: 'missingRef' }>, 'hiddenBy' | 'targetRowType'>

/** What an id names among the rows of a reference's target type. */
type ReferenceOutcome =
  | { readonly kind: 'unique' }
  /** Perhaps only because packages hide it. */
  | { readonly kind: 'missing'; readonly hidden?: HiddenTarget }
  | {
      readonly kind: 'notSent'
      readonly rowType: PackageTypeKey
      readonly withheldBy: readonly WithholdingPackage[]
    }
  /** The row belongs to packages that the reading one does not depend on. */
  | { readonly kind: 'outsideDependencies'; readonly authorPackages: readonly PackageRef[] }
  | { readonly kind: 'typeOutsideDependencies'; readonly definerPackage: PackageRef }
  | { readonly kind: 'dependencyTypeUncomposable'; readonly failure: ProjectCompositionFailure }
  /** The type is known of rows that share an id, but not of one on which packages disagree. */
  | { readonly kind: 'ambiguous'; readonly matchCount: number; readonly targetRowType?: PackageTypeKey }

type ReferenceResolver = {
  readonly resolve: (id: DomainTypeInstanceId) => ReferenceOutcome
  readonly typeLabel: DiagnosticTypeLabel
}

const resolversOfContext = new WeakMap<CompositeIdentityContext, Map<string, ReferenceResolver>>()

/** Finds the rows that the keys which hold the reference would find. */
const referenceResolverOf = (context: CompositeIdentityContext, reference: RefTargetRequest): ReferenceResolver => {
  const { declaringPackageId, targetTypeId } = reference
  return cachedComputeTwoLevel(resolversOfContext, context, `${declaringPackageId}/${targetTypeId}`, () => ({
    resolve: (id) => outcomeOf(context, { ...reference, rawValue: id }),
    typeLabel: targetLabelOf(context.source.viewer.project, reference),
  }))
}

type Reference = Parameters<CompositeIdentityContext['matchRef']>[0]

function outcomeOf(context: CompositeIdentityContext, reference: Reference): ReferenceOutcome {
  const { viewer, view } = context.source
  const match = context.matchRef(reference)
  switch (match.kind) {
    case 'unique':
    // The named row has a finding of its own.
    case 'keyInvalid':
      return outsideOutcome(context, match) ?? { kind: 'unique' }
    case 'ambiguous':
      return { kind: 'ambiguous', matchCount: match.rows.length, targetRowType: match.rowType }
    case 'conflicted':
      return match.row.inside
        ? { kind: 'ambiguous', matchCount: match.row.writers.length }
        : {
            kind: 'outsideDependencies',
            authorPackages: match.row.authorIds.map((id) => viewer.project.packageRef(id)),
          }
    case 'notSent':
      return { kind: 'notSent', rowType: match.rowType, withheldBy: match.withheldBy }
    case 'missing': {
      if ('hiddenBy' in match) {
        const hiddenBy = match.hiddenBy.map((id) => viewer.project.packageRef(id))
        return { kind: 'missing', hidden: { hiddenBy, targetRowType: match.rowType } }
      }
      if (view === 'deploy') return { kind: 'missing' }
      // Rows of other packages are unknown to this view, but worth naming.
      const deployed = CompositeIdentityContext.forPackage(viewer.pkg, viewer.project, 'deploy')
      return outsideOutcome(deployed, deployed.matchRef(reference)) ?? { kind: 'missing' }
    }
    case 'unavailable': {
      const { failure } = match
      return failure.reason === 'refTargetTypeOutsideDependencies'
        ? { kind: 'typeOutsideDependencies', definerPackage: failure.definerPackage }
        : { kind: 'dependencyTypeUncomposable', failure: compositionFailureOf(context, reference) }
    }
    default:
      return assertNever(match)
  }
}

/** Nothing unless the one row that matches was written by packages which the viewer does not know. */
function outsideOutcome(
  { source: { viewer } }: CompositeIdentityContext,
  match: RefMatch | { readonly kind: 'unavailable' },
): ReferenceOutcome | undefined {
  if (match.kind !== 'unique' && match.kind !== 'keyInvalid') return undefined
  const { project, pkg } = viewer
  const [{ row }] = match.rows
  const authorIds = authorIdsOf(row)
  const isKnown = (id: PackageId): boolean => project.dependencyGraph.closureIncludes(pkg, id)
  if (authorIds.some(isKnown)) return undefined
  return { kind: 'outsideDependencies', authorPackages: authorIds.map((id) => project.packageRef(id)) }
}

const authorIdsOf = ({ authorPackageId, shadowedAuthorPackageIds }: ComposedRow): readonly PackageId[] => [
  authorPackageId,
  ...shadowedAuthorPackageIds,
]

/** Why the target type of a reference has no rows that could be told apart. */
function compositionFailureOf(
  { source: { viewer } }: CompositeIdentityContext,
  reference: RefTargetRequest,
): ProjectCompositionFailure {
  const { declaringPackageId, targetTypeId } = reference
  const { project } = viewer
  const declaring = project.getPackage(declaringPackageId)
  const definer = declaring && project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, targetTypeId)
  if (definer?.kind === 'resolved') {
    const { deployKey } = project.typeIndex.typeIdentity(definer.type)
    if (deployKey.kind === 'contested') {
      const { claims } = deployKey
      const causes = claims.map(({ declaration }) => declaration)
      return projectRowIdentityDisabledFailure(project, definer.type, { kind: 'contestedCompositeKey', claims, causes })
    }
  }
  const definers = definer?.kind === 'unresolved' ? definer.definerPackageIds : []
  return {
    kind: 'rowsUnresolved',
    canonicalTypeId: targetTypeId,
    typeLabel: targetLabelOf(project, reference),
    reason:
      definers.length > 1
        ? { kind: 'multipleDefinersInScope', definers: definers.map((id) => project.packageRef(id)) }
        : { kind: 'noDefinerInScope' },
  }
}

/** Nothing when the text names exactly one row. */
function refResolutionFailure(
  { resolve, typeLabel: targetType }: ReferenceResolver,
  refId: string,
  readByOf: (refId: string) => ReadBy,
): ReferenceCause | undefined {
  const id = DomainTypeInstanceId.create(refId)
  if (id.kind === 'failure') return { kind: 'refIdInvalid', refId }
  const outcome = resolve(id.value)
  switch (outcome.kind) {
    case 'unique':
      return undefined
    case 'missing':
      return {
        kind: 'missingRef',
        refId,
        targetType,
        ...outcome.hidden,
        readBy: readByOf(refId),
      }
    case 'notSent': {
      const { rowType: targetRowType, withheldBy } = outcome
      return { kind: 'refTargetNotSent', refId, targetType, targetRowType, withheldBy, readBy: readByOf(refId) }
    }
    case 'outsideDependencies':
      return { kind: 'refTargetOutsideDependencies', refId, targetType, authorPackages: outcome.authorPackages }
    case 'typeOutsideDependencies':
      return { kind: 'refTargetTypeOutsideDependencies', refId, targetType, definerPackage: outcome.definerPackage }
    case 'dependencyTypeUncomposable':
      return { kind: outcome.kind, refId, failure: outcome.failure }
    case 'ambiguous': {
      const { kind, ...rows } = outcome
      return { kind: 'ambiguousRef', refId, targetType, ...rows }
    }
    default:
      return assertNever(outcome)
  }
}

type ReferenceCell = {
  readonly property: RefProperty
  /** As it is stored. */
  readonly value: unknown
  readonly context: CompositeIdentityContext
  /** `index` counts the references of a list. */
  readonly readByOf: (refId: string, index?: number) => ReadBy
}

/** What is wrong with the references of a cell, in their order. An empty cell has none. */
export function findRefErrors({ property, value, context, readByOf }: ReferenceCell): readonly ReferenceCause[] {
  const { kind, targetTypeId, declaration } = property
  if (PropertyValue.isUnsetStoredCell({ kind: 'ref', targetTypeId }, value)) return []
  const resolver = referenceResolverOf(context, { declaringPackageId: declaration.packageId, targetTypeId })
  const failureOf = (reference: unknown, index?: number): readonly ReferenceCause[] => {
    if (typeof reference !== 'string') return [{ kind: 'refIdInvalid', refId: formatUnknownDetail(reference) }]
    const failure = refResolutionFailure(resolver, reference, (id) => readByOf(id, index))
    return failure === undefined ? [] : [failure]
  }
  return kind === 'list' && Array.isArray(value) ? value.flatMap(failureOf) : failureOf(value)
}

/** The worst cause of a cell, the earliest among equals, and the others in their order. Nothing for a sound cell. */
export function referenceCellCauses(
  cell: ReferenceCell,
): { readonly cause: ReferenceCause; readonly otherCauses?: readonly ReferenceCause[] } | undefined {
  const causes = findRefErrors(cell)
  const severityOf = (cause: ReferenceCause): number => REF_SEVERITY[instanceValidationTierOf(cause)]
  const worst = Math.max(...causes.map(severityOf))
  const cause = causes.find((found) => severityOf(found) === worst)
  if (cause === undefined) return undefined
  return causes.length === 1 ? { cause } : { cause, otherCauses: causes.filter((other) => other !== cause) }
}
