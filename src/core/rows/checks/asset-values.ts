import type { Catalog } from '#core/catalog/catalog.ts'
import { CanonicalTypeRegistry } from '#core/model/canonical-types/canonical-type-registry.ts'
import { canonicalTypesOf } from '#core/model/canonical-types/canonical-types.ts'
import type { CompositionSource } from '#core/model/canonical-types/composition-source.ts'
import {
  type InlineValueShape,
  inlineTypeResolverOf,
  resolveShape,
} from '#core/model/canonical-types/inline-value-shape.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { inlineMemberOf } from '#core/model/instances/inline-element-ids.ts'
import type { Project } from '#core/model/project/project.ts'
import type { RefTargetRequest } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import { classifyInlineAssetStorageRefusal, type InlineAssetStorageRefusal } from './asset-storage.ts'
import type { InstanceCellCause, NamedProperty } from './cell-causes.ts'
import { storedValueIssueCause } from './cell-rules.ts'
import { type ProjectCompositionFailure, projectRowIdentityDisabledFailure } from './composition-failure.ts'
import { collectRefProperties, findRefErrors } from './reference-errors.ts'

/** A property whose values are records of another type that are written into assets. */
export type AssetInlineProperty = { readonly property: DomainTypeProperty } & (
  | { readonly kind: 'shaped'; readonly shape: InlineValueShape }
  /** The packages of the project do not make up the type. */
  | { readonly kind: 'compositionDisabled'; readonly failure: ProjectCompositionFailure }
  | { readonly kind: 'typeUnresolved' }
  /** What keeps assets from holding such records is told at the type, unless other types are at fault. */
  | { readonly kind: 'unrepresentable'; readonly refusal: InlineAssetStorageRefusal | undefined }
)

type DeclarationOf = (property: DomainTypeProperty) => PackageTypeKey

/** In the order of the properties. */
export function collectAssetInlineProperties(
  properties: Iterable<DomainTypeProperty>,
  declarationOf: DeclarationOf,
  { project, catalog }: { readonly project: Project; readonly catalog: Catalog },
): readonly AssetInlineProperty[] {
  const registry = new CanonicalTypeRegistry(project, canonicalTypesOf(project.structure, catalog))
  const resolver = inlineTypeResolverOf(registry, project, { keepDisabledMembers: true })
  return Array.from(properties).flatMap((property): AssetInlineProperty[] => {
    const { type, bindingHint } = property
    if (type.kind !== 'inline' || bindingHint !== 'assetDelivery') return []
    const { packageId: declaringPackageId } = declarationOf(property)
    const shape = resolveShape(type, { declaringPackageId, resolver, memberPath: [], resolving: new Set() })
    if (shape.kind === 'success') return [{ kind: 'shaped', property, shape: shape.value }]
    const { refusal, memberPath } = shape.error
    if (refusal.kind === 'compositionDisabled') {
      const failure = disabledFailure(project, { declaringPackageId, targetTypeId: type.targetTypeId }, refusal.reason)
      if (failure !== undefined) return [{ kind: refusal.kind, property, failure }]
    }
    const isMissing = refusal.kind === 'targetTypeMissing' || refusal.kind === 'targetTypeUnavailable'
    if (isMissing && memberPath.length === 0) return [{ kind: 'typeUnresolved', property }]
    return [{ kind: 'unrepresentable', property, refusal: classifyInlineAssetStorageRefusal(shape.error) }]
  })
}

function disabledFailure(
  project: Project,
  { declaringPackageId, targetTypeId }: Partial<RefTargetRequest>,
  source: CompositionSource,
): ProjectCompositionFailure | undefined {
  const declaring = declaringPackageId && project.getPackage(declaringPackageId)
  if (!declaring || targetTypeId === undefined) return undefined
  const definer = project.typeIndex.resolveReferencedTypeDefinerForPackage(declaring, targetTypeId)
  return definer.kind === 'resolved' ? projectRowIdentityDisabledFailure(project, definer.type, source) : undefined
}

/** Something is wrong with an embedded record, or at the path inside it. */
type InlineValueIssue = { readonly path: readonly NamedProperty[]; readonly cause: InstanceCellCause }

export type InlineValueContext = {
  /** Finds the rows that references in the record name. */
  readonly references: CompositeIdentityContext
  readonly rowPackageEditable: boolean
}

