import { useCallback } from 'react'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import type { MasterRow } from './display-order.ts'
import { cellFinding } from './error-summary.ts'

/** What the tip of a row number says: how packages make up the row, then all its findings. */
export function useRowNotes(subject: ProblemSubject): (row: MasterRow) => string | undefined {
  const t = useTranslate()
  const nameList = usePackageNameList()
  const { lineIn } = useFindingWording()
  return useCallback(
    ({ row, findings }) => {
      const lines = findings.map((finding) => lineIn('row')(cellFinding(finding, subject)).message)
      const note = 'note' in row ? row.note : undefined
      if (note?.kind === 'shadow') {
        lines.unshift(t('pages:masterDataEditor.note.shadow', { packages: nameList(note.packages) }))
      }
      if (note?.kind === 'conflict') {
        const [version, packages] = [nameList([note.variantPackage]), nameList(note.conflictPackages)]
        lines.unshift(t('pages:masterDataEditor.note.conflict', { package: version, packages }))
      }
      return lines.length === 0 ? undefined : lines.join('\n')
    },
    [t, nameList, lineIn, subject],
  )
}
