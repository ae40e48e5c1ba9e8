/*
 * Checks the bindings of a player's data against the fields of its model, in two calls. The first
 * resolves the model with its slots, and parts the bindings into values for the constructors of
 * loaders, which it judges at once, and bindings for the schema. The second checks the schema part
 * and passes the loader findings on. Parting comes first so that a value meant for a constructor
 * is not looked for among the model's fields.
 */
import {
  judgeLoaderCtorLiteral,
  type LoaderCtorLiteralPartition,
  partitionLoaderCtorLiteralBindings,
} from '#core/catalog/bind/loader-constructor-literals.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModel } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { createStaticValueValidationContext } from '#core/catalog/values/static-slot-check.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { isDirectlyBindableCatalogType } from '#core/rows/binding-analysis/type-grading.ts'
import { BindingValidationResult } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingSlots, NestedBinding } from '#core/transforms/binding-checks/schema/binding-slots.ts'
import { explainRootFieldIssues } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import {
  applyRequirementValidation,
  type BindingFindings,
  errorOf,
  invalidPlace,
  NO_BINDING_FINDINGS,
  prepareSchemaBindingValidation,
  type SchemaBindingInput,
  unknownFieldErrors,
  warningOf,
  withoutUnknownRepeats,
} from '#core/transforms/binding-checks/schema/schema-validation.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'

type LoaderLiterals = LoaderCtorLiteralPartition<ValueBinding>

/**
 * The slots and the partition come from the catalog used for preparing, so the validation has to
 * be given that same catalog.
 */
export type PreparedUserDataModel = {
  readonly model: ModelCatalog
  readonly properties: readonly CatalogSchemaSlot[]
  readonly partition: LoaderLiterals
  /** What is wrong with the values for the constructors of loaders. */
  readonly loaderLiterals: BindingFindings
}

type ModelBindings = {
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
  readonly declaredBindings: ValueBindingCollection
}

/** Fails when the catalog lacks the model, or one that it names. */
export const prepareUserDataModelBindings = ({
  catalog,
  location,
  declaredBindings,
}: ModelBindings): Result<PreparedUserDataModel, ApplicationError> =>
  Result.flatMap(resolveCatalogModel({ catalog, ...location }), ({ model }) => {
    const slots = Result.mapError(catalog.resolveResourceModelProperties(model, 'userData'), toApplicationError)
    return Result.map(slots, (properties) => {
      const partition = partitionLoaderCtorLiteralBindings({ model, catalog, properties, bindings: declaredBindings })
      return { model, properties, partition, loaderLiterals: validateLoaderCtorLiteralBindings(partition) }
    })
  })

const validateLoaderCtorLiteralBindings = ({ slotSet, ctorLiteralBindings }: LoaderLiterals): BindingFindings =>
  joined(
    ctorLiteralBindings.map(({ parameterName, value }) => {
      const judgement = judgeLoaderCtorLiteral(slotSet, {
        parameterName: KvxActionParameterName.trusted(parameterName),
        value,
      })
      switch (judgement.kind) {
        case 'valid':
          return NO_BINDING_FINDINGS
        // A value without effect is worth a warning; one that does not fit is an error.
        case 'undefaulted':
          return warningOf({ kind: 'loaderConstructorLiteralIgnored', parameterName })
        case 'invalid': {
          const { problem } = judgement
          return errorOf({ kind: 'perParameter', code: 'loaderConstructorLiteralInvalid', parameterName, problem })
        }
        // A new kind of judgement fails to compile here until it gets a case of its own.
        default:
          return assertNever(judgement)
      }
    }),
  )

/** The findings about values for loaders stand beside the others. */
export function validatePreparedUserDataModelBindings(
  { model, properties, partition, loaderLiterals }: PreparedUserDataModel,
  catalog: Catalog,
): { readonly schema: BindingValidationResult; readonly loaderLiterals: BindingFindings } {
  const schema = validateUserDataSchemaBindings({
    properties,
    bindings: ValueBindingCollection.of(partition.schemaBindings),
  })
  // The schema check is given slots and bindings but neither model nor catalog, so issues of root
  // fields are explained here, where both are at hand.
  return { schema: explainRootFieldIssues(schema, { catalog, model, mode: 'userData' }), loaderLiterals }
}

