import type { SchemaPathFailure } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { StaticSlotError } from '#core/catalog/values/static-slot-check.ts'
import { classifyZuqKeyValue, editableZuqKeyNames, holdsZuqSeparator } from '#core/catalog/values/zuq-keys.ts'
import { bindingPathConflicts } from '#core/model/bindings/checks/request-path-conflicts.ts'
import type { StaticValueBinding, ValueBinding } from '#core/model/bindings/value-binding.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import {
  type BindingValidationError,
  BindingValidationResult,
  type ParameterBindingError,
} from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ResourceKind } from '#core/values/names/resource-key.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import { bindingPathConflictError } from '#core/values/paths/binding-path-conflict.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import {
  type BindingSlots,
  type NestedBinding,
  type RequirableField,
  resolveBindingSlots,
  type SlotInput,
} from './binding-slots.ts'
import { checkFixedValue, emptyRequiredValueWarning } from './fixed-value-checks.ts'

/** Bindings to be judged by the fields of a model or by the parameters of an action. */
export type SchemaBindingInput = SlotInput & {
  /** Keys of resource names that mounts fill. */
  readonly autoFixedZuqKeyPaths?: ReadonlySet<ZuqKeyPath>
  /** Keys of resource names that parents fill. Without them nobody can tell which keys are missing. */
  readonly parentZuqKeyPaths?: ReadonlySet<ZuqKeyPath>
  /** Fields that get their values without a binding. */
  readonly filledFields?: ReadonlySet<string>
  readonly keyFieldNames?: ReadonlySet<KvxPropertyName>
}

/** What is wrong with the values that bindings fix, by binding. */
export type StaticMismatches = ReadonlyMap<StaticValueBinding, readonly StaticSlotError[]>

export type BindingFindings = Pick<BindingValidationResult, 'errors' | 'warnings'>

export const NO_BINDING_FINDINGS: BindingFindings = { errors: [], warnings: [] }

export const errorOf = (error: ParameterBindingError): BindingFindings => ({ errors: [error], warnings: [] })

export const warningOf = (warning: BindingValidationWarning): BindingFindings => ({ errors: [], warnings: [warning] })

/** For the model of a master data resource, and for the request of an action that one sends. */
export const validateMasterDataSchemaBindings = (input: SchemaBindingInput): BindingValidationResult =>
  judgeMasterDataSchemaBindings(input).bindingResult

export function judgeMasterDataSchemaBindings(input: SchemaBindingInput): {
  readonly bindingResult: BindingValidationResult
  readonly staticMismatches: StaticMismatches
} {
  const { errors, slots } = prepareSchemaBindingValidation(input, 'masterData')
  const { hiddenTopLevel } = slots.conditions
  const hiddenPaths = new Set([...hiddenTopLevel, ...(input.autoFixedZuqKeyPaths ?? [])])
  const staticMismatches = new Map<StaticValueBinding, readonly StaticSlotError[]>()
  const judgeFixed: FixedValueJudge = (binding, slot, owner) => {
    const found = checkFixedValue(binding, slot, owner)
    if (found.errors.length > 0) staticMismatches.set(binding, found.errors)
    return found
  }
  const findings = [
    ...unknownFieldErrors(slots, hiddenPaths),
    ...slots.conditions.nestedBindings
      .filter(({ binding, target }) => target.kind !== 'hidden' && !hiddenPaths.has(binding.parameterName))
      .map((nested) => judgeNestedBinding(nested, slots, judgeFixed)),
    ...judgeTopLevelFields(slots, input, judgeFixed),
    ...[...slots.conditions.unboundMembers, ...unboundZuqKeys(slots, input)]
      .filter((place) => !hiddenTopLevel.has(BindingParameterPath.topLevelName(place)))
      .map((parameterName) => warningOf({ kind: 'requiredPropertyMissing', parameterName, dataKind: 'masterData' })),
  ]
  return {
    bindingResult: BindingValidationResult.of({
      errors: withoutUnknownRepeats([...errors, ...findings.flatMap((found) => found.errors)]),
      warnings: findings.flatMap((found) => found.warnings),
    }),
    staticMismatches,
  }
}

/** What all kinds of resources have in common: the structure of the bindings, and the fields that they fill. */
export function prepareSchemaBindingValidation(
  input: SchemaBindingInput,
  dataKind: ResourceKind,
): { readonly errors: readonly BindingValidationError[]; readonly slots: BindingSlots } {
  const { bindings } = input
  return {
    errors: [
      ...bindings.collectStructuralErrors().map((structuralError): BindingValidationError => {
        const { parameterName } = structuralError
        return { kind: 'perParameter', code: 'invalidBindingStructure', parameterName, structuralError }
      }),
      ...(dataKind === 'masterData' ? bindings.toArray().flatMap(refusedInMasterData) : []),
      ...bindingPathConflicts(bindings, dataKind).map(bindingPathConflictError),
    ],
    slots: resolveBindingSlots(input),
  }
}

