import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import { type ProjectPackage, requirePackageRevision } from '#core/model/project/project-package.ts'
import { isSameScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import type { HiddenFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import {
  collectZuqFieldMountHostParameterIssues,
  type ZuqFieldMountHostParameterIssue,
} from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import {
  type BindingValidationError,
  BindingValidationResult,
  type ParameterBindingError,
} from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import {
  type ModelRowMemberCheck,
  resolveMasterDataBindingValidationOptions,
  type SampleRow,
  sampleRowOf,
} from '#core/transforms/binding-checks/binding-types/sample-values.ts'
import {
  checkMasterDataBindingTypes,
  type ResourceBindingTypes,
} from '#core/transforms/binding-checks/binding-types/type-checks.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import type { BindingDocument } from '#core/transforms/binding-checks/documents/binding-document.ts'
import { documentPrograms } from '#core/transforms/binding-checks/documents/binding-document.ts'
import {
  bindingDocumentOf,
  hiddenFieldsOf,
  isHiddenProgram,
  type ResourceDocumentValidation,
  validateResourceBindingDocument,
} from '#core/transforms/binding-checks/documents/document-validation.ts'
import {
  collectBindingDocumentExpressionIssues,
  collectReferenceFindings,
  type UnresolvedReference,
} from '#core/transforms/binding-checks/documents/expression-findings.ts'
import type { ProgramIssues, ProgramSiteFinding } from '#core/transforms/binding-checks/documents/program-issues.ts'
import { indexChildFilledFields } from '#core/transforms/binding-checks/resources/child-filled-fields.ts'
import {
  mountPathRequiredWarning,
  resourceProviderWarning,
} from '#core/transforms/binding-checks/resources/parent-providers.ts'
import {
  type ProgramPlacementRefusal,
  type ResourceQuestion,
  rememberedFact,
  resourceBuildAnalysis,
  resourceMountOccurrence,
  resourceProgramPlacement,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { sourceSites } from '#core/transforms/binding-checks/resources/scoped-sources.ts'
import { storedMasterModelBindingMount } from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import type { BindingFindings } from '#core/transforms/binding-checks/schema/schema-validation.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** Whether the rows of a resource reach the backend; below a parent row that is not sent they may not. */
export type RowSending = 'notSent' | 'sent' | 'parentRowDecides'

/** What the checks ask of those who build rows. One record for all calls, by whose identity answers are remembered. */
export type RowFacts = {
  readonly checksDraftModelRowMember: ModelRowMemberCheck
  readonly rowSending: (question: ResourceQuestion) => RowSending
}

/** A field that names resources is mounted, though the model does not let it. */
export type ZuqMountFault = ZuqFieldMountHostParameterIssue & { readonly parameterName: string }

type DocumentFacts = {
  readonly documentValidation: ResourceDocumentValidation
  readonly expressionIssues: ProgramIssues
  /** Findings by the program that they are about. */
  readonly programSites: readonly ProgramSiteFinding[]
  /** What is wrong with the resource itself, apart from bindings and programs. */
  readonly unplacedStructural: readonly OwnedStructureOccurrence[]
  readonly placementMismatch?: ProgramPlacementRefusal
  readonly zuqMountError?: ZuqMountFault
  readonly bindingDocument: BindingDocument
  readonly hiddenModelFields: HiddenFields
  /** Absent when the names that calculations can use are not known. */
  readonly rawUnresolvedReferences?: readonly UnresolvedReference[]
  /** Those of the model's own fields. */
  readonly unplacedReferences: readonly ParameterBindingError[]
}

type JudgedResource = DocumentFacts & { readonly bindingTypes: ResourceBindingTypes }

/** All that is known of a master data resource as a document, whatever becomes of its rows. */
export type ResourceAnalysis = JudgedResource & {
  /** Empty when more is wrong than names. */
  readonly unresolvedReferences: readonly UnresolvedReference[]
  readonly hasError: boolean
  /** Fields that the backend requires and nothing fills. */
  readonly unsentRequiredFields: readonly string[]
  /** Absent when the catalog does not tell what the resource takes. */
  readonly slotIssues?: readonly BindingSlotIssue[]
}

const analyses = new WeakChainCache<ResourceAnalysis>()

/** Stands for the sample of a resource that has none. */
export const NO_ROW = {}

/** Of all rows it reads the sample alone, so that the answer outlives every edit of other rows. */
export function analyzeMasterDataResource(question: ResourceQuestion, rowFacts: RowFacts): ResourceAnalysis {
  const { catalog, pkg, project, resource } = question
  const bound = requirePackageRevision(project, pkg)
  const sample = sampleRowOf(resource, bound)
  const inputs = [bound.project.structure, catalog, rowFacts, sample?.row ?? NO_ROW, resource]
  return cachedComputeWeakChain(analyses, inputs, pkg.id, () => {
    const facts = documentFactsOf(question)
    const bindingTypes = bindingTypesOf(question, bound, rowFacts, sample)
    const judged = {
      ...facts,
      bindingTypes,
      programSites: [...facts.programSites, ...bindingTypes.programs.programSites],
    }
    const filledFields = indexChildFilledFields(catalog, bound.pkg.structure).filledFields.get(resource.id)
    return evaluateMasterDataResourcePackageVerdict(judged, bindingSlotIssuesOf(judged), filledFields)
  })
}

const applyingPrograms = (
  { catalog, resource }: Pick<ResourceQuestion, 'catalog' | 'resource'>,
  document: BindingDocument,
) => {
  const hidden = hiddenFieldsOf({ catalog, resource })
  const rootCategory = TransactionActionCategory.forTransactionModel(
    resource.location.service,
    resource.location.modelName,
  )
  return documentPrograms({ document, ...(rootCategory && { rootCategory }) }).filter(
    (program) => !isHiddenProgram(program, hidden),
  )
}

/** What no row can change. */
const documentFactsOf = rememberedFact(({ catalog, resource, bound }): DocumentFacts => {
  const question = { catalog, resource, pkg: bound.pkg, project: bound.project }
  const bindingDocument = bindingDocumentOf(question)
  const hiddenModelFields = hiddenFieldsOf(question)
  const programs = applyingPrograms(question, bindingDocument)
  const documentValidation = validateResourceBindingDocument(question)
  const expressionIssues = collectBindingDocumentExpressionIssues(question, programs, hiddenModelFields)
  const references = collectReferenceFindings(resource, bound, ({ site, parameterName }) =>
    site.kind === 'modelBindings'
      ? !hiddenModelFields.has(BindingParameterPath.topLevelName(parameterName))
      : programs.some(({ scope }) => isSameScope(scope, site)),
  )
  const structural = ownedStructure(question)
  const placementMismatch = resourceProgramPlacement(question)
  const zuqMountError = zuqMountFaultOf(question)
  return {
    documentValidation,
    expressionIssues,
    programSites: [
      ...structural.flatMap(({ programSite, ...occurrence }) =>
        programSite === undefined ? [] : [{ ...occurrence, programSite }],
      ),
      ...documentValidation.documentIssues.programSites,
      ...expressionIssues.programSites,
      ...references.programSites,
    ],
    unplacedStructural: structural.filter(({ programSite }) => programSite === undefined),
    ...(placementMismatch && { placementMismatch }),
    ...(zuqMountError && { zuqMountError }),
    bindingDocument,
    hiddenModelFields,
    ...(references.raw && { rawUnresolvedReferences: references.raw }),
    unplacedReferences: references.unplaced,
  }
})

/** Faults of model bindings and of requests are told where these are judged by their fields. */
const ownedStructure = (question: ResourceQuestion): readonly OwnedStructureOccurrence[] =>
  resourceBuildAnalysis(question).structural.filter(
    (occurrence): occurrence is OwnedStructureOccurrence =>
      occurrence.owner === 'resource' &&
      !(occurrence.error.code === 'actionProgramIssue' && occurrence.error.cause.code === 'actionRequestIssue'),
  )

function zuqMountFaultOf({ catalog, resource }: ResourceQuestion): ZuqMountFault | undefined {
  const model = catalog.getModelFor(resource.location)
  if (model === undefined) return undefined
  for (const mount of resource.resourceLinks.zuqMounts) {
    const { parameterName } = mount
    // A field that is not chosen yet is a fault of the resource's structure.
    const [issue] = parameterName.trim() === '' ? [] : collectZuqFieldMountHostParameterIssues(mount, model)
    if (issue !== undefined) return { ...issue, parameterName }
  }
  return undefined
}

function bindingTypesOf(
  question: ResourceQuestion,
  bound: ProjectPackage,
  { checksDraftModelRowMember }: RowFacts,
  sample: SampleRow | undefined,
): ResourceBindingTypes {
  const { catalog, resource } = question
  const isStored = bound.pkg.masterDataResources.get(resource.id) === resource
  const told = resource.declaredBindings
    .toArray()
    .filter((binding) => isStored && storedMasterModelBindingMount({ resourceId: resource.id, binding, bound }))
  const types = checkMasterDataBindingTypes({
    catalog,
    resource,
    options: resolveMasterDataBindingValidationOptions(question, checksDraftModelRowMember, sample),
    programs: applyingPrograms(question, bindingDocumentOf(question)),
    toldMounts: new Set(told),
  })
  const rowWarning = rowWarningOf(question, bound, sample)
  if (rowWarning === undefined) return types
  const { errors, warnings } = types.modelBindings
  return { ...types, modelBindings: { errors, warnings: [rowWarning, ...warnings] } }
}

/** Why the values of bindings cannot be tried, told once for the resource. */
function rowWarningOf(
  question: ResourceQuestion,
  bound: ProjectPackage,
  sample: SampleRow | undefined,
): BindingValidationWarning | undefined {
  const { resource } = question
  const isMounted = bound.resolveEffectiveMountPath(resource) !== undefined
  const provider =
    (isMounted ? undefined : mountPathRequiredWarning(resource)) ?? resourceProviderWarning(resource, bound)
  // A mount that leads nowhere has a finding of its own.
  if (provider !== undefined || sample !== undefined || resourceMountOccurrence(question) !== undefined) return provider
  // Elements of lists, and the rows of the resource above, have no sample, though there may be some.
  const hasSamples = resource.ownMountPath === undefined ? !isMounted : resource.ownMountPath.kind === 'local'
  const readsRows = hasSamples && sourceSites(resource).some(({ binding }) => binding !== undefined)
  return readsRows ? { kind: 'domainInstanceUnavailable' } : undefined
}

/** Values that do not fit their fields, for those who build the rows and know which of them are sent. */
function bindingSlotIssuesOf({ bindingTypes, documentValidation }: JudgedResource): readonly BindingSlotIssue[] {
  const ofPrograms = [...bindingTypes.programs.programSites, ...documentValidation.documentIssues.programSites]
  return [
    ...bindingTypes.modelBindings.errors.flatMap((error) => slotIssueOf(error) ?? []),
    ...ofPrograms.flatMap((site): readonly BindingSlotIssue[] => {
      const issue = site.kind === 'bindingError' ? slotIssueOf(site.issue) : undefined
      if (issue === undefined || site.kind !== 'bindingError') return []
      const { scope } = site
      return [
        scope.kind === 'rootProgram'
          ? { ...issue, inRootRequest: true }
          : { ...issue, actionProperty: scope.propertyName },
      ]
    }),
  ]
}

const slotIssueOf = (error: BindingValidationError): BindingSlotIssue | undefined =>
  error.code === 'bindingTypeIncompatible' || error.code === 'valueTypeMismatch'
    ? { kind: 'bindingSlotIssue', cause: error }
    : undefined

/** Whether the resource can be used as it is written. `filledFields` are those that resources below it fill. */
function evaluateMasterDataResourcePackageVerdict(
  judged: JudgedResource,
  slotIssues: readonly BindingSlotIssue[],
  filledFields: ReadonlySet<string> = new Set(),
): ResourceAnalysis {
  const { documentValidation, expressionIssues, programSites, bindingDocument, hiddenModelFields } = judged
  const { core, documentIssues } = documentValidation
  const isSchemaUnknown =
    judged.placementMismatch !== undefined ||
    judged.zuqMountError !== undefined ||
    core.kind === 'schemaResolutionFailed'
  const hasCatalogError = isSchemaUnknown || !core.bindingResult.isValid || documentIssues.errors.length > 0
  const hasStructuralError = programSites.some(
    (site) =>
      site.kind === 'resourceStructure' &&
      (site.programSite.kind === 'rootProgram' || !hiddenModelFields.has(site.programSite.propertyName)),
  )
  return {
    ...judged,
    hasError:
      hasCatalogError ||
      slotIssues.length > 0 ||
      expressionIssues.errors.length > 0 ||
      bindingDocument.orphanActionProperties.size > 0 ||
      hasStructuralError,
    unresolvedReferences: hasCatalogError ? [] : (judged.rawUnresolvedReferences ?? []),
    unsentRequiredFields: hasCatalogError
      ? []
      : core.bindingResult.warnings.flatMap((warning) =>
          (warning.kind === 'requiredPropertyMissing' || warning.kind === 'requiredPropertySkipped') &&
          !filledFields.has(warning.parameterName)
            ? [warning.parameterName]
            : [],
        ),
    ...(isSchemaUnknown ? {} : { slotIssues }),
  }
}

/** The findings of a resource by what had to be known to make them. */
type ResourceBindingPhases = {
  readonly programSites: readonly ProgramSiteFinding[]
  /** What belongs to no program. */
  readonly unplaced: {
    readonly structural: readonly OwnedStructureOccurrence[]
    readonly core: BindingValidationResult
    readonly modelTypes: BindingFindings
    readonly document: BindingFindings
    readonly programTypes: BindingFindings
    readonly expressions: BindingFindings
    /** Absent while nobody can tell. */
    readonly references?: readonly ParameterBindingError[]
  }
}

export function masterDataResourceBindingPhases(analysis: ResourceAnalysis): ResourceBindingPhases {
  const { bindingTypes, documentValidation, expressionIssues, programSites, unplacedStructural } = analysis
  const { core, documentIssues } = documentValidation
  return {
    programSites,
    unplaced: {
      structural: unplacedStructural,
      core:
        core.kind === 'completed'
          ? core.bindingResult
          : BindingValidationResult.of({ errors: [core.error], warnings: [] }),
      modelTypes: bindingTypes.modelBindings,
      document: documentIssues.unplaced,
      programTypes: bindingTypes.programs.unplaced,
      expressions: expressionIssues.unplaced,
      ...(analysis.rawUnresolvedReferences && { references: analysis.unplacedReferences }),
    },
  }
}
