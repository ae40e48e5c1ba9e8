import type { UnsentReferenceWarning } from '#core/deploy/reads/read-warnings.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { referenceReadCell } from '#core/rows/composition/row-provenance.ts'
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

const targetsOfResolver = new WeakMap<DeployInstanceResolver, Map<string, SentTarget | null>>()

/** Rows as one package sends them. */
export type SentRowsReader = {
  readonly scope: Pick<PackageReadScope, 'project'>
  readonly instanceResolver: DeployInstanceResolver
}

function sentTargetOf(
  { scope, instanceResolver }: SentRowsReader,
  { declaringPackageId, targetTypeId }: RefTargetRequest,
): SentTarget | undefined {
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
  const targetTypeId = PropertyType.referencedTypeId(type, { includeInline: false })
  const declaringPackageId = targetTypeId && declaringPackageOf(context, id)
  return declaringPackageId && { declaringPackageId, targetTypeId }
}

function declaringPackageOf(context: SourceReadContext, propertyId: PropertyId): PackageId | undefined {
  const { instance, instanceResolver } = context
  if (instance.kind === 'inlineElement') return instance.schema.declaringHost.packageId
  const view = viewOf(context)
  if (view?.kind !== 'ordinary') return undefined
  const snapshot = view.snapshot ?? instanceResolver.compiledSnapshotFor(view.typeName)
  return snapshot?.resolved.properties.getDeclaringType(propertyId)?.packageId
}

/** The type whose rows a reference names, whatever its declaration calls it. */
export function refTargetTypeOf(context: SourceReadContext, property: DomainTypeProperty): PackageTypeKey | undefined {
  const reference = refTargetOf(context, property)
  return reference && sentTargetOf(context, reference)?.type
}

/** Why no sent row has the id; nothing when the author of the reference misses no row. */
export function withholdersOf(
  { scope, instanceOrigin }: SourceReadContext,
  reference: RefTargetRequest,
  rawValue: string,
): readonly WithholdingPackage[] | undefined {
  const { project, pkg } = scope
  const author = (instanceOrigin && project.getPackage(instanceOrigin.authorPackageId)) ?? pkg
  const match = CompositeIdentityContext.forPackage(author, project, 'deploy').matchRef({ ...reference, rawValue })
  return match.kind === 'notSent' ? match.withheldBy : undefined
}

/**
 * References by the ids under which their rows are sent. The backend knows no others, and a row gets a new id when
 * another package changes its key.
 */
export function sentReferenceValue(
  value: StaticValue,
  reference: RefTargetRequest,
  reader: SentRowsReader,
): StaticValue {
  const rows = sentTargetOf(reader, reference)?.rows
  const sentId = (refId: StaticValue): StaticValue => {
    const found = typeof refId === 'string' ? rows?.lookupExactId(refId) : undefined
    return found?.kind === 'unique' ? found.instance.id : refId
  }
  if (!isStaticList(value)) return sentId(value)
  return value.some((refId) => sentId(refId) !== refId) ? value.map(sentId) : value
}

/** References that are sent although the rows that they name are not. */
export function sentRefValueWarnings(
  property: DomainTypeProperty,
  value: StaticValue,
  context: SourceReadContext,
): readonly UnsentReferenceWarning[] {
  const reference = refTargetOf(context, property)
  const target = reference && sentTargetOf(context, reference)
  if (reference === undefined || target?.rows === undefined) return []
  const { type, rows } = target
  const warningOf = (refId: unknown, elementIndex?: number): readonly UnsentReferenceWarning[] => {
    if (typeof refId !== 'string' || refId === '' || rows.lookupExactId(refId).kind !== 'missing') return []
    const withheldBy = withholdersOf(context, reference, refId)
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
        reason: withheldBy === undefined ? { kind: 'missing' } : { kind: 'refTargetNotSent', withheldBy },
        ...(elementIndex === undefined ? {} : { elementIndex }),
      },
    ]
  }
  if (property.type.kind !== 'list') return warningOf(value)
  return Array.isArray(value) ? value.flatMap((element: unknown, index) => warningOf(element, index)) : []
}
