import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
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

/** Stands for the player as the parent of a model. */
const PLAYER = 'User'

/** What the compiled files no longer show, or would show without the line at fault. */
export function findStructureProblems(source: CatalogSource): Problem[] {
  return [...source.services].flatMap(([service, { models, actions, sharedTexts }]) => [
    ...[...models.values()].flatMap((model) => modelProblems(source, service, model)),
    ...[...actions.values()].flatMap((action) => fieldProblems(source, service, action)),
    ...[...sharedTexts.values()]
      .filter(({ name }) => !isUsed(name, { models, actions }))
      .map(({ at, name }) => problem(at, `nothing is called ${name}`)),
  ])
}

const problem = (at: string, message: string): Problem => ({ at, message })

const isUsed = (name: string, { models, actions }: Pick<ServiceSource, 'models' | 'actions'>): boolean =>
  [...models.values(), ...actions.values()].some(({ fields }) => fields.has(name))

function modelProblems(source: CatalogSource, service: string, model: SourceModel): Problem[] {
  const { at, name, parent, masterData } = model
  const problems = fieldProblems(source, service, model)
  if (parent !== undefined && parent !== PLAYER && isDangling(source, { service, model: parent })) {
    problems.push(problem(at, `the parent ${parent} of ${name} is no model`))
  }
  if (masterData !== undefined && isDangling(source, { service, model: masterData })) {
    problems.push(problem(at, `the master data model ${masterData} of ${name} is no model`))
  }
  return problems
}

const isDangling = (source: CatalogSource, name: ModelName): boolean =>
  findSourceModel(source, name) === undefined && !NAMES_WITHOUT_MODEL.has(`${name.service}::${name.model}`)

const fieldProblems = (source: CatalogSource, service: string, owner: SourceModel | SourceAction): Problem[] =>
  [...owner.fields.values()].flatMap((field) =>
    [
      danglingType(source, service, field),
      owner.kind === 'model' ? missingZuqFormat(field) : needlessParts(field),
      ...danglingSiblings(owner, field),
      unlistedDefault(field),
    ].flatMap((fault) => (fault === undefined ? [] : [problem(field.at, `${owner.name}.${field.name} ${fault}`)])),
  )

function danglingType(source: CatalogSource, service: string, { type }: SourceField): string | undefined {
  const named = modelNamedByType(type, service)
  if (named === undefined || !isDangling(source, named)) return undefined
  if (isZuqType(type) && SERVICES_OUTSIDE.has(named.service)) return undefined
  return `has the type ${type}, but there is no model ${named.service}::${named.model}`
}

const isZuqType = (type: string): boolean => CatalogTypeParser.parse(type)?.terminal.kind === 'zuqRef'

const missingZuqFormat = ({ type, zuqFormat }: SourceField): string | undefined =>
  isZuqType(type) && zuqFormat === undefined ? 'needs its ZUQ format' : undefined

const needlessParts = ({ zuqFormat, me, defaultValue }: SourceField): string | undefined =>
  (zuqFormat ?? me ?? defaultValue) === undefined
    ? undefined
    : 'is a parameter, which has no ZUQ format, "me" or default'

const danglingSiblings = ({ fields }: SourceModel | SourceAction, { condition = '' }: SourceField): string[] =>
  Array.from(condition.matchAll(/\{(\w+)\}/g), ([, sibling = '']) => sibling)
    .filter((sibling) => !fields.has(sibling))
    .map((sibling) => `has a condition on ${sibling}, which does not exist`)

const unlistedDefault = ({ values, defaultValue }: SourceField): string | undefined =>
  values.size > 0 && defaultValue !== undefined && !values.has(String(defaultValue))
    ? `has the default ${defaultValue}, which is none of its values`
    : undefined
