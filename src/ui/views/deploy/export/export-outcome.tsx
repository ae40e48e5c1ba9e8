import type { ExportWriteFailure } from '#core/contract/deploy-channels.ts'
import type { DeployTemplateExportEntry } from '#core/deploy/template/preparation/export-entries.ts'
import { placedText } from '#core/messages/findings/finding-places.ts'
import { NameList } from '#core/messages/name-list.ts'
import { shortened } from '#core/messages/shown-value.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever } from '#core/values/invariant.ts'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNamesOf } from '#ui/shell/hooks/package-display-names.ts'
import { DeployLinesAlert } from '#ui/views/deploy/deploy-lines-alert.tsx'
import { useDeployLinesOfAll } from '#ui/views/deploy/use-deploy-lines.ts'
import { useGapLines } from '#ui/views/deploy/use-gap-lines.ts'
import { partitionExportFeedback } from './export-feedback.ts'
import type { TemplateExportOutcome, TemplateWriteResult } from './use-template-export.ts'

/** What an export has written, and what not, with the reasons. */
export function DeployExportOutcome({ outcome }: { outcome: TemplateExportOutcome }) {
  return outcome.kind === 'refused' ? <RefusedExport {...outcome} /> : <BuiltExport {...outcome} />
}

function RefusedExport({ gaps }: Extract<TemplateExportOutcome, { readonly kind: 'refused' }>) {
  const t = useTranslate()
  return <DeployLinesAlert severity="error" title={t('dialogs:deployRefused.description')} lines={useGapLines(gaps)} />
}

type BuiltTemplates = Extract<TemplateExportOutcome, { readonly kind: 'built' }>

function BuiltExport({ project, entries, write, holdsCredentials }: BuiltTemplates) {
  const t = useTranslate()
  const { refused, empty, written } = partitionExportFeedback(entries, write)
  const nameOf = useEntryNames(project)
  const reasons = useDeployLinesOfAll(project, refused).blocking
  const warnings = useDeployLinesOfAll(project, written).others
  const fileNames = refused.flatMap((entry) => fileNameLine(entry, nameOf, t) ?? [])
  return (
    <>
      <WriteResult write={write} holdsCredentials={holdsCredentials} />
      <DeployLinesAlert
        severity="error"
        title={t('pages:deploy.exportResult.notSent', { count: refused.length })}
        lines={[...reasons, ...fileNames]}
      />
      <DeployLinesAlert severity="warning" title={t('pages:deploy.exportResult.warnings')} lines={warnings} />
      {empty.length > 0 && (
        <p className="text-muted">
          {t('pages:deploy.exportResult.empty', { packages: NameList.format(t, empty.map(nameOf)) })}
        </p>
      )}
    </>
  )
}

type EntryName = (entry: Pick<DeployTemplateExportEntry, 'packageId' | 'packageName'>) => string

function useEntryNames(project: Project): EntryName {
  const displayName = usePackageDisplayNamesOf(project)
  return ({ packageId, packageName }) => displayName(packageId) ?? packageName
}

/** For a package that could be sent, and only lacks a file of its own. */
function fileNameLine(entry: DeployTemplateExportEntry, nameOf: EntryName, t: Translate) {
  const { packageId, fileName, isEditable } = entry
  if (fileName === undefined || fileName.kind === 'named') return undefined
  const key = `${packageId} file`
  if (!isEditable) {
    const message = t('validation:packageDirectoryName.ofAuthor', { id: shortened(packageId) })
    return { key, severity: 'error', message } as const
  }
  const shown = { package: nameOf(entry) }
  const message =
    fileName.kind === 'filenameCollision'
      ? t('pages:deploy.exportFileName.filenameCollision', {
          ...shown,
          fileName: fileName.fileName,
          others: NameList.format(t, fileName.collidingPackages.map(nameOf)),
        })
      : t(`pages:deploy.exportFileName.${fileName.kind}`, shown)
  return { key, severity: 'error', message } as const
}

function WriteResult({ write, holdsCredentials }: Pick<BuiltTemplates, 'write' | 'holdsCredentials'>) {
  const t = useTranslate()
  const successOf = ({ writtenFiles, targetDir }: { writtenFiles: readonly string[]; targetDir: string }) => (
    <StatusAlert
      severity="success"
      title={t('pages:deploy.exportResult.success', { count: writtenFiles.length, folder: targetDir })}
      description={holdsCredentials ? t('pages:deploy.exportResult.secrets') : undefined}
      testId="export-success"
    />
  )
  switch (write.kind) {
    case 'nothingToWrite':
      return (
        <StatusAlert severity="info" title={t('pages:deploy.exportResult.nothingToWrite')} testId="export-nothing" />
      )
    case 'success':
      return successOf(write)
    case 'partialSuccess':
      return (
        <>
          {successOf(write)}
          <FailedFiles {...write} />
        </>
      )
    case 'failure':
      return <FailedFiles {...write} />
    case 'insidePackages': {
      const { targetDir: folder, projectFolder: project } = write
      return (
        <StatusAlert
          severity="error"
          title={t('pages:deploy.exportResult.insidePackages', { folder })}
          description={t('pages:deploy.exportResult.insidePackagesHint', { project })}
          testId="export-refused"
        />
      )
    }
    default:
      return assertNever(write)
  }
}

type FailedFilesProps = Pick<
  Extract<TemplateWriteResult, { readonly failedFiles: unknown }>,
  'failedFiles' | 'targetDir'
>

function FailedFiles({ failedFiles, targetDir }: FailedFilesProps) {
  const t = useTranslate()
  const reasonText = (reason: ExportWriteFailure): string =>
    reason === 'unsafeName' || reason === 'occupied' || reason === 'readOnly'
      ? t(`pages:deploy.exportResult.${reason}`)
      : t(`validation:fileFailure.${reason}`)
  return (
    <StatusAlert
      severity="error"
      title={t('pages:deploy.exportResult.failed', { count: failedFiles.length, folder: targetDir })}
      items={failedFiles.map(({ fileName, reason }) => placedText(fileName, reasonText(reason), t))}
      testId="export-failed"
    />
  )
}
