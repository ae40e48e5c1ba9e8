/*
 * Judges whether the properties that bindings read can fill their fields, and gathers errors and
 * warnings from that. The model's own bindings are checked against the schema of the model row,
 * and each program against the parameters of its action or against an action type. Both ways meet
 * in `checkDomainPropertyType`, which resolves the source of a binding and hands the type on to
 * `gradeBindingPropertyType`. The grade travels back beside the findings, because it decides
 * whether the value of a sample row has to be tried too. Those samples are tried together, after
 * the types of a whole set of slots are graded.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { DomainPropertyBinding, type ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { unresolvableBindingSourceDetailOf } from '#core/rows/binding-analysis/sources/source-issue-detail.ts'
import {
  type BindingDirection,
  FIELD_DIRECTIONS,
  type UnwrittenReason,
} from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingAt, gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import type { DocumentProgram } from '#core/transforms/binding-checks/documents/binding-document.ts'
import { collectProgramIssues, type ProgramIssues } from '#core/transforms/binding-checks/documents/program-issues.ts'
import { resolveBindingSlots, type SlotInput } from '#core/transforms/binding-checks/schema/binding-slots.ts'
import { modelRowSchema } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import {
  type BindingFindings,
  errorOf,
  NO_BINDING_FINDINGS,
  warningOf,
} from '#core/transforms/binding-checks/schema/schema-validation.ts'
import { resolveActionProgramTargetShape } from '#core/transforms/requests/action-values.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { type BindingValidationOptions, type SampleValueCheck, validateSampleRowValues } from './sample-values.ts'

type GradedProperty = {
  readonly parameterName: BindingParameterPath
  readonly schemaType: CatalogSchemaType
  readonly propertyType: DomainTypeProperty['type']
  /** The property is the id of its row. */
  readonly isId: boolean
  /**
   * Goes into the warning alone; the grade does not depend on it, unlike `direction`, which is
   * used for both.
   */
  readonly dataKind: 'masterData' | 'userData'
  readonly direction: BindingDirection
  /** Whether generated code has to reach the field at its place, which leads into no element of a list. */
  readonly isPlaced: boolean
  /** Named where a binding reads several. */
  readonly sourcePropertyName?: string | undefined
}

/**
 * `unwritten` is set only together with a warning, and lets callers pick further checks without
 * reading the warning again.
 */
type Graded = BindingFindings & { readonly unwritten?: UnwrittenReason['kind'] }

/** Whether a property can feed a field, or take its value, as findings tell it. */
export function gradeBindingPropertyType({
  parameterName,
  schemaType,
  propertyType,
  isId,
  dataKind,
  direction,
  isPlaced,
  sourcePropertyName,
}: GradedProperty): Graded {
  // Shared by both errors below, which differ only in their `incompatibility`.
  const incompatible = { kind: 'perParameter', code: 'bindingTypeIncompatible', parameterName } as const
  // Refused before any grading, so the type of the field makes no difference here.
  if (PropertyType.isInlineElementList(propertyType)) {
    return errorOf({ ...incompatible, incompatibility: { kind: 'ownedInlineElementUnsupported' } })
  }
  const flow = { direction, isReservedId: isId }
  const path = PropertyPath.fromBindingParameterPath(parameterName)
  // A placed property is graded with its path, any other by the two types alone.
  const grade = isPlaced
    ? gradeCatalogBindingAt({ path, schemaType, propertyType, flow })
    : gradeCatalogBindingType(schemaType, propertyType, flow)
  switch (grade.kind) {
    case 'usable':
      return NO_BINDING_FINDINGS
    case 'incompatible':
      return errorOf({ ...incompatible, incompatibility: grade.reason })
    case 'unwritten': {
      const { reason } = grade
      const warning = { kind: 'typeCompatibilityWarning', parameterName, dataKind, direction, reason } as const
      // Without a name the key is left out altogether instead of being set to undefined.
      const findings = warningOf(sourcePropertyName === undefined ? warning : { ...warning, sourcePropertyName })
      return { ...findings, unwritten: reason.kind }
    }
    default:
      // A new kind of grade has to get its own case above, or this call no longer compiles.
      return assertNever(grade)
  }
}

type MasterDataTypeInput = {
  readonly options: BindingValidationOptions
  /** The bindings fill an entry of the model, not a request. */
  readonly fillsModelRow: boolean
  /** Bindings whose lost mount the package has a finding for already. */
  readonly toldMounts?: ReadonlySet<ValueBinding> | undefined
}

/**
 * Resolves the source first, since without a property type there is nothing to grade. A source
 * that does not resolve gives at most a warning, never an error, and the result then has no
 * `unwritten`, so no timestamp check follows from it.
 */
