/*
 * Judges a resource for player data as it is stored and gathers the mistakes that refuse a save.
 * The bindings are first prepared against the catalog; when that succeeds, its model is handed to
 * the checks of bindings, decoders, selected records, keys and resource names. The checks of the
 * resource's own fields and of membership lists run in either case. The outcome is cached as a
 * whole, so the mistakes and the type errors of one question come from the same run.
 */
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import {
  type PreparedUserDataModel,
  prepareUserDataModelBindings,
  validatePreparedUserDataModelBindings,
} from '#core/transforms/binding-checks/user-data/user-data-validation.ts'
import { bindingSaveErrors } from '#core/transforms/saving/binding-errors.ts'
import { saveError } from '#core/transforms/saving/save-error.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { Result } from '#core/values/result.ts'
import { type DecoderFindings, decoderFindings } from './decoders.ts'
import { elementProjectionErrors } from './element-projections.ts'
import { keyErrors } from './keys.ts'
import { membershipErrors } from './memberships.ts'
import { resourceFieldErrors } from './resource-fields.ts'
import type { UserDataQuestion, UserDataSaveErrors } from './user-data-fault.ts'
import { zuqRefErrors } from './zuq-refs.ts'

type JudgedUserData = {
  readonly mistakes: UserDataSaveErrors
  /** Fails when the catalog does not tell what the record holds. */
  readonly prepared: Result<PreparedUserDataModel, ApplicationError>
  /**
   * Kept apart from `mistakes`, so that a type that does not fit can be told without refusing the
   * save.
   */
  readonly typeErrors: DecoderFindings['typeErrors']
}

const judged = new WeakChainCache<JudgedUserData>()

/** All mistakes, not only the first. No row has a say in them. */
export const judgeUserData = (question: UserDataQuestion): JudgedUserData => {
  const { resource, bound, catalog } = question
  // The cache goes by the identity of the structure, the catalog and the resource, then by package
  // id. Whoever changes one of them must make a new object, or the old judgement is returned.
  return cachedComputeWeakChain(judged, [bound.project.structure, catalog, resource], bound.pkg.id, () => {
    const { location, declaredBindings } = resource
    const prepared = prepareUserDataModelBindings({ catalog, location, declaredBindings })
    // These need no model, so they are gathered before the preparation is looked at and survive
    // its failure.
    const ofFields = [...resourceFieldErrors(question), ...membershipErrors(question)]
    if (prepared.kind === 'failure') {
      // The leading `undefined` refuses even a resource without bindings. Two bindings give three
      // mistakes, and one binding fewer gives two of the same three.
      const error = { kind: 'validationRefused', refusal: prepared.error } as const
      // Nobody can tell which binding is wrong, so that all of them are. Taking one away adds no mistake.
      const unknown = [undefined, ...declaredBindings].map((binding) =>
        saveError(error, { code: 'schemaUnresolved' }, binding),
      )
      return { mistakes: [...unknown, ...ofFields], prepared, typeErrors: [] }
    }
    const modelled = { ...question, model: prepared.value.model }
    const { mistakes: ofDecoders, typeErrors } = decoderFindings(modelled)
    const ofBindings = bindingSaveErrors({
      bindings: declaredBindings,
      kind: 'userData',
      // The judge prepares the bindings it is handed instead of reusing `prepared`, so its answer
      // belongs to that collection.
      judge: (bindings) => schemaErrors(question, bindings),
    }).map(({ error: issue, about }) => ({ error: { kind: 'bindingError' as const, issue }, about }))
    return {
      mistakes: [
        ...ofBindings,
        ...ofDecoders,
        ...elementProjectionErrors(modelled),
        ...keyErrors(modelled),
        ...zuqRefErrors(modelled),
        ...ofFields,
      ],
      prepared,
      typeErrors,
    }
  })
}

function schemaErrors(
  { resource: { location }, catalog }: UserDataQuestion,
  declaredBindings: ValueBindingCollection,
): readonly BindingValidationError[] {
  const prepared = prepareUserDataModelBindings({ catalog, location, declaredBindings })
  // A failed preparation of the declared bindings is already reported by `judgeUserData`, so
  // nothing is added here.
  if (prepared.kind === 'failure') return []
  const { schema, loaderLiterals } = validatePreparedUserDataModelBindings(prepared.value, catalog)
  return [...schema.errors, ...loaderLiterals.errors]
}

/** The mistakes for which a save is refused, each as often as it is there. */
export const userDataSaveErrors = (question: UserDataQuestion): UserDataSaveErrors => judgeUserData(question).mistakes
