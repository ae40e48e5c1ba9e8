/** What keeps a package from getting classes for its assets. */
import type { Planning } from '#codegen/binders/context/planning.ts'
import type { TypeToPlan } from '#codegen/binders/context/type-to-plan.ts'
import { ancestorsOf } from '#codegen/binders/identity/element-ancestors.ts'
import { draftPackageBinders } from '#codegen/binders/plan/draft-package.ts'
import { toPascalCase } from '#codegen/csharp-text/identifiers.ts'
import { storedName } from '#codegen/templates/overlay/overlay.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { classifyInlineAssetStorageRefusal, type InlineAssetStorageRefusal } from '#core/rows/checks/asset-storage.ts'
import {
  type AssetMember,
  type AssetMemberConflict,
  conflictsAmongAssetMembers,
} from '#core/transforms/resource-facts/asset-members.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { fieldStorageOf, hasAssets } from './field-storage.ts'

/** What a member of a generated class stands for. */
type AssetMemberOrigin =
  | { readonly kind: 'property'; readonly property: DomainTypeProperty }
  /** The id of a row or element above. */
  | { readonly kind: 'ancestor'; readonly typeName: string }
  | { readonly kind: 'elementIndex' }

type AssetRefusals = {
  readonly memberNames: readonly AssetMemberConflict<TypeToPlan, AssetMemberOrigin>[]
  /** Records of another type that cannot stand in place of a value. */
  readonly storage: readonly {
    readonly type: TypeToPlan
    readonly property: DomainTypeProperty
    readonly refusal: InlineAssetStorageRefusal
  }[]
}

export function packageAssetRefusals(planning: Planning, packageId: PackageId): AssetRefusals {
  const types = draftPackageBinders(planning, packageId).map(({ type }) => type)
  return {
    memberNames: types.flatMap((type) => [
      ...conflictsAmongAssetMembers(type, publicMembers(type)),
      ...(hasAssets(type) ? conflictsAmongAssetMembers(type, storedMembers(type)) : []),
    ]),
    storage: types.flatMap((type) =>
      type.properties.ordered.flatMap((property) => {
        const stored = property.bindingHint === 'assetDelivery' ? fieldStorageOf(type, property) : undefined
        if (stored?.kind !== 'failure' || stored.error.kind !== 'shapeRefused') return []
        const refusal = classifyInlineAssetStorageRefusal(stored.error.failure)
        return refusal === undefined ? [] : [{ type, property, refusal }]
      }),
    ),
  }
}

type Member = AssetMember<AssetMemberOrigin>

const member = (name: string, origin: AssetMemberOrigin, conditional = false): Member => ({ name, origin, conditional })

/** Of the model, and of the asset too. */
const publicMembers = (type: TypeToPlan): readonly Member[] => [
  ...ancestorsOf(type).map(({ typeName }) => member(typeName, { kind: 'ancestor', typeName })),
  ...type.properties.ordered.map((property) => member(toPascalCase(property.name), { kind: 'property', property })),
]

/** The engine keeps these by their names. */
const storedMembers = (type: TypeToPlan): readonly Member[] => [
  member('_hasElementIndex', { kind: 'elementIndex' }, true),
  ...ancestorsOf(type).map(({ typeName }, index) => member(`_ancestor${index}`, { kind: 'ancestor', typeName })),
  ...type.properties.ordered.map((property) => member(storedName(property.name), { kind: 'property', property })),
]