function refusedInMasterData({ parameterName, ...binding }: ValueBinding): readonly ParameterBindingError[] {
  if (binding.kind === 'domainProperties') {
    const { kind: bindingKind } = binding
    return [{ kind: 'perParameter', code: 'unsupportedBindingKind', parameterName, bindingKind, scope: 'masterData' }]
  }
  const scopes = binding.kind === 'domainProperty' ? binding.source.scopes : []
  const scope = scopes.find(({ kind }) => kind === 'dependencyResource')
  if (scope?.kind !== 'dependencyResource') return []
  const dependencyResource = ExternalResourceRef.keyOf(scope)
  return [{ kind: 'perParameter', code: 'sourceThroughDependencyResource', parameterName, dependencyResource }]
}

/** Bindings of fields that the schema lacks. */
export const unknownFieldErrors = (
  { topLevelBindings, schemaByName }: BindingSlots,
  hidden: ReadonlySet<string>,
): readonly BindingFindings[] =>
  topLevelBindings
    .filter(({ parameterName }) => !hidden.has(parameterName) && !schemaByName.has(parameterName))
    .map(({ parameterName }) => unknownField(parameterName, parameterName))

const unknownField = (parameterName: string, stepName: string): BindingFindings =>
  invalidPlace(parameterName, { kind: 'propertyNotFound', stepName, parentPath: '' })

/** Without its text it would be sent as an empty one. */
const isOpenPlaceholder = (binding: ValueBinding | undefined): boolean =>
  binding?.kind === 'placeholder' && binding.value === ''

type FixedValueJudge = (...args: Parameters<typeof checkFixedValue>) => BindingFindings

function judgeNestedBinding(
  { binding, path, target }: NestedBinding,
  { schemaByName }: BindingSlots,
  judgeFixed: FixedValueJudge,
): BindingFindings {
  const { parameterName } = binding
  const keyPath = ZuqKeyPath.parse(parameterName)
  if (keyPath !== undefined) return judgeZuqKeyBinding(binding, keyPath, schemaByName)
  if (target.kind === 'invalid') return invalidPlace(parameterName, target.issue)
  if (isOpenPlaceholder(binding)) return warningOf(emptyRequiredValueWarning(parameterName))
  if (target.kind !== 'slot' || binding.kind !== 'static') return NO_BINDING_FINDINGS
  const isElement = path.segments.at(-1)?.index !== undefined
  return judgeFixed(binding, target.property, isElement ? 'arrayElement' : 'binding')
}

export const invalidPlace = (parameterName: string, issue: SchemaPathFailure): BindingFindings =>
  errorOf({ kind: 'perParameter', code: 'unknownProperty', parameterName, issue })

/** Fields that name a resource which does not give all keys, and has no finding of its own. */
const partlyMountedFields = ({ zuqMounts = [], filledFields }: SchemaBindingInput): ReadonlySet<string> =>
  new Set(zuqMounts.flatMap(({ parameterName }) => (filledFields?.has(parameterName) ? [] : [parameterName])))

/** A resource name takes all of its keys or none. */
function unboundZuqKeys(
  { schemaByName, conditions: { nestedBindings } }: BindingSlots,
  input: SchemaBindingInput,
): readonly BindingParameterPath[] {
  const { autoFixedZuqKeyPaths, parentZuqKeyPaths } = input
  if (parentZuqKeyPaths === undefined) return []
  const bound = new Set(nestedBindings.flatMap(({ binding }) => ZuqKeyPath.parse(binding.parameterName) ?? []))
  const isGiven = (path: ZuqKeyPath) => autoFixedZuqKeyPaths?.has(path) || parentZuqKeyPaths.has(path)
  const names = new Set<string>([
    ...Array.from(bound).flatMap((path) => (isGiven(path) ? [] : [ZuqKeyPath.parts(path).topLevelName])),
    ...partlyMountedFields(input),
  ])
  return Array.from(names).flatMap((name) => {
    const type = schemaByName.get(name)?.type
    if (type?.kind !== 'zuqRef' || type.zuqFormat === undefined) return []
    return editableZuqKeyNames(type.zuqFormat).flatMap((keyName) => {
      const path = ZuqKeyPath.fromParts(name, keyName)
      return path === undefined || bound.has(path) || isGiven(path) ? [] : [ZuqKeyPath.toBindingParameterPath(path)]
    })
  })
}

