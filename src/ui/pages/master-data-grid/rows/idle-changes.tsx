/*
 * Shows a bar that names the changes without effect that the edited package makes to rows of this
 * type, and lets an editor delete exactly these through `edits.deleteChanges`. The list follows
 * from the project, so the bar goes away by itself once none are left.
 */
import { useMemo } from 'react'
import { requirePackage } from '#core/model/project/project-package.ts'
import { changesWithoutEffect } from '#core/validation/types/unsent-rows.ts'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { RowTable } from '#ui/pages/master-data-grid/use-row-table.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import type { RowEdits } from './row-edits.ts'

type IdleChangesProps = { readonly table: RowTable; readonly edits: RowEdits }

/** Above the rows: changes that the table cannot show, since their rows are gone or hidden by others. */
export function IdleChanges({ table: { context, editPkg }, edits }: IdleChangesProps) {
  const t = useTranslate()
  const { project } = useProjectPage()
  const { type, isEditable } = context
  // `requirePackage` needs a package that exists, so its presence is asked first; for one that has
  // left the project the list is empty and nothing is drawn.
  const changes = useMemo(
    () => (project.packages.has(editPkg.id) ? changesWithoutEffect(requirePackage(project, editPkg.id), type) : []),
    [project, editPkg.id, type],
  )
  if (changes.length === 0) return null
  // Also serves as the tooltip, which holds all ids where the line is cut off.
  const rows = changes.map(({ sourceInstanceId }) => sourceInstanceId).join(', ')
  return (
    <div
      role="status"
      data-testid="idle-changes"
      className="flex shrink-0 items-center gap-4 border-border border-b bg-warning/6 px-4 py-2"
    >
      <p className="min-w-0 flex-1 truncate" title={rows}>
        {t('pages:masterDataEditor.idleChanges.text', { rows })}
      </p>
      {isEditable && (
        <Button size="small" testId="delete-idle-changes" onClick={() => edits.deleteChanges(changes)}>
          {t('pages:masterDataEditor.idleChanges.delete')}
        </Button>
      )}
    </div>
  )
}
