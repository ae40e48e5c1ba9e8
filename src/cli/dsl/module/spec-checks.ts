import type { BuildError } from '#cli/dsl/records/build-error.ts'
import { COMPARISON_OPERATORS } from '#core/values/conditions/requirement-condition.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import type * as Dsl from '#dsl/index.d.ts'
import { Bind } from './binding-makers.ts'
import {
  type CallArgumentSpec,
  type CallSpec,
  type Directive,
  isDirective,
  type OutputSpec,
  type PackageSpec,
  type ProgramSpec,
  type PropertyTypeSpec,
  type RowScopeSpec,
  type SourceSpec,
  type UiConditionSpec,
  type UiItemSpec,
  type UiSourceSpec,
} from './definition-types.ts'
import {
  anything,
  fields,
  flag,
  later,
  listOf,
  type MemberShapes,
  mapOf,
  membersOf,
  once,
  oneOf,
  optional,
  refuseAs,
  type Shape,
  type SpecReport,
  taggedMembersOf,
  text,
} from './spec-shapes.ts'

type SpecCheck = {
  readonly errors: readonly BuildError[]
  /** Whether the build can read the package; if not, the errors are all that can be told about it. */
  readonly isReadable: boolean
}

/** The shapes of all members that "kvx-varn-dsl" declares. A member that is added there does not compile without one. */
type Declared<Make extends (...args: never[]) => unknown, Position extends number> = MemberShapes<
  Exclude<Parameters<Make>[Position], undefined>
>
type ElementOf<List> = Exclude<List, undefined> extends readonly (infer Element)[] ? Element : never
type UserDataSpec = Parameters<typeof Dsl.defineUserData>[0]

/**
 * What is wrong with the form of all that a package is made of. A build only removes types, so that each mistake that
 * the editor underlines gets this far.
 */
export function checkSpec(spec: unknown): SpecCheck {
  const report: SpecReport = { errors: [], isReadable: true, seen: new Set() }
  PACKAGE(spec, 'package', report)
  return report
}

const operator = oneOf(...COMPARISON_OPERATORS)

// Types

const type: Shape = once((value, path, report) => {
  const { kind, name, spec, source } = isPlainObject(value) ? value : {}
  const place = `domainTypes.${name}`
  if (kind === 'localDomainType') LOCAL_TYPE(spec, place, report)
  else if (kind === 'overlayDomainType') {
    if (isPublished(source)) OVERLAY_TYPE(spec, place, report)
    else refuseAs('what overlay(…) of a dependency gives')(source, `${place}.source`, report)
  } else if (kind !== 'dependencyDomainType') refuseAs('a type')(value, path, report)
  else if (!isPublished(value)) refuseAs('what type(…) of a dependency gives')(value, path, report)
})

/** Facts of another package's type come from its surface; a script that writes them itself forgets some. */
const isPublished = (facts: unknown): boolean =>
  isPlainObject(facts) &&
  isPlainObject(facts.source) &&
  isPlainObject(facts.source.canonicalType) &&
  isPlainObject(facts.publishedProperties) &&
  isPlainObject(facts.publishedDelegatedActions)

/** Whatever names itself is judged under its name, and the name itself where it stands. */
const named: Shape = (value, path, report) => {
  type(value, path, report)
  if (isPlainObject(value)) text(value.name, `${path}.name`, report)
}

const listTarget = membersOf<Dsl.ListTarget>({ host: later(() => type), propertyPath: listOf(text) })
const target: Shape = (value, path, report) =>
  (isPlainObject(value) && 'host' in value ? listTarget : type)(value, path, report)

const typeOrName: Shape = (value, path, report) => {
  if (typeof value !== 'string') type(value, path, report)
}

const inlineSchema: Shape = once((value, path, report) => {
  if (!isPlainObject(value) || typeof value.token !== 'symbol') return refuseAs('an inline schema')(value, path, report)
  INLINE_SCHEMA(value.spec, path, report)
})

const propertyType: Shape = taggedMembersOf<
  PropertyTypeSpec | { readonly kind: 'inlineElement'; readonly schema: unknown }
>('the type of a property', {
  primitive: { primitiveType: text },
  enum: { values: listOf(text) },
  ref: { target: typeOrName },
  inline: { target: typeOrName },
  list: { elementType: later(() => propertyType) },
  inlineElement: { schema: inlineSchema },
  localizedString: {},
  verifyAction: {},
  consumeAction: {},
  acquireAction: {},
})

const property: Shape = once((value, path, report) => {
  if (!isPlainObject(value) || value.__brand !== 'PropertySpec') {
    return refuseAs('a property, such as Prop.string()')(value, path, report)
  }
  propertyType(value.type, path, report)
})

