import type { CallArgumentSpec, CallSpec, Directive, ProgramSpec } from '#cli/dsl/module/definition-types.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { ExternalResource } from '#dsl/index.d.ts'
import type { DependencyTypeDefinition, DependencyTypeFacts } from './dependency-type.ts'
import { lookUpInlinePath, publishedFactsOf } from './inline-paths.ts'
import type { SurfaceDelegatedAction, SurfaceDocument, SurfaceInlineSchema, SurfaceType } from './surface-document.ts'
import { argumentProblems } from './transform-parameters.ts'

type NamedMap<Item> = { readonly [name: string]: Item }
type Arguments = NamedMap<Directive | undefined>
type Fields = Readonly<Record<string, unknown>>

/** What a script reaches of a package on which its own depends. A name that is not there ends the evaluation. */
export type Dependency = {
  readonly packageId: string
  readonly overlay: (typeName: string) => DependencyTypeFacts
  readonly type: (typeName: string) => DependencyTypeDefinition
  readonly typeId: (typeName: string) => string
  readonly propertyId: (typeName: string, propertyName: string) => string
  readonly delegatedActionTarget: (
    typeName: string,
    methodName: string,
  ) => { readonly targetResource: ExternalResource; readonly targetActionKey: string }
  readonly elementPropertyId: (typeName: string, schemaName: string, propertyName: string) => string
  readonly inlineElements: (typeName: string, schemaName: string, elements: readonly unknown[]) => readonly Fields[]
  readonly transformId: (transformName: string) => string
  readonly transformCall: (transformName: string, args: Arguments) => CallSpec
  readonly transformProgram: (transformName: string, args: Arguments) => ProgramSpec
  readonly resourceId: (resourceName: string) => string
}

export function dependency(surface: SurfaceDocument): Dependency {
  if (!isSurface(surface)) {
    throw new Error('dependency(…) takes the content of a surface file, which dsl surfaces writes')
  }
  const { packageId } = surface
  const refuse = (problem: string): never => {
    throw new Error(`Surface ${JSON.stringify(packageId)}${problem}`)
  }
  const published = <Item>(items: NamedMap<Item> | undefined, name: string, kind: string, owner = ''): Item =>
    memberOf(items, name) ??
    refuse(
      ` publishes no ${kind} ${JSON.stringify(name)}${owner}. It has ${Object.keys(items ?? {}).join(', ') || 'none'}`,
    )
  const typeOf = (name: string): SurfaceType => published(surface.types, name, 'type')
  const transformIdOf = (name: string): string => published(surface.actionTransforms, name, 'ActionTransform').id
  const schemaOf = (typeName: string, schemaName: string): SurfaceInlineSchema =>
    ownedSchemaOf(typeOf(typeName), schemaName) ??
    refuse(`: ${JSON.stringify(typeName)} publishes no owned schema ${JSON.stringify(schemaName)}`)

  const transformCall = (transformName: string, args: Arguments): CallSpec => {
    const transformId = transformIdOf(transformName)
    const signature = memberOf(surface.actionTransformSignatures, transformName)
    const quoted = JSON.stringify(transformName)
    if (signature === undefined) {
      return refuse(` publishes no parameters of ActionTransform ${quoted}; write the surface again with dsl surfaces`)
    }
    const written = writtenArguments(args)
    const problems = argumentProblems(
      written.map(({ parameterName }) => parameterName),
      signature.parameters,
    )
    if (problems !== undefined) return refuse(`: ActionTransform ${quoted} ${problems}`)
    return { transformPackageId: packageId, transformId, transformName, arguments: written }
  }

  return {
    packageId,
    overlay: (typeName) => factsOf(packageId, typeOf(typeName)),
    type: (typeName) => ({
      kind: 'dependencyDomainType',
      packageId,
      typeName,
      name: typeName,
      ...factsOf(packageId, typeOf(typeName)),
    }),
    typeId: (typeName) => typeOf(typeName).id,
    propertyId: (typeName, propertyName) =>
      published(typeOf(typeName).properties, propertyName, 'property', ` of ${JSON.stringify(typeName)}`),
    delegatedActionTarget(typeName, methodName) {
      const owner = ` of ${JSON.stringify(typeName)}`
      const action = published(typeOf(typeName).delegatedActions, methodName, 'delegated action', owner)
      return { targetResource: { kind: 'external', ...action.targetResource }, targetActionKey: action.targetActionKey }
    },
    elementPropertyId: (typeName, schemaName, propertyName) =>
      published(
        schemaOf(typeName, schemaName).properties,
        propertyName,
        'property',
        ` of ${JSON.stringify(`${typeName}.${schemaName}`)}`,
      ),
    inlineElements(typeName, schemaName, elements) {
      const converted = convertElements(schemaOf(typeName, schemaName), `${typeName}.${schemaName}`, elements)
      return converted.kind === 'success' ? converted.value : refuse(`: ${converted.error}`)
    },
    transformId: transformIdOf,
    transformCall,
    transformProgram: (transformName, args) => ({ kind: 'transform', invocation: transformCall(transformName, args) }),
    resourceId: (resourceName) => published(surface.masterDataResources, resourceName, 'resource').id,
  }
}

