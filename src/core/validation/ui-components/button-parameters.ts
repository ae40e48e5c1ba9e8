import { ActionKey } from '#core/catalog/actions/action-key.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import {
  exposedDelegatedActionParameters,
  type ResolvedDelegatedAction,
} from '#core/model/compiled-types/delegated-actions/delegated-actions.ts'
import type { Package } from '#core/model/packages/package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { UiButtonActionItem } from '#core/model/ui-components/component-item.ts'
import { UiSlot } from '#core/model/ui-components/item-slots.ts'
import type { UiLiteralValue, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { takesReceipts } from '#core/transforms/requests/receipt-triggers.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxActionName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { wholeNumberText } from './comparison-types.ts'
import type { UiItemIssue } from './item-issue.ts'
import type { UiComponentScope, UiItemOwner } from './item-owner.ts'
import { UiSourcePolicy } from './source-policy.ts'

/** What a button hands to the generated method of its action. */
type UiButtonMethodParameter = {
  readonly name: string
  /** Absent for lists and records, which no button can give. */
  readonly primitiveType?: PrimitiveType | undefined
  readonly required: boolean
}

/** In the order of the action; what the store needs to know of a purchase comes first. */
export function uiButtonParameters(
  action: ResolvedDelegatedAction,
  { rows }: UiItemOwner,
  scope: UiComponentScope,
): readonly UiButtonMethodParameter[] {
  const { bind } = scope.catalog
  const called = bind.getAction(operationOf(action))
  const ofPurchase = called?.iapVariant?.extraParameters ?? []
  const isPurchase =
    ofPurchase.length > 0 &&
    packagesAround(action, rows, scope).some((pkg) => takesReceipts({ ...scope, project: scope.bound.project }, pkg))
  return [
    ...(isPurchase ? ofPurchase : []).map(({ name, csharpType }) => ({
      name,
      primitiveType: csharpType === 'string' ? ('string' as const) : undefined,
      required: true,
    })),
    ...exposedDelegatedActionParameters(action)
      .filter(({ parameterName }) => called?.params.includes(parameterName))
      .map(({ parameterName: name, parsedType, required }) => ({
        name,
        primitiveType: CatalogTypeParser.scalarOrRefPrimitive(parsedType),
        required,
      })),
  ]
}

const operationOf = ({ authored }: ResolvedDelegatedAction): KvxActionName =>
  ActionKey.toKvxActionName(ActionKey.parts(authored.targetActionKey))

/** The one that has the record, and all that mount resources on the shown rows. */
function packagesAround(
  { authored: { targetResource } }: ResolvedDelegatedAction,
  rows: RowSourceCoordinate,
  { bound: { project } }: UiComponentScope,
): readonly Package[] {
  const target = project.getPackage(targetResource.sourcePackageId)
  const path = rows.kind === 'ordinary' ? [] : rows.propertyPath
  const feeding = project.typeIndex
    .declarationsOfCanonicalType(RowSourceCoordinate.hostType(rows))
    .filter(({ pkg, domainType }) => feeds(pkg, domainType.id, path))
    .map(({ pkg }) => pkg)
  return [...new Set([...(target ? [target] : []), ...feeding])]
}

const feeds = ({ structure }: Package, typeId: DomainTypeId, path: readonly PropertyId[]): boolean =>
  effectiveResourceMounts(structure).some(({ effectiveMountPath: mount }) => {
    if (mount?.kind === 'local') return path.length === 0 && mount.typeId === typeId
    if (mount?.kind !== 'inlineElement' || mount.host.kind !== 'local') return false
    return mount.host.typeId === typeId && mount.propertyPath.join() === path.join()
  })

/** Whether the generated code can write the fixed value as one of the type. */
function isUiLiteralAssignableToPrimitive(value: UiLiteralValue, type: PrimitiveType): boolean {
  switch (type) {
    case 'string':
      return typeof value === 'string'
    case 'bool':
      return typeof value === 'boolean'
    case 'int64':
      return wholeNumberText(value) !== undefined
    case 'int32':
    case 'float32':
    case 'float64':
      return UiSourcePolicy.literalIsNumeric(value) && PrimitiveType.validateValue(Number(value), type) === undefined
    case 'timestamp':
      return false
    default:
      return assertNever(type)
  }
}

/** An argument that lacks its value or property is told as that. */
function checkUiScalarArgumentCompat(
  source: UiValueSource,
  { primitiveType: target, required }: UiButtonMethodParameter,
  { properties }: UiItemOwner,
): boolean {
  if (source.kind === 'literal') return target !== undefined && isUiLiteralAssignableToPrimitive(source.value, target)
  const property = source.kind === 'property' ? properties.byId.get(source.propertyId) : undefined
  if (property === undefined) return true
  const { type, requirement } = property
  if (type.kind !== 'primitive' || target === undefined) return false
  const { primitiveType: from } = type
  if (!PrimitiveType.isWideningCompatible({ from, to: target })) return false
  // The method would get no value where it needs one.
  return !required || target === 'string' || Requirement.isAlwaysRequired(requirement)
}

/** Each parameter without the value that it needs, and each argument that the method does not take. */
export function checkButtonActionParameters(
  { arguments: args }: UiButtonActionItem,
  action: ResolvedDelegatedAction,
  parameters: readonly UiButtonMethodParameter[],
  owner: UiItemOwner,
): readonly UiItemIssue[] {
  const operationName = operationOf(action)
  const issueOf = (parameterName: string, issue: Extract<UiItemIssue, { kind: 'buttonParameter' }>['issue']) =>
    ({ kind: 'buttonParameter', slot: UiSlot.ofArgument(parameterName), operationName, parameterName, issue }) as const
  const byName = new Map<string, UiValueSource>(args.map(({ parameterName, source }) => [parameterName, source]))
  const fixed = new Set<string>(action.authored.parameterOverrides.map(({ parameterName }) => parameterName))
  const known = new Set(parameters.map(({ name }) => name))
  return [
    ...[...byName.keys()]
      .filter((name) => !known.has(name))
      .map((name) => issueOf(name, fixed.has(name) ? 'fixedByPackage' : 'unknown')),
    ...parameters.flatMap((parameter) => {
      const source = byName.get(parameter.name)
      if (source === undefined) return parameter.required ? [issueOf(parameter.name, 'missing')] : []
      return checkUiScalarArgumentCompat(source, parameter, owner) ? [] : [issueOf(parameter.name, 'incompatible')]
    }),
  ]
}
