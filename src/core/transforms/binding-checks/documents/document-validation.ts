import { ActionCategory } from '#core/catalog/actions/action-category.ts'
import { ActionProgram, retainedProgramTarget } from '#core/model/bindings/action-program.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { type HiddenFields, staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import { BindingValidationResult } from '#core/transforms/binding-checks/binding-issues.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import {
  collectTransformEntriesIssues,
  collectTransformInvocationValidationIssues,
  type ProgramFindings,
} from '#core/transforms/binding-checks/invocation-validation.ts'
import { validateConcreteProgram } from '#core/transforms/binding-checks/program-validation.ts'
import { resolveMasterDataResourceFacts } from '#core/transforms/binding-checks/resources/resource-diagnostics.ts'
import {
  type ProgramPlacementRefusal,
  type ResourceQuestion,
  rememberedFact,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { fieldSuppliersOf } from '#core/transforms/binding-checks/schema/field-suppliers.ts'
import {
  type ModelBindingValidation,
  runModelBindingValidation,
} from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { resourceModelBindingFacts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import type { InvocationValidationContext } from '#core/transforms/transform-checks/arguments/property-arguments.ts'
import { createTransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'
import { assertNever } from '#core/values/invariant.ts'
import { newlyActiveModelFields } from './action-property-infos.ts'
import {
  type BindingDocument,
  buildBindingDocument,
  type DocumentProgram,
  documentPrograms,
} from './binding-document.ts'
import {
  classifyActionProgramSaveFacts,
  collectProgramIssues,
  type ProgramIssues,
  type ProgramSaveCapture,
  withUnplaced,
} from './program-issues.ts'

export type ResourceDocumentValidation = {
  /** Of the model's own fields. */
  readonly core: ModelBindingValidation['result']
  /** Of the action programs. */
  readonly documentIssues: ProgramIssues
}

type DocumentValidationInput = ResourceQuestion & {
  /** The stored resource, only when an edit of it is judged: then only the errors of what it touched are told. */
  readonly previous?: MasterDataResource | undefined
  /** Found already, or settled with the stored bindings. */
  readonly core?: ModelBindingValidation['result'] | undefined
  /** Tells that the model takes no action, where nobody else does. */
  readonly rootPlacement?: ProgramPlacementRefusal | undefined
  /** For a save that settles the programs with the stored ones. */
  readonly skipsActionGroups?: boolean
  readonly skipsRootProgram?: boolean
}

/** All that a resource binds, in the form in which it is checked. */
export const bindingDocumentOf = rememberedFact(({ catalog, resource, bound }): BindingDocument => {
  const question = { catalog, resource, pkg: bound.pkg, project: bound.project }
  const { actionPropertyInfos } = resolveMasterDataResourceFacts(question)
  return buildBindingDocument(resource, actionPropertyInfos, catalog.getModelFor(resource.location))
})

/** Fields that the resource's own bindings exclude. */
export const hiddenFieldsOf = ({ catalog, resource }: Pick<ResourceQuestion, 'catalog' | 'resource'>): HiddenFields => {
  const { location, declaredBindings, resourceLinks } = resource
  return staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts: resourceLinks.zuqMounts })
}

/** Whether a master data resource is valid as it is written, whatever rows there are. */
export const validateResourceBindingDocument = (input: DocumentValidationInput): ResourceDocumentValidation => ({
  core: input.core ?? validateModelBindings(input),
  documentIssues: collectBindingDocumentIssues(input),
})

function validateModelBindings(input: DocumentValidationInput): ModelBindingValidation['result'] {
  const { catalog, pkg, project, resource, previous } = input
  if (previous === undefined) return resourceModelBindingFacts(input).result
  const { location, declaredBindings: bindings } = resource
  const { declaredBindings: previousBindings } = previous
  const suppliers = fieldSuppliersOf({ resource, bound: requirePackageRevision(project, pkg), catalog })
  return runModelBindingValidation({ catalog, location, bindings, previousBindings, suppliers }).result
}

function collectBindingDocumentIssues(input: DocumentValidationInput): ProgramIssues {
  const { catalog, resource, previous, skipsActionGroups, skipsRootProgram } = input
  const document = bindingDocumentOf(input)
  const hidden = hiddenFieldsOf(input)
  const newlyActiveFields =
    previous === undefined ? undefined : newlyActiveModelFields(hiddenFieldsOf({ catalog, resource: previous }), hidden)
  const programs = documentPrograms({
    document,
    rootCategory: ActionCategory.forTransactionModel(resource.location.service, resource.location.modelName),
    previous,
    ...(newlyActiveFields === undefined ? {} : { newlyActiveFields }),
  }).filter(({ scope }) => (scope.kind === 'rootProgram' ? !skipsRootProgram : !skipsActionGroups))
  const context = callContextOf(input)
  const issues = collectProgramIssues(programs, (program) => {
    const capture = isHiddenProgram(program, hidden) ? NOTHING_FOUND : captureProgram(program, input, context)
    return { errors: capture.result.errors, warnings: capture.result.warnings, capture }
  })
  return withUnplaced(issues, {
    errors: misplacedProgramErrors(input),
    warnings: Array.from(
      document.orphanActionProperties.keys(),
      (parameterName): BindingValidationWarning => ({ kind: 'orphanActionProperty', parameterName }),
    ),
  })
}

export const isHiddenProgram = ({ actionProperty }: DocumentProgram, hidden: HiddenFields): boolean =>
  actionProperty !== undefined && hidden.has(actionProperty)

const NOTHING_FOUND: ProgramSaveCapture = {
  result: BindingValidationResult.of({ errors: [], warnings: [] }),
  facts: [],
}

/** A stored program that was misplaced already keeps nobody from editing the rest. */
const misplacedProgramErrors = ({ rootPlacement, resource, previous, skipsRootProgram }: DocumentValidationInput) =>
  rootPlacement === undefined || skipsRootProgram || previous?.actionProgram === resource.actionProgram
    ? []
    : [rootPlacement.issue]

/** Made when the first call is judged: most resources call no transform. */
function callContextOf({ catalog, pkg, project, resource }: ResourceQuestion): () => InvocationValidationContext {
  let context: InvocationValidationContext | undefined
  return () => {
    if (context === undefined) {
      const bound = requirePackageRevision(project, pkg)
      const shared = createTransformValidationContext({ catalog, rootPkg: bound.pkg, project: bound.project })
      context = { ...shared, sourceResource: resource }
    }
    return context
  }
}

/** What a save of the resource needs to know of one of its programs. */
function captureProgram(
  documentProgram: DocumentProgram,
  { catalog }: Pick<ResourceQuestion, 'catalog'>,
  contextOf: () => InvocationValidationContext,
): ProgramSaveCapture {
  const { program, category, previousPrograms } = documentProgram
  // A resource that is an action itself has one entry for each action.
  const isList = documentProgram.scope.kind === 'rootProgram' || ('isList' in documentProgram && documentProgram.isList)
  if (program?.kind === 'concrete') {
    const previous = continuedProgram(program, previousPrograms)
    const { result, requestProperties } = validateConcreteProgram({ program, category, catalog, previous })
    return classifyActionProgramSaveFacts({ program, isList, result, callFacts: [], requestProperties })
  }
  const { errors, warnings, facts: callFacts } = callFindings(documentProgram, contextOf)
  const result = BindingValidationResult.of({ errors, warnings })
  return classifyActionProgramSaveFacts({ program, isList, result, callFacts })
}

const NO_CALLS: ProgramFindings = { errors: [], warnings: [], facts: [] }

function callFindings(
  { program, category, previousPrograms }: DocumentProgram,
  contextOf: () => InvocationValidationContext,
): ProgramFindings {
  switch (program?.kind) {
    case undefined:
    case 'concrete':
    case 'domainProperty':
      return NO_CALLS
    case 'transform': {
      const previous = continuedProgram(program, previousPrograms)
      return collectTransformInvocationValidationIssues({
        invocation: program.invocation,
        context: contextOf(),
        previous: previous?.kind === 'transform' ? previous.invocation : undefined,
        expectedCategory: category,
      })
    }
    case 'transformEntries':
      return collectTransformEntriesIssues(program, { context: contextOf(), category, previousPrograms })
    default:
      return assertNever(program)
  }
}

/** The stored program that an edited one continues: one that is the same, else one that calls the same. */
const continuedProgram = (
  program: ActionProgram,
  previousPrograms: readonly ActionProgram[],
): ActionProgram | undefined =>
  previousPrograms.find((stored) => ActionProgram.equals(stored, program)) ??
  previousPrograms.find((stored) => retainedProgramTarget(program, stored))
