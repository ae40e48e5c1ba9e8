import type { BindAction } from '#core/catalog/bind/bind-surface.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ActionParameter, OperationAction } from '#core/catalog/models/service-catalog.ts'
import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { KvxActionParameterName, KvxServiceName } from '#core/values/names/catalog-names.ts'

export type ClassifiedActionParameter = {
  readonly name: KvxActionParameterName
  /** An author sets explicit parameters; the session and the record that the action runs on give the implicit ones. */
  readonly kind: 'explicit' | 'implicit'
  readonly type: ParsedCatalogType
  readonly requirement: Requirement
  /** Only on an explicit list. */
  readonly listElementType?: CatalogSchemaType
}

/** The parameters that matter where the action is called on a record of the model, in the action's order. */
export function classifyActionParameters({
  catalog,
  serviceName,
  action,
  model,
  bindAction,
}: {
  readonly catalog: Catalog
  readonly serviceName: KvxServiceName
  readonly action: OperationAction
  readonly model: ModelCatalog
  readonly bindAction?: BindAction
}): ClassifiedActionParameter[] {
  const taken = bindAction?.loader === undefined ? undefined : bindAction.params
  return Array.from(action.parameters).flatMap(([name, parameter]): ClassifiedActionParameter[] => {
    const { parsedType: type, requirement } = parameter
    const kind = classifyKind(name, model)
    if (kind === 'implicit') return [{ name, kind, type, requirement }]
    // The SDK method does not take it, and the backend does not need it.
    if (requirement.kind === 'never' && taken?.includes(name) === false) return []
    const listElementType = type.depth > 0 ? elementTypeOf(parameter, catalog, serviceName) : undefined
    return [{ name, kind, type, requirement, listElementType }]
  })
}

const SESSION_PARAMETER = 'accessToken'

const classifyKind = (name: KvxActionParameterName, model: ModelCatalog): ClassifiedActionParameter['kind'] =>
  name === SESSION_PARAMETER || model.keyChain.sourceOfActionParameter(name) !== undefined ? 'implicit' : 'explicit'

function elementTypeOf(
  parameter: ActionParameter,
  catalog: Catalog,
  serviceName: KvxServiceName,
): CatalogSchemaType | undefined {
  const type = catalog.resolveFieldType(parameter, serviceName)
  return type.kind === 'success' && type.value.kind === 'array' ? type.value.elementType : undefined
}

/** Whether a request field takes the id of the player for whom the action runs. */
export const isUserIdParameter = ({ name, type }: Pick<CatalogSchemaSlot, 'name' | 'type'>): boolean =>
  name === 'userId' && type.kind === 'primitive' && type.primitiveType === 'string'
