import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { lookupClosureTypeNaming } from '#core/model/project/types/type-index.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** How findings name a type: by its name, or by what is known of one that is missing or declared several times. */
export type DiagnosticTypeLabel =
  | { readonly kind: 'resolved'; readonly name: DomainTypeName }
  | { readonly kind: 'unresolved'; readonly typeId: DomainTypeId }
  | {
      readonly kind: 'ambiguous'
      readonly typeId: DomainTypeId
      /** In the order of the definitions. */
      readonly definerPackages: readonly PackageRef[]
    }

/** Without a project only the package's own types have names. */
export function diagnosticTypeLabel(pkg: Package, typeId: DomainTypeId, project?: Project): DiagnosticTypeLabel {
  const naming = lookupClosureTypeNaming(pkg, typeId, project)
  switch (naming?.kind) {
    case undefined:
      return { kind: 'unresolved', typeId }
    case 'hosted':
      return { kind: 'resolved', name: naming.declaration.name }
    case 'closureDefinition':
      return { kind: 'resolved', name: naming.definition.domainType.name }
    case 'ambiguous':
      return { kind: 'ambiguous', typeId, definerPackages: naming.definitions.map((found) => found.pkg.toRef()) }
    default:
      return assertNever(naming)
  }
}

/** For a type of the whole project; definitions of one id and one name are not told apart. */
export function projectCanonicalTypeLabel(project: Project, typeId: DomainTypeId): DiagnosticTypeLabel {
  const definitions = project.typeIndex.localDefinitionsOf(typeId)
  const [name, ...others] = new Set(definitions.map(({ domainType }) => domainType.name))
  if (name === undefined) return { kind: 'unresolved', typeId }
  if (others.length === 0) return { kind: 'resolved', name }
  return { kind: 'ambiguous', typeId, definerPackages: definitions.map(({ pkg }) => pkg.toRef()) }
}

type DiagnosticTypeLabelIdentity =
  | Exclude<DiagnosticTypeLabel, { readonly kind: 'ambiguous' }>
  | { readonly kind: 'ambiguous'; readonly typeId: DomainTypeId; readonly definerPackageIds: readonly PackageId[] }

/** What a label adds to the identity of a finding; the names of packages may change. */
export function diagnosticTypeLabelIdentity(label: DiagnosticTypeLabel): DiagnosticTypeLabelIdentity {
  switch (label.kind) {
    case 'resolved':
      return { kind: label.kind, name: label.name }
    case 'unresolved':
      return { kind: label.kind, typeId: label.typeId }
    case 'ambiguous': {
      const packageIds = new Set(label.definerPackages.map(({ packageId }) => packageId))
      const definerPackageIds = [...packageIds].sort(compareIdentifierOrdinal)
      return { kind: label.kind, typeId: label.typeId, definerPackageIds }
    }
    default:
      return assertNever(label)
  }
}

/** For English messages: a type without a name of its own is called by its id. */
export const diagnosticTypeLabelText = (label: DiagnosticTypeLabel): string =>
  label.kind === 'resolved' ? label.name : label.typeId

/** The type of a domain property as messages word it. */
export type PropertyTypeExpression =
  | { readonly kind: 'list'; readonly elementType: PropertyTypeExpression }
  | { readonly kind: 'text'; readonly text: string }
  /** Without a target as long as none is chosen. */
  | { readonly kind: 'typeReference'; readonly wrapper: 'ref' | 'inline'; readonly target?: DiagnosticTypeLabel }

/** As the package reads the types that the property names. */
export function propertyTypeExpression(
  type: PropertyType,
  { pkg, project }: { readonly pkg: Package; readonly project: Project },
): PropertyTypeExpression {
  switch (type.kind) {
    case 'list': {
      const { elementType } = type
      // The elements of an inline list have no type that could be named.
      return elementType.kind === 'inlineElement'
        ? { kind: 'text', text: PropertyType.format(type) }
        : { kind: 'list', elementType: propertyTypeExpression(elementType, { pkg, project }) }
    }
    case 'ref':
    case 'inline': {
      const target = type.targetTypeId && diagnosticTypeLabel(pkg, type.targetTypeId, project)
      return { kind: 'typeReference', wrapper: type.kind, target }
    }
    case 'primitive':
    case 'enum':
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
    case 'localizedString':
      return { kind: 'text', text: PropertyType.format(type) }
    default:
      return assertNever(type)
  }
}