const isSurface = (value: unknown): boolean =>
  isPlainObject(value) && typeof value.packageId === 'string' && isPlainObject(value.types)

/** Names come from scripts: one such as "constructor" must find nothing that all objects have. */
const memberOf = <Item>(items: NamedMap<Item> | undefined, name: string): Item | undefined =>
  items !== undefined && Object.hasOwn(items, name) ? items[name] : undefined

const writtenArguments = (args: Arguments): readonly CallArgumentSpec[] =>
  Object.entries(args).flatMap(([parameterName, source]) => (source === undefined ? [] : [{ parameterName, source }]))

const factsOf = (packageId: string, type: SurfaceType): DependencyTypeFacts => ({
  source: {
    directSourcePackageId: packageId,
    directSourceTypeId: type.id,
    canonicalType: { packageId: type.canonicalPackageId, domainTypeId: type.canonicalTypeId },
  },
  singleEntry: type.singleEntry ?? false,
  ...(type.singleEntryRowId !== undefined && { singleEntryRowId: type.singleEntryRowId }),
  ...(type.inlineSchemas !== undefined && { publishedInlineSchemas: type.inlineSchemas }),
  publishedProperties: type.properties ?? {},
  ...(type.propertyDetails !== undefined && {
    publishedPropertyTypes: Object.fromEntries(
      Object.entries(type.propertyDetails).map(([name, details]) => [name, details.type]),
    ),
  }),
  publishedDelegatedActions: Object.fromEntries(
    Object.entries(type.delegatedActions ?? {}).map(([methodName, action]) => [methodName, targetOf(action)]),
  ),
})

const targetOf = ({ targetResource, targetActionKey }: SurfaceDelegatedAction) => ({ targetResource, targetActionKey })

function ownedSchemaOf({ properties, inlineSchemas = {} }: SurfaceType, name: string): SurfaceInlineSchema | undefined {
  const facts = {
    properties: new Map(Object.entries(properties)),
    inlineSchemas: new Map(Object.entries(inlineSchemas)),
  }
  const path = Result.valueOrUndefined(lookUpInlinePath({ kind: 'published', facts }, [name]))
  return path?.facts.kind === 'published' ? path.facts.schema : undefined
}

/** `label` names the schema for people. */
function convertElements(
  schema: SurfaceInlineSchema,
  label: string,
  elements: readonly unknown[],
): Result<readonly Fields[], string> {
  const { properties, inlineSchemas } = publishedFactsOf(schema)
  const owner = `owned schema ${JSON.stringify(label)}`
  const convertMember = ([name, value]: readonly [string, unknown]): Result<readonly [string, unknown], string> => {
    const id = properties.get(name)
    if (id === undefined) return Result.failure(`${owner} has no property ${JSON.stringify(name)}`)
    if (id === RESERVED_ID) return Result.failure(`${owner} derives its id; a value cannot set it`)
    const nested = inlineSchemas.get(name)
    if (nested === undefined) return Result.success([id, value])
    const nestedLabel = `${label}.${name}`
    if (!Array.isArray(value)) {
      return Result.failure(`owned schema ${JSON.stringify(nestedLabel)} expects an array of elements`)
    }
    return Result.map(convertElements(nested, nestedLabel, value), (converted) => [id, converted])
  }
  return Result.traverse(elements, (element) =>
    isPlainObject(element)
      ? Result.map(Result.traverse(Object.entries(element), convertMember), (members) => Object.fromEntries(members))
      : Result.failure(`${owner} expects object elements`),
  )
}
