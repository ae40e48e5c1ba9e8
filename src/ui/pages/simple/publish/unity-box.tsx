import { APP_ROUTES } from '#core/contract/app-routes.ts'
import { tablesOfGame } from '#core/editing/simple-mode/simple-steps.ts'
import { mistakeCountOf } from '#core/editing/simple-mode/table-mistakes.ts'
import { unityProjectRefusalLines } from '#core/messages/generation/unity-refusals.ts'
import { Button, buttonClassName } from '#ui/kit/button.tsx'
import { FactBox, FactLine } from '#ui/kit/layout/fact-box.tsx'
import { MistakeLink } from '#ui/pages/simple/mistake-link.tsx'
import type { SimpleWords } from '#ui/pages/simple/simple-words.ts'
import { useForecast } from '#ui/shell/hooks/project-judgement.ts'
import { useSimpleOnboardingCompletion } from '#ui/shell/simple/publication-store.ts'
import { type BoxProps, Marked, momentOf, nextStepOf, ShowInAdvancedMode, useWarningCount } from './facts.tsx'
import { type UnityTrial, useUnityTrial } from './use-unity-trial.ts'

/** The files of the game, and what came of them in Unity. */
export function UnityProject({ shown, words }: BoxProps) {
  const { t } = words
  const { updates, game } = shown
  const { unityProject, busy } = updates
  const trial = useUnityTrial(shown)
  const folder =
    unityProject?.kind === 'linked'
      ? unityProject.project.displayPath
      : unityProject?.kind === 'unusable'
        ? unityProject.displayPath
        : undefined
  const { unityUpdate } = useSimpleOnboardingCompletion()
  // As the sidebar marks it, also where no update was tried yet.
  const isRefused = useForecast('generation')?.forecast.outcome === 'refused' || game.unity.kind === 'codeRefused'
  const warningCount = useWarningCount('generation')
  // Programmers have to look only for what is left once all tables are right.
  const wrongTable = tablesOfGame(game).find(({ key }) => mistakeCountOf(game, key) > 0)
  const codeRefusal = {
    key: 'refused',
    value: <Marked mark="failed">{t('pages:simple.fact.codeRefused')}</Marked>,
    action:
      wrongTable === undefined ? (
        <ShowInAdvancedMode to={APP_ROUTES.codegen} />
      ) : (
        <MistakeLink shown={shown} table={wrongTable} className={buttonClassName('plain', 'small')}>
          {t('pages:simple.action.showMistakes')}
        </MistakeLink>
      ),
  }
  const refusals =
    unityProject?.kind === 'unusable'
      ? unityProjectRefusalLines(unityProject.refusal, t).map((line) => ({
          key: line,
          value: <Marked mark="failed">{line}</Marked>,
        }))
      : isRefused
        ? [codeRefusal]
        : []
  return (
    <FactBox
      title={t('pages:simple.publish.unity')}
      description={t('pages:simple.publish.unityHint')}
      testId="publish-unity"
      action={
        <Button
          variant={nextStepOf(shown) === 'unity' ? 'primary' : 'plain'}
          held={busy !== null}
          onClick={updates.update}
          testId="simple-update-button"
        >
          {busy ?? t('pages:simple.action.update')}
        </Button>
      }
    >
      <FactLine
        label={t('pages:simple.publish.folder')}
        values={[
          {
            key: 'folder',
            value:
              folder === undefined ? (
                <span className="text-muted">
                  {t(unityProject === undefined ? 'pages:simple.home.checking' : 'pages:simple.fact.noUnityProject')}
                </span>
              ) : (
                <span title={folder} className="block truncate">
                  {folder}
                </span>
              ),
            ...(folder !== undefined && {
              action: (
                <Button
                  variant="link"
                  size="small"
                  className="-mr-2"
                  held={busy !== null}
                  onClick={updates.changeDestination}
                  testId="change-unity-folder"
                >
                  {t('pages:codegen.change')}
                </Button>
              ),
            }),
          },
          ...(shown.environmentFile === null
            ? [{ key: 'signIn', value: <Marked mark="open">{t('pages:simple.usage.cannotSignIn')}</Marked> }]
            : []),
          ...refusals,
          ...(warningCount === 0
            ? []
            : [
                {
                  key: 'warnings',
                  value: (
                    <Marked mark="warned">{t('common:severity.headerWarningCount', { count: warningCount })}</Marked>
                  ),
                  ...(!isRefused && { action: <ShowInAdvancedMode to={APP_ROUTES.codegen} /> }),
                },
              ]),
        ]}
      />
      <FactLine
        label={t('pages:simple.publish.lastUpdated')}
        testId="unity-last"
        values={[{ key: 'at', value: momentOf(unityUpdate?.at, words) }]}
      />
      <FactLine
        label={t('pages:simple.publish.built')}
        testId="unity-built"
        values={[{ key: 'built', value: <Trial trial={trial.built} words={words} /> }]}
      />
      <FactLine
        label={t('pages:simple.publish.played')}
        testId="unity-played"
        values={[{ key: 'played', value: <Trial trial={trial.played} words={words} /> }]}
      />
    </FactBox>
  )
}

function Trial({ trial, words: { t } }: { readonly trial: UnityTrial; readonly words: SimpleWords }) {
  switch (trial.kind) {
    case 'passed':
      return <Marked mark="passed">{t('pages:simple.publish.withoutErrors')}</Marked>
    case 'failed':
      return <Marked mark="failed">{trial.message}</Marked>
    default:
      return (
        <Marked mark="open">
          <span className="text-muted">{t('pages:simple.publish.notYet')}</span>
        </Marked>
      )
  }
}
