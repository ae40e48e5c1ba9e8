/*
 * Gathers the errors that refuse the save of a master data resource, mostly from an analysis that
 * is already made. The placement comes first, then the model bindings, the requests of concrete
 * programs, the transform calls, the structure and the mounts. Both sets of bindings go through
 * `bindingSaveErrors` with a judge that answers for the untouched collection from the analysis and
 * validates anew only for a changed one. Errors of programs keep their scope and action property,
 * so that equal mistakes in two programs stay apart.
 */
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { isSameScope, type ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { OwnedStructureOccurrence } from '#core/model/resources/master-data/resource-structure.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { ResourceStructuralError } from '#core/model/resources/resource-error.ts'
import type { ResourceAnalysis } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import { type DocumentProgram, documentPrograms } from '#core/transforms/binding-checks/documents/binding-document.ts'
import { isHiddenProgram } from '#core/transforms/binding-checks/documents/document-validation.ts'
import type { ScopedCallError } from '#core/transforms/binding-checks/documents/program-issues.ts'
import { validateConcreteProgram } from '#core/transforms/binding-checks/program-validation.ts'
import type {
  ProgramPlacementRefusal,
  ResourceQuestion,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { resourceModelBindingFacts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { bindingSaveErrors } from './binding-errors.ts'
import { type MountFault, mountSaveErrors } from './mount-errors.ts'
import { type ResourceSaveError, saveError } from './save-error.ts'

/** A mistake in a master data resource, in the form in which it stands among its findings. */
export type MasterDataFault =
  | { readonly kind: 'bindingError'; readonly issue: BindingValidationError; readonly scope?: ProgramScope }
  | ProgramPlacementRefusal
  | OwnedStructureOccurrence
  | MountFault

/**
 * The mistakes for which a save is refused, each as often as it is there. What is merely unfinished or caused by others
 * is none, and neither is a type that does not fit. `analysis` is that of the resource.
 */
export const masterDataSaveErrors = (
  question: ResourceQuestion,
  analysis: ResourceAnalysis,
): readonly ResourceSaveError<MasterDataFault>[] => {
  const { catalog, pkg, project, resource } = question
  const { placementMismatch, documentValidation } = analysis
  // The order of the parts is the order of the result. Nothing is sorted or merged afterwards.
  return [
    ...(placementMismatch === undefined ? [] : [saveError(placementMismatch, placementMismatch)]),
    ...modelErrors(question, analysis),
    ...appliedPrograms(resource, analysis).flatMap((program) => requestErrors(program, question, analysis)),
    ...documentValidation.documentIssues.callErrors.flatMap((found) => callError(found, resource)),
    ...structuralErrors(analysis),
    ...mountSaveErrors({ resource, bound: requirePackageRevision(project, pkg), catalog }),
  ]
}

function modelErrors(
  question: ResourceQuestion,
  { documentValidation: { core } }: ResourceAnalysis,
): readonly ResourceSaveError<MasterDataFault>[] {
  const { resource } = question
  const { declaredBindings } = resource
  // There is no binding result to read in this case, so the function ends before any judging.
  // Three bindings give three errors with the same issue, each with its own binding as detail, and
  // a resource without bindings gives none.
  if (core.kind === 'schemaResolutionFailed') {
    const issue = core.error
    // Nobody can tell which binding is wrong, so that all of them are. Taking one away adds no mistake.
    return declaredBindings
      .toArray()
      .map((binding) => saveError({ kind: 'bindingError', issue }, { code: issue.code }, binding))
  }
  const errorsOf = (bindings: typeof declaredBindings): readonly BindingValidationError[] => {
    // Compared by identity: the collection of the resource itself was judged in the analysis
    // already. An equal copy would be validated once more.
    if (bindings === declaredBindings) return core.bindingResult.errors
    // The bindings are swapped in a shallow copy, so that the resource in the question stays as it
    // is.
    const judged = { ...resource, declaredBindings: bindings }
    const { result } = resourceModelBindingFacts({ ...question, resource: judged })
    // A judgement that does not complete counts as one without errors.
    return result.kind === 'completed' ? result.bindingResult.errors : []
  }
  // The issue is wrapped without a scope, as it belongs to no program. `about` stays as it came,
  // whereas `requestErrors` puts the place of the program in front.
  return bindingSaveErrors({ bindings: declaredBindings, kind: 'masterData', judge: errorsOf }).map(
    ({ error: issue, about }) => ({ error: { kind: 'bindingError', issue }, about }),
  )
}

function appliedPrograms(
  { location }: MasterDataResource,
  { bindingDocument: document, hiddenModelFields }: ResourceAnalysis,
): readonly DocumentProgram[] {
  const rootCategory = TransactionActionCategory.forTransactionModel(location.service, location.modelName)
  // A program that is hidden by the model fields is dropped here, so that mistakes in its request
  // do not refuse the save.
  return documentPrograms({ document, rootCategory }).filter((program) => !isHiddenProgram(program, hiddenModelFields))
}

/** Those of a program that names its action itself. */
function requestErrors(
  { program, category, scope, actionProperty }: DocumentProgram,
  { catalog }: ResourceQuestion,
  { documentValidation: { documentIssues } }: ResourceAnalysis,
): readonly ResourceSaveError<MasterDataFault>[] {
  // A place in the document may have no program, and programs of other kinds have no request of
  // their own to judge here.
  if (program?.kind !== 'concrete') return []
  // The sites of all programs lie in one list. The scope picks out those of this one.
  const found = documentIssues.programSites.flatMap((site) =>
    site.kind === 'bindingError' && isSameScope(site.scope, scope) ? [site.issue] : [],
  )
  // Puts the action property on an error that was judged anew. It runs again over all results
  // below, which changes nothing where the property is already there.
  const placed = (issue: BindingValidationError) =>
    actionProperty === undefined ? issue : { ...issue, actionProperty }
  // The same test by identity as for the model bindings: the untouched request takes what was
  // found, and a changed one is validated with the rest of the program kept.
  const judge = (requestBindings: typeof program.requestBindings) =>
    requestBindings === program.requestBindings
      ? found
      : validateConcreteProgram({ program: { ...program, requestBindings }, category, catalog }).errors.map(placed)
  const errors = bindingSaveErrors({ bindings: program.requestBindings, kind: 'masterData', judge })
  // Two programs can have the same mistake in a field of the same name. With the action property
  // and the action name in front, their `about` texts differ.
  const place = { actionProperty, actionName: program.actionName }
  return errors.map(({ error, about }) => ({
    error: { kind: 'bindingError', issue: placed(error), scope },
    about: `${DomainFingerprint.canonicalize(place)} ${about}`,
  }))
}

function callError(
  { scope, role, error, transformError, entryIndex = 0, ...place }: ScopedCallError,
  resource: MasterDataResource,
): readonly ResourceSaveError<MasterDataFault>[] {
  // Only an invalid transform can be tolerated. Errors with other codes go on.
  if (error.code === 'transformInvalid' && error.toleratedOnSave) return []
  const program = MasterDataResource.programAt(resource, scope)
  // `entryIndex` counts the transform invocations of the program and is 0 when it is not given. If
  // the scope has no program, or the program no such invocation, the error is still told, with
  // less detail.
  const invocation = program && ActionProgram.transformInvocations(program)[entryIndex]
  const actionProperty = scope.kind === 'rootProgram' ? undefined : scope.propertyName
  const issue = actionProperty === undefined ? error : { ...error, actionProperty }
  // An error in the target is told by the target alone. For other roles the index path leads to
  // the argument.
  const wrong = role === 'target' ? { target: invocation?.target } : invocation && wrongPartOf(invocation, place)
  return [saveError({ kind: 'bindingError', issue, scope }, { actionProperty, transformError }, wrong)]
}

/** The argument, without those of the call that it holds. */
function wrongPartOf(
  invocation: TransformInvocation,
  { argumentIndexPath = [], isArgumentSet = false }: Pick<ScopedCallError, 'argumentIndexPath' | 'isArgumentSet'>,
): object {
  const { target, arguments: args } = invocation
  // Each round takes one index and hands the others on. For the path [1, 0], argument 1 has to be
  // a call, and the result names the target of that call with the parameter and source of its
  // argument 0.
  const [index, ...inner] = argumentIndexPath
  const argument = index === undefined ? undefined : args[index]
  // Both an empty path and an index without an argument end at the call itself.
  if (argument === undefined) return { target }
  const { parameterName, source } = argument
  // An argument that is no call ends the walk, even if indices are left.
  if (source.kind !== 'actionTransformRef') return { target, parameterName, source }
  // With the path [1] and a call as argument 1, the result names the outer target, the parameter
  // and the called target. If the set of arguments is meant, the walk goes one call deeper with an
  // empty path and ends at the inner target.
  return inner.length === 0 && !isArgumentSet
    ? { target, parameterName, called: source.invocation.target }
    : wrongPartOf(source.invocation, { argumentIndexPath: inner, isArgumentSet })
}

/** Those of mounts are told with the other mistakes of mounts. */
const structuralErrors = ({
  unplacedStructural,
  programSites,
}: ResourceAnalysis): readonly ResourceSaveError<MasterDataFault>[] =>
  [...unplacedStructural, ...programSites].flatMap((site) => {
    // Both lists can hold sites of other kinds, which are passed over, as are structural errors
    // that do not block a save.
    if (site.kind !== 'resourceStructure' || !ResourceStructuralError.blocksSave(site.error)) return []
    switch (site.error.code) {
      case 'zuqMountInvalidName':
      case 'duplicateZuqKeyMapping':
      case 'duplicateZuqMountParameterName':
        return []
      case 'actionPropertyRootConflict':
        // Whichever of several bindings is named beside the program, the mistake is the same.
        return [saveError(site, { ...site.error, parameterName: undefined })]
      default:
        return [saveError(site, site.error)]
    }
  })
