import { wordBindingError } from '#core/messages/bindings/binding-errors.ts'
import { wordBindingWarning } from '#core/messages/bindings/binding-warnings.ts'
import { wordResourceStructure } from '#core/messages/bindings/structure.ts'
import { wordError } from '#core/messages/errors/application-error-texts.ts'
import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { ZuqMountFault } from '#core/transforms/binding-checks/analysis/resource-analysis.ts'
import type { DeployProblem } from '#core/validation/resources/deploy-problems.ts'
import type { HierarchyDiagnostic, MasterDataProblemSource } from '#core/validation/resources/resource-problems.ts'

const ZUQ_MOUNTS: WordingTable<'validation:refusal.zuqFieldMount', ZuqMountFault, 'code'> = {
  parameterNotInModel: ['validation:refusal.userDataBinding.parameterNotInSchema', 'chooseOtherField'],
  parameterWithoutZuqFormat: ['chooseOtherField'],
  unknownZuqKeyName: [
    'validation:refusal.zuqFieldMount.invalidZuqKeyName',
    'chooseOtherKey',
    ({ zuqKeyName }) => ({ zuqKeyName }),
  ],
}

const wordZuqMount = wordedBy('validation:refusal.zuqFieldMount', ZUQ_MOUNTS, ({ code }: ZuqMountFault) => code)

const DEPLOY_PROBLEMS: WordingTable<'findings:deployProblem', DeployProblem, 'code'> = {
  duplicateNamespaceName: [
    'validation:refusal.deployTemplate.namespaceNameShared',
    'giveOwnNames',
    ({ namespaceName }) => ({ namespaceName }),
  ],
  bindingPropertyReadsNothing: [
    'chooseOtherProperty',
    ({ cause }) => ({ package: cause.viewPackageName, properties: cause.propertyNames }),
  ],
  bindingPropertyOutsideView: [
    'chooseOtherProperty',
    ({ cause }) => ({ package: cause.viewPackageName, property: cause.propertyName }),
  ],
  missingTargets: [
    'chooseExistingOrAdd',
    ({ names: missing, location, holder }, names) => ({
      count: missing.length,
      entry: names.entry(location),
      names: missing,
      holder: names.resource(holder.packageId, holder.resourceId),
    }),
  ],
  misspeltNamespace: [
    ({ meant }) => (meant === undefined ? 'chooseResource' : 'meant'),
    ({ name, meant }) => ({ missing: name, name: meant }),
  ],
}

const wordDeployProblem = wordedBy('findings:deployProblem', DEPLOY_PROBLEMS, ({ code }: DeployProblem) => code)

const PROBLEMS: WordingTable<'findings:resource', MasterDataProblemSource, 'kind'> = {
  bindingError: ({ issue }, names) => wordBindingError(issue, names),
  bindingWarning: ({ issue }, names) => wordBindingWarning(issue, names),
  programPlacement: ({ issue }, names) => wordBindingError(issue, names),
  resourceStructure: ({ error }, names) => wordResourceStructure(error, names),
  bindingMountUnresolved: [
    ({ brokenType }) => (brokenType === undefined ? 'restoreType' : 'correctType'),
    ({ parameterNames, fieldHolder, brokenType }, names) => {
      const fields = parameterNames.map((name) => names.field(fieldHolder, name))
      return brokenType === undefined ? { fields } : { context: 'broken', fields, type: brokenType }
    },
  ],
  zuqMountInvalid: ({ fault }, names) => wordZuqMount(fault, names),
  mountRefused: ({ refusal }, names) => wordError(refusal, names),
  mountPathUnresolved: ['validation:refusal.userDataBinding.existenceMountUnresolved', 'chooseRowType'],
  deployProblem: wordDeployProblem,
}

/** What is wrong with a master data resource. */
export const wordResourceProblem = wordedBy('findings:resource', PROBLEMS, ({ kind }: MasterDataProblemSource) => kind)

const TREE: WordingTable<'findings:resourceTree', HierarchyDiagnostic, 'code'> = {
  hierarchyCycle: ['findings:rowScope.ancestorCycle', 'addElsewhere'],
  hierarchyOrphanParent: ['addElsewhere'],
  danglingUserDataMasterLink: ['chooseOtherResource'],
  duplicateKeyProjection: ['removeOne', ({ parameterName }) => ({ key: parameterName })],
  hierarchyArrayElementIndexCollision: [
    'removeOne',
    ({ arrayProperty, index }) => ({ field: arrayProperty, number: index + 1 }),
  ],
  actionListAuthoredTwice: ['removeOne', ({ source }) => ({ field: source.propertyName })],
}

/** What is wrong with the place of a resource among the others. */
export const wordResourceTree = wordedBy('findings:resourceTree', TREE, ({ code }: HierarchyDiagnostic) => code)
