import { LoaderCircle } from 'lucide-react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'
import { useStillBusy } from '#ui/kit/status/use-still-busy.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { shortcutText } from './shortcuts.ts'

const SAVE_STATES = ['unsaved', 'saving', 'saved'] as const
export type SaveState = (typeof SAVE_STATES)[number]

/** As wide as its longest word, so that nothing beside it moves. */
export function SaveButton({ state, onSave }: { state: SaveState; onSave: () => void }) {
  const t = useTranslate()
  const isSlow = useStillBusy(state === 'saving')
  const shown = state === 'saving' && !isSlow ? 'unsaved' : state
  return (
    <Tooltip content={shortcutText('saveProject')} side="bottom">
      <Button
        variant={shown === 'saved' ? 'quiet' : 'primary'}
        size="small"
        held={shown !== 'unsaved'}
        aria-busy={state === 'saving'}
        onClick={() => state === 'unsaved' && onSave()}
        // The word tells the state; it should not be hard to read.
        className={shown === 'saved' ? 'aria-disabled:opacity-100' : undefined}
        testId="save"
      >
        <span className="grid">
          {SAVE_STATES.map((word) => (
            <span
              key={word}
              className={classNames(
                'col-start-1 row-start-1 inline-flex items-center justify-center gap-1.5',
                word !== shown && 'invisible',
              )}
            >
              {word === 'saving' && <LoaderCircle aria-hidden="true" className="animate-turn" />}
              {t(`common:save.${word}`)}
            </span>
          ))}
        </span>
      </Button>
    </Tooltip>
  )
}
