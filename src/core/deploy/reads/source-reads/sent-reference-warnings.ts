/*
 * Settles what a reference means and whether the row it means is sent. Two views are kept apart:
 * the identities as the package that wrote the cell sees them, which give the meant row and its
 * sent id, and the selection of rows of the target type, which shows what is there under an id.
 * Replacing ids uses the first view, warnings need both. Either way the path starts from the
 * property: its declaring package and target type id form the request that is then resolved to a
 * type or matched to a row. Resolved targets are cached for each resolver.
 */
import type { UnsentReferenceWarning } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type CellProvenance, referenceReadCell } from '#core/rows/composition/row-provenance.ts'
import type { WithholdingPackage } from '#core/rows/composition/withheld-rows.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import type { RowSelection } from '#core/rows/identity/row-selection.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type SourceReadContext, viewOf } from './source-read-context.ts'

type SentTarget = {
  readonly type: PackageTypeKey
  /** Absent when nobody can tell which rows of the type are sent. */
  readonly rows?: RowSelection
}

/**
 * Keyed weakly, so the entries can go when the resolver does. Null records that a type could not
 * be resolved; sentTargetOf turns it into undefined for its callers.
 */
const targetsOfResolver = new WeakMap<DeployInstanceResolver, Map<string, SentTarget | null>>()

function sentTargetOf(
  { scope, instanceResolver }: Pick<SourceReadContext, 'scope' | 'instanceResolver'>,
  { declaringPackageId, targetTypeId }: RefTargetRequest,
): SentTarget | undefined {
  // The key consists of the declaring package and the type id, because the same type id may mean
  // different types in different packages. The project is not part of it, so a resolver has to be
  // used with one project only.
  const found = cachedComputeTwoLevel(
    targetsOfResolver,
    instanceResolver,
    `${declaringPackageId}/${targetTypeId}`,
    () => {
      const { project } = scope
      const declaring = project.getPackage(declaringPackageId)
      const definer = declaring && project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, targetTypeId)
      if (definer?.kind !== 'resolved') return null
      const { type } = definer
      const { source, selection: rows } = instanceResolver.scopedRowSource({ canonicalType: type })
      // The type is kept even when its rows cannot be determined: refTargetTypeOf needs only the
      // type, while sentRefValueWarnings stops when there are no rows.
      return source.kind === 'resolved' ? { type, rows } : { type }
    },
  )
  return found ?? undefined
}

/** The type that a reference means, as its declaration names it. */
export function refTargetOf(
  context: SourceReadContext,
  { id, type }: Pick<DomainTypeProperty, 'id' | 'type'>,
): RefTargetRequest | undefined {
  // Inline types are left out, as their elements are not rows named by an id in the cell. For a
  // property that is no reference this is undefined, and the declaring package is not looked up at
  // all.
  const targetTypeId = PropertyType.referencedTypeId(type, { includeInline: false })
  const declaringPackageId = targetTypeId && declaringPackageOf(context, id)
  return declaringPackageId && { declaringPackageId, targetTypeId }
}

function declaringPackageOf(context: SourceReadContext, propertyId: PropertyId): PackageId | undefined {
  const { instance, instanceResolver } = context
  // An inline element has no ordinary view to ask; its schema names the host that declares it.
  if (instance.kind === 'inlineElement') return instance.schema.declaringHost.packageId
  const view = viewOf(context)
  if (view?.kind !== 'ordinary') return undefined
  const snapshot = view.snapshot ?? instanceResolver.compiledSnapshotFor(view.typeName)
  // The package that declares the property decides, which need not be the one that defines the
  // type of the row.
  return snapshot?.resolved.properties.getDeclaringType(propertyId)?.packageId
}

/** The type whose rows a reference names, whatever its declaration calls it. */
export function refTargetTypeOf(context: SourceReadContext, property: DomainTypeProperty): PackageTypeKey | undefined {
  const reference = refTargetOf(context, property)
  return reference && sentTargetOf(context, reference)?.type
}

/** The package that wrote a cell: what a reference means follows from the rows that it sees. */
export function cellWriterOf(
  provenance: CellProvenance | undefined,
  propertyId: PropertyId,
  project: Project,
): Package | undefined {
  const cell = referenceReadCell(provenance, propertyId)
  // An unknown cell gives undefined instead of a guess, so that each caller can choose its own
  // fallback.
  return cell.kind === 'known' ? project.getPackage(cell.supplierPackageId) : undefined
}

function writerOf(
  { scope: { project, pkg }, cells, instanceOrigin }: SourceReadContext,
  propertyId: PropertyId,
): Package {
  const author = instanceOrigin && project.getPackage(instanceOrigin.authorPackageId)
  // From the most specific to the most general: who supplied the cell, who authored the row, whose
  // read this is. If package A authors a row and package B supplies the cell, the reference is
  // read as B sees the rows.
  return cellWriterOf(cells?.cellProvenance, propertyId, project) ?? author ?? pkg
}