function checkDomainPropertyType(
  binding: DomainPropertyBinding,
  schemaType: CatalogSchemaType,
  { options, fillsModelRow, toldMounts }: MasterDataTypeInput,
): Graded {
  const { parameterName } = binding
  const source = options.resolveSourcePropertyType(binding.source)
  if (source.kind === 'resolved') {
    const { propertyType, isId } = source
    return gradeBindingPropertyType({
      parameterName,
      schemaType,
      propertyType,
      isId,
      dataKind: 'masterData',
      direction: FIELD_DIRECTIONS.masterData,
      isPlaced: fillsModelRow,
    })
  }
  const { issue } = source
  // The resource has one warning for all that its parents fail to give.
  const isTold =
    issue.kind === 'parentProviderInvalid' ||
    (issue.kind === 'mountPathUnresolvable' && toldMounts?.has(binding) === true)
  // A mount that cannot be resolved is silent only if this very binding object is in `toldMounts`:
  // the set compares by identity, so a copy of the binding would be warned about again. Without
  // the set, each such mount is warned about.
  if (isTold) return NO_BINDING_FINDINGS
  return warningOf({
    kind: 'sourceStateWarning',
    code: 'bindingSourceUnresolvable',
    parameterName,
    ...unresolvableBindingSourceDetailOf(issue),
  })
}

/**
 * `sample` is absent when the type alone settles the matter and no row value needs a look.
 */
type CheckedBinding = { readonly findings: BindingFindings; readonly sample?: SampleValueCheck }

/** The properties that bindings read, judged by the fields that they fill. */
function validateMasterDataBindingTypes(input: SlotInput & MasterDataTypeInput): BindingFindings {
  const { conditions, topLevelBindingMap } = resolveBindingSlots(input)
  const topLevel = conditions.resolvedTopLevel.flatMap(({ name, type }): readonly CheckedBinding[] => {
    const binding = topLevelBindingMap.get(name)
    // Fixed values and calculations read no property, and a hidden field is not judged, so neither
    // gives findings here.
    if (binding?.kind !== 'domainProperty' || conditions.hiddenTopLevel.has(name)) return []
    const graded = checkDomainPropertyType(binding, type, input)
    // Of the conversions, only text that becomes a timestamp depends on the value itself. Whether
    // a given text can be read as a time shows only in a row, hence the sample. Null is not asked
    // about for top-level fields here, in contrast to nested ones.
    if (graded.unwritten !== 'stringToTimestamp') return [{ findings: graded }]
    return [{ findings: graded, sample: { binding, type, checkNull: false, checkTimestamp: true } }]
  })
  // The order shows in the result: nested findings come before top-level ones, and warnings about
  // sample values follow all warnings about types.
  const checked = [...checkNestedSources(input, conditions.nestedBindings), ...topLevel]
  const samples = checked.flatMap(({ sample }) => sample ?? [])
  return {
    errors: checked.flatMap(({ findings }) => findings.errors),
    warnings: [
      ...checked.flatMap(({ findings }) => findings.warnings),
      ...validateSampleRowValues(samples, input.options),
    ],
  }
}

/**
 * Stands in for the field type of a key, which has no slot of its own to take a type from.
 */
const KEY_TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/**
 * Judges bindings below the top level. Keys are compared with text, slots with their own type, and
 * any other target is passed over. A slot may also ask for a sample check for null, for
 * timestamps, or for both.
 */
function checkNestedSources(
  input: SlotInput & MasterDataTypeInput,
  nestedBindings: ReturnType<typeof resolveBindingSlots>['conditions']['nestedBindings'],
): readonly CheckedBinding[] {
  const { options, fillsModelRow, bindings } = input
  // Names of all bindings, also of those that read no property, since the question about a model
  // row member below is asked against the whole set.
  const parameterNames = bindings.toArray().map(({ parameterName }) => parameterName)
  return nestedBindings.flatMap(({ binding, target }): readonly CheckedBinding[] => {
    if (binding.kind !== 'domainProperty') return []
    // The key is put into the text of a resource name.
    if (ZuqKeyPath.parse(binding.parameterName) !== undefined) {
      // `fillsModelRow` is switched off so that the key is graded by type alone and not by its
      // path as a place in the model. Returning here also means that no sample value is tried for
      // a key.
      return [{ findings: checkDomainPropertyType(binding, KEY_TEXT, { ...input, fillsModelRow: false }) }]
    }
    if (target.kind !== 'slot') return []
    const { property, conditionallyPresent } = target
    const graded = checkDomainPropertyType(binding, property.type, input)
    // With no row there is nothing to try, and a field that is present only under a condition may
    // rightly have no value. The finding about the type stays in both cases.
    if (!options.isDomainInstanceAvailable || conditionallyPresent) return [{ findings: graded }]
    // A function, so that the question is asked only for fields that refuse null.
    const isJudgedWithRows = () => fillsModelRow && options.checksModelRowMember(binding, parameterNames)
    // A field that refuses null is tried here unless the check of model rows covers it already,
    // which would tell the same null twice. For a request `fillsModelRow` is false, so the check
    // for null always stays here.
    const checkNull = !acceptsNull(property) && !isJudgedWithRows()
    const checkTimestamp = graded.unwritten === 'stringToTimestamp'
    if (!checkNull && !checkTimestamp) return [{ findings: graded }]
    return [{ findings: graded, sample: { binding, type: property.type, checkNull, checkTimestamp } }]
  })
}

