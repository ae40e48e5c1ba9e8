import { CoreError, type IdentifierFormatError, type IdentifierFormatReason } from '#core/values/errors/core-error.ts'
import { Result } from '#core/values/result.ts'
import { type BrandedText, brandText } from './branded-text.ts'

/** Longest name of a package, type, property or transform, in UTF-16 code units. */
export const NAME_MAX_LENGTH = 64

/** Display name of a package, and its stack's name once normalised. */
export type PackageName = BrandedText<'PackageName'>
/** Becomes a C# class name. */
export type DomainTypeName = BrandedText<'DomainTypeName'>
/** Becomes a C# member name. */
export type PropertyName = BrandedText<'PropertyName'>
export type ActionTransformName = BrandedText<'ActionTransformName'>
/** Becomes a C# parameter name. */
export type TransformParameterName = BrandedText<'TransformParameterName'>
/** Suffix of the C# class that a UI component item becomes. */
export type ComponentClassName = BrandedText<'ComponentClassName'>
/** A class name as it was written, which may be none yet. */
export type UnverifiedComponentClassName = BrandedText<'UnverifiedComponentClassName'>
export type NameType<Name extends BrandedText<string>> = {
  readonly subject: string
  /** Never changes the text. */
  readonly create: (value: unknown) => Result<Name, IdentifierFormatError>
  /** For names that have been checked before. */
  readonly trusted: (text: string) => Name
}

export const PackageName = nameType<PackageName>('PackageName', displayNameRefusal)
export const DomainTypeName = nameType<DomainTypeName>('DomainTypeName', pascalCaseRefusal)
export const PropertyName = nameType<PropertyName>('PropertyName', camelCaseRefusal)
export const ActionTransformName = nameType<ActionTransformName>('ActionTransformName', displayNameRefusal)
export const TransformParameterName = nameType<TransformParameterName>('TransformParameterName', camelCaseRefusal)

export const ComponentClassName = nameType<ComponentClassName>('ComponentClassName', pascalCaseRefusal)

export const UnverifiedComponentClassName = (text: string): UnverifiedComponentClassName => brandText(text)

const isPascalCase = (text: string): boolean => /^[A-Z][A-Za-z0-9]*$/.test(text)

const isCamelCase = (text: string): boolean => /^[a-z][A-Za-z0-9]*$/.test(text)

type FormRefusal = (text: string) => IdentifierFormatReason | undefined

function nameType<Name extends BrandedText<string>>(subject: string, formRefusal: FormRefusal): NameType<Name> {
  return {
    subject,
    create(value) {
      const reason = nameRefusal(value, formRefusal)
      if (reason !== undefined) return Result.failure(CoreError.identifierFormat(subject, reason))
      return Result.success(brandText<Name>(String(value)))
    },
    trusted: (text) => brandText<Name>(text),
  }
}

function nameRefusal(value: unknown, formRefusal: FormRefusal): IdentifierFormatReason | undefined {
  if (typeof value !== 'string') return 'invalidFormat'
  if (value.trim() === '') return 'empty'
  if (value.length > NAME_MAX_LENGTH) return 'tooLong'
  return formRefusal(value)
}

function pascalCaseRefusal(text: string): IdentifierFormatReason | undefined {
  if (isPascalCase(text)) return undefined
  return /^[A-Za-z0-9]+$/.test(text) ? 'notPascalCase' : 'invalidFormat'
}

function camelCaseRefusal(text: string): IdentifierFormatReason | undefined {
  if (isCamelCase(text)) return undefined
  return /^[A-Za-z0-9]+$/.test(text) ? 'notCamelCase' : 'invalidFormat'
}

/** A name that people read may hold any text on one line. */
function displayNameRefusal(text: string): IdentifierFormatReason | undefined {
  return /[\p{Cc}\p{Zl}\p{Zp}]/u.test(text) ? 'invalidFormat' : undefined
}