const sort = optional(
  membersOf<{ key: string; direction?: string }>({ key: text, direction: optional(oneOf('asc', 'desc')) }),
)

const delegatedAction = membersOf<Dsl.DelegatedAction>({
  targetResource: later(() => resource),
  targetActionKey: text,
  parameterOverrides: optional(mapOf(later(() => directive))),
})

const LOCAL_TYPE = membersOf({
  properties: mapOf(property),
  compositeKey: optional(listOf(text)),
  singleEntry: optional(flag),
  localizedDisplay: anything,
  localizedProperties: optional(fields),
  delegatedActions: optional(mapOf(delegatedAction)),
  sort,
} satisfies Declared<typeof Dsl.defineDomainType, 1>)

const OVERLAY_TYPE = membersOf({
  properties: optional(mapOf(property)),
  localizedDisplay: anything,
  localizedProperties: optional(fields),
  delegatedActions: optional(mapOf(delegatedAction)),
  sort,
  compositeKey: optional(
    taggedMembersOf<{ kind: 'inherit' | 'suppress' } | { kind: 'override'; members: unknown }>('a composite key mode', {
      inherit: {},
      suppress: {},
      override: { members: listOf(text) },
    }),
  ),
  renamedInheritedProperties: optional(mapOf(text)),
  actionPropertyTransforms: optional((value, path, report) =>
    actionPropertyTransforms(typeof value === 'function' ? value(Bind.ownProperty) : value, path, report),
  ),
} satisfies Declared<typeof Dsl.defineOverlay, 2>)

const INLINE_SCHEMA = membersOf({
  properties: mapOf(property),
  elementKey: optional(listOf(text)),
  localizedDisplay: anything,
  localizedProperties: optional(fields),
  delegatedActions: optional(mapOf(delegatedAction)),
  sort,
} satisfies Declared<typeof Dsl.defineInlineSchema, 1>)

const actionPropertyTransforms = listOf(
  membersOf<{ targetProperty: string; mode?: string; invocation: Dsl.Call }>({
    targetProperty: text,
    mode: optional(oneOf('replace', 'append')),
    invocation: later(() => call),
  }),
)

// Rows

const OVERLAY_CHANGE = membersOf({
  overrides: optional(fields),
  suppressed: optional(flag),
} satisfies Declared<typeof Dsl.overlayRow, 2>)

const instance: Shape = once((value, path, report) => {
  const row = isPlainObject(value) ? value : {}
  if (row.kind !== 'row' && row.kind !== 'overlayRow') return refuseAs('a row')(value, path, report)
  type(row.type, `${path}.type`, report)
  if (row.kind === 'row') {
    text(row.id, `${path}.id`, report)
    fields(row.values, `${path}.values`, report)
  } else {
    text(row.sourceInstanceId, `${path}.sourceInstanceId`, report)
    OVERLAY_CHANGE(row.change, path, report)
  }
})

// Where values come from

const refChain = listOf(
  membersOf<{ refPropertyName: string; target: unknown }>({ refPropertyName: text, target: type }),
)

const terminal = taggedMembersOf<SourceSpec['terminal']>('a source', {
  direct: { target, propertyName: text },
  idRef: { origin: type, refChain, propertyName: text },
})

const source: Shape = (value, path, report) => {
  if (!isPlainObject(value) || !Array.isArray(value.scopes)) return refuseAs('a source')(value, path, report)
  terminal(value.terminal, path, report)
}

const directive: Shape = taggedMembersOf<Directive>('what a maker of Bind gives', {
  static: { value: anything },
  domainProperty: { source },
  domainProperties: { sources: listOf(source) },
  ownProperty: { propertyName: text },
  domainPropertyKey: { source, suffix: text },
  expression: { expression: text },
  placeholder: { value: text },
  resourceKey: {},
  mountedResourceProperty: { resource: later(() => resource), keyPropertyName: optional(text) },
  skip: {},
  parameter: { sourceParameter: text },
  actionLiteral: { value: anything },
  actionTransformRef: { invocation: later(() => call) },
  listEntries: { entries: listOf(later(() => bindings)) },
})

/** Whatever is neither a directive nor a record of them is told where the record is flattened. */
const bindings: Shape = once((value, path, report) => {
  if (isDirective(value)) return directive(value, path, report)
  if (!isPlainObject(value)) return fields(value, path, report)
  for (const [name, member] of Object.entries(value)) {
    if (isPlainObject(member)) bindings(member, `${path}.${name}`, report)
  }
})

// Transforms