type ProgramTypeInput = Pick<MasterDataTypeInput, 'options'> & {
  readonly catalog: Catalog
  readonly resource: MasterDataResource
}

/** Arguments of transforms are judged with their calls. */
function checkProgramTypes(
  { program, category, actionProperty }: DocumentProgram,
  { options, catalog, resource }: ProgramTypeInput,
): BindingFindings {
  if (program?.kind === 'concrete') {
    const { actionName, requestBindings: bindings } = program
    // A blank name, such as one of spaces only, names no action that could be looked up.
    if (actionName.trim() === '') return NO_BINDING_FINDINGS
    const entry = catalog.getTransactionActionEntry(actionName)
    const slots = entry && catalog.resolveActionParameters(entry.action, entry.service.serviceName)
    // Nobody knows what the action takes.
    if (slots?.kind !== 'success') return NO_BINDING_FINDINGS
    // These bindings fill a request, so they are graded by type and not by place. No `toldMounts`
    // are passed, so a lost mount is warned about at each binding that reads it.
    return validateMasterDataBindingTypes({ properties: slots.value, bindings, options, fillsModelRow: false })
  }
  if (program?.kind !== 'domainProperty' || program.source === undefined) return NO_BINDING_FINDINGS
  // The program is itself the value of a property, so a binding is made up for it at the path of
  // the whole program. Findings then carry that path as their parameter name.
  const binding = DomainPropertyBinding.of(ACTION_PROGRAM_PATH, program.source)
  const shape = resolveActionProgramTargetShape(resource, catalog, actionProperty)
  // Without an action property, or with any shape other than a single action, a list may be bound
  // as well.
  const takesSeveral = actionProperty === undefined || shape.kind !== 'single'
  // The type name is put together from the category: `acquire` would give `acquireAction`. It
  // names one action, which is why lists are unwrapped beforehand where several are taken.
  return checkDomainPropertyType(binding, CatalogSchemaType.action(`${category}Action`), {
    options: takesSeveral ? readingElements(options) : options,
    fillsModelRow: false,
  })
}

/** Where a list of actions goes, one action can go too. */
const readingElements = (options: BindingValidationOptions): BindingValidationOptions => ({
  ...options,
  // Replaces the type of a list with that of its elements, so that a list of actions is compared
  // as one action. A property that is no list passes unchanged. A list of inline elements stays a
  // list, so that `gradeBindingPropertyType` still meets it as one and refuses it.
  resolveSourcePropertyType(source) {
    const resolved = options.resolveSourcePropertyType(source)
    if (resolved.kind === 'unresolved' || resolved.propertyType.kind !== 'list') return resolved
    const { elementType } = resolved.propertyType
    return elementType.kind === 'inlineElement' ? resolved : { ...resolved, propertyType: elementType }
  },
})

/**
 * Keeps the two sources of findings apart, so that those of programs can be shown with their
 * program.
 */
export type ResourceBindingTypes = {
  /** Of the model's own fields. */
  readonly modelBindings: BindingFindings
  readonly programs: ProgramIssues
}

/** Whether the properties that a resource reads fit the fields that they fill. `programs` are those that apply. */
export function checkMasterDataBindingTypes({
  programs,
  toldMounts,
  ...input
}: ProgramTypeInput & {
  readonly programs: readonly DocumentProgram[]
  readonly toldMounts?: ReadonlySet<ValueBinding>
}): ResourceBindingTypes {
  // `toldMounts` is taken out of `input` and goes to the model's check alone; programs do not see
  // it.
  const { resource, catalog, options } = input
  const schema = modelRowSchema(catalog, resource.location)
  const { declaredBindings: bindings, resourceLinks } = resource
  // A schema that cannot be resolved silences only the model's own bindings. Programs are judged
  // all the same, as they get their slots from the catalog.
  const findings =
    schema.kind === 'failure'
      ? NO_BINDING_FINDINGS
      : validateMasterDataBindingTypes({
          ...schema.value,
          bindings,
          zuqMounts: resourceLinks.zuqMounts,
          options,
          fillsModelRow: true,
          toldMounts,
        })
  return {
    modelBindings: findings,
    programs: collectProgramIssues(programs, (program) => checkProgramTypes(program, input)),
  }
}
