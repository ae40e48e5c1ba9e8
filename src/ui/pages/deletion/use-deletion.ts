/*
 * Runs a deletion command and, if the page on display belongs to something deleted, moves on to
 * the page of the package. The caller must list everything that the command removes, since the
 * choice between a plain edit and one with a move rests on that list alone. Failures come back as
 * a readable line.
 */
import { useLocation, useNavigate } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'
import type { ShownRefusal } from '#ui/shell/workspace/store-mutation-error.ts'
import { deleteAndMoveOn } from '#ui/shell/workspace/tab-moves.ts'

type Delete = (
  command: PackageCommand<unknown, ShownRefusal>,
  /** All that the command takes away. */
  deleted: readonly ProblemSubject[],
) => Promise<Result<unknown, string> | undefined>

/** Deletes things of a package. When one of their pages is shown, that of the package takes its place. */
export function useDeletion(packageId: PackageId): Delete {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { errorLine } = useErrorWording()
  return async (command, deleted) => {
    const edit = () => runPackageCommand(packageId, command, { silent: true })
    // Paths are compared whole, so an empty list, or one without the current page, runs the edit
    // with no navigation.
    const isShown = deleted.some((subject) => subjectUrl(subject) === pathname)
    const outcome = isShown ? deleteAndMoveOn({ edit, to: () => AppRoutes.packageUrl(packageId), navigate }) : edit()
    // An undefined outcome is passed on as it is.
    return outcome && Result.mapError(outcome, errorLine)
  }
}