const NO_ISSUES: readonly InlineValueIssue[] = []

/** What keeps an asset from holding the value. */
export function findAssetInlineEntryIssues(
  entry: AssetInlineProperty,
  value: StaticValue | undefined,
  context: InlineValueContext,
): readonly InlineValueIssue[] {
  if (value === undefined || value === null) return NO_ISSUES
  switch (entry.kind) {
    case 'shaped':
      return issuesInShape(entry.shape, value, [], context)
    case 'compositionDisabled':
      return [{ path: [], cause: { kind: 'dependencyTypeUncomposable', failure: entry.failure } }]
    case 'typeUnresolved':
      return [{ path: [], cause: { kind: 'inlineTypeUnresolved' } }]
    case 'unrepresentable':
      return NO_ISSUES
    default:
      return assertNever(entry)
  }
}

function issuesInShape(
  { members, snapshot }: InlineValueShape,
  value: StaticValue,
  path: readonly NamedProperty[],
  context: InlineValueContext,
): readonly InlineValueIssue[] {
  const { rowPackageEditable } = context
  if (!isStaticObject(value)) return [{ path, cause: { kind: 'assetValueUnwritable', rowPackageEditable } }]
  return members.flatMap((member) => {
    const { property } = member
    const memberValue = inlineMemberOf(value, property.id)
    if (memberValue === undefined || memberValue === null) return NO_ISSUES
    const memberPath = [...path, { propertyId: property.id, propertyName: property.name }]
    switch (member.kind) {
      case 'inline':
        return issuesInShape(member.shape, memberValue, memberPath, context)
      case 'value': {
        const declaration = snapshot.resolved.properties.requireDeclaringType(property.id)
        return findInlineValueMemberIssues(property, declaration, memberValue, context).map((cause) => ({
          path: memberPath,
          cause,
        }))
      }
      case 'compositionDisabled': {
        const { project } = context.references.source.viewer
        const { packageId: declaringPackageId } = snapshot.resolved.properties.requireDeclaringType(property.id)
        const targetTypeId = PropertyType.referencedTypeId(property.type, { includeInline: true })
        const failure = disabledFailure(project, { declaringPackageId, targetTypeId }, member.refusal.reason)
        return failure ? [{ path: memberPath, cause: { kind: 'dependencyTypeUncomposable', failure } }] : NO_ISSUES
      }
      default:
        return assertNever(member)
    }
  })
}

/** Of a member that is no record itself. */
function findInlineValueMemberIssues(
  property: DomainTypeProperty,
  declaration: PackageTypeKey,
  value: StaticValue,
  { references: context, rowPackageEditable }: InlineValueContext,
): readonly InstanceCellCause[] {
  const issues = PropertyValue.findStoredValueIssues(property.type, value)
  if (issues.length > 0) return issues.map(({ issue }) => storedValueIssueCause(issue, rowPackageEditable))
  if (!isWritableToAsset(property.type, value)) return [{ kind: 'assetValueUnwritable', rowPackageEditable }]
  return collectRefProperties([property], () => declaration).flatMap((reference) =>
    findRefErrors({ property: reference, value, context, readByOf: () => 'generation' }),
  )
}

/** Blank text counts as no value, but only the empty one can be written for a time. */
export const isWritableToAsset = (type: PropertyType, value: StaticValue | undefined): boolean =>
  type.kind !== 'primitive' ||
  type.primitiveType !== 'timestamp' ||
  value === undefined ||
  value === null ||
  value === '' ||
  PrimitiveType.validateValue(value, type.primitiveType) === undefined

/** What references inside the records can name. */
export const targetsInAssets = (entries: readonly AssetInlineProperty[]): readonly RefTargetRequest[] =>
  entries.flatMap((entry) => (entry.kind === 'shaped' ? targetsInShape(entry.shape) : []))

const targetsInShape = ({ members, snapshot }: InlineValueShape): readonly RefTargetRequest[] =>
  members.flatMap((member): readonly RefTargetRequest[] => {
    if (member.kind === 'inline') return targetsInShape(member.shape)
    const { packageId: declaringPackageId } = snapshot.resolved.properties.requireDeclaringType(member.property.id)
    const targetTypeId = PropertyType.referencedTypeId(member.property.type, { includeInline: false })
    return targetTypeId === undefined ? [] : [{ declaringPackageId, targetTypeId }]
  })
