type NameLists = { readonly declaredProperties: readonly string[]; readonly publishedProperties: readonly string[] }

/** What each kind of build error says, as programs read it from `--json`. */
type BuildErrorFields = {
  readonly restoreFailure: { readonly message: string }
  readonly schemaValidation: { readonly path: string; readonly message: string }
  readonly selfDependencyNotAllowed: { readonly packageId: string }

  readonly duplicateDomainTypeName: { readonly typeName: string }
  readonly reservedPropertyName: { readonly typeName: string; readonly propertyName: string }
  readonly domainTypeDefinitionNotRegistered: { readonly typeName: string; readonly context: string }
  readonly unresolvedPropertySlot: {
    readonly typeName: string
    readonly slot: string
    readonly written: string
  } & NameLists
  readonly inlineValueKeyNotPublished: { readonly typeName: string; readonly slot: string; readonly written: string }
  readonly invalidBindingValue: { readonly context: string }
  readonly invalidRefTarget: { readonly typeName: string; readonly propertyName: string; readonly targetType: string }

  readonly invalidModelRef: { readonly context: string }
  readonly invalidArrayPropertyName: { readonly arrayProperty: string; readonly coreError: object }
  readonly unresolvedResourceRef: { readonly context: string }
  readonly unresolvedParentBinding: {
    readonly packageName: string
    readonly resourceId: string
    readonly parameterName: string
  }
  readonly invalidElementSource: {
    readonly resourceId: string
    readonly childTypeName: string
    readonly fkPropertyName: string
    readonly reason: 'unknownChildType' | 'unknownFkProperty'
  }
  readonly unsupportedTransformParameterType: {
    readonly transformName: string
    readonly parameterName: string
    readonly typeKind: string
  }
  readonly invalidDelegatedActionResourceRef: {
    readonly typeName: string
    readonly methodName: string
    readonly resourceKind: string
    readonly resourceId: string
  }

  readonly uiComponentTargetTypeInvalidFormat: { readonly typeName: string; readonly coreError: object }
  readonly uiComponentTargetTypeUnknown: { readonly typeName: string }
  readonly duplicateUiComponentDefinition: { readonly typeName: string; readonly componentName: string }
  readonly invalidUiComponentClassName: {
    readonly typeName: string
    readonly componentClassName: string
    readonly reason: string
  }
  readonly duplicateUiComponentClassName: { readonly typeName: string; readonly componentClassName: string }
  readonly uiComponentUnknownProperty: {
    readonly typeName: string
    readonly componentClassName: string
    readonly propertyName: string
  } & NameLists
  readonly uiComponentUnknownDelegatedAction: {
    readonly typeName: string
    readonly componentClassName: string
    readonly methodName: string
    readonly registeredMethods: readonly string[]
    readonly publishedMethods: readonly string[]
  }
  readonly uiComponentButtonActionParameterInvalidFormat: {
    readonly typeName: string
    readonly componentClassName: string
    readonly parameterName: string
    readonly coreError: object
  }
  readonly uiComponentTemplateLabelLocaleInvalid: {
    readonly typeName: string
    readonly componentClassName: string
    readonly issue: object
  }
  readonly uiComponentTemplateLabelLocalePlaceholderMissing: {
    readonly typeName: string
    readonly componentClassName: string
    readonly locale: string
    readonly key: string
  }
  readonly uiComponentTemplateLabelKeyMismatch: {
    readonly typeName: string
    readonly componentClassName: string
    readonly direction: string
    readonly key: string
  }

  readonly invalidResourceRef: { readonly transformName: string; readonly resourceId: string }
  readonly arrayElementParentPropertyUnresolved: ArrayElement & {
    readonly parentLocation: string
    readonly reason: 'propertyMissing' | 'noChildModel'
  }
  readonly arrayElementLocationMismatch: ArrayElement & { readonly location: string; readonly expectedLocation: string }
  readonly invalidCompositeKey: { readonly typeName: string; readonly reason: string; readonly member?: string }
  readonly invalidMountedMasterResource: {
    readonly packageName: string
    readonly resourceId: string
    readonly masterResourceId: string
  }
  readonly invalidMountPath: { readonly packageName: string; readonly resourceId: string; readonly typeId: string }
  readonly invalidInstanceDomainTypeKind: {
    readonly instanceId: string
    readonly typeName: string
    readonly instanceKind: 'overlay'
    readonly domainTypeKind: 'local'
  }
  readonly invalidExternalResourceLinkSource: {
    readonly packageName: string
    readonly resourceId: string
    readonly sourcePackageId: string
  }
  readonly invalidResourceLinkRef: {
    readonly packageName: string
    readonly resourceId: string
    readonly targetResourceId: string
    readonly targetResourceKind: string
  }
  readonly invalidSingleEntryName: { readonly typeName: string; readonly coreError: object }
  readonly singleEntryInstanceIdMismatch: {
    readonly instanceId: string
    readonly typeName: string
    readonly expectedId: string
  }
}

type ArrayElement = {
  readonly packageName: string
  readonly resourceId: string
  readonly parentId: string
  readonly arrayProperty: string
}

type BuildErrorKind = keyof BuildErrorFields

/** One thing that is wrong with what a script describes. */
export type BuildError<Kind extends BuildErrorKind = BuildErrorKind> = {
  readonly [K in Kind]: { readonly kind: K } & BuildErrorFields[K]
}[Kind]
