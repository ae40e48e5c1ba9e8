/*
 * Checks that the names, types and defaults in the source fit together: parents, master data
 * models, action models, keys, field types and the fields named in conditions. Each check is a
 * function without side effects that returns problems or an unfinished sentence about the fault.
 * findStructureProblems gathers them service by service. Three sets above the checks hold the
 * exceptions, so a name that is rightly unknown belongs there and not in a condition of its own.
 */
import { PLAYER } from '#core/catalog/models/model-collection.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { type CatalogSource, findSourceModel, type ModelName, modelNamedByType } from './catalog-source.ts'
import type { Problem } from './problem.ts'
import type { ServiceSource, SourceAction, SourceField, SourceModel } from './service-source.ts'

/** Services of the backend that resource names may point to although the catalog does not describe them. */
const SERVICES_OUTSIDE: ReadonlySet<string> = new Set(['identifier', 'jobQueue', 'key'])

/** Names that no model bears, kept as the backend spells them. */
const NAMES_WITHOUT_MODEL: ReadonlySet<string> = new Set([
  // Parent of the two season gathering models.
  'matchmaking::Season',
  // The three result lists of guild's `TransactionResult`.
  'transaction::VerifyActionResult',
  'transaction::ConsumeActionResult',
  'transaction::AcquireActionResult',
])

/** Keys whose values the backend keeps in no property. */
const KEYS_WITHOUT_PROPERTY: ReadonlySet<string> = new Set([
  'chat::Message name',
  'chat::Room password',
  'deploy::Event name',
  'friend::Follow withProfile',
  'friend::Friend withProfile',
  'guild::Guild name',
  'guild::SendMemberRequest guildModelName',
  'guild::SendMemberRequest guildName',
  'log::Dashboard name',
  'log::Insight name',
  'lottery::Probability prizeId',
  'matchmaking::Ballot keyId',
  'news::Output name',
  'seasonRating::Ballot keyId',
])

/** What the compiled files no longer show, or would show without the line at fault. */
export function findStructureProblems(source: CatalogSource): Problem[] {
  return [...source.services].flatMap(([service, { models, actions, sharedTexts }]) => [
    ...[...models.values()].flatMap((model) => modelProblems(source, service, model)),
    ...[...actions.values()].flatMap((action) => actionProblems(source, service, action)),
    ...[...sharedTexts.values()]
      .filter(({ name }) => !isUsed(name, { models, actions }))
      .map(({ at, name }) => problem(at, `nothing is called ${name}`)),
  ])
}

const problem = (at: string, message: string): Problem => ({ at, message })

/**
 * One field of that name in any model or action of the service is enough, included models among
 * them.
 */
const isUsed = (name: string, { models, actions }: Pick<ServiceSource, 'models' | 'actions'>): boolean =>
  [...models.values(), ...actions.values()].some(({ fields }) => fields.has(name))

function modelProblems(source: CatalogSource, service: string, model: SourceModel): Problem[] {
  const { at, name, parent, masterData } = model
  const problems = [...keyProblems(service, model), ...fieldProblems(source, service, model)]
  // PLAYER is accepted as a parent without being looked up as a model.
  if (parent !== undefined && parent !== PLAYER && isDangling(source, { service, model: parent })) {
    problems.push(problem(at, `the parent ${parent} of ${name} is no model`))
  }
  if (masterData !== undefined && isDangling(source, { service, model: masterData })) {
    problems.push(problem(at, `the master data model ${masterData} of ${name} is no model`))
  }
  return problems
}

function actionProblems(source: CatalogSource, service: string, action: SourceAction): Problem[] {
  const { at, name, model } = action
  const problems = fieldProblems(source, service, action)
  // The missing model comes before the problems of the fields.
  return isDangling(source, { service, model })
    ? [problem(at, `the model ${model} of ${name} does not exist`), ...problems]
    : problems
}

/** Keys that name a property of the model; those of its parents stand with them. */
function keyProblems(service: string, { name, keys, fields }: SourceModel): Problem[] {
  // An exception holds for one key of one model: "chat::Room password" excuses password in Room of
  // chat and nowhere else.
  return keys
    .filter(({ fieldName }) => !fields.has(fieldName) && !KEYS_WITHOUT_PROPERTY.has(`${service}::${name} ${fieldName}`))
    .map(({ at, externalName, fieldName }) =>
      problem(at, `the key ${externalName} of ${name} is held by ${fieldName}, which does not exist`),
    )
}

