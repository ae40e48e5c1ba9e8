import type { DeployTemplatePreparation } from '#core/deploy/template/preparation/template-preparation.ts'
import {
  type DeployTemplatePreview,
  peekDeployTemplatePreview,
  prepareDeployTemplatePreview,
} from '#core/deploy/template/preparation/template-preview.ts'
import type { DeployTemplate } from '#core/deploy/template/template-yaml.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useScheduledProjectPackageComputed } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

export type PackageDeployPreview =
  | { readonly kind: 'loading' }
  /** There is no template; the preparation says why. */
  | { readonly kind: 'failed'; readonly sendPreparation: DeployTemplatePreparation }
  | {
      readonly kind: 'ready'
      readonly template: DeployTemplate
      readonly sendPreparation: DeployTemplatePreparation
    }

const LOADING: PackageDeployPreview = { kind: 'loading' }

/** So long nobody may have typed before templates are built again. */
const QUIET_PERIOD_MS = 300

/** What a package would send now. With `priority` it is prepared before others. */
export function usePackageDeployPreview(
  packageId: PackageId,
  { priority = false }: { readonly priority?: boolean } = {},
): PackageDeployPreview {
  const computation = useScheduledProjectPackageComputed(packageId, prepare, {
    peek,
    priority,
    quietPeriodMs: QUIET_PERIOD_MS,
  })
  return computation?.status === 'done' ? previewOf(computation.value) : LOADING
}

const builtOf = (project: Project, pkg: Package) => ({ project, pkg, catalog: useCatalogStore.getState().catalog })

const prepare = (project: Project, pkg: Package) => prepareDeployTemplatePreview(builtOf(project, pkg))

const peek = (project: Project, pkg: Package) => peekDeployTemplatePreview(builtOf(project, pkg))

const previewOf = ({ result, sendPreparation }: DeployTemplatePreview): PackageDeployPreview =>
  result.kind === 'failure'
    ? { kind: 'failed', sendPreparation }
    : { kind: 'ready', template: result.value, sendPreparation }
