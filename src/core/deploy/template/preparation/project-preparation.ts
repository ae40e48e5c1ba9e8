import type { Catalog } from '#core/catalog/catalog.ts'
import { DeployStackName, type StackNameRefusal } from '#core/model/package-sources/stack-name.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { PackageName } from '#core/values/names/names.ts'
import { DeployTemplatePreparation } from './template-preparation.ts'
import { prepareDeployTemplatePreview } from './template-preview.ts'

type OfPackage = { readonly packageId: PackageId; readonly packageName: PackageName }

export type DeployProjectEntry = OfPackage & {
  /** A package is sent into the stack of its name. */
  readonly stackName: string
  readonly preparation: DeployTemplatePreparation
}

/** What keeps a project from being sent, and what is sent of it. */
export type DeployPreflight = {
  readonly blockingEntries: readonly (OfPackage & {
    readonly failure: Extract<DeployTemplatePreparation, { readonly kind: 'blocked' | 'generationFailed' }>
  })[]
  /** Namespaces that wait for the row that describes them. */
  readonly requiredMasterDataEntries: readonly (OfPackage & {
    readonly resourceId: MasterDataResourceId
    readonly service: KvxServiceName
    readonly modelName: KvxModelName
  })[]
  readonly deployablePackageCount: number
  /** Packages without resources. */
  readonly excludedPackageNames: readonly PackageName[]
  readonly stackNameRefusals: readonly StackNameRefusal[]
}

export const DeployPreflight = {
  sendsNothing: ({ deployablePackageCount }: DeployPreflight): boolean => deployablePackageCount === 0,
}

export type DeployProjectPreparation = {
  readonly entries: readonly DeployProjectEntry[]
  readonly preflight: DeployPreflight
}

const EMPTY_DEPLOY_PROJECT_PREPARATION: DeployProjectPreparation = {
  entries: [],
  preflight: {
    blockingEntries: [],
    requiredMasterDataEntries: [],
    deployablePackageCount: 0,
    excludedPackageNames: [],
    stackNameRefusals: [],
  },
}

export function buildDeployProjectPreparation(
  project: Project,
  prepare: (pkg: Package) => DeployTemplatePreparation,
): DeployProjectPreparation {
  if (project.packages.isEmpty) return EMPTY_DEPLOY_PROJECT_PREPARATION
  const entries = Array.from(project, (pkg) => ({
    packageId: pkg.id,
    packageName: pkg.name,
    stackName: pkg.name,
    preparation: prepare(pkg),
  }))
  const isReady = ({ preparation }: DeployProjectEntry): boolean => preparation.kind === 'ready'
  const ready = entries.filter(isReady)
  const stackNameRefusals = DeployStackName.conflictsOf(
    ready,
    entries.filter((entry) => !isReady(entry)),
  )
  return {
    entries,
    preflight: {
      blockingEntries: entries.flatMap(({ packageId, packageName, preparation: failure }) =>
        failure.kind === 'blocked' || failure.kind === 'generationFailed' ? [{ packageId, packageName, failure }] : [],
      ),
      requiredMasterDataEntries: entries.flatMap(requiredMasterDataOf),
      deployablePackageCount: ready.length - stackNameRefusals.length,
      excludedPackageNames: entries.flatMap(({ packageName, preparation }) =>
        preparation.kind === 'noResources' ? [packageName] : [],
      ),
      stackNameRefusals,
    },
  }
}

const requiredMasterDataOf = ({
  packageId,
  packageName,
  preparation,
}: DeployProjectEntry): DeployPreflight['requiredMasterDataEntries'] =>
  DeployTemplatePreparation.warningsOf(preparation).flatMap((warning) => {
    if (warning.kind !== 'namespaceExpansionFailed' || warning.reason.kind !== 'zeroEntries') return []
    const { resourceId, service, modelName } = warning
    return [{ packageId, packageName, resourceId, service, modelName }]
  })

/** As the previews of the packages have it. */
export const prepareDeployProject = (project: Project, catalog: Catalog): DeployProjectPreparation =>
  buildDeployProjectPreparation(
    project,
    (pkg) => prepareDeployTemplatePreview({ project, catalog, pkg }).sendPreparation,
  )
