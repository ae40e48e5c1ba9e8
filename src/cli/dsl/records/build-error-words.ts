import { assertNever } from '#core/values/invariant.ts'
import type { BuildError } from './build-error.ts'
import { placeInScript } from './definition-places.ts'

/** Where the script has made the thing that is wrong, and why it is. */
export function describeBuildError(error: BuildError): string {
  const words = wordsOf(error).replace(RESOURCE_ID, '')
  const place = placeInScript(error)
  if (place === undefined) return words
  const { file, line, kind, name } = place
  // Most errors tell the name by themselves.
  const isTold = name === undefined || words.includes(kind === 'row' ? `"${name}"` : name)
  return `${file}:${line}: ${isTold || kind === undefined ? '' : `${kind} ${name}: `}${words}`
}

const listed = (names: readonly string[]): string => (names.length === 0 ? 'none' : names.join(', '))

type NameLists = { readonly declaredProperties: readonly string[]; readonly publishedProperties: readonly string[] }

const propertiesOf = ({ declaredProperties, publishedProperties }: NameLists): string =>
  listed([...declaredProperties, ...publishedProperties])

/** The place tells people which resource it is. */
const RESOURCE_ID = /^resource [mu]d_\w+, /

const NOT_IN_PACKAGE = 'is not among the domainTypes of the package'

const KEY_FAULTS: Readonly<Record<string, string>> = {
  empty: 'has no members: leave it out, or name properties',
  conflictsWithSingleEntry: 'stands beside singleEntry, and the only row of a type needs no key',
  duplicate: 'names a property twice',
  unknownProperty: 'names a property that the type does not have',
  reservedId: 'names the id of the row, which follows from the key',
  unsupportedMemberType: 'names a property whose type can be in no key',
  unsupportedMemberBindingHint: 'names a property that the backend does not get: add .masterData() to it',
}

function wordsOf(error: BuildError): string {
  switch (error.kind) {
    case 'restoreFailure':
      return error.message
    case 'schemaValidation':
      return /^(?:is|must) /.test(error.message) ? `${error.path} ${error.message}` : error.message
    case 'selfDependencyNotAllowed':
      return `the package depends on itself: take "${error.packageId}" out of its dependencies`
    case 'duplicateDomainTypeName':
      return `the package has another type called "${error.typeName}": give one of them another name`
    case 'reservedPropertyName':
      return `no property can be called "${error.propertyName}": each row of "${error.typeName}" has one by itself`
    case 'domainTypeDefinitionNotRegistered':
      return `${error.context}: "${error.typeName}" ${NOT_IN_PACKAGE}`
    case 'unresolvedPropertySlot':
      return `${error.slot}: "${error.written}" is not a property of "${error.typeName}" (properties: ${propertiesOf(error)})`
    case 'inlineValueKeyNotPublished':
      return `${error.slot}: "${error.written}" is not a property that "${error.typeName}" tells other packages`
    case 'invalidBindingValue':
    case 'invalidModelRef':
      return error.context
    case 'invalidRefTarget':
      return `${error.typeName}.${error.propertyName} refers to "${error.targetType}", which ${NOT_IN_PACKAGE}`
    case 'invalidArrayPropertyName':
      return `arrayChildren: no model can have a list called "${error.arrayProperty}"`
    case 'unresolvedResourceRef':
      return `${error.context}: the resource is not among those of the package`
    case 'unresolvedParentBinding':
      return `the binding "${error.parameterName}" reads a resource above this one, and there is none`
    case 'invalidElementSource':
      return error.reason === 'unknownChildType'
        ? `rowScope: "${error.childTypeName}" ${NOT_IN_PACKAGE}`
        : `rowScope: "${error.fkPropertyName}" is not a property of "${error.childTypeName}"`
    case 'unsupportedTransformParameterType':
      return `the parameter "${error.parameterName}" of "${error.transformName}" cannot be a ${error.typeKind}`
    case 'invalidDelegatedActionResourceRef':
      return `the action "${error.methodName}" of "${error.typeName}" is about a resource that the package does not have`
    case 'uiComponentTargetTypeInvalidFormat':
      return `no type can be called "${error.typeName}"`
    case 'uiComponentTargetTypeUnknown':
      return `"${error.typeName}" ${NOT_IN_PACKAGE}`
    case 'duplicateUiComponentDefinition':
      return `"${error.typeName}" has another UI component: put the items of both into one`
    case 'invalidUiComponentClassName':
      return `no UI item can be called "${error.componentClassName}", which has to be a name of a class in C#`
    case 'duplicateUiComponentClassName':
      return `there is another UI item called "${error.componentClassName}": give one of them another name`
    case 'uiComponentUnknownProperty':
      return `UiSource.prop("${error.propertyName}") of UI item "${error.componentClassName}" is not a property of "${error.typeName}" (properties: ${propertiesOf(error)})`
    case 'uiComponentUnknownDelegatedAction': {
      const actions = listed([...error.registeredMethods, ...error.publishedMethods])
      return `UI item "${error.componentClassName}": "${error.methodName}" is not an action of "${error.typeName}" (actions: ${actions})`
    }
    case 'uiComponentButtonActionParameterInvalidFormat':
      return `UI item "${error.componentClassName}": no parameter can be called "${error.parameterName}"`
    case 'uiComponentTemplateLabelLocaleInvalid':
      return `UI item "${error.componentClassName}": the template must be a text, or one text for each language`
    case 'uiComponentTemplateLabelLocalePlaceholderMissing':
      return `UI item "${error.componentClassName}": the template in "${error.locale}" lacks {${error.key}}, which others have`
    case 'uiComponentTemplateLabelKeyMismatch':
      return `UI item "${error.componentClassName}": "${error.key}" must stand both in the template, as {${error.key}}, and in the sources`
    case 'invalidResourceRef':
      return `"${error.transformName}" refers to a resource that the package does not have`
    case 'arrayElementParentPropertyUnresolved':
      return `${error.parentLocation} has no list "${error.arrayProperty}" in which resources can stand`
    case 'arrayElementLocationMismatch':
      return `the list "${error.arrayProperty}" takes ${error.expectedLocation}, not ${error.location}`
    case 'invalidCompositeKey': {
      const member = error.member === undefined ? '' : ` (${error.member})`
      return `the key of "${error.typeName}" ${KEY_FAULTS[error.reason] ?? error.reason}${member}`
    }
    case 'invalidMountedMasterResource':
      return 'a resource name is made of the keys of a resource that the package does not have'
    case 'invalidMountPath':
      return 'the resource takes its rows from a type that the package does not have'
    case 'invalidInstanceDomainTypeKind':
      return `"${error.typeName}" belongs to this package: write its row "${error.instanceId}" with row(), not overlayRow()`
    case 'invalidExternalResourceLinkSource':
      return `the resource refers to one of "${error.sourcePackageId}", on which the package does not depend`
    case 'invalidResourceLinkRef':
      return 'the resource refers to another one that the package does not have'
    case 'invalidSingleEntryName':
      return `no id for the only row can be made of the name "${error.typeName}"`
    case 'singleEntryInstanceIdMismatch':
      return `the only row of "${error.typeName}" has the id "${error.expectedId}", not "${error.instanceId}"`
    default:
      return assertNever(error)
  }
}
