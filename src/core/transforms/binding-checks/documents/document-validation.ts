/*
 * Checks what a master data resource binds, without looking at rows, and returns the result for
 * the model's own fields next to the issues of its action programs. For the programs, the resource
 * is first arranged as a binding document, which is then flattened into a list with the root
 * program first. Each program is checked by its kind unless its field is hidden, and names that
 * take no actions are added as warnings. Transform calls share one validation context, which is
 * built on first use.
 */
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { type HiddenFields, staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import type { BindingValidationWarning } from '#core/transforms/binding-checks/binding-warnings.ts'
import {
  collectTransformEntriesIssues,
  collectTransformInvocationValidationIssues,
  type ProgramFindings,
} from '#core/transforms/binding-checks/invocation-validation.ts'
import { validateConcreteProgram } from '#core/transforms/binding-checks/program-validation.ts'
import { resolveActionPropertyInfos } from '#core/transforms/binding-checks/resources/resource-diagnostics.ts'
import { type ResourceQuestion, rememberedFact } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import type { ModelBindingValidation } from '#core/transforms/binding-checks/schema/model-binding-validation.ts'
import { resourceModelBindingFacts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import type { InvocationValidationContext } from '#core/transforms/transform-checks/arguments/property-arguments.ts'
import { createTransformValidationContext } from '#core/transforms/transform-checks/validation-context.ts'
import { assertNever } from '#core/values/invariant.ts'
import {
  type BindingDocument,
  buildBindingDocument,
  type DocumentProgram,
  documentPrograms,
} from './binding-document.ts'
import { collectProgramIssues, type ProgramCheck, type ProgramIssues, withUnplaced } from './program-issues.ts'

export type ResourceDocumentValidation = {
  /** Of the model's own fields. */
  readonly core: ModelBindingValidation['result']
  /** Of the action programs. */
  readonly documentIssues: ProgramIssues
}

/** All that a resource binds, in the form in which it is checked. */
export const bindingDocumentOf = rememberedFact(({ catalog, resource, bound }): BindingDocument => {
  // With an undefined model, `buildBindingDocument` finds no further fields, so each name with
  // programs that is not among the infos becomes an orphan.
  const model = catalog.getModelFor(resource.location)
  const infos = resolveActionPropertyInfos(bound.resolveEffectiveMountPath(resource), bound, model)
  return buildBindingDocument(resource, infos, model)
})

/** Fields that the resource's own bindings exclude. */
export const hiddenFieldsOf = ({ catalog, resource }: Pick<ResourceQuestion, 'catalog' | 'resource'>): HiddenFields => {
  // Only the resource's declared bindings, location and mounts go into the decision. Its action
  // programs have no part in it.
  const { location, declaredBindings, resourceLinks } = resource
  return staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts: resourceLinks.zuqMounts })
}

/** Whether a master data resource is valid as it is written, whatever rows there are. */
export const validateResourceBindingDocument = (question: ResourceQuestion): ResourceDocumentValidation => ({
  core: resourceModelBindingFacts(question).result,
  documentIssues: collectBindingDocumentIssues(question),
})

function collectBindingDocumentIssues(question: ResourceQuestion): ProgramIssues {
  const { location } = question.resource
  const document = bindingDocumentOf(question)
  const hidden = hiddenFieldsOf(question)
  // Where the model is no transaction action the category is undefined, and the root program is
  // not listed at all, even if the resource has one.
  const programs = documentPrograms({
    document,
    rootCategory: TransactionActionCategory.forTransactionModel(location.service, location.modelName),
  })
  // Made once for the whole resource and handed to each check, so that several calls share one
  // context.
  const context = callContextOf(question)
  // A hidden program is not dropped from the list but answered with empty findings, so its wrong
  // arguments are not reported while the field does not apply.
  const issues = collectProgramIssues(programs, (program) =>
    isHiddenProgram(program, hidden) ? NO_CALLS : checkProgram(program, question, context),
  )
  // Orphans never enter `programs`, so they have no scope to be reported at and are added
  // separately. There is one warning for each name: three programs under `bonus` give a single
  // warning.
  return withUnplaced(issues, {
    errors: [],
    warnings: Array.from(
      document.orphanActionProperties.keys(),
      (parameterName): BindingValidationWarning => ({ kind: 'orphanActionProperty', parameterName }),
    ),
  })
}

/**
 * The root program has no `actionProperty` and so never counts as hidden here.
 */
export const isHiddenProgram = ({ actionProperty }: DocumentProgram, hidden: HiddenFields): boolean =>
  actionProperty !== undefined && hidden.has(actionProperty)

/** Made when the first call is judged: most resources call no transform. */
function callContextOf({ catalog, pkg, project, resource }: ResourceQuestion): () => InvocationValidationContext {
  // Held by the closure returned below, so it lives as long as that function and is filled at most
  // once.
  let context: InvocationValidationContext | undefined
  return () => {
    if (context === undefined) {
      // The context takes both package and project from this result, which keeps the two
      // consistent with each other.
      const bound = requirePackageRevision(project, pkg)
      const shared = createTransformValidationContext({ catalog, rootPkg: bound.pkg, project: bound.project })
      context = { ...shared, sourceResource: resource }
    }
    return context
  }
}

/**
 * One shared value for all programs without findings, so its arrays must not be changed.
 */
const NO_CALLS: ProgramFindings = { errors: [], warnings: [], callErrors: [] }

function checkProgram(
  { program, category }: DocumentProgram,
  { catalog }: Pick<ResourceQuestion, 'catalog'>,
  contextOf: () => InvocationValidationContext,
): ProgramCheck {
  // The optional access turns a program that is not chosen yet into the `undefined` case, which is
  // no error here.
  switch (program?.kind) {
    case undefined:
    case 'domainProperty':
      return NO_CALLS
    case 'concrete':
      // Needs no context, so a resource with nothing but concrete actions never pays for building
      // one.
      return validateConcreteProgram({ program, category, catalog })
    case 'transform':
      return collectTransformInvocationValidationIssues({
        invocation: program.invocation,
        context: contextOf(),
        expectedCategory: category,
      })
    // The category of the field goes along here too, as it does for a single call.
    case 'transformEntries':
      return collectTransformEntriesIssues(program, { context: contextOf(), category })
    // Keeps the switch complete: a new kind of program without its own case fails type checking
    // here.
    default:
      return assertNever(program)
  }
}
