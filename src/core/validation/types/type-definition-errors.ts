import {
  type DomainPropertyType,
  type DomainTypeProperty,
  elementSchemaOf,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { keyTargetsOf } from '#core/rows/identity/references/key-targets.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** Down from a property into its inline elements. */
type MemberPath = readonly { readonly propertyId: PropertyId; readonly propertyName: PropertyName }[]

/** The type of a property is unfinished, or leads nowhere. */
type TypeDefinitionError =
  | { readonly kind: 'enumEmpty' | 'enumDuplicate' | 'refTargetUnset' }
  | { readonly kind: 'inlineMemberEnumEmpty' | 'inlineMemberTargetUnset'; readonly memberPath: MemberPath }
  /** Resources send the elements of the list. */
  | { readonly kind: 'listKeyMissing'; readonly memberPath?: MemberPath }
  | {
      readonly kind: 'refTargetUnreachable'
      readonly targetTypeId: DomainTypeId
      /** The package that has the type, when another one does. */
      readonly definerPackage?: PackageRef
      /** Only for a member of inline elements. */
      readonly memberPath?: MemberPath
    }

/** The same with the property of the type in which it stands. */
export type PropertyDefinitionError = TypeDefinitionError & {
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
}

/** What is unfinished in the type of a property; of inline elements the first member that is. */
export function typeDefinitionErrorOf(type: DomainPropertyType): TypeDefinitionError | undefined {
  for (const { type: member, memberPath } of typesWithin(type)) {
    const isMember = memberPath.length > 0
    if (PropertyType.getIncompleteKind(member) === 'enum') {
      return isMember ? { kind: 'inlineMemberEnumEmpty', memberPath } : { kind: 'enumEmpty' }
    }
    if (!isMember && PropertyType.findDuplicateEnumValue(member) !== undefined) return { kind: 'enumDuplicate' }
    if (isTargetUnset(member)) {
      return isMember ? { kind: 'inlineMemberTargetUnset', memberPath } : { kind: 'refTargetUnset' }
    }
  }
  return undefined
}

/** References to types that the declaring package does not reach, or that are gone. */
export function unreachableTargetsOf(
  { type }: DomainTypeProperty,
  { project, packageId }: { readonly project: Project; readonly packageId: PackageId },
): readonly TypeDefinitionError[] {
  return typesWithin(type).flatMap(({ type: member, memberPath }): readonly TypeDefinitionError[] => {
    const targetTypeId = PropertyType.referencedTypeId(member, { includeInline: true })
    if (targetTypeId === undefined) return []
    const target = keyTargetsOf(project.structure, packageId, 'package').targetOf({
      declaringPackageId: packageId,
      targetTypeId,
    })
    if (target.kind === 'resolved') return []
    return [
      {
        kind: 'refTargetUnreachable',
        targetTypeId,
        ...(target.kind === 'outsideDependencies'
          ? { definerPackage: project.packageRef(target.definer.packageId) }
          : {}),
        ...(memberPath.length === 0 ? {} : { memberPath }),
      },
    ]
  })
}

const isTargetUnset = (type: DomainPropertyType): boolean => {
  const element = type.kind === 'list' ? type.elementType : type
  return (element.kind === 'ref' || element.kind === 'inline') && element.targetTypeId === undefined
}

type TypeWithin = { readonly type: DomainPropertyType; readonly memberPath: MemberPath }

/** The type itself, or those of all members of its inline elements on every level. */
function typesWithin(type: DomainPropertyType, memberPath: MemberPath = []): readonly TypeWithin[] {
  const schema = elementSchemaOf(type)
  if (schema === undefined) return [{ type, memberPath }]
  return schema.declared
    .toArray()
    .flatMap((member) =>
      typesWithin(member.type, [...memberPath, { propertyId: member.id, propertyName: member.name }]),
    )
}
