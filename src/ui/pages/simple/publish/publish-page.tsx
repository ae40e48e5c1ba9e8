import { BoxedPage } from '#ui/kit/layout/boxed-list.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useSimpleWords } from '#ui/pages/simple/simple-words.ts'
import { useSimpleGame } from '#ui/pages/simple/use-simple-game.ts'
import { GameData } from './game-data-box.tsx'
import { UnityProject } from './unity-box.tsx'
import { UpdateResult } from './update-result.tsx'

/** Brings the game to its players: its data to the server, its files into the Unity project. */
export function SimplePublishPage() {
  const t = useTranslate()
  const words = useSimpleWords()
  const shown = useSimpleGame()
  return (
    <div data-testid="simple-publish" className="@container/page flex h-full flex-col">
      <PageHeader title={t('common:nav.simplePublish')} />
      <main className="min-h-0 flex-1 overflow-y-auto">
        {shown !== undefined && (
          <BoxedPage>
            <GameData shown={shown} words={words} />
            <UnityProject shown={shown} words={words} />
            <UpdateResult updates={shown.updates} />
          </BoxedPage>
        )}
      </main>
    </div>
  )
}