const transform: Shape = once((value, path, report) => {
  if (!isPlainObject(value) || value.kind !== 'actionTransform') {
    return refuseAs('an action transform')(value, path, report)
  }
  text(value.name, `${path}.name`, report)
  TRANSFORM(value.spec, `actionTransforms.${value.name}`, report)
})

const call: Shape = membersOf<CallSpec>({
  transform: optional(transform),
  transformPackageId: optional(text),
  transformId: optional(text),
  transformName: text,
  arguments: listOf(membersOf<CallArgumentSpec>({ parameterName: text, source: directive })),
})

const TRANSFORM = membersOf({
  category: oneOf('verify', 'consume', 'acquire'),
  parameters: mapOf(
    membersOf<{ type: unknown; description?: string; required?: boolean }>({
      type: property,
      description: optional(text),
      required: optional(flag),
    }),
  ),
  outputs: listOf(
    taggedMembersOf<OutputSpec>('an output', {
      direct: {
        actionName: text,
        resourceRef: optional(later(() => resource)),
        parameterMappings: bindings,
        conditions: optional(
          listOf(
            membersOf<{ sourceParameter: string; operator: string; value: unknown }>({
              sourceParameter: text,
              operator,
              value: anything,
            }),
          ),
        ),
      },
      delegation: { invocation: call },
    }),
  ),
} satisfies Declared<typeof Dsl.defineActionTransform, 1>)

const program = taggedMembersOf<ProgramSpec>('a program', {
  concrete: { actionName: text, requestBindings: bindings },
  domainProperty: { source: optional(source) },
  transform: { invocation: call },
  transformEntries: { entries: listOf(call) },
})

// Resources

const masterData: Shape = once((value, path, report) => {
  if (isPlainObject(value) && value.kind === 'masterData') MASTER_DATA(value.spec, path, report)
  else refuseAs('what defineMasterData gives')(value, path, report)
})

const userData: Shape = once((value, path, report) => {
  if (isPlainObject(value) && value.kind === 'userData') USER_DATA(value.spec, path, report)
  else refuseAs('what defineUserData gives')(value, path, report)
})

const external = membersOf<Dsl.ExternalResource>({
  kind: text,
  sourcePackageId: text,
  resourceKind: oneOf('masterData', 'userData'),
  resourceId: text,
})

/** What a function gives that names a resource further below. */
const called = (value: unknown): unknown => (typeof value === 'function' ? value() : value)

const SHAPE_OF_RESOURCE = new Map<unknown, Shape>([
  ['masterData', masterData],
  ['userData', userData],
  ['external', external],
])

const resource: Shape = (value, path, report) => {
  const found = called(value)
  const shape = isPlainObject(found) ? SHAPE_OF_RESOURCE.get(found.kind) : undefined
  return (shape ?? refuseAs('a resource'))(found, path, report)
}

const laterMasterData: Shape = (value, path, report) => masterData(called(value), path, report)

const MASTER_DATA = membersOf({
  model: anything,
  mount: optional(target),
  bindings: optional(bindings),
  children: optional(listOf(masterData)),
  arrayChildren: optional(mapOf(listOf(masterData))),
  actionProgram: optional(program),
  actionPropertyBindings: optional(mapOf(program)),
  rowScope: optional(
    taggedMembersOf<RowScopeSpec>('a row scope', {
      allRows: {},
      matched: {
        refType: type,
        property: text,
        ancestor: laterMasterData,
        direction: oneOf('childRefToAncestor', 'ancestorRefToChild'),
      },
      fkFanout: { childType: type, fkProperty: text },
    }),
  ),
  resourceLink: optional(resource),
  zuqFieldMounts: optional(
    listOf(
      membersOf<ElementOf<Parameters<typeof Dsl.defineMasterData>[0]['zuqFieldMounts']>>({
        parameterName: text,
        mountedResource: (value, path, report) => {
          if (typeof value !== 'string') laterMasterData(value, path, report)
        },
        keyMappings: listOf(
          membersOf<{ zuqKeyName: string; sourceKeyName: string }>({ zuqKeyName: text, sourceKeyName: text }),
        ),
      }),
    ),
  ),
} satisfies Declared<typeof Dsl.defineMasterData, 0>)

