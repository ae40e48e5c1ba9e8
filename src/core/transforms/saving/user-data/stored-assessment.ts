import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { BindingStructuralError } from '#core/model/bindings/checks/structural-error.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import { lookupInvocationTarget } from '#core/transforms/binding-checks/invocation-validation.ts'
import type { BindingFindings } from '#core/transforms/binding-checks/schema/schema-validation.ts'
import { validateUserDataBindingTypes } from '#core/transforms/binding-checks/user-data/user-data-types.ts'
import { validatePreparedUserDataModelBindings } from '#core/transforms/binding-checks/user-data/user-data-validation.ts'
import { judgeUserData } from './user-data-errors.ts'
import type { UserDataFault, UserDataQuestion } from './user-data-fault.ts'

type StoredUserDataAssessment = {
  /** Properties whose types do not fit the fields. */
  readonly types: BindingFindings
  /** What a save would say to the resource if it were new. */
  readonly refusals: readonly UserDataFault[]
  /** What keeps nobody from saving: bindings that lack something, and warnings. */
  readonly unfinished: BindingFindings
}

const NONE: BindingFindings = { errors: [], warnings: [] }

/** What is wrong with a stored resource, whatever it was before. */
export function assessStoredUserDataResource(question: UserDataQuestion): StoredUserDataAssessment {
  const { prepared, mistakes, typeErrors } = judgeUserData(question)
  const refusals = Array.from(new Set(mistakes.map(({ error }) => error)))
  if (prepared.kind === 'failure') return { types: NONE, refusals, unfinished: NONE }
  const { model, properties } = prepared.value
  const { resource, bound, catalog } = question
  const types = validateUserDataBindingTypes({ model, properties, resource, bound })
  const { schema, loaderLiterals } = validatePreparedUserDataModelBindings(prepared.value, catalog)
  return {
    types: { errors: [...types.errors, ...typeErrors], warnings: types.warnings },
    refusals,
    unfinished: {
      errors: schema.errors.filter(
        (error) =>
          error.code === 'invalidBindingStructure' && !BindingStructuralError.blocksSave(error.structuralError),
      ),
      warnings: [
        ...schema.warnings,
        ...loaderLiterals.warnings,
        ...emptyKeys(question, model),
        ...missingTransforms(question),
      ],
    },
  }
}

/** No record has an empty name. */
function emptyKeys({ resource }: UserDataQuestion, { keyChain }: ModelCatalog): readonly BindingValidationWarning[] {
  const keys = new Set<string>(keyChain.fieldNames)
  return resource.declaredBindings
    .filterByKind('static')
    .filter(({ parameterName, value }) => value === '' && keys.has(parameterName))
    .map(({ parameterName }) => ({ kind: 'sourceStateWarning', code: 'emptyRequiredPropertyValue', parameterName }))
}

/** Their actions are no longer recognised in the lists of players. */
const missingTransforms = ({ resource, bound }: UserDataQuestion): readonly BindingValidationWarning[] =>
  resource.declaredBindings.filterByKind('transformDecode').flatMap(({ parameterName, entries }) =>
    entries.flatMap(({ target }, entryIndex) => {
      const place = { parameterName, entryIndex }
      return lookupInvocationTarget(target, place, { resolution: bound.visibleTransformLookup() }).warning ?? []
    }),
  )
