import { type BrandedText, brandText } from '#core/values/names/branded-text.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'

type DeclarationName = { readonly packageId: PackageId; readonly typeName: DomainTypeName }

/** A declaration by the name that its package gives it; no two in a package share one. */
export type PackageLocalNameKey = BrandedText<'PackageLocalNameKey'>

export const PackageLocalNameKey = {
  fromParts: (packageId: PackageId, typeName: DomainTypeName): PackageLocalNameKey =>
    brandText(textOf({ packageId, typeName })),
}

/** A type of the whole project, by the package that introduces it and its name there. */
export type CanonicalTypeNameKey = BrandedText<'CanonicalTypeNameKey'>

export const CanonicalTypeNameKey = {
  fromParts: (packageId: PackageId, typeName: DomainTypeName): CanonicalTypeNameKey =>
    brandText(textOf({ packageId, typeName })),
}

/** Neither ids nor names hold a slash. */
const textOf = ({ packageId, typeName }: DeclarationName): string => `${packageId}/${typeName}`