const USER_DATA = membersOf({
  model: anything,
  mount: optional(target),
  linkedMaster: optional((value, path, report) => {
    if (typeof value !== 'string') masterData(value, path, report)
  }),
  bindings: optional(bindings),
  domainPropertyBindings: optional(bindings),
  existenceProperty: optional(text),
  children: optional(listOf(userData)),
  zuqRefBindings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['zuqRefBindings']>>({
        parameterName: text,
        zuqFormat: text,
        keyMappings: listOf(
          membersOf<{ extractedKeyName: string; target: unknown; targetKeyProperty: string }>({
            extractedKeyName: text,
            target: type,
            targetKeyProperty: text,
          }),
        ),
      }),
    ),
  ),
  modelArrayDecodeBindings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['modelArrayDecodeBindings']>>({
        parameterName: text,
        target: type,
        targetListProperty: text,
        idSourceField: optional(text),
        fieldMappings: mapOf(text),
      }),
    ),
  ),
  elementProjectionBindings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['elementProjectionBindings']>>({
        parameterName: text,
        target: type,
        entries: listOf(
          membersOf<{ selectors: object; projections: object }>({ selectors: fields, projections: mapOf(text) }),
        ),
      }),
    ),
  ),
  transformDecodeBindings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['transformDecodeBindings']>>({
        parameterName: text,
        target: type,
        targetListProperty: text,
        entries: listOf(call),
      }),
    ),
  ),
  arrayMembershipMappings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['arrayMembershipMappings']>>({
        parameterName: text,
        child: type,
        targetKeyProperty: text,
        targetProperty: text,
      }),
    ),
  ),
  keyProjectionBindings: optional(
    listOf(
      membersOf<ElementOf<UserDataSpec['keyProjectionBindings']>>({
        parameterName: text,
        target: type,
        targetProperty: text,
      }),
    ),
  ),
} satisfies Declared<typeof Dsl.defineUserData, 0>)

// UI components

const uiSource: Shape = taggedMembersOf<UiSourceSpec>('what a maker of UiSource gives', {
  property: { propertyName: text },
  inheritedProperty: { propertyId: text },
  literal: { value: anything },
  foreignRow: { type, rowId: text, propertyName: text },
  tableBand: {
    type: optional(type),
    table: later(() => uiSource),
    position: later(() => uiSource),
    edge: oneOf('lower', 'upper'),
  },
})

const uiChildren = { children: listOf(later(() => uiCondition)) }

const uiCondition: Shape = taggedMembersOf<UiConditionSpec>('a condition', {
  truthy: { source: uiSource },
  comparison: { operator, lhs: uiSource, rhs: uiSource },
  and: uiChildren,
  or: uiChildren,
  not: { child: later(() => uiCondition) },
  rowElement: { source: optional(target), list: uiSource },
})

const itemFields = { componentClassName: text, name: optional(text), description: optional(text) }

const uiItem = taggedMembersOf<UiItemSpec>('what a maker of UiItem gives', {
  label: { ...itemFields, source: uiSource, fallbackText: optional(text) },
  countdown: { ...itemFields, source: uiSource, fallbackText: optional(text) },
  value: { ...itemFields, source: uiSource },
  image: {
    ...itemFields,
    source: uiSource,
    imageMode: optional(oneOf('spriteResourcePath')),
    fallback: optional(text),
  },
  gauge: { ...itemFields, current: uiSource, max: uiSource, min: optional(uiSource), clamp: optional(flag) },
  buttonAction: { ...itemFields, methodName: text, arguments: optional(mapOf(uiSource)) },
  activeToggle: { ...itemFields, condition: uiCondition },
  interactable: { ...itemFields, condition: uiCondition },
  templateLabel: { ...itemFields, template: anything, sources: mapOf(uiSource), fallbackText: optional(text) },
})

const UI_COMPONENT = membersOf({ items: listOf(uiItem) } satisfies Declared<typeof Dsl.defineUiComponent, 1>)

const uiComponent: Shape = once((value, path, report) => {
  if (!isPlainObject(value) || value.kind !== 'uiComponent') {
    return refuseAs('what defineUiComponent gives')(value, path, report)
  }
  target(value.target, `${path}.target`, report)
  UI_COMPONENT(value.spec, path, report)
})

// The package

const PACKAGE = membersOf({
  id: text,
  version: text,
  dependencies: optional(mapOf(text)),
  display: anything,
  domainTypes: optional(listOf(named)),
  instances: optional(listOf(instance)),
  masterDataResources: optional(listOf(masterData)),
  userDataResources: optional(listOf(userData)),
  actionTransforms: optional(listOf(transform)),
  uiComponents: optional(listOf(uiComponent)),
  delegatedActions: optional(
    listOf(
      membersOf<ElementOf<PackageSpec['delegatedActions']>>({
        target: type,
        methodName: text,
        action: delegatedAction,
      }),
    ),
  ),
  codeTemplates: optional(
    listOf(membersOf<ElementOf<PackageSpec['codeTemplates']>>({ outputFileName: text, templateSource: text })),
  ),
} satisfies Declared<typeof Dsl.definePackage, 0>)
