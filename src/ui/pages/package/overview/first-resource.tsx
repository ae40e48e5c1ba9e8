import { Plus } from 'lucide-react'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'

/** Where a package goes on that has types, but brings nothing to the game yet. */
export function FirstResource() {
  const t = useTranslate()
  const ask = useAskFor()
  return (
    <div data-testid="first-resource" className="flex flex-col items-start gap-4 border-border border-b px-8 py-7">
      <h2 className="font-semibold text-lg">{t('pages:packageOverview.firstResource')}</h2>
      <p className="max-w-lg text-muted">{t('pages:deploy.empty.hint')}</p>
      <Button
        variant="primary"
        onClick={() => ask({ kind: 'masterDataResource', location: { kind: 'root' } })}
        testId="add-first-resource"
      >
        <Plus aria-hidden="true" />
        {t('pages:deploy.empty.addResource')}
      </Button>
    </div>
  )
}
