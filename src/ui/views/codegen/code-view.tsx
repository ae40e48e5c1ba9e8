import { Copy } from 'lucide-react'
import { Link } from 'react-router'
import type { GeneratedFile } from '#codegen/csharp-text/generated-file.ts'
import { resolveDeclarationEmission, typePreviewFiles } from '#codegen/emit/run/artifacts.ts'
import type { GeneratedProjectArtifacts } from '#codegen/emit/run/generation-outcome.ts'
import { APP_ROUTES, AppRoutes } from '#core/contract/app-routes.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useHasListColumn } from '#ui/kit/layout/list-and-page.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { FindingsButton } from '#ui/kit/status/findings-button.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { packageCodeOf, type ShownGeneration } from '#ui/shell/generation/use-code-generator.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { copyToClipboard } from '#ui/shell/notices/copy-to-clipboard.ts'
import { DeployLinesAlert } from '#ui/views/deploy/deploy-lines-alert.tsx'
import { FileView } from './file-view.tsx'
import { NamespaceField } from './namespace-field.tsx'
import { RunResult } from './update/run-result.tsx'
import type { FileUpdates } from './update/use-file-updates.ts'
import { usePackageLines } from './use-package-lines.ts'

type CodeViewProps = {
  readonly pkg: Package
  /** Without one all files of the package are shown. */
  readonly type: DomainType | undefined
  readonly generation: ShownGeneration
  readonly updates: FileUpdates
}

export function CodeView({ pkg, type, generation, updates }: CodeViewProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const hasListColumn = useHasListColumn()
  const lines = usePackageLines(generation, pkg.id)
  const code = packageCodeOf(generation, pkg.id)
  const key = type && { packageId: pkg.id, domainTypeId: type.id }
  const files = code.status !== 'ready' ? [] : key ? typePreviewFiles(code.artifacts, key) : code.output.files
  const assets = files.filter(isAsset)
  const scripts = files.filter((file) => !isAsset(file))
  const elsewhere =
    code.status === 'ready' ? typesElsewhere(type ? [type] : [...pkg.domainTypes], pkg, code.artifacts) : []
  const packageName = nameOf(pkg.id) ?? pkg.name
  return (
    <>
      <PageHeader
        back={backOf(type, pkg, packageName, hasListColumn ? undefined : t('common:nav.codegen'))}
        title={type?.name ?? packageName}
        marks={
          <FindingsButton
            errorCount={0}
            warningCount={lines.warnings.length}
            findings={lines.warnings}
            lineOf={(line) => line}
          />
        }
        actions={
          scripts.length > 0 && (
            <Button variant="quiet" size="small" onClick={() => copyToClipboard(textOf(scripts))} testId="copy-all">
              <Copy aria-hidden="true" />
              {t('pages:codegen.copyAll')}
            </Button>
          )
        }
      />
      <main className="flex min-h-0 flex-1 flex-col">
        <div className="flex max-h-[50%] shrink-0 flex-col gap-3 overflow-auto p-4">
          <RunResult updates={updates} />
          <DeployLinesAlert severity="error" title={t('pages:codegen.refusedTitle')} lines={lines.errors} />
          <NamespaceField />
          {elsewhere.map((one) => (
            <GeneratedElsewhere key={one.typeName} {...one} />
          ))}
          <Progress generation={generation} />
        </div>
        <div className={classNames('flex min-h-0 flex-1 transition-opacity', !generation.isCurrent && 'opacity-60')}>
          <FileView
            files={[...scripts, ...assets.slice(0, MAX_LISTED_ASSETS)]}
            hiddenCount={Math.max(0, assets.length - MAX_LISTED_ASSETS)}
            place={`${pkg.id}/${type?.id ?? ''}`}
          />
        </div>
      </main>
    </>
  )
}

/** There can be one for each row, and they are all alike. */
const MAX_LISTED_ASSETS = 100

const isAsset = ({ owner }: GeneratedFile): boolean => owner.kind === 'type' && owner.role === 'asset'

/** A type belongs to its package; on a narrow page the package leads back to the list. */
function backOf(type: DomainType | undefined, pkg: Package, packageName: string, listName: string | undefined) {
  if (type !== undefined) return { label: packageName, to: AppRoutes.codegenUrl(pkg.id) }
  return listName === undefined ? undefined : { label: listName, to: APP_ROUTES.codegen }
}

const textOf = (files: readonly GeneratedFile[]): string =>
  files.map(({ fileName, content }) => `// ${fileName}\n${content}`).join('\n')

function Progress({ generation: { isCurrent, progress, last } }: { generation: ShownGeneration }) {
  const t = useTranslate()
  if (isCurrent || last !== undefined) return null
  const label = progress === undefined ? t('pages:codegen.preparing') : t('pages:codegen.generating', progress)
  return <LoadingSpinner variant="inline" label={label} />
}

/** The class stands for all declarations of a type, and one package has it. */
const typesElsewhere = (
  types: readonly DomainType[],
  { id: packageId }: Package,
  artifacts: GeneratedProjectArtifacts,
): readonly GeneratedElsewhereProps[] =>
  types.flatMap(({ id: domainTypeId, name: typeName }) => {
    const emission = resolveDeclarationEmission(artifacts, { packageId, domainTypeId })
    return emission === undefined || emission.packageId === packageId ? [] : [{ typeName, emission }]
  })

type GeneratedElsewhereProps = { readonly typeName: string; readonly emission: PackageTypeKey }

function GeneratedElsewhere({ typeName, emission: { packageId, domainTypeId } }: GeneratedElsewhereProps) {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  return (
    <p data-testid="generated-elsewhere" className="text-muted">
      {t('pages:codegen.generatedWith', { type: typeName, package: nameOf(packageId) ?? packageId })}{' '}
      <Link to={AppRoutes.codegenDomainTypeUrl(packageId, domainTypeId)} className="text-accent-hover hover:underline">
        {t('pages:codegen.showFiles')}
      </Link>
    </p>
  )
}
