import type { Catalog } from '#core/catalog/catalog.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import { packageMasterDataAnalysis } from '#core/deploy/rows/package-analysis.ts'
import { sendsNoRows } from '#core/deploy/rows/rowless-resources.ts'
import { type DeployTemplateWarning, MasterDataResourceSite } from '#core/deploy/template/deploy-warnings.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  masterDataResourceBindingPhases,
  type ResourceAnalysis,
} from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { BindingValidationError } from '#core/transforms/binding-checks/binding-issues.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import { validateMasterDataSchemaBindings } from '#core/transforms/binding-checks/schema/schema-validation.ts'

type InvalidField = Pick<DeployTemplateWarning<'boundFieldInvalid'>, 'fieldName' | 'reason' | 'actionName'>

/**
 * Values for fields that the backend does not know, several for one field, and properties that do not fit theirs, whether
 * or not a row needs the field yet.
 */
export const collectInvalidFields = ({
  pkg,
  project,
  catalog,
}: Pick<BuildScope, 'pkg' | 'project' | 'catalog'>): readonly DeployTemplateWarning[] => {
  const { analyses } = packageMasterDataAnalysis({ pkg, project, catalog })
  const bound = requirePackageRevision(project, pkg)
  return pkg.masterDataResources.toArray().flatMap((resource) => {
    const analysis = analyses.get(resource.id)
    const core = analysis?.documentValidation.core
    const invalid = [
      ...(core?.kind === 'completed' ? core.bindingResult.errors.flatMap(invalidFieldOf) : []),
      ...(analysis === undefined || sendsNoRows(resource, bound) ? [] : mistypedFields(analysis)),
      ...misplacedActions(resource, catalog),
      ...MasterDataResource.programScopes(resource).flatMap(({ program }) => invalidRequestFields(program, catalog)),
    ]
    return invalid.map(
      (field): DeployTemplateWarning => ({
        kind: 'boundFieldInvalid',
        ...MasterDataResourceSite.fromResource(resource),
        ...field,
      }),
    )
  })
}

function invalidFieldOf(error: BindingValidationError): readonly InvalidField[] {
  if (error.code === 'unknownProperty') return [{ fieldName: error.parameterName, reason: 'unknown' }]
  return error.code === 'duplicateBinding' ? [{ fieldName: error.parameterName, reason: 'duplicate' }] : []
}

function mistypedFields(analysis: ResourceAnalysis): readonly InvalidField[] {
  const { core, modelTypes, document } = masterDataResourceBindingPhases(analysis).unplaced
  return [core, modelTypes, document]
    .flatMap(({ errors }) => errors)
    .flatMap((error): readonly InvalidField[] =>
      error.code === 'bindingTypeIncompatible' ? [{ fieldName: error.parameterName, reason: 'mistyped' }] : [],
    )
}

function misplacedActions(resource: MasterDataResource, catalog: Catalog): readonly InvalidField[] {
  const model = catalog.getModelFor(resource.location)
  if (model === undefined) return []
  return MasterDataResource.listAuthoredActionProperties(resource).flatMap((fieldName): readonly InvalidField[] => {
    if (actionPropertyFieldOf(model, fieldName) !== undefined) return []
    return [{ fieldName, reason: model.getProperty(fieldName) === undefined ? 'unknown' : 'takesNoActions' }]
  })
}

/** Transforms are judged for themselves. */
function invalidRequestFields(program: ActionProgram | undefined, catalog: Catalog): readonly InvalidField[] {
  if (program?.kind !== 'concrete') return []
  const { actionName, requestBindings: bindings } = program
  const entry = catalog.getTransactionActionEntry(actionName)
  const slots = entry && catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots?.kind !== 'success') return []
  const { errors } = validateMasterDataSchemaBindings({ properties: slots.value, bindings })
  return errors.flatMap(invalidFieldOf).map((field) => ({ ...field, actionName }))
}