function validateUserDataSchemaBindings(input: SchemaBindingInput): BindingValidationResult {
  const { errors, slots } = prepareSchemaBindingValidation(input, 'userData')
  // The order of the checks is the order of their findings. None of them asks for a field that is
  // required without condition.
  const found = joined([
    ...unknownFieldErrors(slots, new Set()),
    ...judgeFixedFields(slots),
    ...judgeConditionalFields(slots),
    ...slots.conditions.nestedBindings.map(judgeNestedBinding),
  ])
  // The errors of both steps are put together before the repeats are dropped, so that a finding of
  // the preparation can be compared with one of the checks.
  return BindingValidationResult.of({
    errors: withoutUnknownRepeats([...errors, ...found.errors]),
    warnings: found.warnings,
  })
}

const authoredValues = createStaticValueValidationContext('authored')

const judgeFixedFields = ({ conditions, topLevelBindingMap }: BindingSlots): readonly BindingFindings[] =>
  conditions.resolvedTopLevel.flatMap((slot) => {
    const binding = topLevelBindingMap.get(slot.name)
    // Other kinds of binding hold no fixed value to check. A field that its condition hides is
    // passed over too, so a wrong value there gives no finding. For an int32 `slot`, `static five`
    // goes on and gives `valueTypeMismatch`.
    if (binding?.kind !== 'static' || conditions.hiddenTopLevel.has(slot.name)) return []
    const { parameterName, value } = binding
    return [authoredValues.findSlotIssues({ parameterName, value, slot, owner: 'binding' })]
  })

/** The game fills what a player's data always has; only what the bindings themselves ask for is missed. */
const judgeConditionalFields = ({
  schemaByName,
  topLevelBindingMap,
  nestedTopLevelNames,
  conditions,
}: BindingSlots): readonly BindingFindings[] =>
  conditions.resolvedTopLevel.flatMap((slot) => {
    const { name } = slot
    // The requirement is read from the schema, as the slot at hand has its conditions resolved
    // already. With `kind` fixed to `limited`, an unbound `limit` is asked for, while `slot` is
    // not, since its requirement has no condition. A field of which a part is bound is left out as
    // well, because the part stands for it.
    const isAsked =
      schemaByName.get(name)?.requirement.kind === 'conditional' &&
      !conditions.hiddenTopLevel.has(name) &&
      !nestedTopLevelNames.has(name)
    const warning = isAsked ? applyRequirementValidation(slot, topLevelBindingMap.get(name), 'userData') : undefined
    return warning === undefined ? [] : [warningOf(warning)]
  })

/** A place inside a field can only be read into a property, or left out. */
function judgeNestedBinding({ binding: { kind: bindingKind, parameterName }, target }: NestedBinding): BindingFindings {
  // What a condition hides is not judged, in the same way as hidden fields at the top.
  if (target.kind === 'hidden') return NO_BINDING_FINDINGS
  if (target.kind === 'invalid') return invalidPlace(parameterName, target.issue)
  const { requirement, type } = target.property
  const place = { kind: 'perParameter', parameterName } as const
  // Stands before the look at the binding's kind, so a place that holds an object is refused even
  // for a read or a skip. `static 5` for `price.detail` therefore gives `targetNotBindable` and
  // not `unsupportedBindingKind`.
  if (!isDirectlyBindableCatalogType(type)) {
    return errorOf({ ...place, code: 'targetNotBindable', reason: 'userDataNestedType', typeKind: type.kind })
  }
  if (bindingKind === 'skip') {
    // Both halves are needed: the place was conditional and its condition now asks for it. A part
    // that is required without condition can be skipped without a warning.
    const isMissed = target.wasConditional && requirement.kind === 'always'
    return isMissed
      ? warningOf({ kind: 'requiredPropertySkipped', parameterName, dataKind: 'userData' })
      : NO_BINDING_FINDINGS
  }
  // `price.amount` passes when it is read into `Quest.count` and gives `unsupportedBindingKind`
  // when it is fixed to 5, even though 5 is a fitting number.
  return bindingKind === 'domainProperty'
    ? NO_BINDING_FINDINGS
    : errorOf({ ...place, code: 'unsupportedBindingKind', bindingKind, scope: 'userDataNested' })
}

/**
 * Keeps the order of the findings within errors and within warnings. The functions above use this
 * constant before its line, which works as long as none of them is called while the module loads.
 */
const joined = (findings: readonly BindingFindings[]): BindingFindings => ({
  errors: findings.flatMap(({ errors }) => errors),
  warnings: findings.flatMap(({ warnings }) => warnings),
})