/**
 * A name dangles when the source has no such model and NAMES_WITHOUT_MODEL does not list it under
 * its service.
 */
const isDangling = (source: CatalogSource, name: ModelName): boolean =>
  findSourceModel(source, name) === undefined && !NAMES_WITHOUT_MODEL.has(`${name.service}::${name.model}`)

/**
 * Every fault is worded to follow the name of the field, as in "Stamina.level has the type ...".
 * The checks are independent, so one field can show several faults. ZUQ formats are required on
 * models and refused on parameters.
 */
const fieldProblems = (source: CatalogSource, service: string, owner: SourceModel | SourceAction): Problem[] =>
  [...owner.fields.values()].flatMap((field) =>
    [
      typeFault(source, service, field),
      owner.kind === 'model' ? missingZuqFormat(field) : needlessParts(field),
      ...danglingSiblings(owner, field),
      defaultFault(field),
    ].flatMap((fault) => (fault === undefined ? [] : [problem(field.at, `${owner.name}.${field.name} ${fault}`)])),
  )

function typeFault(source: CatalogSource, service: string, { type }: SourceField): string | undefined {
  // Comes first because a type that cannot be parsed has no model to look up.
  if (CatalogTypeParser.parse(type) === undefined) return `has the type ${type}, which does not exist`
  const named = modelNamedByType(type, service)
  if (named === undefined || !isDangling(source, named)) return undefined
  // The outside services excuse resource names alone. Any other type that names a model there is
  // still a fault.
  if (isZuqType(type) && SERVICES_OUTSIDE.has(named.service)) return undefined
  return `has the type ${type}, but there is no model ${named.service}::${named.model}`
}

/**
 * Compares the terminal kind of the parsed type, and is false for a type that does not parse.
 */
const isZuqType = (type: string): boolean => CatalogTypeParser.parse(type)?.terminal.kind === 'zuqRef'

const missingZuqFormat = ({ type, zuqFormat }: SourceField): string | undefined =>
  isZuqType(type) && zuqFormat === undefined ? 'needs its ZUQ format' : undefined

/**
 * The ?? chain passes over undefined, so a default of 0, an empty string or `me` set to false
 * counts as given.
 */
const needlessParts = ({ zuqFormat, me, defaultValue }: SourceField): string | undefined =>
  (zuqFormat ?? me ?? defaultValue) === undefined
    ? undefined
    : 'is a parameter, which has no ZUQ format, "me" or default'

/**
 * The condition {type} == "a" yields the sibling type, which must be a field of the same owner.
 * Without a condition the empty string matches nothing.
 */
const danglingSiblings = ({ fields }: SourceModel | SourceAction, { condition = '' }: SourceField): string[] =>
  Array.from(condition.matchAll(/\{(\w+)\}/g), ([, sibling = '']) => sibling)
    .filter((sibling) => !fields.has(sibling))
    .map((sibling) => `has a condition on ${sibling}, which does not exist`)

function defaultFault({ type, values, defaultValue }: SourceField): string | undefined {
  if (defaultValue === undefined) return undefined
  // The values are keyed by strings, so a default of 1 has to be looked up as "1". A field without
  // listed values skips this check.
  if (values.size > 0 && !values.has(String(defaultValue))) {
    return `has the default ${defaultValue}, which is none of its values`
  }
  const parsed = CatalogTypeParser.parse(type)
  const primitive = parsed && CatalogTypeParser.scalarOrRefPrimitive(parsed)
  // The backend writes 0 for a time that has not come.
  if (primitive === 'timestamp' && defaultValue === 0) return undefined
  // validateValue returns undefined when the value fits. A type for which no primitive is found
  // can have no default, so any default there is a fault.
  const isFitting = primitive !== undefined && PrimitiveType.validateValue(defaultValue, primitive) === undefined
  return isFitting ? undefined : `has the default ${defaultValue}, which is no ${type}`
}
