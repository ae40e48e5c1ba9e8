/** A keyed collection or an identifier refused a request. */
export type CoreError = NotFoundError | IdentifierFormatError | DuplicateError

export type NotFoundError = { readonly kind: 'notFound'; readonly entity: string; readonly key: string }

export type IdentifierFormatError = {
  readonly kind: 'identifierFormat'
  /** The identifier or name type, such as "PackageId". */
  readonly subject: string
  readonly reason: IdentifierFormatReason
}

export type IdentifierFormatReason =
  'invalidFormat' | 'empty' | 'containsWhitespace' | 'tooLong' | 'notPascalCase' | 'notCamelCase'

export type DuplicateError = { readonly kind: 'duplicate'; readonly entity: DuplicateEntity; readonly value: string }

/** What may stand only once in its collection. */
export const DUPLICATE_ENTITIES = [
  'ActionTransformId',
  'ActionTransformName',
  'AuthoredInstanceRowKey',
  'CodeTemplateOutputFileName',
  'DelegatedAction',
  'DelegatedActionMethodName',
  'DependencyPackageId',
  'DomainTypeId',
  'DomainTypeName',
  'MasterDataResourceId',
  'OverlayInstanceSourceId',
  'PackageId',
  'ParameterOverride',
  'TargetPropertyId',
  'UiComponentDefinitionId',
  'UserDataResourceId',
] as const

export type DuplicateEntity = (typeof DUPLICATE_ENTITIES)[number]

export const CoreError = {
  notFound: (entity: string, key: string): NotFoundError => ({ kind: 'notFound', entity, key }),

  identifierFormat: (subject: string, reason: IdentifierFormatReason): IdentifierFormatError => ({
    kind: 'identifierFormat',
    subject,
    reason,
  }),

  duplicate: (entity: DuplicateEntity, value: string): DuplicateError => ({ kind: 'duplicate', entity, value }),
}
