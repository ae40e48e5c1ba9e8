import { DeployTemplateExportEntry } from '#core/deploy/template/preparation/export-entries.ts'
import type { TemplateWriteResult } from './use-template-export.ts'

type ExportFeedback = {
  /** Not written, because they must not be sent or have no file name of their own. */
  readonly refused: readonly DeployTemplateExportEntry[]
  /** Without anything to write. */
  readonly empty: readonly DeployTemplateExportEntry[]
  /** Their warnings concern what stands in the folder now. */
  readonly written: readonly DeployTemplateExportEntry[]
}

export function partitionExportFeedback(
  entries: readonly DeployTemplateExportEntry[],
  write: TemplateWriteResult,
): ExportFeedback {
  const writtenFiles = new Set('writtenFiles' in write ? write.writtenFiles : [])
  const isEmpty = ({ preparation }: DeployTemplateExportEntry): boolean => preparation.kind === 'noResources'
  return {
    refused: entries.filter((entry) => !isEmpty(entry) && DeployTemplateExportEntry.fileOf(entry) === undefined),
    empty: entries.filter(isEmpty),
    written: entries.filter((entry) => writtenFiles.has(DeployTemplateExportEntry.fileOf(entry)?.fileName ?? '')),
  }
}
