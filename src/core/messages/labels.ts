/*
 * Turns errors, action categories and ids without a name into translated text, or into parameters
 * for it. The functions keep no state and take the translator as an argument, so the caller
 * decides the language. For a missing resource, notFound returns the finished sentence; for a
 * duplicate, duplicateParams returns the placeholders alone and leaves the message key to its
 * caller.
 */
import type { NotFoundApplicationError } from '#core/values/errors/application-error.ts'
import type { DuplicateError } from '#core/values/errors/core-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import type { TextContext } from './text-key.ts'
import type { Translate } from './translator.ts'

/** Shows an id whose package, resource, type or property cannot be named. */
export const formatUnresolvedId = (t: Translate, id: string): string => t('common:label.unresolvedId', { id })

/**
 * The category is the last part of the key, so a new ActionCategory needs a text of the same name.
 */
export const formatActionCategory = (t: Translate, category: ActionCategory): string =>
  t(`common:actionCategory.${category}`)

/**
 * Keys are plain strings, so the compiler does not report a resource type that is left out; it
 * gets the general sentence.
 */
const NOT_FOUND_TRANSLATION_CONTEXT: Readonly<Record<string, TextContext<'validation:applicationError.notFound'>>> = {
  ActionTransform: 'actionTransform',
  DelegatedAction: 'delegatedAction',
  Dependency: 'dependency',
  DomainType: 'domainType',
  InlineElementSchema: 'inlineElementSchema',
  Instance: 'instance',
  MasterDataResource: 'masterDataResource',
  Package: 'package',
  Project: 'project',
  Property: 'property',
  Resource: 'resource',
}

/** Their ids are names that people chose; the others have generated ones, which say nothing. */
const CATALOG_NAMED_RESOURCE_TYPES: ReadonlySet<string> = new Set(['Dependency', 'Package'])

export function notFound(t: Translate, { resourceType, id }: NotFoundApplicationError): string {
  const key = 'validation:applicationError.notFound'
  // Object.hasOwn keeps a type such as "toString" from finding an inherited member.
  if (!Object.hasOwn(NOT_FOUND_TRANSLATION_CONTEXT, resourceType)) return t(key)
  const context = NOT_FOUND_TRANSLATION_CONTEXT[resourceType]
  // Package "quests" gives { context: 'package', name: 'quests' }, while domain type "dt_1" gives
  // { context: 'domainType' }.
  return t(key, CATALOG_NAMED_RESOURCE_TYPES.has(resourceType) ? { context, name: id } : { context })
}

/** Parameters of the message about a value that may occur only once. */
export function duplicateParams(t: Translate, { entity, value }: DuplicateError): Readonly<Record<string, string>> {
  switch (entity) {
    case 'ActionTransformId':
    case 'OverlayInstanceSourceId':
    case 'PackageId':
      return { id: value }
    case 'ActionTransformName':
    case 'DelegatedActionMethodName':
    case 'DomainTypeName':
    case 'ParameterOverride':
      return { name: value }
    case 'AuthoredInstanceRowKey':
      return { rowKey: value }
    case 'CodeTemplateOutputFileName':
      return { outputFileName: value }
    case 'DelegatedAction':
    case 'DependencyPackageId':
      return {}
    case 'DomainTypeId':
      return { typeId: formatUnresolvedId(t, value) }
    case 'TargetPropertyId':
      return { propertyId: formatUnresolvedId(t, value) }
    case 'MasterDataResourceId':
    case 'UserDataResourceId':
      return { resourceId: value }
    case 'UiComponentDefinitionId':
      return { definitionId: value }
    default:
      // Compiles only while the cases above cover the whole union, so a new entity needs its own
      // case.
      return assertNever(entity)
  }
}