/** The row that the author of the reference means. */
function meantRowOf(
  context: SourceReadContext,
  propertyId: PropertyId,
  reference: RefTargetRequest,
  rawValue: string,
): ReturnType<CompositeIdentityContext['matchRef']> {
  const writer = writerOf(context, propertyId)
  const identities = CompositeIdentityContext.forPackage(writer, context.scope.project, 'deploy')
  return identities.matchRef({ ...reference, rawValue })
}

/** Why no sent row has the id; nothing when the author of the reference misses no row. */
export function withholdersOf(...read: Parameters<typeof meantRowOf>): readonly WithholdingPackage[] | undefined {
  const match = meantRowOf(...read)
  // Both a unique and an ambiguous match give undefined here; followReference tells those apart by
  // its own lookup.
  return match.kind === 'notSent' ? match.withheldBy : undefined
}

/**
 * References of a package by the ids under which the rows are sent that it means. The backend knows no others, and a
 * row gets a new id when another package changes its key.
 */
export function sentReferenceValue(
  value: StaticValue,
  reference: RefTargetRequest,
  { writer, project }: { readonly writer: Package; readonly project: Project },
): StaticValue {
  const identities = CompositeIdentityContext.forPackage(writer, project, 'deploy')
  const sentId = (refId: StaticValue): StaticValue => {
    if (typeof refId !== 'string') return refId
    const match = identities.matchRef({ ...reference, rawValue: refId })
    // An id without exactly one match stays as written. Telling about it is left to
    // sentRefValueWarnings.
    return match.kind === 'unique' ? match.composedId : refId
  }
  if (!isStaticList(value)) return sentId(value)
  // The stored list is never changed in place, and it is returned itself when no id differs. If of
  // ['a', 'b'] only 'b' is sent under another id, say 'x-b', the result is a new list ['a',
  // 'x-b'].
  return value.some((refId) => sentId(refId) !== refId) ? value.map(sentId) : value
}

/** The same for a property of the row that is read. */
export const sentPropertyValue = (
  value: StaticValue,
  propertyId: PropertyId,
  reference: RefTargetRequest,
  context: SourceReadContext,
): StaticValue =>
  sentReferenceValue(value, reference, { writer: writerOf(context, propertyId), project: context.scope.project })

/** References that are sent although the rows that they name are not, or although they name several. */
export function sentRefValueWarnings(
  property: DomainTypeProperty,
  value: StaticValue,
  context: SourceReadContext,
  reference: RefTargetRequest | undefined = refTargetOf(context, property),
): readonly UnsentReferenceWarning[] {
  const target = reference && sentTargetOf(context, reference)
  // Without known rows nobody can say that one is missing, so silence is kept rather than a
  // warning for every reference.
  if (reference === undefined || target?.rows === undefined) return []
  const { type, rows } = target
  const reasonOf = (refId: string): UnsentReferenceWarning['reason'] | undefined => {
    const meant = meantRowOf(context, property.id, reference, refId)
    // Ambiguity comes before the lookup: an id that means several rows to its writer is reported
    // even if a row with exactly that id is sent.
    if (meant.kind === 'ambiguous') {
      return { kind: 'ambiguous', matchCount: meant.rows.length, idByKey: meant.idByKey }
    }
    if (rows.lookupExactId(refId).kind !== 'missing') return undefined
    return meant.kind === 'notSent' ? { kind: 'refTargetNotSent', withheldBy: meant.withheldBy } : { kind: 'missing' }
  }
  const warningOf = (refId: unknown, elementIndex?: number): readonly UnsentReferenceWarning[] => {
    // Values that are not text are left to valueTypeWarnings, and an empty text names no row.
    if (typeof refId !== 'string' || refId === '') return []
    const reason = reasonOf(refId)
    if (reason === undefined) return []
    return [
      {
        kind: 'refValueTargetNotSent',
        referenceRead: referenceReadCell(context.cells?.cellProvenance, property.id, elementIndex),
        instanceId: context.instance.id,
        parameterName: context.parameterName,
        propertyId: property.id,
        propertyName: property.name,
        refId,
        targetType: context.instanceResolver.typeRefFor({ canonicalType: type }),
        reason,
        ...(elementIndex === undefined ? {} : { elementIndex }),
      },
    ]
  }
  if (property.type.kind !== 'list') return warningOf(value)
  // The index is the position in the stored list, with skipped elements counted: in ['a', '', 'b']
  // a warning about 'b' has elementIndex 2. A value that is no array although the type is a list
  // gives no warning here, since its form is a matter for the type check.
  return Array.isArray(value) ? value.flatMap((element: unknown, index) => warningOf(element, index)) : []
}