function judgeZuqKeyBinding(
  binding: ValueBinding,
  keyPath: ZuqKeyPath,
  schemaByName: ReadonlyMap<string, CatalogSchemaSlot>,
): BindingFindings {
  const { parameterName } = binding
  const { topLevelName, keyName } = ZuqKeyPath.parts(keyPath)
  const type = schemaByName.get(topLevelName)?.type
  if (type === undefined) return unknownField(parameterName, topLevelName)
  const place = { kind: 'perParameter', parameterName } as const
  if (type.kind !== 'zuqRef') {
    return errorOf({ ...place, code: 'targetNotBindable', reason: 'zuqKeyOnNonZuqRef', typeKind: type.kind })
  }
  const unknownKey = { ...place, code: 'unknownZuqKey', propertyName: topLevelName, keyName } as const
  if (type.zuqFormat === undefined) return errorOf({ ...unknownKey, reason: 'noZuqFormat' })
  const validKeyNames = editableZuqKeyNames(type.zuqFormat)
  if (!validKeyNames.includes(keyName)) return errorOf({ ...unknownKey, reason: 'notInFormat', validKeyNames })
  return binding.kind === 'static' ? judgeZuqKeyValue(binding, type.zuqFormat) : NO_BINDING_FINDINGS
}

/** A key is sent as a part of a text. */
function judgeZuqKeyValue(
  { parameterName, value }: StaticValueBinding,
  { format: expectedZuqFormat }: ZuqFormat,
): BindingFindings {
  if (value === null || classifyZuqKeyValue(value) === 'blank') {
    return warningOf(emptyRequiredValueWarning(parameterName))
  }
  if (typeof value === 'string' && holdsZuqSeparator(value)) {
    const code = 'zuqFormatMismatch'
    return warningOf({ kind: 'sourceStateWarning', code, parameterName, reason: 'formatMismatch', expectedZuqFormat })
  }
  const issue = PrimitiveType.validateValue(value, 'string')
  if (issue === undefined) return NO_BINDING_FINDINGS
  const mismatch = { expected: 'primitive', primitiveType: 'string', issue } as const
  return errorOf({ kind: 'perParameter', code: 'valueTypeMismatch', parameterName, mismatch })
}

function judgeTopLevelFields(
  { schemaByName, topLevelBindingMap, nestedTopLevelNames, conditions }: BindingSlots,
  input: SchemaBindingInput,
  judgeFixed: FixedValueJudge,
): readonly BindingFindings[] {
  const { filledFields, keyFieldNames, parentZuqKeyPaths } = input
  // Its missing keys are told one by one.
  const partlyMounted = parentZuqKeyPaths === undefined ? undefined : partlyMountedFields(input)
  return conditions.requirableFields
    .filter(({ name }) => !conditions.hiddenTopLevel.has(name))
    .flatMap((field) => {
      const { name } = field
      const binding = topLevelBindingMap.get(name)
      const isKey = keyFieldNames?.has(name) ?? false
      const isFilled = !isKey && (filledFields?.has(name) ?? false)
      const presence =
        isFilled || nestedTopLevelNames.has(name) || partlyMounted?.has(name)
          ? NO_BINDING_FINDINGS
          : isKey
            ? judgeKeyPresence(name, binding)
            : judgePresence(field, binding)
      const slot = schemaByName.get(name)
      if (isOpenPlaceholder(binding)) return [warningOf(emptyRequiredValueWarning(name))]
      if (binding?.kind !== 'static' || slot === undefined) return [presence]
      const requirement = isKey ? Requirement.always() : isFilled ? Requirement.never() : field.requirement
      return [presence, judgeFixed(binding, { ...slot, requirement })]
    })
}

function judgeKeyPresence(parameterName: string, binding: ValueBinding | undefined): BindingFindings {
  if (binding !== undefined && binding.kind !== 'skip') return NO_BINDING_FINDINGS
  const reason = binding === undefined ? 'unbound' : 'skipped'
  return errorOf({ kind: 'perParameter', code: 'keyBindingMissing', parameterName, reason })
}

const judgePresence = (field: RequirableField, binding: ValueBinding | undefined): BindingFindings => {
  const warning = applyRequirementValidation(field, binding, 'masterData')
  return warning === undefined ? NO_BINDING_FINDINGS : warningOf(warning)
}

/** What a required field says of a binding that is missing or leaves it out. */
export function applyRequirementValidation(
  { name, requirement }: RequirableField,
  binding: ValueBinding | undefined,
  dataKind: ResourceKind,
): BindingValidationWarning | undefined {
  if (requirement.kind === 'conditional') {
    return invariantViolation(`Requirement of property "${name}" must be resolved before requirement validation`)
  }
  if (requirement.kind === 'never' || (binding !== undefined && binding.kind !== 'skip')) return undefined
  const kind = binding === undefined ? 'requiredPropertyMissing' : 'requiredPropertySkipped'
  return { kind, parameterName: name, dataKind }
}

/** A name that repeats another one in other letters is a duplicate, and not also unknown. */
export function withoutUnknownRepeats(errors: readonly BindingValidationError[]): readonly BindingValidationError[] {
  const repeated = new Set(
    errors.flatMap((error) =>
      error.code === 'duplicateBinding' && error.conflict.code === 'DUPLICATE_BINDING_CASE_MISMATCH'
        ? [error.parameterName, error.conflict.otherParameterName]
        : [],
    ),
  )
  if (repeated.size === 0) return errors
  return errors.filter((error) => error.code !== 'unknownProperty' || !repeated.has(error.parameterName))
}
