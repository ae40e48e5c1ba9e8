import { useState } from 'react'
import { useStore } from 'zustand'
import type { LostSceneValue, RemovedScriptReferences } from '#core/contract/unity-channels.ts'
import { projectGapsOf } from '#core/deploy/template/preparation/project-gaps.ts'
import { placedText } from '#core/messages/findings/finding-places.ts'
import { lostSceneValuesText } from '#core/messages/generation/lost-scene-values.ts'
import { removedScriptsText } from '#core/messages/generation/removed-scripts.ts'
import { renewedMetasText } from '#core/messages/generation/renewed-metas.ts'
import { unityProjectRefusalLines } from '#core/messages/generation/unity-refusals.ts'
import { valuesLeftOutLines } from '#core/messages/generation/values-left-out.ts'
import { foreignCodeLine } from '#core/messages/packages/foreign-code.ts'
import type { Translate } from '#core/messages/translator.ts'
import { assertNever } from '#core/values/invariant.ts'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useGenerationFindings } from '#ui/shell/hooks/project-judgement.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCSharpGeneration } from '#ui/shell/start/csharp-generation-context.tsx'
import { errorLinesOf, warningLinesOf } from '#ui/views/codegen/generation-lines.ts'
import { DeployLinesAlert } from '#ui/views/deploy/deploy-lines-alert.tsx'
import { useGapLines } from '#ui/views/deploy/use-gap-lines.ts'
import type { FileUpdates, UpdateOutcome } from './use-file-updates.ts'

type ResultProps = { readonly updates: FileUpdates }

/**
 * What the last update or export has done. Stands above the files until the next one, without what has been mended in
 * the project meanwhile.
 */
export function RunResult({ updates }: ResultProps) {
  const { outcome } = updates
  const { project: generation } = useCSharpGeneration()
  const { tabId } = useProjectPage()
  const last = useStore(generation.last(tabId), ({ value }) => value)
  if (outcome === undefined) return null
  switch (outcome.kind) {
    case 'incomplete':
      return <Incomplete />
    case 'refused':
      return <Refused run={last ?? outcome.run} />
    case 'written':
      return <Written {...outcome} run={last ?? outcome.run} retry={updates.retry} />
    default:
      return assertNever(outcome)
  }
}

type Of<Kind extends UpdateOutcome['kind']> = Extract<UpdateOutcome, { readonly kind: Kind }>

function Incomplete() {
  const t = useTranslate()
  const { tab } = useProjectPage()
  const lines = useGapLines(projectGapsOf(tab.folder.loadProblems))
  return <DeployLinesAlert severity="error" title={t('pages:codegen.result.refused')} lines={lines} />
}

function Refused({ run }: Pick<Of<'refused'>, 'run'>) {
  const t = useTranslate()
  const names = useFindingNames(run.project)
  return (
    <DeployLinesAlert
      severity="error"
      title={t('pages:codegen.result.refused')}
      lines={names === undefined ? [] : errorLinesOf(run.outcome, names)}
    />
  )
}

function Written({ run, reply, retry }: Of<'written'> & { readonly retry: () => void }) {
  const t = useTranslate()
  if (reply.kind === 'refused') {
    const [headline = '', ...others] = unityProjectRefusalLines(reply.refusal, t)
    return (
      <StatusAlert
        severity="error"
        title={t('pages:codegen.result.refused')}
        description={headline}
        items={others}
        action={{ label: t('pages:codegen.result.tryAgain'), onSelect: retry, testId: 'retry-update' }}
        testId="update-refused"
      />
    )
  }
  const {
    changedFiles,
    removedFiles,
    packagesToAdd,
    removedScriptReferences,
    lostSceneValues,
    renewedMetas,
    foreignCode = [],
    targetDir,
  } = reply
  return (
    <>
      <StatusAlert
        severity="success"
        title={changesText(changedFiles.length, removedFiles.length, t)}
        description={targetDir}
        items={packagesToAdd.map((name) => t('pages:codegen.result.addPackage', { package: name }))}
        testId="update-success"
      />
      {reply.kind === 'partialSuccess' && (
        <StatusAlert
          severity="error"
          title={t('pages:codegen.result.failedFiles')}
          items={reply.failedFiles.map(({ fileName, reason }) =>
            placedText(fileName, t(`validation:fileFailure.${reason}`), t),
          )}
          action={{ label: t('pages:codegen.result.tryAgain'), onSelect: retry, testId: 'retry-update' }}
          testId="update-failed-files"
        />
      )}
      {removedScriptReferences !== undefined && <RemovedScripts references={removedScriptReferences} />}
      {lostSceneValues !== undefined && <LostSceneValues values={lostSceneValues} />}
      {foreignCode.map((one) => (
        <StatusAlert key={one.packageName} severity="warning" title={foreignCodeLine(one, t)} testId="foreign-code" />
      ))}
      {renewedMetas !== undefined && (
        <StatusAlert severity="warning" {...renewedMetasText(renewedMetas, t)} testId="renewed-metas" />
      )}
      <Warnings />
      <ValuesLeftOut run={run} />
    </>
  )
}

function changesText(changed: number, removed: number, t: Translate): string {
  if (changed === 0 && removed === 0) return t('pages:codegen.result.unchanged')
  const files = t('pages:codegen.result.changedFiles', { count: changed })
  const gone = t('pages:codegen.result.removedFiles', { count: removed })
  return removed === 0 ? files : t('pages:codegen.result.changed', { changed: files, removed: gone })
}

function RemovedScripts({ references }: { readonly references: RemovedScriptReferences }) {
  const t = useTranslate()
  return <StatusAlert severity="warning" {...removedScriptsText(references, t)} testId="removed-scripts" />
}

function LostSceneValues({ values }: { readonly values: readonly LostSceneValue[] }) {
  const t = useTranslate()
  return <StatusAlert severity="warning" {...lostSceneValuesText(values, t)} testId="lost-values" />
}

/** Notes of designers are among them, so that nobody is warned. */
function ValuesLeftOut({ run: { outcome, project } }: Pick<Of<'written'>, 'run'>) {
  const names = useFindingNames(project)
  const lines = names && outcome.kind === 'success' ? valuesLeftOutLines(outcome.valuesLeftOut, names) : []
  return lines.map((line) => <StatusAlert key={line} severity="info" title={line} testId="values-left-out" />)
}

const LINES_A_PACKAGE = 5

/** A few lines for each package; the rest opens. */
function Warnings() {
  const t = useTranslate()
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  const { findings } = useGenerationFindings()
  const [isOpen, setIsOpen] = useState(false)
  const groups = names === undefined ? [] : Array.from(warningLinesOf(findings, names))
  const lines = groups.flatMap(([packageId, ofPackage]) =>
    (isOpen ? ofPackage : ofPackage.slice(0, LINES_A_PACKAGE)).map(({ message }) =>
      placedText(names?.package({ packageId }) ?? packageId, message, t),
    ),
  )
  const hidden = groups.reduce((sum, [, ofPackage]) => sum + ofPackage.length, 0) - lines.length
  if (lines.length === 0) return null
  return (
    <StatusAlert
      severity="warning"
      title={t('pages:codegen.warningsTitle')}
      items={lines}
      {...(hidden > 0 && {
        action: {
          label: t('pages:codegen.result.moreWarnings', { count: hidden }),
          onSelect: () => setIsOpen(true),
          testId: 'more-warnings',
        },
      })}
      testId="update-warnings"
    />
  )
}
