/*
 * Shows one muted hint: to choose rows first while none are known, or else that the row type has
 * nothing suitable. Only a local mount path gets the link, because its address is built from the
 * current package's id and the path's `typeId`; for other kinds the sentence stands alone.
 */
import { Link } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'

/** What to do first when no value of the player has a place to go. */
export function NothingFits({ editing: { rows } }: { editing: PlayerEditing }) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  if (rows === undefined) return <p className="py-1 text-muted">{t('pages:userDataResourceEditor.chooseRows')}</p>
  const { typeName: type, mountPath } = rows
  return (
    <p className="py-1 text-muted" data-testid="nothing-fits">
      {t('pages:userDataResourceEditor.nothingFits', { type })}{' '}
      {mountPath.kind === 'local' && (
        <Link
          to={AppRoutes.domainTypeUrl(pkg.id, mountPath.typeId)}
          className="rounded-sm text-accent-hover underline hover:decoration-2"
        >
          {t('pages:userDataResourceEditor.openType', { type })}
        </Link>
      )}
    </p>
  )
}
