import type {
  OverlayTypeDefinition,
  PackageSpec,
  Target,
  TypeDefinition,
  UiConditionSpec,
  UiItemSpec,
  UiSourceSpec,
} from '#cli/dsl/module/definition-types.ts'
import { canonicalKeyOf, isListTarget } from '#cli/dsl/references/type-entries.ts'
import { assertNever } from '#core/values/invariant.ts'

/**
 * Overlays for types of other packages that this one adds delegated actions or UI components to, or reads in these: only
 * a type of its own can hold them. Types that the script extends itself need none.
 */
export function implicitOverlays({
  domainTypes = [],
  delegatedActions = [],
  uiComponents = [],
}: PackageSpec): readonly OverlayTypeDefinition[] {
  const known = new Set(
    domainTypes.flatMap((type) =>
      type.kind === 'overlayDomainType' ? [canonicalKeyOf(type.source.source.canonicalType)] : [],
    ),
  )
  const used: readonly TypeDefinition[] = [
    ...delegatedActions.map(({ target }) => target),
    ...uiComponents.flatMap(({ target, spec }) => [typeOfTarget(target), ...spec.items.flatMap(typesOfItem)]),
  ]
  return used.flatMap((type): readonly OverlayTypeDefinition[] => {
    if (type.kind !== 'dependencyDomainType') return []
    const key = canonicalKeyOf(type.source.canonicalType)
    if (known.has(key)) return []
    known.add(key)
    return [{ kind: 'overlayDomainType', name: type.typeName, source: type, spec: {} }]
  })
}

const typeOfTarget = (target: Target): TypeDefinition => (isListTarget(target) ? target.host : target)

function typesOfItem(item: UiItemSpec): readonly TypeDefinition[] {
  switch (item.kind) {
    case 'label':
    case 'countdown':
    case 'value':
    case 'image':
      return typesOfSource(item.source)
    case 'gauge':
      return [item.current, item.max, item.min].flatMap(typesOfSource)
    case 'buttonAction':
      return Object.values(item.arguments ?? {}).flatMap(typesOfSource)
    case 'templateLabel':
      return Object.values(item.sources).flatMap(typesOfSource)
    case 'activeToggle':
    case 'interactable':
      return typesOfCondition(item.condition)
    default:
      return assertNever(item)
  }
}

function typesOfCondition(condition: UiConditionSpec): readonly TypeDefinition[] {
  switch (condition.kind) {
    case 'truthy':
      return typesOfSource(condition.source)
    case 'comparison':
      return [condition.lhs, condition.rhs].flatMap(typesOfSource)
    case 'and':
    case 'or':
      return condition.children.flatMap(typesOfCondition)
    case 'not':
      return typesOfCondition(condition.child)
    case 'rowElement':
      return [
        ...(condition.source === undefined ? [] : [typeOfTarget(condition.source)]),
        ...typesOfSource(condition.list),
      ]
    default:
      return assertNever(condition)
  }
}

function typesOfSource(source: UiSourceSpec | undefined): readonly TypeDefinition[] {
  if (source?.kind === 'foreignRow') return [source.type]
  if (source?.kind !== 'tableBand') return []
  return [
    ...(source.type === undefined ? [] : [source.type]),
    ...[source.table, source.position].flatMap(typesOfSource),
  ]
}
